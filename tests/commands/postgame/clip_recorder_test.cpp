/*
 * Checks the way from a replay to a video file: whether a WebM file can be played, which file in a
 * clip folder is the recording, how the recorder is followed to its end, and how the replay is put
 * back afterwards. Small files are built byte by byte, and two HTTP clients stand in for the game.
 * The recorder runs in its own thread on a clock moved by hand, so the outcome depends on what the
 * game says and not on the speed of the machine.
 */
#include "commands/postgame/clips/clip_recorder.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "commands/postgame/clips/replay_game.hpp"
#include "commands/postgame/clips/webm_container.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::commands {
namespace {

// An element of a WebM file, with its size in one byte
std::string element(std::string_view id, std::string_view content) {
    // The highest bit marks a size of one byte, which leaves seven bits for the number. The
    // content must stay below 127 bytes, because 0xFF means an unknown size.
    return fmt::format("{}{}{}", id, static_cast<char>(0x80 | content.size()), content);
}
// The zeros need the constructor with a count, since a literal would end at the first of them.
const std::string header = "\x1A\x45\xDF\xA3", type = "\x42\x82", segment = "\x18\x53\x80\x67",
                  tracks = "\x16\x54\xAE\x6B", cluster = "\x1F\x43\xB6\x75", unused(20, '\0');
std::string head(std::string_view document_type) { return element(header, element(type, document_type)); }
// Kind 1 is a picture track and kind 2 is sound, written as a raw byte and not as a digit.
std::string track(char kind) { return element(tracks, element("\xAE", element("\x83", std::string(1, kind)))); }
std::string block(std::string_view content) { return element(cluster, element("\xA3", content)); }
// It takes 10 + 11 + 22 = 43 bytes, so it still fits into a segment whose size is one byte.
const std::string video = track(1) + block("data") + element("\xEC", unused);

TEST(WebmContainer, KnowsWhatCanBePlayed) {
    // Unknown elements before the segment are skipped, and a segment of unknown size reaches to
    // the end of the file. A second segment is refused, as is a block of three bytes, while four
    // are enough. The whole file has 60 bytes, so after a cut at 40 the segment promises more than
    // there is.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"a video", head("webm") + element(segment, video), ""},
        {"something before it", head("webm") + element("\xEC", unused) + element(segment, video), ""},
        {"of unknown size", head("webm") + segment + "\xFF" + video, ""},
        {"another kind of file", head("matroska") + element(segment, video), "replay_video_output_invalid"},
        {"twice", head("webm") + element(segment, video) + element(segment, video), "replay_video_output_invalid"},
        {"sound alone", head("webm") + element(segment, track(2) + block("data") + element("\xEC", unused)),
         "replay_video_output_invalid"},
        {"no picture", head("webm") + element(segment, track(1) + element("\xEC", unused)),
         "replay_video_output_invalid"},
        {"a picture without content",
         head("webm") + element(segment, track(1) + block("dat") + element("\xEC", unused)),
         "replay_video_output_invalid"},
        {"cut off", (head("webm") + element(segment, video)).substr(0, 40), "replay_video_output_invalid"},
        {"nearly nothing", "webm", "replay_video_output_invalid"},
    };
    const test::TemporaryFolder folder;
    for (const auto& [name, content, failure] : cases) {
        const auto checked = check_webm_container(folder.write("video.webm", content));
        EXPECT_EQ(checked ? "" : checked.error().text(), failure) << name;
        // A file that passes gives its size. For a failure the expected size is filled in, so this
        // line then proves nothing and the one above decides.
        EXPECT_EQ(checked.value_or(static_cast<std::int64_t>(content.size())), content.size()) << name;
    }
    EXPECT_EQ(check_webm_container(folder.path() / "none.webm").error().text(), "replay_video_output_missing");
}

TEST(RecordedClip, IsFoundInItsFolderAlone) {
    const test::TemporaryFolder place;
    const test::Variable drives("TARNIVEL_DRIVES", (place.path() / "drives").string());
    fs::create_directories(place.path() / "drives");
    // The drive C leads back to this folder, so a Windows path from the game can be resolved here.
    fs::create_directory_symlink(place.path(), place.path() / "drives/c:");
    place.write("other/video.webm", "x");
    place.write("clip/b/0000.webm", "x");
    place.write("clip/a/0001.WEBM", "x");
    place.write("clip/a/notes.txt", "x");
    place.write("clip/c/1/2/3/deep.webm", "x");
    place.write("empty/notes.txt", "x");
    // The link lies inside the clip folder but leads out of it, so the place has to be judged
    // after links are resolved.
    fs::create_symlink(place.path() / "other/video.webm", place.path() / "clip/z.webm");
    // The told path may be empty, absolute, relative, padded with blanks or written in another
    // case. If it names nothing that exists, as "a/not_there_yet", the video beside it is taken.
    // Without a path the choice is b/0000.webm, though folder a comes first in the alphabet. A
    // folder without a video and a folder that doesn't exist fail with different errors.
    const std::tuple<const char*, std::string, const char*> cases[] = {
        {"clip", "", "clip/b/0000.webm"},
        {"clip", (place.path() / "clip").string(), "clip/b/0000.webm"},
        {"clip", " a\\0001.WEBM ", "clip/a/0001.WEBM"},
        {"clip", "C:\\clip\\a\\0001.webm", "clip/a/0001.WEBM"},
        {"clip", "a/not_there_yet", "clip/a/0001.WEBM"},
        {"clip", (place.path() / "other/video.webm").string(), "replay_recording_output_outside_clip"},
        {"clip", "..\\other", "replay_recording_output_outside_clip"},
        {"clip", "z.webm", "replay_recording_output_outside_clip"},
        {"clip/c", "", "clip/c/1/2/3/deep.webm"},
        {"empty", "", "replay_video_output_missing"},
        {"none", "", "replay_recording_output_missing"},
    };
    for (const auto& [folder, told, expected] : cases) {
        const auto found = find_recorded_video(place.path() / folder, told);
        EXPECT_EQ(found ? found->lexically_relative(fs::canonical(place.path())).string() : found.error().text(),
                  expected)
            << folder << " " << told;
    }
}

// The game: it goes where it is told, and its recorder says one thing after the other.
class Game final : public HttpClient {
public:
    Game(fs::path folder, Json says) : folder_(std::move(folder)), says_(std::move(says)) {}
    // Counts the orders to record and also tells whether the recorder has anything to say yet.
    int orders = 0;

private:
    Result<HttpResponse> exchange(const Scope&, std::shared_ptr<const HttpRequest> request) override {
        const bool is_recorder = request->url.ends_with("/replay/recording");
        Json answer = Json::object();
        // The increment is reached only for a POST to the recorder and is never zero there, so it
        // doesn't affect the choice. The video is written at once with the order. Any other POST
        // becomes the place that later questions get back, and the recorder's last saying is
        // repeated when the list is used up.
        if (request->method == "POST" && is_recorder && ++orders)
            replace_file(folder_ / "1.webm", head("webm") + element(segment, video)).value();
        else if (request->method == "POST")
            place_ = parsed(request->body);
        else if (!is_recorder)
            answer = place_;
        else if (orders)
            answer = says_[std::min(next_++, says_.size() - 1)];
        return HttpResponse{.status = 200, .body = answer.to_text()};
    }

    const fs::path folder_;
    const Json says_;
    Json place_;
    std::size_t next_ = 0;
};

// In the seconds from 100 to 130 of the match. A number stands for the recorder at that second, a text for one that has
// stopped there.
std::string film(std::string_view recorder) {
    const test::TemporaryFolder folder;
    ManualClock clock;
    Json says = Json::array();
    const Json times = parsed(recorder);
    // The time is passed on as it stands, so a stopped recorder gives it as text or null. The
    // height is text as well, and the rate is not a whole number.
    for (const Json& time : times.items())
        says.push(Json::object({{"recording", time.is_number()},
                                {"currentTime", time},
                                {"width", 1280},
                                {"height", "720"},
                                {"framesPerSecond", 29.995},
                                {"codec", "WEBM"},
                                {"startTime", 100.2},
                                {"endTime", 130}}));
    Game game(folder.path(), std::move(says));
    const settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument());
    const auto api = live_client::ReplayApi::open(game, settings).value();
    // Filled in by the thread and read only after it is joined, as is the shown share; the flag
    // alone is read meanwhile and is therefore atomic.
    Result<FilmedClip> filmed = fail("");
    double shown = 0;
    std::atomic<bool> ended = false;
    std::jthread recording([&] {
        filmed = ClipRecorder(api, {100, 130}).film(Scope(clock), folder.path(), [&](double share) {
            // The progress told to the caller must not go back.
            EXPECT_GE(share, shown) << recorder;
            shown = share;
        });
        ended = true;
        static_cast<void>(Scope(clock).sleep(1h));  // so that somebody always sleeps in the end
    });
    while (!ended) {  // the time of a busy machine doesn't count
        // The clock moves on only when the recorder sleeps, so no time passes while it works. If
        // it ends during this wait, its last long sleep still lets the wait succeed.
        EXPECT_TRUE(clock.wait_for_sleepers(1));
        clock.advance(250ms);
    }
    // The thread is surely in its last sleep now, and the full hour wakes it so that it can be
    // joined.
    EXPECT_TRUE(clock.wait_for_sleepers(1));
    clock.advance(1h);
    recording.join();
    return filmed ? fmt::format("{} {}", filmed->reached, shown) : filmed.error().text();
}

TEST(ClipRecorder, FollowsTheGamesRecorderToItsEnd) {
    // The clip runs from 100 to 130, so a stop at 129 is accepted with a share of 29 / 30, but one
    // at 116 is incomplete. A useless last time, zero or null, leaves the one before it in force.
    // Times of 97.9 and 132.1 lie just over two seconds outside the clip. A list that ends with a
    // number repeats it for good and so runs into the timeout.
    const std::pair<const char*, const char*> cases[] = {
        {R"([100, 115.5, 129, "130"])", "130 1"},
        {R"(["0", "0", "0", 100, 129, "130"])", "130 1"},  // it needs a moment to begin
        {R"([100, 129, "0"])", "129 0.9666666666666667"},  // back at zero, which is no place in the clip
        {R"([100, 129, null])", "129 0.9666666666666667"},
        {R"([100, 115, "116"])", "replay_recording_incomplete"},
        {R"(["0"])", "replay_recording_never_started"},
        {R"([100, 120, 119])", "replay_recording_time_regressed"},
        {R"([97.9])", "replay_recording_time_out_of_range"},
        {R"([100, 132.1])", "replay_recording_time_out_of_range"},
        {R"([100, 129])", "replay_recording_timeout"},  // it never ends
    };
    for (const auto& [recorder, expected] : cases) EXPECT_EQ(film(recorder), expected) << recorder;
}

// Its camera follows somebody, who is in another place at each moment of the match.
class FollowingReplay final : public HttpClient {
public:
    Json playback = parsed(R"({"paused": true, "time": 800, "speed": 1})"),
         view = parsed(R"({"cameraAttached": true, "fogOfWar": false})");

    // The camera's place is always computed from the playback time, whatever place was last sent,
    // so it is right again only when the time is.
    Json shown() const {
        Json now = view;
        now.set("cameraPosition", Json::object({{"x", playback["time"]}}));
        return now;
    }

private:
    Result<HttpResponse> exchange(const Scope&, std::shared_ptr<const HttpRequest> request) override {
        const bool is_playback = request->url.ends_with("/replay/playback");
        // An order to the recorder changes neither of the two; any other POST replaces the whole
        // of what it addresses.
        if (request->method == "POST" && !request->url.ends_with("/replay/recording"))
            (is_playback ? playback : view) = parsed(request->body);
        Json answer = is_playback ? playback : shown();
        answer.set("recording", false);
        return HttpResponse{.status = 200, .body = answer.to_text()};
    }
};

TEST(ReplayGame, IsLeftAsItWasThoughItsCameraMoves) {
    const test::TemporaryFolder folder;
    const settings::Settings settings(folder.path() / "settings.json", settings::SettingsDocument());
    FollowingReplay replay;
    // The state is taken at second 800, before the replay is moved and its camera detached below.
    const ReplayState before{.process = 1, .playback = replay.playback, .render = replay.shown()};
    replay.playback = parsed(R"({"paused": false, "time": 172.5, "speed": 1})");
    replay.view.set("cameraAttached", false);
    const ReplayGame game(live_client::ReplayApi::open(replay, settings).value(), 7001);
    EXPECT_TRUE(game.restore(Scope(), before));
    EXPECT_EQ(replay.playback["time"].as_f64(), 800);
    // Equality needs both the attached camera and the time of 800, from which the camera's place
    // follows.
    EXPECT_EQ(replay.shown(), before.render);
}

}
}
