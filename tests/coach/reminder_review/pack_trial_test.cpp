/*
 * Checks how a pack of reminders, or a single rule, is tried on matches already recorded. The
 * fixture signs a player in, points the data folder to a temporary one and writes recordings
 * there, which the trial then finds by itself. The account is global state and is read both when a
 * recording is written and when it is tried, so it must be set before either. A clock that acts at
 * a chosen look lets a test interfere in the middle of a trial.
 */
#include "coach/reminder_review/pack_trial.hpp"
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminder_review/practice_trial.hpp"
#include "coach/reminder_review/recorded_story.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/session/recording_session.hpp"
#include "services/settings/account_identity.hpp"
#include "support/stored_reminders.hpp"

namespace tarnivel::coach {
namespace {

// Each look at the clock counts, and at one of them something happens.
struct EventfulClock : ManualClock {
    TimePoint now() const override {
        // The count starts at 1, so with the default of 0 nothing happens and the empty function
        // isn't called. The event comes before the time is read, so this same look already sees a
        // clock that was moved forward.
        if (++looks == at) happens();
        return ManualClock::now();
    }
    // It can change although now() is const, as the interface demands.
    mutable std::atomic<int> looks = 0;
    int at = 0;
    std::function<void()> happens;
};

struct PackTrial : testing::Test {
    // Members are ready before this body runs, so the data folder is already the temporary one
    // when the account is set.
    PackTrial() {
        settings::set_current_user_scope("lena");
        settings::set_current_account_puuid("p");
    }
    // Scope and account outlive the fixture, so they are cleared for the tests that follow.
    ~PackTrial() override {
        settings::set_current_account_puuid("");
        settings::set_current_user_scope("");
    }

    // The story from 4:40 to 5:40
    void record(std::int64_t game_id, const char* manifest_changes = "{}", const char* sample_changes = "{}") const {
        const std::string id = fmt::format("game_{}", game_id) + std::string(recording::session_suffix);
        const fs::path recording = recording::recording_raw_root().value() / id;
        // The start time follows the id, so a higher number is a newer match. The owner is whoever
        // is signed in at this moment, unless the changes say otherwise.
        const Json manifest = Json::object({{"sessionId", id},
                                            {"gameId", game_id},
                                            {"startedAtUnixMs", 1000 * game_id},
                                            {"accountKey", settings::current_account_key()},
                                            {"userScopeKey", settings::current_user_scope_key()},
                                            {"lifecycleStatus", "finished"}});
        replace_json(recording / recording::session_files::manifest, changed(manifest, manifest_changes)).value();
        replace_json(recording / recording::session_files::scene_index, parsed(R"({"scenes": []})")).value();
        std::vector<Json> samples;
        // One sample every three seconds: 280, 283 and so on up to 340. A reminder for 300 is
        // therefore told at 301, the first sample after it. The changes for a test come after the
        // game id and so can remove it.
        for (double time = 280; time <= 340; time += 3)
            samples.push_back(
                changed(changed(story.sample(time), fmt::format(R"({{"gameId": {}}})", game_id)), sample_changes));
        story.write(recording / recording::session_files::samples, samples);
    }

    static Json pack(std::size_t count = 1) {
        const Json item = parsed(R"({"fmt": "tarnivel_plaza_item_v1", "kind": "reminder_pack", "engine": 1,
            "locale": "en-US", "name": "P", "description": "", "scope": {"championKeys": [], "positions": []},
            "builtins": [], "rules": [{"text": "Ward now.", "op": "and", "cooldownSec": 30, "conditions": [
                {"kind": "at_time", "value": 300, "team": "my", "position": "self", "compare": "gte"}]}]})");
        return Json::object({{"items", Json(Json::Items(count, item))}});
    }

    // "7002: 301, 7001: no_recording", then whether that was all; or what went wrong
    std::string outcome(const Json& request) const {
        // A trial can fail in two ways, with an error in place of an answer or with an answer that
        // holds an error field. Both end up as plain text, so that a test needs to compare only
        // one string.
        const auto answer = try_pack_on_last_matches(settings, request, Scope(clock));
        if (!answer) return answer.error().text();
        if (answer->contains("error")) return std::string(text_of((*answer)["error"]));
        std::string told;
        for (const Json& game : std::as_const(*answer)["games"].items())
            told += fmt::format("{}: {}, ", text_of(game["gameId"]),
                                game["available"].as_bool() == true ? game["rules"][0]["gameTimes"].to_text()
                                                                    : text_of(game["unavailableReason"]));
        return told + ((*answer)["incomplete"] == Json(true) ? "and more" : "all");
    }

    test::TemporaryFolder folder;
    test::Variable data{"APPDATA", folder.path().string()};
    RecordedStory story;
    // The helper above is const, but a look at this clock changes its count.
    mutable EventfulClock clock;
    settings::Settings settings{
        folder.path() / "settings.json",
        settings::SettingsDocument(parsed(R"({"authSession": {"token": "t", "user": "lena"}})"))};
};

TEST_F(PackTrial, TellsOfEachMatchOfThePlayer) {
    EXPECT_EQ(outcome(pack()), "all") << "nothing was recorded";
    record(7001);
    record(7002, R"({"lifecycleStatus": "recording"})");
    record(7003);
    record(7004, R"({"accountKey": "riot:other"})");
    // The recording exists, but its samples don't say which match they belong to, so the match is
    // listed as unusable. The one before it belongs to another account and isn't listed at all.
    record(7005, "{}", R"({"gameId": null})");
    // Newest first. The condition still holds when the cooldown of 30 seconds ends at 331, and the
    // recording lasts until 340, yet only the one alert at 301 is told.
    EXPECT_EQ(outcome(pack()),
              "7005: recording_inputs_unavailable, 7003: [301.0], 7002: no_recording, 7001: [301.0], all");
    EXPECT_EQ(outcome(pack(0)), "invalid_pack");
    EXPECT_EQ(outcome(pack(9)), "invalid_pack");
    settings::set_current_account_puuid("");
    // Without an account the answer is an empty list that doesn't claim to be all.
    EXPECT_EQ(outcome(pack()), "and more") << "nobody knows whose matches to look at";
}

TEST_F(PackTrial, NeverMixesTwoPlayers) {
    record(7001);
    record(7002);
    // The thirtieth look falls within the trial, after it has begun for the first player. What was
    // found up to then must not be handed to the other, so the whole answer is an error.
    clock.at = 30;
    clock.happens = [] { settings::set_current_account_puuid("other"); };
    EXPECT_EQ(outcome(pack()), "account_changed");
}

TEST_F(PackTrial, StopsWhenItsTimeIsOver) {
    record(7001);
    record(7002);
    clock.at = 60;  // more than one match takes, and less than both
    clock.happens = [this] { clock.advance(11s); };
    // Running out of time is no error: the answer is given, but it says that it is not complete.
    EXPECT_TRUE(outcome(pack()).ends_with("and more"));
}

TEST_F(PackTrial, NeedsSomebodyWhoIsSignedIn) {
    static_cast<void>(settings.commit_setting_value("authSession", Json()));
    // The empty pack is invalid too, so this also shows that the sign-in is checked before the
    // pack.
    EXPECT_EQ(outcome(pack(0)), "authentication_required");
}

TEST_F(PackTrial, TriesAllBranchesOfAReminderForOneMoment) {
    record(7001);
    const auto at = [](int second) {
        Json rule = stored_rule(fmt::format("b{}", second));
        rule.member("conditions").item(0).set("value", second);
        return rule;
    };
    Json rule = stored_rule("r", R"({"name": "Two"})");
    // Both branches belong to one rule, and their alerts come in one list: 290 is first reached by
    // the sample at 292, and 320 by the one at 322.
    rule.set("branches", Json::array({at(290), at(320)}));
    const auto practise = [&](const Json& moment_ms) {
        return try_rule_on_match(
            settings, Json::object({{"gameId", "7001"}, {"rule", rule}, {"anchorTimeMs", moment_ms}}), Scope(clock));
    };
    // Of the two alerts the later one before the moment counts: 333.5 less 322 gives a lead of
    // 11.5 seconds.
    const Json late = practise(333'500).value();
    EXPECT_EQ(late["gameTimes"], parsed("[292.0, 322.0]")) << late.to_text();
    EXPECT_EQ(late["leadAlertSec"], Json(322.0));
    EXPECT_EQ(late["leadSec"], Json(11.5));
    // Without a moment there is nothing to lead up to, so the alerts are told without a lead. A
    // moment of 0, in contrast, is refused as invalid.
    EXPECT_EQ(practise(nullptr).value()["leadAlertSec"], Json());
    EXPECT_EQ(practise(2000).value()["anchorWindowCovered"], Json(true));
    EXPECT_EQ(practise(0).error().text(), "invalid_anchor_time");
}

// The sidecar didn't see the match, but its video was read afterwards: Thresh comes to Ahri at 5:10.
TEST_F(PackTrial, KnowsTheMinimapFromTheVideo) {
    record(7001);
    const std::string id = "game_7001" + std::string(recording::session_suffix);
    Json seen = parsed(R"({"schema_version": "postgame_minimap_backfill_v1", "source": "postgame_video_minimap",
                           "game_id": 7001})");
    seen.set("input_id", std::string(64, 'a'));
    // The video gives one observation for each second from 281 to 339, which is closer together
    // than the samples.
    for (int second = 281; second < 340; ++second) {
        Json points = parsed(R"([{"champion": "Garen", "x": 1800, "y": 12000}, {"champion": "Vi", "x": 9000, "y": 5000},
            {"champion": "Ahri", "x": 7400, "y": 7400}, {"champion": "Jinx", "x": 13000, "y": 1500},
            {"champion": "Thresh", "x": 13000, "y": 1800}])");
        // Thresh moves from Jinx's side to about 220 units from Ahri. The others stay far away, so
        // this step alone can bring the count to 2.
        if (second >= 310) points.item(4) = parsed(R"({"champion": "Thresh", "x": 7600, "y": 7500})");
        for (Json& point : points.items()) {
            point.set("team", "ally");
            point.set("confidence", 0.9);
        }
        seen.member("observations").push(Json::object({{"time_ms", 1000 * second}, {"points", std::move(points)}}));
    }
    // The file lies in the folder of the recording, where the trial looks for it by its fixed
    // name.
    replace_json(recording::recording_raw_root().value() / id / recording::session_files::minimap_backfill, seen)
        .value();

    Json rule = stored_rule();
    rule.set("conditions", parsed(R"([{"kind": "nearby_count", "metric": "allies", "value": 2, "team": "my",
                                       "position": "self", "compare": "gte"}])"));
    const Json outcome =
        try_rule_on_match(settings, Json::object({{"gameId", 7001}, {"rule", rule}, {"anchorTimeMs", 330'000}}),
                          Scope(clock))
            .value();
    EXPECT_EQ(outcome["visualSource"], Json("postgame_video_minimap")) << outcome.to_text();
    EXPECT_EQ(outcome["anchorWindowCovered"], Json(true));
    // The samples have times 310 and 313 but no 311, so the alert follows the seconds of the
    // video.
    EXPECT_EQ(outcome["leadAlertSec"], Json(311.0));
}

}
}
