/*
 * Rules and outcomes go into the engine at a chosen time, and the tests look at what comes out:
 * the notices of the latest fire, the reasons for skipping and the state left behind. fire takes
 * milliseconds after moment and returns how many notices were made. Calls within a test share one
 * state, so a later call is judged by what earlier ones left there, and their order and times are
 * part of the test. Receipts and releases tell that state what the player really heard.
 */
#include <gmock/gmock.h>
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/state.hpp"
#include "firing_fixture.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

using RuleFiring = FiringTest;

TEST_F(RuleFiring, RulesAboutTheSameThingKeepTheirDistance) {
    const Json a = rule("a", R"({"topic": "dragon"})"), b = rule("b", R"({"topic": "dragon"})");
    // Both come at once with one topic, so one is held back. The distance is 15 s, and its end is
    // already free: 14,999 ms is refused, 15,000 ms passes.
    EXPECT_EQ(fire(0, {a, b}), 1u);
    EXPECT_EQ(fire(14'999, {b}), 0u);
    EXPECT_EQ(fire(15'000, {b}), 1u);

    const char* branch = R"({"topic": "baron", "_logicalRuleId": "x", "_branchId": "1"})";
    EXPECT_EQ(fire(60'000, {rule("c", branch), rule("d", branch)}), 2u) << "branches of one rule";
    EXPECT_EQ(notices[0]["logicalRuleId"], Json("x"));
    EXPECT_EQ(state.notice_memory.at(std::string(*notices[0]["eventKey"].as_text())), notices[0]);
}

TEST_F(RuleFiring, AMatchBeginsWithThreeOpeningRules) {
    const char* opening = R"({"cooldownSec": 0, "conditions": [{"kind": "opening_once"}]})";
    for (const char* id : {"a", "b", "c", "d"}) match.rules.push(rule(id, opening));
    EXPECT_EQ(fire(0, {match.rules[0], match.rules[1], match.rules[2], match.rules[3]}), 3u);
    EXPECT_EQ(fire(1000, {match.rules[3]}), 0u);
    EXPECT_THAT(reasons(), ElementsAre("opening_limit"));
    // a is one of the three that have spoken. Counted against itself, it would meet a full limit
    // as d did.
    EXPECT_EQ(fire(1000, {match.rules[0]}), 1u) << "it doesn't count itself";
}

TEST_F(RuleFiring, ALineThatBeganLateDoesNotCostTheNextOne) {
    const Json every = rule("a", R"({"conditions": [{"kind": "interval", "value": 30}]})");
    ASSERT_EQ(fire(30'000, {every}), 1u);
    // The line began at 32,000 ms, two seconds after its fire. Counted from there, the slot at
    // 60,000 would be 28 s away and too early for an interval of 30; counted from the fire it is
    // exactly 30.
    record_delivery_receipt(state, notices[0], match.now_ms + 2000);
    EXPECT_EQ(fire(60'000, {every}), 1u);
}

TEST_F(RuleFiring, AnOpeningRuleSpeaksWhenTheOtherWasNotHeard) {
    const Json first = rule("a", R"({"_packDeckId": "a", "conditions": [{"kind": "opening_once"}]})"),
               second = rule("b", R"({"_packDeckId": "b", "conditions": [{"kind": "opening_once"}]})");
    ASSERT_EQ(fire(0, {first, second}), 1u);
    // A copy, since the next fire replaces the notices and the release needs the one that went
    // unheard.
    const Json unheard = notices[0];
    EXPECT_EQ(fire(1000, {second}), 0u);
    EXPECT_THAT(reasons(), ElementsAre("merged_with_similar")) << "told once";
    release_notice_fire(state, unheard);
    EXPECT_EQ(fire(2000, {second}), 1u);
}

TEST_F(RuleFiring, TheEnemyJunglerOnTheOtherSideIsNews) {
    const Json watch = rule("a", R"({"conditions": [{"kind": "enemy_jungler_seen"}]})");
    auto sees = [&](std::uint64_t after, std::string_view area) {
        RuleOutcome outcome;
        if (!area.empty()) outcome.facts.set("area", area);
        return fire(after, {watch}, outcome);
    };
    // The side of the last fire decides: upper again is refused, and so is an unknown side, but
    // lower goes through within the same cooldown. From then on lower is the side to differ from,
    // which refuses the last call.
    EXPECT_EQ(sees(0, "upper"), 1u);
    EXPECT_EQ(sees(1000, "upper"), 0u);
    EXPECT_EQ(sees(2000, ""), 0u);
    EXPECT_THAT(reasons(), ElementsAre("cooldown_same_side", "cooldown_side_unknown"));
    EXPECT_EQ(sees(3000, "lower"), 1u);
    EXPECT_EQ(sees(4000, "lower"), 0u);
}

TEST_F(RuleFiring, ACallIsForTheNextSeconds) {
    struct Case {
        const char* call;
        std::uint64_t start_before;
    };
    for (const Case& c : {Case{"gank", 2500}, {"self_state", 3000}}) {
        state.jungle_calls = {};
        const Json call = Json::object(
            {{"eventId", c.call}, {"call", c.call}, {"observedAtMs", moment - 1000}, {"expiresAtMs", moment + 60'000}});
        RuleOutcome outcome;
        outcome.jungle_call = &call;
        ASSERT_EQ(fire(0, {rule(c.call)}, outcome), 1u);
        EXPECT_EQ(notices[0]["jungleCall"], call);
        EXPECT_EQ(notices[0]["expiresAtMs"], Json(moment + 9000));
        // The latest start is counted from the observation, a second before the fire: a gank with
        // 2500 ms must start by moment + 1500, self_state with 3000 by moment + 2000.
        EXPECT_EQ(notices[0]["startBeforeMs"], Json(moment - 1000 + c.start_before));
        EXPECT_EQ(state.notice_memory.at(std::string(*notices[0]["eventKey"].as_text())), notices[0]);
    }
}

TEST_F(RuleFiring, ACallIsSaidOnceAndAFollowUpWaits) {
    auto call = [](std::string_view id, std::string_view kind) {
        return Json::object(
            {{"eventId", id}, {"call", kind}, {"lane", "mid"}, {"instance", "i"}, {"expiresAtMs", moment + 60'000}});
    };
    const Json gank = call("1", "gank"), skip = call("2", "gank_skip");
    RuleOutcome outcome;
    outcome.jungle_call = &gank;
    const char* branch = R"({"_logicalRuleId": "x", "_branchId": "1"})";
    // a and b share a logical rule and branch, so both answer the call, while c is skipped for
    // good. d, coming later with the skip for the same lane and instance, is kept as a follow-up
    // and only deferred.
    EXPECT_EQ(fire(0, {rule("a", branch), rule("b", branch), rule("c")}, outcome), 2u) << "branches answer together";
    outcome.jungle_call = &skip;
    EXPECT_EQ(fire(1000, {rule("d")}, outcome), 0u);
    EXPECT_EQ(state.jungle_calls.follow_up.value().rule_id, "d");
    std::vector<std::string> held_back;
    for (const Json& event : state.decision_events)
        held_back.push_back(fmt::format("{} {}", *event["skipReason"].as_text(), *event["deliveryStatus"].as_text()));
    EXPECT_THAT(held_back, ElementsAre("jungle_call_lower_priority skipped", "jungle_call_follow_up_wait deferred"));
}

TEST_F(RuleFiring, WhatRestsOnEvidenceMayBeSaidOnceMore) {
    const Json call = rule("a", R"({"conditionLogic": {}, "conditions": [{"kind": "resource_call"}]})");
    RuleOutcome outcome{.all_level = true, .signature = "resource:\"go\":dragon:300", .new_evidence = true};
    outcome.resource_evidence = {Json::object({{"expiresAtMs", moment + 2000}})};
    outcome.shows_evidence = true;
    ASSERT_EQ(fire(0, {call}, outcome), 1u);
    EXPECT_EQ(notices[0]["expiresAtMs"], Json(moment + 2000)) << "no longer than the evidence";
    const Json fire_id = notices[0]["fireId"];
    EXPECT_EQ(state.evidence_fires.at("a").until_ms, moment + 6000);
    EXPECT_EQ(fire(1000, {call}, outcome), 0u) << "its cooldown";

    // The call refused just before, at the same time, now passes: a redelivery isn't stopped by
    // the cooldown. It keeps the fireId and leaves count and time of the last fire alone, so the
    // cooldown isn't prolonged.
    outcome.redelivery = true;
    ASSERT_EQ(fire(1000, {call}, outcome), 1u);
    EXPECT_EQ(notices[0]["fireId"], fire_id);
    EXPECT_EQ(state.fire_counts["a"], 1u) << "it is the same fire";
    EXPECT_EQ(state.last_fire_ms["a"], moment);
    EXPECT_TRUE(state.evidence_fires.at("a").redelivered);

    Json wordless = rule("a", R"({"light": {"color": "red"}})");
    wordless.erase("text");
    EXPECT_EQ(fire(2000, {wordless}, outcome), 0u) << "there is nothing to say again";
}

TEST_F(RuleFiring, WhereTheEnemyJunglerWasUnheardIsForgotten) {
    const Json watch = rule("a", R"({"conditions": [{"kind": "enemy_jungler_seen"}]})");
    auto sees = [&](std::uint64_t after, std::string_view area) {
        RuleOutcome outcome;
        outcome.facts.set("area", area);
        return fire(after, {watch}, outcome);
    };
    EXPECT_EQ(sees(0, "upper"), 1u);
    EXPECT_EQ(sees(1000, "lower"), 1u);
    // The release takes back the fire for lower and the side with it, so upper, heard at 0, is the
    // last one again. Hence upper is refused at 2000 and lower may be said once more.
    release_notice_fire(state, notices[0]);
    EXPECT_EQ(sees(2000, "upper"), 0u) << "what the player has heard last";
    EXPECT_EQ(sees(3000, "lower"), 1u);
}

TEST_F(RuleFiring, TaughtTextsLeaveRoomForOthers) {
    const char* taught = R"({"cooldownSec": 0, "teachingOrigin": "imported", "teachingSubtitle": "s",
                             "conditions": [{"kind": "at_time"}]})";
    std::vector<bool> spoken;
    // Two limits show here: 45 s between spoken texts, and four of them within five minutes.
    // 44,999 comes too early; 45,000, 90,000 and 135,000 make four with the first; 180,000 keeps
    // its distance but would be the fifth. At 300,001 the text from 0 has left the window.
    for (const std::uint64_t after : {0, 44'999, 45'000, 90'000, 135'000, 180'000, 300'001}) {
        ASSERT_EQ(fire(after, {rule("a", taught)}), 1u);
        spoken.push_back(notices[0]["speak"].as_bool() != false);
        EXPECT_EQ(notices[0]["showText"].as_bool() == true, !spoken.back()) << "it is shown instead";
    }
    EXPECT_THAT(spoken, ElementsAre(true, false, true, true, true, false, true));
    EXPECT_THAT(reasons(), ElementsAre("timed_teaching_voice_budget", "timed_teaching_voice_budget"));
}

TEST_F(RuleFiring, ADelayedFireIsPaidForAtOnce) {
    EXPECT_EQ(fire(0, {rule("a", R"({"delaySec": 5})")}), 0u);
    // The fire counts when its condition holds, though nothing is said for another 5 s. It may
    // wait until moment + 8000, which is 3 s after it falls due.
    EXPECT_EQ(state.fire_counts["a"], 1u);
    ASSERT_EQ(state.pending_fires.size(), 1u);
    EXPECT_EQ(state.pending_fires.begin()->second.until_ms, moment + 8000);
}

TEST_F(RuleFiring, ASilentOneShowsItsCountdown) {
    const Json back = rule("a", R"({"speak": false, "capsule": {"show": "champion", "follow": "respawn"}})");
    Json silent = back;
    silent.erase("text");
    RuleOutcome outcome;
    const LivePlayer back_soon{.role = MatchRole::mid, .champion = "ahri", .respawns_in = 12.5};
    EXPECT_EQ(fire(0, {silent}, outcome), 0u) << "nobody is to come back";
    EXPECT_EQ(state.last_match["a"], false) << "but it may still come";
    outcome.player = &back_soon;
    ASSERT_EQ(fire(0, {silent}, outcome), 1u);
    // The capsule's id joins rule and champion, and it ends when he is back: 12.5 s give moment +
    // 12,500.
    EXPECT_EQ(
        notices[0]["capsule"],
        parsed(fmt::format(R"({{"id": "a:ahri", "rule": "a", "ruleId": "a", "show": "champion", "champion": "ahri",
                  "championNames": {{"zh-CN": "阿狸", "en-US": "Ahri"}}, "role": "MID", "label": "", "icon": null, "observedAtMs": {}, "expiresAtMs": {}}})",
                           moment, moment + 12'500)));
}

}
}
