#include <gmock/gmock.h>
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/evaluation.hpp"
#include "coach/reminders/engine/notice_acceptance.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// Which rules a pass looks at, and in which order
struct ReminderPasses : testing::Test {
    ReminderEngineState state;
    WatchedMatch match;

    // It fires as soon as the player's level has risen to 6.
    void add_rule(std::string_view id, std::string_view more = "{}") {
        Json rule = parsed(R"({"text": "Now.", "enabled": true, "cooldownSec": 0, "op": "and",
            "conditions": [{"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self", "compare": "gte"}]})");
        rule.set("id", id);
        match.rules.push(changed(std::move(rule), more));
    }
    std::vector<std::string> pass(std::uint64_t level, std::uint64_t after = 0) {
        match.player(2).set("level", level);
        std::vector<std::string> fired;
        match.now_ms = WatchedMatch::moment + after;
        const auto notices =
            match.ask([&](const ConditionContext& context) { return evaluate_reminder_rules(state, context.pass); });
        for (const Json& notice : notices) fired.emplace_back(notice[name_of(notice)].as_text().value());
        return fired;
    }
    static const char* name_of(const Json& notice) {
        return notice["kind"].as_text() == "opening" ? "eventKey" : "ruleId";
    }
    std::vector<std::string> fired_at_six() {
        pass(5);
        return pass(6);
    }
};

TEST_F(ReminderPasses, AskRulesForThisRoleAndChampion) {
    add_rule("mid", R"({"roles": ["MID", "TOP"]})");
    add_rule("top", R"({"roles": ["TOP"]})");
    add_rule("off", R"({"enabled": false})");
    add_rule("ahri", R"({"matchScope": {"ownChampion": "Ahri"}})");
    add_rule("vi", R"({"matchScope": {"ownChampion": "Vi"}})");
    EXPECT_THAT(fired_at_six(), ElementsAre("mid", "ahri"));
}

// Two on one topic keep fifteen seconds between them.
TEST_F(ReminderPasses, WhatHasToWaitComesWhenItIsStillTrue) {
    const char* dragon = R"({"topic": "dragon"})";
    const char* lasting = R"({"topic": "dragon", "conditions": [
        {"kind": "at_time", "value": 601, "team": "my", "position": "self", "compare": "gte"}, {"kind": "life_state", "dead": false, "team": "my", "position": "self", "compare": "gte"}]})";
    const auto second = [&](std::uint64_t after, std::uint64_t level = 6) {
        match.game_time = 600 + static_cast<double>(after);
        return pass(level, after * 1000);
    };
    add_rule("first", dragon);
    add_rule("happened", dragon);
    add_rule("lasting", lasting);
    second(0, 5);
    EXPECT_THAT(second(1), ElementsAre("first"));
    for (std::uint64_t after = 2; after < 16; ++after) ASSERT_THAT(second(after), IsEmpty()) << after;
    EXPECT_THAT(second(16), ElementsAre("happened"));
    EXPECT_THAT(second(30), IsEmpty());
    EXPECT_THAT(second(31), ElementsAre("lasting"));
    EXPECT_THAT(second(60), IsEmpty()) << "each once";

    state = {};
    second(0, 5);
    EXPECT_THAT(second(1), ElementsAre("first"));
    match.player(2).set("isDead", true);
    EXPECT_THAT(second(16), ElementsAre("happened"));
    EXPECT_THAT(second(31), IsEmpty()) << "it isn't true any more";
}

// A call about a great monster is told in one pass alone.
TEST_F(ReminderPasses, ACallThatHasToWaitComesWhileItHolds) {
    const auto second = [&](std::uint64_t after, std::string_view calls) {
        match.game_time = 600 + static_cast<double>(after);
        match.readings.set("resourceReadings", Json::object({{"readings", parsed(calls)}, {"unavailable", false}}));
        return pass(after == 0 ? 5 : 6, after * 1000);
    };
    const char* go = R"([{"call": "go", "objective": "dragon", "spawnAt": 700}])";
    add_rule("first", R"({"topic": "dragon"})");
    add_rule("call",
             R"({"topic": "dragon", "conditions": [{"kind": "resource_call", "call": "go", "objective": "any"}]})");
    for (const bool still_holds : {true, false}) {
        state = {};
        second(0, "[]");
        EXPECT_THAT(second(1, go), ElementsAre("first"));
        for (std::uint64_t after = 2; after < 16; ++after) ASSERT_THAT(second(after, go), IsEmpty()) << after;
        EXPECT_EQ(second(16, still_holds ? go : "[]").size(), still_holds ? 1u : 0u);
        EXPECT_THAT(second(17, go), IsEmpty()) << "once";
    }
}

TEST_F(ReminderPasses, ItsOwnCooldownRefusesForGood) {
    add_rule("a", R"({"cooldownSec": 30})");
    EXPECT_THAT(fired_at_six(), ElementsAre("a"));
    pass(5, 1000);
    EXPECT_THAT(pass(6, 2000), IsEmpty());
    EXPECT_THAT(pass(6, 31'000), IsEmpty()) << "or it would nag";
}

// Their jungler stands beside the player.
TEST_F(ReminderPasses, OfficialOnesSendNobodyAwayFromAnEnemy) {
    const char* conditions =
        R"("conditions": [{"kind": "at_time", "value": 601, "team": "my", "position": "self", "compare": "gte"},
                                               {"kind": "life_state", "dead": false, "team": "my", "position": "self", "compare": "gte"}])";
    const auto from = [&](const char* id, const char* name, const char* origin) {
        add_rule(id,
                 fmt::format(R"({{"name": "{}", "origin": "{}", "text": "{}", {}}})", name, origin, id, conditions));
    };
    from("official", "Spend gold before Dragon", "official:official-mid-general@1");
    from("own", "Spend gold before Dragon", "");
    const auto second = [&](std::uint64_t after, double away) {
        match.game_time = 600 + static_cast<double>(after);
        match.readings.set("battlefield", parsed(fmt::format(R"({{"team": "ORDER", "me": [7000, 7000],
            "observationCurrent": true, "allies": [], "enemies": [{{"index": 6, "speed": 390,
            "spot": {{"state": "seen", "x": {}, "y": 7000, "ageS": 0}}}}]}})",
                                                             7000 + away)));
        return pass(6, after * 1000);
    };
    second(0, 300);
    EXPECT_THAT(second(1, 300), ElementsAre("own"));
    EXPECT_THAT(second(2, 300), IsEmpty());
    EXPECT_THAT(second(40, 5000), ElementsAre("official")) << "as soon as he is gone";

    // The line waits for the voice, and the match goes on.
    const Json notice = state.notice_memory.at("notice:official:2");
    const auto answer = [&] { return reminder_voice_accepts(state, notice, match.now_ms); };
    EXPECT_EQ(answer(), "ok");
    second(41, 300);
    EXPECT_EQ(answer(), "accepts:outdated");
    record_delivery_skip(
        state, Json::object({{"gameId", notice["gameId"]},
                             {"phase", "skipped"},
                             {"reason", "source_invalid"},
                             {"receiptId", notice["eventKey"]},
                             {"semanticKey", fmt::format("{}:{}:notice:official:2", state.game_id, state.last_role)}}));
    EXPECT_THAT(second(42, 300), IsEmpty());
    EXPECT_THAT(second(43, 5000), ElementsAre("official")) << "he hasn't heard it yet";
    match.player(2).set("isDead", true);
    second(44, 5000);
    EXPECT_THAT(state.ended_fires, IsEmpty()) << "he can still read it";
    second(51, 5000);
    EXPECT_EQ(state.ended_fires.size(), 1u) << "its text goes, too";
}

TEST_F(ReminderPasses, WhatIsSwitchedOffIsNotReadOn) {
    add_rule("baron", R"({"origin": "official:official-mid-general@1"})");
    EXPECT_THAT(fired_at_six(), ElementsAre("baron"));
    match.rules = Json::array();
    pass(6, 1000);
    EXPECT_EQ(state.ended_fires.size(), 1u);
}

// Where he is has no name at first.
TEST_F(ReminderPasses, WhoeverCouldNotBeSpokenOfIsStillNews) {
    add_rule("seen", R"({"text": "Near {place}.", "conditions": [
        {"kind": "enemy_jungler_seen", "area": "any", "withinSeconds": 10}]})");
    const auto second = [&](std::uint64_t after, std::string_view place) {
        match.game_time = 600 + static_cast<double>(after);
        match.readings.set("enemyJungler", parsed(fmt::format(R"({{"seenSequence": {}, "areaSequences": {{}},
            "last": {{"gameTime": 600{}}}}})",
                                                              after == 0 ? 0 : 1, place)));
        return pass(6, after * 1000);
    };
    second(0, "");
    EXPECT_THAT(second(1, ""), IsEmpty());
    const char* dragon = R"(, "side": "lower", "x": 9866, "y": 4414)";
    EXPECT_THAT(second(2, dragon), ElementsAre("seen"));
    EXPECT_THAT(second(3, dragon), IsEmpty());
}

TEST_F(ReminderPasses, InPracticeEveryRoleIsAsked) {
    add_rule("top", R"({"roles": ["TOP"]})");
    match.role = "UNKNOWN";
    EXPECT_THAT(fired_at_six(), IsEmpty());
    match.snapshot.member("gameData").set("gameMode", "PRACTICETOOL");
    EXPECT_THAT(fired_at_six(), ElementsAre("top"));
    match.snapshot.member("gameData").set("gameMode", "ARAM");
    state = {};
    EXPECT_THAT(fired_at_six(), IsEmpty());
}

TEST_F(ReminderPasses, WhatIsBoundToAMomentComesFirst) {
    auto at = [](int second) {
        return fmt::format(
            R"({{"conditions": [{{"kind": "at_time", "value": {}, "team": "my", "position": "self", "compare": "gte"}}]}})",
            second);
    };
    add_rule("any");
    add_rule("second", at(700));
    add_rule("first", at(695));
    pass(5);
    match.game_time = 700;
    EXPECT_THAT(pass(6), ElementsAre("first", "second", "any"));
}

TEST_F(ReminderPasses, AWrongRuleSetLeavesTheOpeningAlone) {
    add_rule("r", R"({"cooldownSec": -1})");
    match.game_time = 140;
    EXPECT_THAT(pass(5), ElementsAre("notice:warding:1"));
}

TEST_F(ReminderPasses, ThePhaseThatHasJustBegunIsAskedOnce) {
    add_rule(
        "r",
        R"({"conditions": [{"kind": "game_phase", "phase": "InProgress", "team": "my", "position": "self", "compare": "gte"}]})");
    state.pending_phase = "InProgress";
    EXPECT_THAT(pass(5), ElementsAre("r")) << "also by a rule that is new";
    EXPECT_THAT(pass(5), IsEmpty());
}

TEST_F(ReminderPasses, AFollowUpComesWhenTheCallBeforeIsOver) {
    match.role = "JUNGLE";
    add_rule(
        "call",
        R"({"conditions": [{"kind": "jungle_call", "call": "gank_skip", "lane": "any", "objective": "any", "team": "my", "position": "self", "compare": "gte"}]})");
    pass(5);
    const Json skip =
        parsed(R"({"eventId": "2", "call": "gank_skip", "lane": "mid", "instance": "i", "expiresAtMs": 9000000})");
    record_spoken_jungle_call(state.jungle_calls,
                              parsed(R"({"eventId": "1", "call": "gank", "lane": "mid", "instance": "i"})"),
                              WatchedMatch::moment);
    match.readings = Json::object({{"callEvent", skip}, {"currentCall", skip}});
    EXPECT_THAT(pass(5, 1000), IsEmpty()) << "too soon";
    match.readings.erase("callEvent");  // it was news only once
    EXPECT_THAT(pass(5, 2000), IsEmpty());
    EXPECT_THAT(pass(5, 3000), ElementsAre("call"));
    EXPECT_THAT(pass(5, 4000), IsEmpty());
}

}
}
