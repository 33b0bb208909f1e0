/*
 * Runs whole passes over several rules at once and compares the names of what fired, in order. A
 * rule added here fires on a rise to level 6, unless a test replaces its conditions, so most tests
 * look once at level 5 and then again. State and match live through a test, and the second pass is
 * therefore judged against what the first one saw.
 */
#include <gmock/gmock.h>
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/evaluation.hpp"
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
        // The fields in more are laid over the rule, so a test names just what differs.
        match.rules.push(changed(std::move(rule), more));
    }
    // Player 2 is Ahri, whom the pass watches unless the role is JUNGLE. The argument after moves
    // the wall clock alone; the game time stays as the test has set it.
    std::vector<std::string> pass(std::uint64_t level, std::uint64_t after = 0) {
        match.player(2).set("level", level);
        std::vector<std::string> fired;
        match.now_ms = WatchedMatch::moment + after;
        const auto notices =
            match.ask([&](const ConditionContext& context) { return evaluate_reminder_rules(state, context.pass); });
        for (const Json& notice : notices) fired.emplace_back(notice[name_of(notice)].as_text().value());
        return fired;
    }
    // An opening notice is told by its event key, the others by the rule they come from.
    static const char* name_of(const Json& notice) {
        return notice["kind"].as_text() == "opening" ? "eventKey" : "ruleId";
    }
    // The pass at 5 is needed: a rule that finds its condition met at first sight takes that as
    // the start and stays silent.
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

TEST_F(ReminderPasses, InPracticeEveryRoleIsAsked) {
    add_rule("top", R"({"roles": ["TOP"]})");
    match.role = "UNKNOWN";
    EXPECT_THAT(fired_at_six(), IsEmpty());
    // The same rule and role now fire, so the mode makes the difference. The state is emptied
    // before ARAM, so that nothing from practice can explain the silence there.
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
    // This look at 600 comes before both times. At 700 both are due, the one for 695 being five
    // seconds late, and they come by their time rather than in the order added; the rule without a
    // time was added first and comes last.
    pass(5);
    match.game_time = 700;
    EXPECT_THAT(pass(6), ElementsAre("first", "second", "any"));
}

TEST_F(ReminderPasses, AWrongRuleSetLeavesTheOpeningAlone) {
    // A negative cooldown makes the set invalid, so no rule of it is asked. The opening notice
    // doesn't depend on the rules and still comes at 140 seconds.
    add_rule("r", R"({"cooldownSec": -1})");
    match.game_time = 140;
    EXPECT_THAT(pass(5), ElementsAre("notice:warding:1"));
}

TEST_F(ReminderPasses, ThePhaseThatHasJustBegunIsAskedOnce) {
    add_rule(
        "r",
        R"({"conditions": [{"kind": "game_phase", "phase": "InProgress", "team": "my", "position": "self", "compare": "gte"}]})");
    // The pass uses the pending phase up, so the second one finds none and the rule stays silent.
    state.pending_phase = "InProgress";
    EXPECT_THAT(pass(5), ElementsAre("r")) << "also by a rule that is new";
    EXPECT_THAT(pass(5), IsEmpty());
}

TEST_F(ReminderPasses, WhatIsNotSaidIsToldAsItWouldHaveSounded) {
    for (const char* id : {"a", "b", "c"})
        add_rule(id,
                 R"({"conditions": [{"kind": "opening_once", "team": "my", "position": "self", "compare": "gte"}]})");
    add_rule("late", R"({"text": "{position} {champion} is level {my_level}.", "op": "and", "conditions": [
        {"kind": "opening_once", "team": "my", "position": "self", "compare": "gte"},
        {"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self", "compare": "gte"}]})");
    add_rule("heard", R"({"text": "{champion} is strong.", "_packSuppressed": [
        {"ruleId": "merged", "text": "{champion} has his ultimate."}, {"ruleId": "dumb", "text": "Buy {item_cost}."}]})");
    match.game_time = 60;
    pass(5);
    // Three opening rules count as fired, which leaves no room for late, though its conditions are
    // met at level 6. The counts are set by hand, so the result doesn't hang on what the first
    // pass fired.
    state.fire_counts = {{"a", 1}, {"b", 1}, {"c", 1}};
    EXPECT_THAT(pass(6), ElementsAre("heard"));
    std::vector<std::string> told;
    for (const Json& verdict : state.voice_verdicts)
        told.push_back(fmt::format("{}: {}", *verdict["ruleId"].as_text(), *verdict["text"].as_text()));
    // Verdicts carry the text with its names filled in. The one called dumb is missing, because
    // nothing here can fill its item_cost.
    EXPECT_THAT(told, ElementsAre("late: Mid Ahri is level 6.", "merged: Ahri has his ultimate."));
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
    // The call is both news and the current one. After the news is gone, currentCall alone keeps
    // it waiting until three seconds have passed since the gank was spoken; then it comes once.
    match.readings = Json::object({{"callEvent", skip}, {"currentCall", skip}});
    EXPECT_THAT(pass(5, 1000), IsEmpty()) << "too soon";
    match.readings.erase("callEvent");  // it was news only once
    EXPECT_THAT(pass(5, 2000), IsEmpty());
    EXPECT_THAT(pass(5, 3000), ElementsAre("call"));
    EXPECT_THAT(pass(5, 4000), IsEmpty());
}

}
}
