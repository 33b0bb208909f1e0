/*
 * Covers how a video encoder is picked before recording and how that choice is remembered. The
 * choice runs trials until one is clean, the trial itself writes a short video and looks at it,
 * and the cache keeps the result for one machine and one kind of video. The graphics card, whose
 * numbers belong to that profile, is read from a folder made by the test.
 */
#include "platform/recorder/encoder_preflight.hpp"
#include <gmock/gmock.h>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "platform/recorder/linux/graphics_card.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recorder {
namespace {

using testing::ElementsAre;

TEST(EncoderPreflight, TakesTheFirstEncoderThatWritesCleanVideos) {
    constexpr std::array<std::string_view, 2> encoders = {"card", "processor"};
    struct Case {
        const char* name;
        const char* outcomes;  // of each trial in turn: clean, mended or failed
        std::string chosen;
    };
    // Each encoder is tried tuned first, then with its driver's defaults. A clean trial ends the
    // search at once. A mended one is held back until the other way has been tried: "mc" takes the
    // clean second, "mf" returns to the first, and "mm" prefers the defaults. Only when both ways
    // fail is it the next encoder's turn.
    const Case cases[] = {
        {"clean at once", "c", "card tuned"},
        {"clean with its driver's settings", "fc", "card default"},
        {"better clean than mended", "mc", "card default"},
        {"mended, as the other way fails", "mf", "card tuned mended"},
        {"both ways are mended", "mm", "card default mended"},
        {"the next encoder", "ffc", "processor tuned"},
        {"none", "ffff", "video_preflight_failed:f1 | f2 | f3 | f4"},
    };
    for (const Case& c : cases) {
        std::size_t trials = 0;
        const auto choice = choose_encoder(encoders, [&](std::string_view encoder, EncoderTuning tuning) {
            const char outcome = c.outcomes[trials++];
            // Both returns spell out the Result type, since a lambda without a declared return
            // type needs the same one from each.
            if (outcome == 'f') return Result<EncoderChoice>(fail(fmt::format("f{}", trials)));
            return Result<EncoderChoice>({.mode = tuning, .name = std::string(encoder), .corrected = outcome == 'm'});
        });
        const auto text = [](const EncoderChoice& of) {
            return of.name + (of.mode == EncoderTuning::tuned ? " tuned" : " default") +
                   (of.corrected ? " mended" : "");
        };
        EXPECT_EQ(choice ? text(*choice) : choice.error().text(), c.chosen) << c.name;
        // No trial too many: the number run must equal the letters given.
        EXPECT_EQ(trials, std::string_view(c.outcomes).size()) << c.name;
    }
}

TEST(EncoderPreflight, TriesTheEncoderOfThisMachine) {
    // The second folder becomes the place for temporary files, so that leftovers of a trial can be
    // seen at the end.
    const test::TemporaryFolder folder, trials;
    ::setenv("TMPDIR", trials.path().c_str(), 1);
    // 362 is even but no multiple of 16, the block size of H.264, so the size of the video differs
    // from that of the coded blocks.
    const ProbeRequest request{folder.path() / "trial.mp4", 640, 362, 30, 2'000'000, true};
    const ProbeResult result = run_probe_command(request);
    EXPECT_EQ(result.reason, "ok");
    EXPECT_TRUE(result.ok && result.supports_fragmented_mp4 && result.audio_aac_ready);
    EXPECT_GE(result.video_sample_count, 4);
    EXPECT_TRUE(check_probe_colours(request.output_path, 640, 362));
    // The same file fails when another height is expected of it.
    EXPECT_FALSE(check_probe_colours(request.output_path, 640, 360));

    struct Case {
        std::uint32_t width, height, fps;
    };
    // An odd width, a width of 14, a height of 4322, and frame rates of 0 and 241 are refused.
    for (const auto& [width, height, fps] :
         {Case{641, 362, 30}, Case{14, 16, 30}, Case{640, 4322, 30}, Case{640, 362, 0}, Case{640, 362, 241}}) {
        const ProbeResult refused = run_probe_command({request.output_path, width, height, fps, 2'000'000});
        EXPECT_FALSE(refused.ok);
        EXPECT_THAT(refused.reason,
                    testing::StartsWith("video_preflight_failed:invalid_probe_geometry | invalid_probe"));
    }
    // The trial is made among the temporary files and copied to its place afterwards. As the
    // folder "none" doesn't exist, only the copy fails.
    const ProbeResult uncopied = run_probe_command({folder.path() / "none" / "trial.mp4", 64, 64, 30, 500'000});
    EXPECT_THAT(uncopied.reason, testing::StartsWith("probe_copy:"));
    // Holds after the success and after the failed copy alike.
    EXPECT_TRUE(std::filesystem::is_empty(trials.path()));
    ::unsetenv("TMPDIR");
}

TEST(PreflightCache, KnowsOnlyWhatHoldsForThisMachineAndVideo) {
    const test::TemporaryFolder folder;
    // The driver number is one above the largest signed 64-bit value, so it must be stored and
    // read as unsigned.
    const PreflightProfile profile{.system = 5,
                                   .pci = {0x10de, 0x2684, 1, 2},
                                   .driver = 1ULL << 63,
                                   .width = 1920,
                                   .height = 1080,
                                   .fps = 60,
                                   .bitrate = 8'000'000,
                                   .audio = true};
    const EncoderChoice choice{EncoderTuning::driver_defaults, "h264_nvenc"};
    const PreflightCache cache(folder.path(), profile);
    EXPECT_EQ(cache.find(), std::nullopt);
    cache.keep(choice);
    EXPECT_EQ(cache.find(), choice);
    // The name holds vendor and device in hex, then size, frame rate, bitrate and two flags.
    // Driver and system are not part of it.
    EXPECT_EQ(cache.file(),
              folder.path() / "Tarnivel" / "recording-preflight" / "10de-2684-1920x1080-60-8000000-1-1.json");
    const std::string stored = read_file(cache.file()).value();
    EXPECT_EQ(stored,
              R"({"profile":{"revision":1,"windows":5,"pci":[4318,9860,1,2],"driver":9223372036854775808,"width":1920,)"
              R"("height":1080,"fps":60,"bitrate":8000000,"audio":true,"nv12":true},)"
              R"("choice":{"mode":"DriverDefaults","name":"h264_nvenc","nv12":true,"corrected":false}})");

    PreflightProfile later = profile;
    // A newer driver leads to the same file, so the profile stored inside has to turn it away. A
    // double could not tell these two numbers apart.
    ++later.driver;
    EXPECT_EQ(PreflightCache(folder.path(), later).find(), std::nullopt);
    // Each change leaves readable JSON that keep() would not have written: a blank name, the
    // software encoder, an extra member, a number for a flag, a name given twice, a mode in other
    // letters, and a file made too long by spaces.
    const std::pair<std::string_view, std::string> changes[] = {
        {R"("h264_nvenc")", R"(" ")"},
        {"h264_nvenc", "libx264"},
        {R"("corrected":false)", R"("corrected":false,"more":1)"},
        {R"("corrected":false)", R"("corrected":0)"},
        {R"("name")", R"("name":"a","name")"},
        {R"("DriverDefaults")", R"("driverDefaults")"},
        {"}}", "}}" + std::string(4096, ' ')},
    };
    for (const auto& [from, to] : changes) {
        // Starts from the stored text each time, so the changes don't add up.
        ASSERT_TRUE(replace_file(cache.file(), replace_all(stored, from, to)));
        EXPECT_EQ(cache.find(), std::nullopt) << to;
    }
    cache.keep(choice);
    cache.forget();
    EXPECT_FALSE(std::filesystem::exists(cache.file()));
    // The software encoder is not kept, and no file is made for it.
    cache.keep({EncoderTuning::tuned, "libx264"});
    EXPECT_FALSE(std::filesystem::exists(cache.file()));
}

TEST(GraphicsCard, IsTheFirstThatSaysWhatItIs) {
    const test::TemporaryFolder folder;
    EXPECT_EQ(find_graphics_card(folder.path()), std::nullopt);
    const auto write = [&](const char* file, const char* text) {
        EXPECT_TRUE(replace_file(folder.path() / "card1" / "device" / file, text));
    };
    // card0 has a device folder but no files in it, so the search has to go on to card1.
    std::filesystem::create_directories(folder.path() / "card0" / "device");
    for (const auto& [file, text] : {std::pair{"vendor", "0x1002\n"},
                                     {"device", "0x73df\n"},
                                     {"subsystem_vendor", "0x1da2\n"},
                                     {"subsystem_device", "0xe445\n"},
                                     {"revision", "0xc1\n"}})
        write(file, text);
    const auto card = find_graphics_card(folder.path());
    ASSERT_TRUE(card);
    // The third number joins two files, the subsystem's device in the upper 16 bits and its vendor
    // in the lower.
    EXPECT_THAT(card->pci, ElementsAre(0x1002, 0x73df, 0xe4451da2, 0xc1));
    EXPECT_EQ(card->name(), "1002:73df");
    EXPECT_NE(card->driver, 0);
}

}
}
