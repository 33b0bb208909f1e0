/*
 * Plays a recording in a page over the overlay scheme and checks that it can be searched, drawn
 * and read in parts. The fixture serves that scheme from a temporary folder, while its other
 * sources have nothing to offer. The test makes a minute of video there, cuts off its end, has it
 * repaired and then lets a script in the page load it, jump ahead and hand its measurements back
 * to the checks.
 */
#include "platform/recorder/mp4_validation.hpp"
#include "services/overlays/assets/asset_protocol.hpp"
#include "support/pages/page_test.hpp"
#include "support/recording/made_video.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {
namespace {

class RecordingPages : public test::PageTest {
protected:
    void SetUp() override {
        application->serve_scheme(
            "tarn-overlay",
            serve_overlay_assets({.tasks = tasks,
                                  .built_in = [](std::string_view) { return SchemeResponse::text(404, "not found"); },
                                  .data_folder = [&]() -> Result<std::filesystem::path> { return folder.path(); },
                                  .data_folders = [] { return std::vector<std::filesystem::path>(); },
                                  .client = [] { return std::optional<bridge::LcuConnection>(); },
                                  .http = []() -> HttpClient* { return nullptr; }}));
    }
    const test::TemporaryFolder folder;
    TaskPool tasks;
};

TEST_F(RecordingPages, PlayAndSearchARecordingWhoseRecorderWasKilled) {
    // The space matters: the page asks for a%20b.mp4, so the file is found only if the path is
    // decoded.
    const fs::path file = folder.write("data/raw/match/a b.mp4", "");
    test::make_recorded_video(file, 60, "testsrc=s=1280x720:r=30");
    test::cut_off(file, 20'000);
    ASSERT_TRUE(recorder::validate_and_repair_playback_mp4(file));
    // Without crossOrigin the drawn frame would taint the canvas, and toDataURL would throw
    // instead of giving a picture. The error listener ends a wait that would otherwise last
    // forever when the video can't be loaded.
    const Json found = run(R"(
        const place = await (await fetch("tarn-overlay://localhost/recording-player")).text();
        const video = document.createElement("video");
        const event = (name) => new Promise((resolve, reject) => {
            video.addEventListener(name, resolve, { once: true });
            video.addEventListener("error", () => reject(video.error.message), { once: true });
        });
        video.crossOrigin = "anonymous";
        video.src = place + "recording/data/raw/match/a%20b.mp4";
        document.body.append(video);
        await event("loadeddata");
        const begun = performance.now();
        video.currentTime = 50;
        await event("seeked");
        const took = performance.now() - begun;
        const canvas = document.createElement("canvas");
        canvas.getContext("2d").drawImage(video, 0, 0);
        const copied = canvas.toDataURL().length > 1000;
        const part = await fetch(video.src, { headers: { Range: "bytes=4-7" } });
        finish({ length: video.duration, at: video.currentTime, took, copied, part: await part.text() });
    )");
    ASSERT_TRUE(found.is_object()) << found.to_text();
    EXPECT_GE(found["length"].as_f64().value_or(0), 55);
    EXPECT_LT(found["length"].as_f64().value_or(0), 60) << "nothing was cut off";
    EXPECT_NEAR(found["at"].as_f64().value_or(0), 50, 0.1);
    // A missing number turns into 1e9 and fails here; with 0 it would pass.
    EXPECT_LT(found["took"].as_f64().value_or(1e9), 1000);
    EXPECT_EQ(found["copied"], Json(true));
    // Both ends of a range count, so 4-7 is four bytes: the type of the first box, which follows
    // its four-byte size.
    EXPECT_EQ(found["part"], Json("ftyp")) << "pages read single parts too";
}

}
}
