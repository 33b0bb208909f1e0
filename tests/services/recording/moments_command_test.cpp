/*
 * Checks the requests by which a page lists moments, makes their missing clips and deletes them.
 * Each test starts after a match with one pending moment, its pack and the player's consent in
 * place. A request passes through moments_command() as JSON, and its answer or error code is
 * compared as text. A page asks for the next moment, renders it and hands the video back with
 * "finish", which stores the clip and uses up the pack.
 */
#include "services/recording/moments/moments_command.hpp"
#include "running_recorder.hpp"
#include "services/recording/moments/moment_store.hpp"
#include "services/recording/moments/moments_owner.hpp"
#include "support/recording/made_video.hpp"

namespace tarnivel::recording {
namespace {

// A player after his match, with a moment that waits for its clip
struct MomentsCommand : RunningRecorder {
    // The members are ready before this body runs, so the moments folder and the owner can be used
    // here. The manifest takes its values from `moment` and the current account, as the video
    // counts as the player's own only if they agree.
    MomentsCommand() {
        end_match();
        fs::create_directories(root());
        const fs::path session = root() / moment.session;
        const Json manifest = Json::object({{"lifecycleStatus", "finished"},
                                            {"gameId", moment.game},
                                            {"sessionId", moment.session},
                                            {"startedAtUnixMs", moment.date},
                                            {"accountKey", account},
                                            {"userScopeKey", user}});
        // EXPECT rather than ASSERT, because a fatal assertion returns from its function in a way
        // that a constructor doesn't allow.
        EXPECT_TRUE(replace_json(session / session_files::manifest, manifest));
        EXPECT_TRUE(replace_file(session / "scenes" / playback_file_name, "video"));
        EXPECT_TRUE(save_moment({moments, moment}));
        // The only audio entry has no speech, which decides later which tracks a finished clip may
        // claim.
        EXPECT_TRUE(write_moment_tracks_pack(
            moments, moment, parsed(R"({"frames": [{"at": 1}], "images": ["x"], "audio": [{"speech": false}]})")));
        agree();
    }

    // Consent is stored as a number: 0 means that the player doesn't want clips, and the default
    // of 1 lies before the moment's date of 1000.
    void agree(std::uint64_t since = 1) {
        ASSERT_TRUE(settings.commit_setting_value(moments_consent_setting(owner), since));
    }
    Result<Json> ask(const std::string& request) {
        Json asked = parsed(request);
        // The digest can't be written into a fixed request, so "mine" stands for it. Any other
        // scope, or none, is passed on as it is to test the refusal.
        if (asked["scope"].as_text() == "mine") asked.set("scope", owner);
        return moments_command(recorder(), asked, Scope());
    }
    // Puts answers and errors into one text. "null" is therefore a successful answer with nothing
    // in it, whereas a code such as "moments_scope" is an error.
    std::string code(const std::string& request) {
        const auto answer = ask(request);
        return answer ? answer->to_text() : answer.error().text();
    }
    std::string finish(int tracks, const std::string& file, const std::string& format = "webm") {
        const auto answer = moments_command(recorder(),
                                            Json::object({{"action", "finish"},
                                                          {"scope", owner},
                                                          {"id", moment.id},
                                                          {"tracks", tracks},
                                                          {"format", format},
                                                          {"video", to_base64(file)}}),
                                            Scope());
        return answer ? answer->to_text() : answer.error().text();
    }
    // Just enough of a WebM to be recognised: four header bytes, the word "webm" at offset
    // `kind_at`, and 4000 bytes of filling. `kind_at` must be at least 4, as the unsigned
    // subtraction would wrap round below that.
    static std::string webm(std::size_t kind_at = 24) {
        return "\x1A\x45\xDF\xA3" + std::string(kind_at - 4, '.') + "webm" + std::string(4000, '.');
    }

    const Moment moment{.id = std::string(32, 'a'),
                        .session = "game_7001_razu_razerudu",
                        .game = 7001,
                        .date = 1000,
                        .at = 65'000,
                        .start = 120,
                        .end = 132,
                        .kind = "cover",
                        .pending = true};
    const std::string account = settings::current_account_key(), user = settings::current_user_scope_key();
    const std::string owner = moments_owner_digest(account, user);
    const fs::path moments = [this] {
        fs::create_directories(root());
        return moments_directory(root(), owner, MissingFolder::create).value();
    }();
};

TEST_F(MomentsCommand, APageMakesTheClipThatIsMissing) {
    const Json next = ask(R"({"action": "next"})").value();
    EXPECT_EQ(next["scope"], Json(owner));
    EXPECT_EQ(next["item"]["start"], Json(120.0));
    EXPECT_EQ(next["pack"]["images"][0], Json("x"));
    // The page can name moments to pass over. With the only one skipped, nothing is left to do.
    EXPECT_EQ(code(R"({"action": "next", "skip": [")" + moment.id + R"("]})"), "null");
    EXPECT_EQ(code(R"({"action": "current", "scope": "mine", "id": ")" + moment.id + R"("})"), "true");
    EXPECT_EQ(code(R"({"action": "current", "id": ")" + moment.id + R"("})"), "moments_scope");

    struct Case {
        const char* name;
        int tracks;
        std::string file, format = "webm";
    };
    // All are tried on the same moment, so a refusal must leave it pending with its pack. The
    // value 5 is 1 + 4 and claims a spoken line, but the pack has no speech; 8 is beyond the known
    // tracks.
    const Case refused[] = {{"nothing shown", 0, webm()},
                            {"unknown tracks", 8, webm()},
                            {"a line that nobody spoke", 5, webm()},
                            {"too short", 3, webm().substr(0, 1500)},
                            {"another kind of file", 3, std::string(4000, '.')},
                            {"its kind stands too late", 3, webm(125)},
                            {"no MP4", 3, webm(), "mp4"}};
    for (const Case& c : refused) EXPECT_EQ(finish(c.tracks, c.file, c.format), "moments_export") << c.name;
    EXPECT_EQ(ask(R"({"action": "list"})").value()["items"][0]["pending"], Json(true)) << "it still waits";

    // The word "webm" may begin at offset 124 at the latest, so that it ends within the first 128
    // bytes. Offset 125 was refused above.
    EXPECT_EQ(finish(3, webm(124)), "true");
    const Json item = ask(R"({"action": "list"})").value()["items"][0];
    EXPECT_EQ(item["saved"], Json(true));
    EXPECT_EQ(item["tracks"], Json(3));
    EXPECT_EQ(item["format"], Json("WebM"));
    EXPECT_TRUE(text_of(item["url"]).ends_with(moment.id + ".webm"));
    // The pack is removed once the clip is stored, which leaves two files.
    EXPECT_EQ(std::distance(fs::directory_iterator(moments), {}), 2) << "the record and its clip";
    EXPECT_EQ(finish(3, webm()), "null") << "it was made already";
}

TEST_F(MomentsCommand, AnMp4MustBeAsLongAsItsMoment) {
    const fs::path video = folder.path() / "clip.mp4";
    // 12 seconds is the moment's own length, 132 - 120. A real video is needed here, while the
    // WebM cases get by with filling.
    test::make_recorded_video(video, 12, "testsrc=s=320x180:r=25");
    EXPECT_EQ(finish(3, read_file(video).value(), "mp4"), "true");
    EXPECT_TRUE(fs::exists(moments / ("Tarnivel-01m05s-" + moment.id + ".mp4")));
}

TEST_F(MomentsCommand, ClipsWaitWhileAMatchIsPlayed) {
    begin_match(7002);
    EXPECT_EQ(code(R"({"action": "next"})"), "null");
    // A clip that arrives during a match is turned down with null rather than an error, and the
    // moment isn't used up.
    EXPECT_EQ(finish(3, webm()), "null");
    end_match();
    // The match is over by now, so only the withdrawn consent can be the reason for the null that
    // follows.
    agree(0);
    EXPECT_EQ(code(R"({"action": "next"})"), "null") << "he doesn't want any";
}

TEST_F(MomentsCommand, RefusesWhatDoesntFit) {
    // The order of the checks shows in the first three: an action that isn't text is refused
    // before the scope is looked at, but an unknown name only after it. Switching on by "enable"
    // alone is refused for lack of consent. The long id is that of the fixture's moment, which
    // exists but has no clip yet.
    const std::pair<const char*, const char*> cases[] = {
        {R"({"action": "List"})", "moments_scope"},
        {R"({"action": "List", "scope": "mine"})", "moments_action"},
        {R"({"action": 1})", "moments_action"},
        {R"({"action": "list", "scope": "another"})", "moments_scope"},
        {R"({"action": "enable", "scope": "mine", "enabled": "true"})", "moments_action"},
        {R"({"action": "enable", "scope": "mine", "enabled": true})", "moments_consent"},
        {R"({"action": "delete", "scope": "mine", "id": "b"})", "moments_missing"},
        {R"({"action": "copy", "scope": "mine", "id": "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa"})", "moments_missing"},
        {R"({"action": "share", "scope": "mine", "id": "aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa"})", "moments_missing"},
    };
    for (const auto& [request, expected] : cases) EXPECT_EQ(code(request), expected) << request;
    // Stands last because the requests above need an account that is logged in.
    settings::set_current_account_puuid("");
    EXPECT_EQ(code(R"({"action": "list"})"), "moments_login");
}

TEST_F(MomentsCommand, DeletingLeavesNothing) {
    EXPECT_EQ(finish(1, webm()), "true");
    // The answer to a deletion is the list that remains, so a page needn't ask again.
    const Json left = ask(R"({"action": "delete", "scope": "mine", "id": ")" + moment.id + R"("})").value();
    EXPECT_TRUE(left["items"].empty());
    EXPECT_TRUE(fs::is_empty(moments));
}

TEST_F(MomentsCommand, AClipIsShownInItsFolder) {
    const fs::path written = folder.path() / "journal";
    // Set before the request, since the test reads from this file what the system was asked to
    // show.
    const test::Variable journal("TARNIVEL_SYSTEM_JOURNAL", written.string());
    EXPECT_EQ(finish(1, webm()), "true");
    ASSERT_TRUE(ask(R"({"action": "folder", "scope": "mine", "id": ")" + moment.id + R"("})"));
    EXPECT_TRUE(read_file(written).value().contains(moment.id + ".webm"));
}

TEST_F(MomentsCommand, SwitchingOffKeepsTheMoments) {
    const Json off = ask(R"({"action": "enable", "scope": "mine", "enabled": false})").value();
    EXPECT_EQ(off["enabled"], Json(false));
    // The moment is still listed after switching off; only the making of clips depends on consent.
    EXPECT_EQ(off["items"].items().size(), 1u);
    EXPECT_EQ(code(R"({"action": "intro"})"), "null") << "he has decided already";
}

}
}
