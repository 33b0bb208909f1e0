/*
 * Records short matches to disk and then has the program judge reminders by them, both through
 * coach_voice_control and on the pages. record_match comes first in each test: it leaves a
 * finished recording under data/raw and the account key that a request may need. The game's clock
 * is started once for a test and runs on through all its matches, so each later match is shifted
 * back to begin at 4:40 again. The second test also takes the recordings' folder away to see what
 * the page says then.
 */
#include <gtest/gtest.h>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "services/lcu/client_http.hpp"
#include "support/patience.hpp"
#include "support/program/coached_match.hpp"
#include "support/stored_reminders.hpp"

// A player tries reminders on matches that the program has recorded.
namespace tarnivel::test {
namespace {

struct ReminderTrials : CoachedMatch {
    // A match from 4:40 on, usually a little longer than five minutes
    void record_match(int game_id = 7001, std::uint64_t until_second = 310) {
        // Returns once the recording is finished on disk, with the client left at EndOfGame.
        // until_second has to lie beyond what the test wants to find in it: a reminder due at 300
        // fits into the usual 310.
        begin_match(game_id);
        // Zero means that no clock runs yet. Later calls leave the running one alone, whose
        // callback goes on storing the time and asking for the story.
        if (!last_time_) {
            play_on(280, [this](double time) { return story_at((last_time_ = time) - earlier_matches_); });
        }
        // Shifts the story so that the match starts at 280 seconds. If the clock stands at 320
        // when a second match begins, 40 is taken off from then on, and 320 is told as 280.
        earlier_matches_ = last_time_ - 280;
        const fs::path recordings = profile.data_folder() / "data/raw";
        // Searches again at each call, because the folder appears only some time after the match
        // has begun. Until then the path is empty, reading from it fails, and the callers take
        // their empty defaults.
        const auto recording = [&]() -> fs::path {
            std::error_code none;
            for (const auto& entry : fs::directory_iterator(recordings, none))
                if (entry.path().filename().string().contains(std::to_string(game_id))) return entry.path();
            return {};
        };
        // Waits for the recording, not for the clock, as samples reach the disk later than they
        // are played. The last sample is found by how its line starts; if it is only half written
        // it doesn't parse, has no time and counts as too early. With 310 its time must be above
        // 310000 ms.
        ASSERT_TRUE(eventually([&] {
            const std::string samples = read_file(recording() / "live_client_samples.jsonl").value_or("");
            const std::size_t last = samples.rfind("{\"accountKey\"");
            return last != std::string::npos &&
                   parse_json(samples.substr(last)).value_or(Json())["gameTimeMs"].as_u64() > 1000 * until_second;
        }));
        client.update(lcu::resource::gameflow_phase, "EndOfGame");
        // The manifest says "finished" only after the phase has changed, so the account key is
        // read from it after that.
        ASSERT_TRUE(eventually([&] {
            return read_json(recording() / "manifest.json").value_or(Json())["lifecycleStatus"] == Json("finished");
        }));
        account_ = text_of(read_json(recording() / "manifest.json").value()["accountKey"]);
    }

    // The request is taken by value, since it is given its "op" here before it is wrapped as the
    // payload.
    static Json use_library(StartedProgram& program, Json request) {
        request.set("op", "reminder_library");
        return program.invoke("main", "coach_voice_control", Json::object({{"payload", std::move(request)}}));
    }

    // Atomic because the callback of play_on uses them while the test reads and sets them. The
    // first is the latest time on the running clock, the second what is taken off it for the
    // present match.
    std::atomic<double> last_time_ = 0, earlier_matches_ = 0;  // in seconds of the game's clock
    std::string account_;

    // One reminder at five minutes, and one that asks about the minimap
    static std::string code_of_pack() {
        Json pack = parsed(R"({"fmt": "tarnivel_plaza_item_v1", "kind": "reminder_pack", "engine": 1, "locale": "en-US",
            "name": "Shared", "description": "", "scope": {"championKeys": [], "positions": []}, "builtins": []})");
        // Needs to know who is near the player, which these matches don't show. It replaces the
        // conditions of the second reminder only; the first keeps those of stored_rule and comes
        // at five minutes.
        const Json company = parsed(R"([{"kind": "nearby_count", "metric": "allies", "value": 2, "team": "my",
                                         "position": "self", "compare": "gte"}])");
        Json rules = Json::array({stored_rule("", R"({"id": null, "enabled": null, "text": "Ward now."})"),
                                  stored_rule("", R"({"id": null, "enabled": null, "text": "You are many."})")});
        rules.item(1).set("conditions", company);
        pack.set("rules", std::move(rules));
        // Encoding needs a checked document. The error is read only if the check has failed.
        const auto checked = coach::check_pack_document(pack);
        EXPECT_TRUE(checked) << checked.error().text();
        return coach::encode_pack_code(*checked).value();
    }
};

TEST_F(ReminderTrials, APackIsTriedOnTheLastMatchesBeforeItIsTakenOver) {
    StartedProgram program = start(parsed(R"({"clientLocale": "en-US"})"));
    program.wait_for("main_ready");
    record_match();

    const std::string code = code_of_pack();
    const Json request = Json::object({{"op", "reminder_library"}, {"action", "backtest_pack"}, {"code", code}});
    const Json answer = program.invoke("main", "coach_voice_control", Json::object({{"payload", request}}));
    ASSERT_EQ(answer["games"].size(), 1u) << answer.to_text();
    EXPECT_EQ(answer["incomplete"], Json(false));
    EXPECT_EQ(answer["missingRecordingCount"], Json(0));
    // The one match lacks what would have been seen on the screen. It is still tried, since the
    // first reminder does without that.
    EXPECT_EQ(answer["missingVisualCount"], Json(1));
    const Json& tried = answer["games"][0];
    EXPECT_EQ(tried["gameId"], Json("7001"));
    const Json& rules = tried["byDensity"]["standard"]["rules"];
    ASSERT_EQ(rules.size(), 2u) << answer.to_text();
    ASSERT_EQ(rules[0]["gameTimes"].size(), 1u) << answer.to_text();
    // Due at 300 seconds, but found at the first sample from then on, so a few seconds are allowed
    // for.
    EXPECT_GE(rules[0]["gameTimes"][0].as_f64(), 300);
    EXPECT_LE(rules[0]["gameTimes"][0].as_f64(), 304);
    // No list at all, rather than an empty one: the reminder couldn't be judged, which is
    // something else than never having come.
    EXPECT_EQ(rules[1]["gameTimes"], Json());
    EXPECT_EQ(rules[1]["unavailableReason"], Json("no_visual"));

    // Would the first have come in time for what happened at 5:30?
    const Json practice = Json::object({{"op", "reminder_library"},
                                        {"action", "backtest_review_practice"},
                                        {"gameId", "7001"},
                                        {"rule", stored_rule()},
                                        {"anchorTimeMs", 330'000}});
    const Json outcome = program.invoke("main", "coach_voice_control", Json::object({{"payload", practice}}));
    EXPECT_EQ(outcome["leadAlertSec"], rules[0]["gameTimes"][0]) << outcome.to_text();
    // The anchor is 330 seconds. Had the reminder come at 301.2, it would have led by 28.8.
    EXPECT_NEAR(outcome["leadSec"].as_f64().value_or(0), 330 - *rules[0]["gameTimes"][0].as_f64(), 0.05);

    program.evaluate("main", "location.hash = '/reminders/sharing'; true");
    program.wait_until("main", fmt::format(R"((field => field && (field.value = "{}",
        field.dispatchEvent(new InputEvent("input", {{bubbles: true}}))))(document.querySelector("textarea.share-code")))",
                                           code));
    // click() gives back nothing, so "true" is added to tell wait_until that the button was found
    // and pressed.
    program.wait_until("main", R"((button => button && (button.click(), true))(
        [...document.querySelectorAll("button")].find((each) => each.innerText === "Try it on my last matches")))");
    program.wait_until("main", "document.querySelector('.rule-trial') !== null");
    const Json said = program.evaluate(
        "main", "[...document.querySelectorAll('.rule-trial')].map((each) => each.innerText.trim()).join(' | ')");
    // The time is shown in minutes and seconds: 300 to 304 become 5:00 to 5:04, which all start
    // this way.
    EXPECT_TRUE(text_of(said).starts_with("Last match 5:0")) << said.to_text();
    EXPECT_TRUE(text_of(said).ends_with("It can't be judged in 1 match: what it watches on the screen wasn't seen."))
        << said.to_text();
}

TEST_F(ReminderTrials, ItIsToldWhetherAReminderFromAReviewWasHeard) {
    StartedProgram program = start(reminder_settings(stored_rule("old", R"({"text": "Old."})"),
                                                     R"({"activeVisualConfig": {"coachVoiceEnabled": true}})"));
    program.wait_for("main_ready");
    // Two seconds of play are enough, since this match only has to exist as the one that the
    // reminder comes from.
    record_match(7001, 282);
    client.update(lcu::resource::gameflow_phase, "Lobby");

    // What is saved has to name the session, the revision and the reminders it was based on, so
    // they are taken from a fresh snapshot.
    const Json before = use_library(program, parsed(R"({"action": "snapshot"})"));
    Json save = parsed(R"({"action": "save_rules", "deckId": "d1"})");
    save.set("sessionId", before["session"]["sessionId"]);
    save.set("expectedRevision", before["library"]["revision"]);
    const Json& known = before["library"]["decks"][0]["rules"];
    save.set("expectedRules", known);
    // The whole list of the plan is sent, so the known reminder goes along with the new one.
    save.set("rules", known);
    save.member("rules").push(stored_rule("again", R"({"text": "Mind the river."})"));
    save.set("reviewSource",
             Json::object({{"ruleId", "again"}, {"gameId", "7001"}, {"accountKey", account_}, {"username", "lena"}}));
    const Json saved = use_library(program, std::move(save));
    ASSERT_TRUE(saved["library"].is_object()) << saved.to_text();

    // Runs past five minutes, so that the reminder saved after match 7001 has its first chance to
    // be spoken. The page still names 7001, as that is the match it was made from.
    record_match(7002);
    program.evaluate("main", "location.hash = '/reminders/last-match'; true");
    program.wait_until("main", "document.querySelector('.heard-again') !== null");
    const Json said = program.evaluate("main", "document.querySelector('.heard-again').innerText");
    EXPECT_EQ(said, Json("Match 7001\nIt was spoken.")) << said.to_text();

    // Nothing can be recorded any more.
    const fs::path recordings = profile.data_folder() / "data/raw";
    fs::rename(recordings, folder.path() / "elsewhere");
    // A plain file now has the folder's name, so no folder for a recording can be made beneath it.
    replace_file(recordings, "no folder").value();
    begin_match(7003);
    const auto session = [&] { return use_library(program, parsed(R"({"action": "snapshot"})"))["session"]; };
    // The program must have noticed match 7003 before it ends, or there would be no last match to
    // speak of.
    ASSERT_TRUE(eventually([&] { return session()["gameId"] == Json("7003"); }));
    client.update(lcu::resource::gameflow_phase, "EndOfGame");
    // The window shows something else of its own accord when a match begins or ends.
    program.wait_until("main", R"((location.hash = "/reminders/last-match",
        document.body.innerText.includes("Your last match wasn't recorded")))");
}

}
}
