/*
 * Checks how a montage goes from options and scenes to a finished video. Options are read first,
 * then scenes are planned into captioned clips with a start and an end in the film, and last the
 * clips are rendered and the result is measured with ffmpeg. The planning tests work on stub files
 * and compare text, while the rendering tests run the job itself and look at streams, length,
 * pictures and leftover files. A table of its own covers how much of a match is taken around a
 * scene.
 */
#include <gtest/gtest.h>
#include <set>
#include "base/core/json_conversions.hpp"
#include "platform/system/child_process.hpp"
#include "services/recording/montage/montage_job.hpp"
#include "services/recording/montage/montage_script.hpp"
#include "services/recording/montage/scene_clip.hpp"
#include "support/parsed.hpp"
#include "support/recording/made_video.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::recording {
namespace {

// The changes are laid over a full set of options, so a case names only what it varies. If reading
// fails, the test is marked as failed but goes on with default options.
MontageOptions options(std::string_view changes = "{}") {
    const auto read = read_montage_options(changed(parsed(R"({"sceneIds": ["a"], "fullFight": false, "portrait": false,
        "blurChat": false, "crossfade": false, "mute": false})"),
                                                   changes));
    EXPECT_TRUE(read) << read.error().text();
    return read.value_or(MontageOptions());
}

// The first part starts at 0.99, where only 0.01 of the picture is left, so it is moved back to 1
// - 0.06 = 0.94 to keep the least size of 0.06. In the second the width of 0.01 grows to 0.06 and
// the height is cut to 1 - 0.5 = 0.5. The third begins left of the picture and ends up as its
// whole width.
TEST(Montage, BlursAPartThatLiesInThePicture) {
    const struct {
        PicturePart wanted, blurred;
    } cases[] = {{{0.99, 0.99, 0.5, 0.5}, {0.94, 0.94, 0.06, 0.06}},
                 {{0.5, 0.5, 0.01, 0.9}, {0.5, 0.5, 0.06, 0.5}},
                 {{-1, 0, 2, 0.3}, {0, 0, 1, 0.3}}};
    for (const auto& [wanted, blurred] : cases) {
        const PicturePart found = fitted(wanted);
        EXPECT_NEAR(found.x, blurred.x, 1e-9);
        EXPECT_NEAR(found.y, blurred.y, 1e-9);
        EXPECT_NEAR(found.width, blurred.width, 1e-9);
        EXPECT_NEAR(found.height, blurred.height, 1e-9);
    }
    for (const char* wrong : {R"({"blurChatBox": [1, 2, 3]})", R"({"portrait": 1})", R"({"clipWindows": [{}]})"})
        EXPECT_FALSE(read_montage_options(changed(parsed(R"({"sceneIds": [], "fullFight": false, "portrait": false,
            "blurChat": false, "crossfade": false, "mute": false})"),
                                                  wrong)))
            << wrong;
}

// A video whose second 0 shows second 100 of the match
struct PlannedMontage : testing::Test {
    // The clock segment puts the dragon at game second 120 at video second 20, from which the
    // planned bounds below are counted.
    static Json scene(std::string_view changes = "{}") {
        return changed(parsed(R"({"scene_id": "a", "type": "dragon", "game_time": 120, "video_duration_sec": 2000,
            "video_purpose": "user_playback_only", "video_path": "scenes/full_match_playback.mp4",
            "video_clock_segments": [{"startSec": 100, "endSec": 1000, "mediaStartSec": 0, "mediaEndSec": 900}]})"),
                       changes);
    }
    // A clip is told as its caption and bounds and a refusal as its error text, so that one string
    // can stand for either in the tables.
    std::string plan(const Json& scene, const MontageOptions& options, const Json& manifest = {}) const {
        const auto clips = plan_montage_clips({session.path(), {film}, Json::array({scene})}, manifest, options, true);
        if (!clips) return clips.error().text();
        return fmt::format("{} {}-{}", clips->front().caption, clips->front().start, clips->front().end);
    }

    test::TemporaryFolder session;
    fs::path film = session.write("scenes/full_match_playback.mp4", "film");
    // It exists, but it is not among the films that plan() passes on, so a scene that points to it
    // is refused.
    fs::path other = session.write("scenes/other.mp4", "film");
};

TEST_F(PlannedMontage, TakesWhatLiesAroundAMoment) {
    const char* none = "montage_clip_clock_unavailable";
    // Around video second 20 the plain clip takes 3 s before and 2 s after, and a full fight 6 s
    // and 3 s. Windows are in game seconds: 90 to 160 begins before the film and is cut to 0-60,
    // while one second more is refused. Game second 998.5 lies at 898.5 in the video, so its end
    // of 900.5 is cut to 900, and the caption rounds the time up to 16:39.
    const struct {
        const char *scene, *options, *expected;
    } cases[] = {
        {"{}", "{}", "02:00  Dragon 17-22"},
        {"{}", R"({"fullFight": true})", "02:00  Dragon 14-23"},
        {"{}", R"({"padBeforeSec": 0})", "02:00  Dragon 20-22"},
        {"{}", R"({"padBeforeSec": 31})", none},
        {"{}", R"({"padAfterSec": 25.5})", none},
        {"{}", R"({"clipWindows": [{"sceneId": "a", "startSec": 90, "endSec": 160}]})", "02:00  Dragon 0-60"},
        {"{}", R"({"clipWindows": [{"sceneId": "a", "startSec": 90, "endSec": 161}]})", none},
        {"{}", R"({"clipWindows": [{"sceneId": "a", "startSec": 120, "endSec": 110}]})", none},
        {"{}", R"({"clipWindows": [{"sceneId": "b", "startSec": 90, "endSec": 99}]})", "02:00  Dragon 17-22"},
        {R"({"game_time": "998.5", "type": "?"})", "{}", "16:39  Key moment 895.5-900"},
        {R"({"game_time": 99})", "{}", none},
        {R"({"video_duration_sec": 21})", "{}", none},
        {R"({"video_path": "scenes/other.mp4"})", "{}", none},
        {R"({"video_path": null})", "{}", none},
        {R"({"video_clock_segments": null})", "{}", none},
        {R"({"scene_id": "b"})", "{}", "montage_invalid_clips"},
    };
    // In the last case the options still ask for scene "a", so no scene matches and the cause is a
    // different one.
    for (const auto& each : cases)
        EXPECT_EQ(plan(scene(each.scene), options(each.options)), each.expected) << each.scene << each.options;
}

// A review with the same scene id replaces the type "dragon" in the caption. The anchor's part
// counts too: an actor makes an objective setup a kill, and a helper turns a kill or multikill
// into an assist but leaves a dragon as it is.
TEST_F(PlannedMontage, NamesASceneAsItsReviewDoes) {
    const struct {
        const char *reviewed, *expected;
    } cases[] = {
        {R"({"tag_code": "repeat_death"})", "Died in the same area"},
        {R"({"tag_code": "objective_setup", "anchor": {"part": "actor"}})", "Kill"},
        {R"({"tag_code": "kill", "anchor": {"part": "helper"}})", "Assist"},
        {R"({"tag_code": "multikill", "anchor": {"part": "helper"}})", "Assist"},
        {R"({"tag_code": "dragon", "anchor": {"part": "helper"}})", "Dragon"},
    };
    for (const auto& each : cases) {
        Json reviewed = parsed(each.reviewed);
        reviewed.set("scene_id", "a");
        EXPECT_EQ(plan(scene(), options(), Json::object({{"scenes", Json::array({std::move(reviewed)})}})),
                  fmt::format("02:00  {} 17-22", each.expected))
            << each.reviewed;
    }
}

// A teamfight at 600 takes 14 s before and 4 s after, a kill 12 s and 3 s. Events at 590 and 580
// together, or health that falls from 0.9 at 585 to 0.7 at 586, move the start back to 584. An
// event at 590 or 570 alone, or a fall at 593, leaves it at 586. A kill at 2 would start at -10
// and is cut to 0, and a time outside the match gives no stretch.
TEST(SceneClip, BeginsWithWhatLedToTheScene) {
    const struct {
        const char* name;
        double time;
        const char* kind;
        std::vector<double> events;
        std::vector<HealthPoint> health;
        GameStretch expected;
    } cases[] = {
        {"a fight", 600, "teamfight", {}, {}, {586, 604}},
        {"a kill", 600, "kill", {}, {}, {588, 603}},
        {"an event before", 600, "teamfight", {590, 580}, {}, {584, 604}},
        {"one just before", 600, "teamfight", {590}, {}, {586, 604}},
        {"one long before", 600, "teamfight", {570}, {}, {586, 604}},
        {"the first blow", 600, "teamfight", {}, {{586, 0.7}, {585, 0.9}}, {584, 604}},
        {"a late blow", 600, "teamfight", {}, {{592, 0.9}, {593, 0.7}}, {586, 604}},
        {"at the start", 2, "kill", {}, {}, {0, 5}},
        {"before it", -1, "kill", {}, {}, {}},
        {"after the end", 1811, "kill", {}, {}, {}},
    };
    for (const auto& each : cases) {
        const auto found = stretch_around_scene(each.time, each.kind, {0, 1800}, each.events, each.health);
        EXPECT_EQ(found.value_or(GameStretch()), each.expected) << each.name;
    }
}

struct RenderedMontage : testing::Test {
    Result<Json> render(const Scope& scope = Scope()) {
        return run_montage_job(scope, find_video_tools(scope).value(), job);
    }
    // Files count at any depth, directories do not. TMPDIR lies in the same folder, so a temporary
    // file left behind would show up here.
    std::set<std::string> files() const {
        std::set<std::string> found;
        for (const auto& entry : fs::recursive_directory_iterator(folder.path()))
            if (entry.is_regular_file()) found.insert(entry.path().filename());
        return found;
    }
    // Of the end of the video, as many as are different
    std::size_t last_pictures() const {
        // ffmpeg reads the last half second and prints a checksum for each picture. Lines of
        // stream 0 begin with "0," and end with the sum. The set drops equal sums, so an end that
        // stands still would give only one.
        const auto told = run_program(Scope().within(test::patience),
                                      {.path = "ffmpeg",
                                       .arguments = {"-loglevel", "error", "-sseof", "-0.5", "-i", job.file.string(),
                                                     "-an", "-f", "framemd5", "-"}});
        std::set<std::string> sums;
        for (const std::string_view line : split(told.value().output, '\n'))
            if (line.starts_with("0,")) sums.emplace(line.substr(line.rfind(' ')));
        return sums.size();
    }

    test::TemporaryFolder folder;
    test::Variable temporary{"TMPDIR", folder.path().string()};
    std::vector<double> progress;
    const fs::path film = folder.path() / "film.mp4";
    // The first caption has a percent sign, quotes and a colon, which have a meaning in ffmpeg's
    // filter text, and the second is not ASCII.
    MontageJob job{.clips = {{"100 % 'a':b", film, 1.3, 6.3}, {"团战", film, 7, 12}, {"c", film, 14.2, 19.21}},
                   .options = options(R"({"portrait": true, "crossfade": true, "blurChat": true,
                                          "blurChatBox": [0.02, 0.56, 0.27, 0.06]})"),
                   .file = folder.path() / "Videos/Tarnivel/montage.mp4",
                   .is_wanted = [] { return true; },
                   .report_progress = [this](double done) { progress.push_back(done); }};
};

TEST_F(RenderedMontage, JoinsClipsInTheirWholeLength) {
    test::make_recorded_video(film, 20, "testsrc2=s=1920x1080:r=60", 120);
    const auto video = render();
    ASSERT_TRUE(video) << video.error().text();
    const Json& picture = (*video)["streams"][0];
    EXPECT_EQ(picture["width"], Json(720));
    EXPECT_EQ(picture["height"], Json(1280));
    EXPECT_EQ((*video)["streams"][1]["codec_type"], Json("audio"));
    // The clips last 5 + 5 + 5.01 = 15.01 s, and two crossfades of about a quarter of a second
    // each bring that down to 14.5 within the tolerance.
    EXPECT_NEAR(json_f64_or_text((*video)["format"]["duration"]).value(), 14.5, 0.05);
    EXPECT_GE(last_pictures(), 14u) << "it moves to the end";
    EXPECT_EQ(files(), (std::set<std::string>{"film.mp4", "montage.mp4"}));
    EXPECT_EQ(progress.front(), 0);
    EXPECT_EQ(progress.back(), 1);
    EXPECT_TRUE(std::ranges::is_sorted(progress));

    // Without a crossfade the lengths just add up, 1 + 1.5 = 2.5 s, and a muted video has only its
    // picture stream.
    job.clips = {{"", film, 1, 2}, {"", film, 3, 4.5}};
    job.options = options(R"({"mute": true, "showCaption": false})");
    const auto silent = render();
    ASSERT_TRUE(silent) << silent.error().text();
    EXPECT_EQ((*silent)["streams"].size(), 1u);
    EXPECT_NEAR(json_f64_or_text((*silent)["format"]["duration"]).value(), 2.5, 0.05);
}

TEST_F(RenderedMontage, LeavesNothingWhenItIsCancelled) {
    test::make_recorded_video(film, 20);
    const std::set<std::string> before = files();
    Cancellable work{Scope()};
    // The first report of progress cancels the scope while the job is at work. The call after it
    // begins with the scope already cancelled, and finds its tools under a fresh one so that only
    // the job meets the cancellation.
    job.report_progress = [&](double) { work.cancel(); };
    EXPECT_EQ(render(work.scope()).error().cause(), "montage_cancelled");
    EXPECT_EQ(run_montage_job(work.scope(), find_video_tools(Scope()).value(), job).error().cause(),
              "montage_cancelled");
    job.report_progress = [](double) {};
    int asked = 0;
    job.is_wanted = [&] { return ++asked < 2; };
    EXPECT_EQ(render().error().cause(), "montage_cancelled") << "another player has sat down";
    // The answer is no as soon as the folder for the finished video exists.
    job.is_wanted = [&] { return !fs::exists(job.file.parent_path()); };
    EXPECT_EQ(render().error().cause(), "montage_cancelled") << "just before it would be there";
    EXPECT_EQ(files(), before);
}

// No film is made here, so the refusal has to come from the list alone. Clips of 0.9 s and 60.5 s
// are out of range, as is a start before 0. Thirteen clips are refused although they last only 65
// s, and seven of 55 s for their 385 s.
TEST_F(RenderedMontage, RefusesWhatIsTooLongOrTooShort) {
    const std::vector<MontageClip> cases[] = {{},
                                              {{"", film, 0, 0.9}},
                                              {{"", film, 0, 60.5}},
                                              {{"", film, -1, 5}},
                                              std::vector<MontageClip>(13, {"", film, 0, 5}),
                                              std::vector<MontageClip>(7, {"", film, 0, 55})};
    for (const auto& clips : cases) {
        job.clips = clips;
        EXPECT_EQ(render().error().cause(), "montage_invalid_clips") << clips.size();
    }
}

}
}
