/*
 * Checks that a reminder in a match becomes a clip showing it as the player saw and heard it. The
 * first test starts from files laid down in advance, a recorded match, a pending moment and the
 * reminder's pictures and sound, and lets the program make the clip, which is then measured by
 * colour and loudness. The second covers the step before that: a match is being filmed, a reminder
 * comes, and the page must hand its picture and sound to the program. Both store the player's
 * consent in the settings before the start.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "platform/recorder/mp4_validation.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/settings/account_identity.hpp"
#include "support/game_window/scripted_game_window.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/recording/made_video.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::test {
namespace {

using recording::Moment;

// A player whose last match left a moment: its reminder stood in red at the top, and rang at 1500 Hz.
struct Moments : CoachedMatch {
    // All of this is on disk before a test starts the program, which then finds the moment
    // waiting.
    Moments() {
        const fs::path root = profile.data_folder() / "data/raw", session = root / moment.session;
        const Json manifest = Json::object({{"lifecycleStatus", "finished"},
                                            {"gameId", moment.game},
                                            {"sessionId", moment.session},
                                            {"startedAtUnixMs", moment.date},
                                            {"accountKey", account},
                                            {"userScopeKey", user}});
        EXPECT_TRUE(replace_json(session / recording::session_files::manifest, manifest));
        fs::create_directories(session / "scenes");
        // Its recorder was killed: the index is the one that the program adds.
        const fs::path video = session / "scenes" / recording::playback_file_name;
        // 40 seconds long, so the moment from 20.5 to 32.5 lies well inside.
        make_recorded_video(video, 40, "color=blue:s=640x360:r=30");
        cut_off(video);
        EXPECT_TRUE(recorder::validate_and_repair_playback_mp4(video));
        clips = *recording::moments_directory(root, owner, recording::MissingFolder::create);
        // The pack is written before the moment that needs it is saved.
        EXPECT_TRUE(recording::write_moment_tracks_pack(clips, moment, reminder()));
        EXPECT_TRUE(recording::save_moment({clips, moment}));
    }

    Json reminder() const {
        // Each file is made by ffmpeg in the test's folder and handed over as base64. One that
        // can't be read becomes an empty string.
        const auto made = [&](const char* name, std::vector<std::string> arguments) {
            const fs::path file = folder.path() / name;
            arguments.push_back(file.string());
            made_by_ffmpeg(std::move(arguments));
            return to_base64(read_file(file).value_or(""));
        };
        const std::string look =
            made("look.png", {"-f", "lavfi", "-i", "color=red@0.9:s=400x80,format=rgba", "-frames:v", "1"});
        const std::string sound = made("sound.webm", {"-f", "lavfi", "-i", "sine=f=1500:d=1", "-c:a", "libopus"});
        Json frames = Json::array();
        // Nine frames, at 2, 2.35 and so on up to 4.8, as the next would be at 5.15. They all use
        // the one picture with index 0.
        for (double at = 2; at < 5; at += 0.35)
            frames.push(Json::object({{"at", at}, {"rect", Json::array({0.3, 0.05, 0.4, 0.1})}, {"image", 0}}));
        return Json::object(
            {{"frames", std::move(frames)},
             {"images", Json::array({look})},
             {"audio", Json::array({Json::object({{"at", 2.0}, {"data", sound}, {"volume", 0.5}, {"speech", false}})})},
             {"gameAudio", true}});
    }

    // It lasts 32.5 - 20.5 = 12 seconds, the length that the page's video must have in the end.
    const Moment moment{.id = std::string(32, 'a'),
                        .session = "game_7001_razu_razerudu",
                        .game = 7001,
                        .date = 1000,
                        .at = 65'000,
                        .start = 20.5,
                        .end = 32.5,
                        .kind = "cover",
                        .pending = true};
    const std::string account = settings::account_key_for_puuid("p-1");
    const std::string user = settings::user_scope_key_for_identity("lena");
    // Made from the two members above, so it has to stay declared after them.
    const std::string owner = recording::moments_owner_digest(account, user);
    fs::path clips;
};

// How loud a tone is in the half second from there, as the mean of its samples' sizes
double loudness(const fs::path& clip, const char* second, int hertz) {
    // Half a second as one channel of raw 16-bit samples, with only a band of 50 Hz around the
    // tone let through. That way the reminder's 1500 Hz and the match's 440 Hz can be measured
    // apart in the same clip.
    const std::string samples =
        made_by_ffmpeg({"-ss", second, "-t", "0.5", "-i", clip.string(), "-vn", "-ac", "1", "-af",
                        fmt::format("bandpass=f={}:width_type=h:w=50", hertz), "-f", "s16le", "-"});
    double sum = 0;
    // Two bytes make a sample, the low one first: 0x10 and 0xFF give 0xFF10, which is -240 and
    // counts as 240. The low byte must be unsigned, or its sign would overwrite the high one. A
    // single byte left at the end is ignored.
    for (std::size_t at = 0; at + 1 < samples.size(); at += 2)
        sum += std::abs(static_cast<std::int16_t>(static_cast<unsigned char>(samples[at]) | (samples[at + 1] << 8)));
    // Without samples the result is 0, not a division by zero.
    return sum / std::max<double>(1, static_cast<double>(samples.size()) / 2);
}

TEST_F(Moments, AClipShowsTheReminderAsItWasSeenAndHeard) {
    // The setting's name holds the owner's digest, so the consent belongs to the player whose
    // moment was stored.
    StartedProgram program = start(Json::object({{recording::moments_consent_setting(owner), 1}}));
    program.wait_for("main_ready");
    const fs::path clip = clips / (moment.id + ".webm");
    // The pack's disappearance is the sign to wait for; the clip's file alone might be there
    // before it is complete.
    const auto is_done = [&] { return !fs::exists(recording::moment_tracks_pack_path(clips, moment)); };
    ASSERT_TRUE(eventually(is_done));
    ASSERT_TRUE(fs::exists(clip));

    // Times count from the clip's start: 3.5 lies between the frames at 2 and 4.8, and 8 is long
    // after them.
    const auto during = colour(clip, 3.5), after = colour(clip, 8);
    ASSERT_EQ(during.size(), 3u);
    ASSERT_EQ(after.size(), 3u);
    EXPECT_GT(during[0], 150) << "the reminder's red";
    EXPECT_LT(after[0], 50);
    EXPECT_GT(after[2], 150) << "the match's blue";
    // Measured from 2.3 to 2.8, inside the tone's second. It is compared with a later stretch and
    // not with silence, as the filter may let a little of the match's sound through.
    EXPECT_GT(loudness(clip, "2.3", 1500), 10 * loudness(clip, "6", 1500)) << "its sound";
    EXPECT_GT(loudness(clip, "6", 440), 100) << "the match's own sound";

    const Json request = Json::object({{"payload", Json::object({{"op", "reminder_moments"}, {"action", "list"}})}});
    const Json item = program.invoke("main", "coach_voice_control", request)["items"][0];
    EXPECT_EQ(item["saved"], Json(true)) << item.to_text();
    EXPECT_EQ(item["tracks"], Json(3));

    program.evaluate("main", "location.hash = '/matches/moments'");
    const Json length = program.wait_until("main", "document.querySelector('video')?.duration || null");
    EXPECT_NEAR(length.as_f64().value_or(0), 12, 0.2) << "the page plays it";
}

// It uses the plain match fixture, so no moment or recording lies there beforehand.
TEST_F(CoachedMatch, AReminderOfARecordedMatchIsKeptAsItIsSeenAndHeard) {
    const std::string owner = recording::moments_owner_digest(settings::account_key_for_puuid("p-1"),
                                                              settings::user_scope_key_for_identity("lena"));
    Json settings = reminder_settings(stored_rule("r1", R"({"sound": "ding", "showText": true, "speak": false})"),
                                      R"({"activeVisualConfig": {"coachVoiceEnabled": true, "volume": 50}})");
    // The same identity as in Moments, since the consent is looked up by the owner's digest.
    settings.set(recording::moments_consent_setting(owner), 1);
    StartedProgram program = start(settings);
    program.wait_for_main_window();
    const Json chosen = Json::object({{"quality", "480p20"},
                                      {"audioEnabled", false},
                                      {"directory", (folder.path() / "Tarnivel").string()},
                                      {"autoCleanup", true},
                                      {"maxStorageGiB", 20}});
    program.invoke("main", "recording_save_setup",
                   Json::object({{"payload", Json::object({{"preferences", chosen}, {"enabled", true}})}}));

    setenv("DISPLAY", display.name().c_str(), 1);
    const ScriptedGameWindow window(Bounds{0, 0, 1280, 720}, display.name());
    begin_match();
    play(story_at(200));
    // Filming has to run before the story moves on to the reminder, so the test stays at second
    // 200 until the state says so.
    ASSERT_TRUE(
        eventually([&] { return program.invoke("main", "recording_get_state")["status"].as_text() == "recording"; }));
    // What the page asks and is answered; its own functions can't be replaced.
    program.wait_until("overlay-main", R"((() => {
        if (window.taken || !window.webkit) return window.taken;
        window.taken = [];
        const channel = Object.getPrototypeOf(webkit.messageHandlers.tarnivel);
        const { postMessage } = channel;
        channel.postMessage = async function (...asked) {
            const answer = await postMessage.apply(this, asked);
            const said = JSON.stringify(asked);
            const isTaken = said.includes("reminder_capture") && String(answer).endsWith("true");
            if (isTaken) taken.push(said.includes("tick") ? "picture" : said.includes("elapsed") ? "sound" : "");
            return answer;
        };
        return taken;
    })())");
    // The page's postMessage is wrapped by now, so no capture that this step sets off can go
    // unnoticed. An empty list already ends the wait above, as an array counts as true in
    // JavaScript.
    play(story_at(301));
    // Only a capture whose answer ends in "true" was noted: as "picture" if the request has "tick"
    // in it, else as "sound" if it has "elapsed". Both must have been accepted.
    program.wait_until("overlay-main", "taken.includes('picture') && taken.includes('sound')");
}

}
}
