/*
 * Follows one rule at a time through evaluate_rule_conditions, to settle when its conditions count
 * as true and when that is news. A test sets the conditions, changes the match or its readings,
 * and evaluates at a game time. Each evaluation leaves its memory in the state, so calls whose
 * results are dropped matter too: they are the "before" with which the next one is compared. The
 * outcome also names the clause that decided and the facts it rests on.
 */
#include "coach/reminders/engine/rule_evaluation.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/conditions/watched_match.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;

struct RuleConditions : testing::Test {
    WatchedMatch match;
    ReminderEngineState state;
    Json rule = parsed(R"({"id": "r", "op": "and", "text": "", "enabled": true, "conditions": []})");

    void ask(std::string_view op, std::initializer_list<std::string_view> conditions) {
        rule.set("op", op);
        Json list = Json::array();
        for (const std::string_view condition : conditions) list.push(parsed(condition));
        rule.set("conditions", std::move(list));
    }
    // Puts the clauses into the state ready-made. Each is a mask in which bit n stands for
    // condition n, so 0b011 wants the first two together and 0b100 the third alone.
    void join_by(LogicClauses clauses) {
        rule.set("conditionLogic", "(1)");
        state.compiled_logic.emplace("r", std::move(clauses));
    }
    RuleOutcome at(double game_time) {
        match.game_time = game_time;
        return match.ask([&](const ConditionContext& context) {
            return evaluate_rule_conditions(state, context.pass, context.player, rule);
        });
    }
    void know(std::string_view reading, std::string_view value) { match.readings.set(reading, parsed(value)); }
    void health(double percent) {
        match.snapshot.member("activePlayer")
            .set("championStats", Json::object({{"currentHealth", percent}, {"maxHealth", 100}}));
    }
};

// The times are in seconds of the match, the health in percent.
constexpr const char *low_health = R"({"kind":"self_vitals","metric":"health","value":30})",
                     *late = R"({"kind":"at_time","value":700})", *later = R"({"kind":"at_time","value":800})",
                     *early = R"({"kind":"before_time","value":650})";

TEST_F(RuleConditions, LowHealthIsOverWhenItIsClearlyBetter) {
    ask("and", {low_health});
    auto truth_at = [&](double time, double percent) {
        health(percent);
        return at(time).matched;
    };
    EXPECT_EQ(truth_at(600, 31), Truth::no);
    EXPECT_EQ(truth_at(601, 29), Truth::yes);
    // Just above the limit of 30 the condition is no longer true, but not over either. It becomes
    // "no" at 604, when 33 has been seen for a full second.
    EXPECT_EQ(truth_at(602, 32), Truth::unknown);
    EXPECT_EQ(truth_at(603, 33), Truth::unknown);
    EXPECT_EQ(truth_at(603.9, 33), Truth::unknown);
    EXPECT_EQ(truth_at(604, 33), Truth::no);
}

TEST_F(RuleConditions, HealthThatStaysLowIsNoNewsBesideOthers) {
    ask("or", {low_health, late});
    health(20);
    at(600);
    health(50);
    // The recovery has to last before the low health is over. These passes give it that time, so
    // that the drop at 604 begins a new spell.
    at(601);
    at(602);
    EXPECT_FALSE(at(603).rising);
    health(20);
    EXPECT_TRUE(at(604).rising);
}

TEST_F(RuleConditions, TheFirstWayThatIsNewDecides) {
    ask("and", {early, R"({"kind":"self_vitals","metric":"health","value":90})", late});
    join_by({0b011, 0b100});
    health(95);
    at(600);
    health(80);
    const RuleOutcome both = at(601);
    EXPECT_EQ(both.matched, Truth::yes);
    EXPECT_EQ(both.clause, 0b011);
    EXPECT_EQ(both.facts["hp_pct"], Json(80.0));
    EXPECT_EQ(at(602).matched, Truth::unknown) << "it was told";
    // At 700 the first way fails because it is no longer early, though health is still below 90.
    // The second holds by itself, so the facts say nothing of health.
    const RuleOutcome other = at(700);
    EXPECT_EQ(other.clause, 0b100);
    EXPECT_TRUE(other.facts.empty());
}

TEST_F(RuleConditions, ALeadMustLastAndBeSeenAllTheTime) {
    ask("and", {R"({"kind":"alive_diff","team":"my","position":"self","compare":"gte","value":1,"withinSeconds":0})"});
    // Shows the match without the lead first, so that the lead is seen to begin at 600.
    at(598);
    match.player(7).set("isDead", true);
    std::vector<Truth> seen;
    // The lead counts after one second, at 601. A gap of 1.5 s up to 602.5 does no harm, but the
    // 1.6 s up to 604.1 break it, so the second begins anew and is full at 605.1.
    for (const double time : {600.0, 600.9, 601.0, 602.5, 604.1, 605.1}) seen.push_back(at(time).matched);
    using enum Truth;
    EXPECT_THAT(seen, ElementsAre(unknown, unknown, yes, yes, unknown, yes));
}

TEST_F(RuleConditions, ADifferenceEndsOnlyWhenItIsClearlySmaller) {
    ask("and", {R"({"kind":"team_diff","metric":"cs","team":"my","position":"self","compare":"gte","value":20})"});
    match.player(7).set("scores", Json::object({{"creepScore", 100}}));
    std::vector<Truth> seen;
    // The enemy has 100, so the difference must reach 20 to begin. It still holds at 17 and ends
    // at 16, and 19 isn't enough to begin again. The game time stands still, so the numbers alone
    // decide.
    for (const int minions : {119, 120, 117, 116, 119}) {
        match.player(2).set("scores", Json::object({{"creepScore", minions}}));
        seen.push_back(at(600).matched);
    }
    using enum Truth;
    EXPECT_THAT(seen, ElementsAre(no, yes, yes, no, no));
}

TEST_F(RuleConditions, OneWayNeedntWaitForAnother) {
    ask("or",
        {late, R"({"kind":"alive_diff","team":"my","position":"self","compare":"gte","value":1,"withinSeconds":0})"});
    join_by({0b01, 0b10});
    at(699);
    match.player(7).set("isDead", true);
    // The lead is only just beginning and still unknown, while the time condition is a complete
    // way of its own.
    const RuleOutcome outcome = at(700);
    EXPECT_EQ(outcome.clause, 0b01);
    EXPECT_TRUE(outcome.settled) << "though the lead must last first";
}

TEST_F(RuleConditions, MustHoldOnTheSameLane) {
    const char* wave = R"({"kind":"lane_wave","lane":"any","state":"their_side","holdSeconds":0})";
    const char* ally = R"({"kind":"ally_lane_state","position":"any","metric":"home","value":0})";
    ask("and", {wave, ally});
    // Each argument is a list in one string, searched for the name of every lane or position.
    auto lanes = [&](std::string_view pushed, std::string_view home) {
        Json waves = Json::object(), allies = Json::object();
        for (const std::string_view lane : {"top", "mid", "bot"})
            waves.set(lane, Json::object({{"push", pushed.contains(lane) ? "ally" : "even"}, {"ageMs", 0}}));
        for (const std::string_view position : {"TOP", "MID", "ADC", "SUPPORT"})
            allies.set(position, Json::object({{"home", home.contains(position)}, {"expiresAtMs", 2'000'000}}));
        match.readings = Json::object({{"laneWaves", waves}, {"allies", allies}});
        return at(600);
    };
    // Each condition is true by itself here, the wave on top and the ally at home from mid, but
    // they share no lane. Below, mid is pushed as well and becomes the lane of the outcome.
    EXPECT_EQ(lanes("top", "MID").matched, Truth::no);
    const RuleOutcome mid = lanes("top mid", "MID");
    EXPECT_EQ(mid.matched, Truth::yes);
    EXPECT_EQ(mid.facts["lane"], Json("mid"));
    // The list used for matching the lanes doesn't stay among the facts.
    EXPECT_FALSE(mid.facts.contains("_matched_lanes"));
}

TEST_F(RuleConditions, EachSightingIsToldOnce) {
    ask("and", {R"({"kind":"enemy_jungler_seen","area":"any","withinSeconds":30})"});
    auto seen = [&](int sequence, double time) {
        know("enemyJungler", fmt::format(R"({{"last": {{"gameTime": {}}}, "seenSequence": {}}})", time, sequence));
        return at(time + 1).matched;
    };
    // The first sequence number seen only sets the mark. After that a higher number makes a
    // sighting new, not a later time: 5 at 611 is still the one from 610.
    EXPECT_EQ(seen(4, 600), Truth::no) << "that was before";
    EXPECT_EQ(seen(5, 610), Truth::yes);
    EXPECT_EQ(seen(5, 611), Truth::no);
    EXPECT_EQ(seen(6, 620), Truth::yes);
}

TEST_F(RuleConditions, RestOnCallsThatCanBeProved) {
    rule.set("_logicalRuleId", "logical");
    ask("and", {R"({"kind":"resource_call","call":"go","objective":"any"})"});
    // The spawn time goes into both spawnAt and the cycle, so another time stands for another
    // dragon and gives another signature.
    auto call = [&](double spawn) {
        know(
            "resourceCallState",
            fmt::format(R"({{"events": [{{"call": "go", "objective": "dragon", "spawnAt": {0}, "cycle": "dragon:{0}"}}],
                              "unavailable": false, "expiresAtMs": 1002000}})",
                        spawn));
        return at(600);
    };
    const RuleOutcome first = call(660);
    EXPECT_EQ(first.signature, R"(resource:"go":dragon:660)");
    EXPECT_TRUE(first.new_evidence && first.shows_evidence && first.all_level);
    EXPECT_EQ(first.resource_evidence.size(), 1u);
    EXPECT_EQ(first.facts["objective"], Json("dragon"));
    // The evidence has a field of its own in the outcome and is taken out of the facts.
    EXPECT_FALSE(first.facts.contains("_resourceEvidence"));

    // Entered by hand as the signature last used. The same call is then no longer new, but one for
    // the spawn at 960 is.
    state.cycle_signatures["r"] = *first.signature;
    EXPECT_FALSE(call(660).new_evidence);
    EXPECT_TRUE(call(960).new_evidence);
    // The record is still valid for one millisecond and marked as suppressed, so the same call may
    // be delivered again.
    state.evidence_fires["r"] = {.signature = *first.signature, .until_ms = match.now_ms + 1, .suppressed = true};
    EXPECT_TRUE(call(660).redelivery) << "nobody heard it";
    match.role = "JUNGLE";
    EXPECT_EQ(call(960).matched, Truth::unknown);
}

TEST_F(RuleConditions, BranchesOfOneRuleAreNewsEachForItself) {
    rule.set("_logicalRuleId", "logical");
    // From 700 on the rule as a whole stays true. The news at 800 can therefore come only from its
    // second branch.
    ask("or", {late, later});
    std::vector<bool> news;
    for (const double time : {600, 700, 701, 800, 801}) {
        const RuleOutcome outcome = at(time);
        news.push_back(outcome.pulse || outcome.rising);
    }
    EXPECT_THAT(news, ElementsAre(false, true, false, true, false));
}

TEST_F(RuleConditions, ADeathCountsAgainAfterTheReturn) {
    ask("and",
        {R"({"kind":"stat","metric":"lane_return","team":"enemy","position":"MID","compare":"lte","value":20})"});
    auto dead = [&](double respawn) {
        match.player(7).set("isDead", respawn > 0);
        match.player(7).set("respawnTimer", respawn);
        return at(600).pulse;
    };
    // The game time stays the same, so only the respawn timer moves things on. Ten seconds are
    // below the limit of 20 and still give no pulse, so the timer alone isn't what is compared.
    // Three give one, and two belong to the same death. After the return, a new death counts
    // again.
    EXPECT_FALSE(dead(0));
    EXPECT_FALSE(dead(10));
    EXPECT_TRUE(dead(3));
    EXPECT_FALSE(dead(2));
    EXPECT_FALSE(dead(0));
    EXPECT_TRUE(dead(1));
}

TEST_F(RuleConditions, KnowWhoBoughtWhat) {
    ask("and", {R"({"kind":"item","itemId":3157,"team":"enemy","position":"any","compare":"gte"})"});
    // An inventory without the item comes first, so that the next pass shows a purchase.
    at(600);
    match.player(7).set("items", parsed(R"([{"itemID": 3157, "displayName": "Zhonya's Hourglass", "count": 1}])"));
    const RuleOutcome bought = at(601);
    // Stops the test if nothing matched, since the player and the item are dereferenced below.
    ASSERT_EQ(bought.matched, Truth::yes);
    EXPECT_EQ(bought.player->champion, "zed");
    EXPECT_EQ(bought.item->id, 3157u);
    // He still has the item, but buying it was news only once.
    EXPECT_EQ(at(602).matched, Truth::no);
}

}
}
