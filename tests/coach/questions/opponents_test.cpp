/*
 * Checks what is said about a single opponent: who is stronger, whether the jungler may come, what
 * to bait and what abilities deal. The plain functions get small facts written by hand, while the
 * Opponents fixture mostly builds facts from a match and passes them on with the context. Facts
 * are built again at each call, so a change to the match shows in the next answer. Many of the
 * checks are about missing data, which must lead to a sentence or an empty result and not to a
 * guess.
 */
#include <gmock/gmock.h>
#include "coach/facts/item_prices.hpp"
#include "coach/questions/abilities/ability_budget.hpp"
#include "coach/questions/duels/duel_context.hpp"
#include "coach/questions/duels/duel_rules.hpp"
#include "coach/questions/duels/strength_answer.hpp"
#include "coach/questions/ganks/gank_answer.hpp"
#include "coach/questions/match_facts.hpp"
#include "question_match.hpp"

namespace tarnivel::coach {
namespace {

// Equal to the match's clock of 700 seconds, so timers in milliseconds and in game time can be
// compared with the same moment.
constexpr std::uint64_t now_ms = 700'000;

const Json against_him = parsed(R"({"targetRef": "p7"})");

// The smallest facts a comparison needs: himself as p2 and the opponent as p7. Each test lays its
// own values over these two, and what it leaves out is unknown, not zero.
Json two_players(const char* own, const char* other, double game_time) {
    return Json::object({{"gameTimeSec", game_time},
                         {"duelSelfHealthRatio", 0.8},
                         {"players", Json::array({changed(parsed(R"({"id": "p2", "self": true, "side": "ally"})"), own),
                                                  changed(parsed(R"({"id": "p7", "side": "enemy"})"), other)})}});
}

TEST(Strength, NamesTheEdgeAndItsReason) {
    // 9 - 7 = 2 levels and 6200 - 5000 = 1200 gold. Both have Flash, so only Ignite against Heal
    // is a difference worth telling.
    const Json facts = two_players(R"({"level": 9, "itemGold": 6200.0, "summonerSpells": ["Flash", "Ignite"]})",
                                   R"({"level": 7, "itemGold": 5000.0, "summonerSpells": ["Flash", "Heal"]})", 900);
    const StrengthAnswer answer = assess_strength(facts, against_him, {}, "en-US");
    // The spoken line keeps the first reason only; the caption goes on with the others.
    EXPECT_EQ(answer.voice_line, "You have the edge. You are 2 levels up.");
    EXPECT_EQ(answer.caption,
              "You have the edge. You are 2 levels up. You have 1200 more equipment gold, you have "
              "Ignite and they do not.");
    EXPECT_EQ(answer.evidence["vsYou"]["score"], Json(5));
    EXPECT_EQ(assess_strength(facts, against_him, {}, "zh-CN").voice_line, "你占优，可以找机会。你比他高两级。");
}

TEST(Strength, HasFixedAnswersFirst) {
    struct Case {
        const char *facts, *plan, *line;
    };
    // Ordered from what rules a comparison out to what it lacks. An empty targetEvidence means
    // that an opponent was looked for and not found, which is told differently from a plan without
    // one, where the levels are what is missing.
    const Case cases[] = {
        {"{}", R"({"targetEvidence": {"reason": "other_damage_recipient"}})",
         "I can't estimate that player's health and defenses."},
        {R"({"players": [{"self": true, "dead": true}]})", "{}", "You are dead; wait until you respawn."},
        {R"({"selfStats": {"health": 40, "maxHealth": 1000}})", "{}", "Recall; your health is about 10%."},
        {"{}", R"({"targetEvidence": {}})",
         "I couldn't tell which opponent you meant. Ask again with their champion name."},
        {"{}", "{}", "I can't see both levels yet, so I can't compare."},
        {R"({"players": [{"self": true, "level": 3}, {"side": "enemy", "id": "p7", "dead": true, "respawnSec": 9}]})",
         R"({"targetRef": "p7"})", "They are dead; respawning in about 9 seconds."},
    };
    for (const Case& c : cases) {
        const StrengthAnswer answer = assess_strength(parsed(c.facts), parsed(c.plan), {}, "en-US");
        EXPECT_EQ(answer.voice_line, c.line);
        // These answers have no reasons to add, so caption and spoken line are the same.
        EXPECT_EQ(answer.caption, c.line);
    }
}

TEST(DuelRules, ReadLessons) {
    // Keys are level ranges in several spellings, values are words or numbers. Two entries fit
    // level 3 and two fit level 6, so the result also names the entry that was used.
    const Json powers = parsed(R"({"2-3级": "略优", "2-3": "强势期", "6级后": -1, "6": 2})");
    EXPECT_EQ(expected_power(powers, 3), (std::pair<int, std::string>(1, "2-3")));
    EXPECT_EQ(expected_power(powers, 6), (std::pair<int, std::string>(-1, "6级后")));
    // 6级后 has no upper end and so covers level 12. Level 5 lies in a gap between the entries, and
    // 19 gets nothing in spite of the open end.
    EXPECT_EQ(expected_power(powers, 12)->first, -1);
    EXPECT_EQ(expected_power(powers, 5), std::nullopt);
    EXPECT_EQ(expected_power(powers, 19), std::nullopt);
}

struct Opponents : testing::Test, QuestionMatch {
    Json facts() const { return build_live_match_facts(context, now_ms, now_ms); }
};

TEST_F(Opponents, AreKnownByTheirLane) {
    set(2, R"({"level": 3})");
    set(7, R"({"level": 3})");
    // The timer still runs by either clock: 800000 is after 700000, and 760 after 700. That is
    // what makes flashDown true.
    context.flash_timers = parsed(R"({"timers": [{"source": "user_reported", "role": "MID", "champion": "Syndra",
                                                  "expiresAtMs": 800000, "expiresAtGameTime": 760.0}]})");
    const Json duel = build_duel_context(context, facts(), "p7", now_ms);
    EXPECT_EQ(duel["cooldownAllowed"], Json(true));
    EXPECT_EQ(duel["laneBandScore"], Json(0)) << duel.to_text();
    EXPECT_EQ(duel["flashDown"], Json(true));
    EXPECT_EQ(duel["matchupPrior"]["tier"], Json("neutral"));
    // p5 isn't the opponent in his lane, so there is a context but no score for the lane.
    EXPECT_FALSE(build_duel_context(context, facts(), "p5", now_ms).contains("laneBandScore"));
    // A friend, a number past the last player and four malformed references. A parser that stopped
    // at the first wrong character would take p7x for p7.
    for (const char* nobody : {"p3", "p12", "q7", "p", "p-1", "p7x"})
        EXPECT_TRUE(build_duel_context(context, facts(), nobody, now_ms).is_null()) << nobody;
}

TEST_F(Opponents, CanBeBaited) {
    // Builds the context anew each time, as the version is changed between the calls.
    const auto trade = [&] { return build_duel_context(context, facts(), "p7", now_ms)["cooldownAction"]; };
    context.lcu_cycle.match.version = "";
    EXPECT_TRUE(trade().is_null()) << "cooldowns belong to a version";
    // Taken from the embedded catalog and not written out, so the test goes on working when the
    // catalog is updated.
    context.lcu_cycle.match.version = embedded_item_price_catalog()->version;
    EXPECT_EQ(trade()["shortEn"], Json("Bait his Q first; it's a 7-second cooldown"));
    context.lcu_cycle.match.version = "3.1.1";
    EXPECT_TRUE(trade().is_null());
}

TEST_F(Opponents, MayGank) {
    // Dereferences the result, which holds only while the match has what a risk is judged by. With
    // no players the result is empty, as the last check shows.
    const auto risk = [&](std::string_view locale = "en-US") { return *assess_gank_risk(facts(), locale); };
    EXPECT_EQ(risk().voice_line, "Medium risk; finish this wave without crossing the river.");
    EXPECT_EQ(risk("zh-CN").caption,
              "被抓风险中（按你在中路算）。看不到对面打野在哪，算不出多久能到你这；这波补完别过河道，别继续深推。");
    // Seen 40 seconds before the present. Such an old sighting is told with its age and place, and
    // isn't used as where he is now.
    context.sightings.enemies["leesin"] = {context.game_time - 40, {9000, 12000}, "upper"};
    EXPECT_EQ(risk().caption,
              "The jungler was last seen 40 seconds ago in the enemy's upper jungle; its current location "
              "is unknown.");
    EXPECT_FALSE(assess_gank_risk(parsed(R"({"players": []})"), "en-US"));
}

TEST_F(Opponents, ArriveFromOtherLanes) {
    // Lee Sin was seen 12 seconds ago at 20 seconds' travel, so he could arrive in 20 - 12 = 8.
    // That beats the comfort of having seen him on the opposite side.
    Json told = parsed(R"({"role": "MID", "selfPosition": {"region": "中路", "underOwnTower": false},
        "players": [{"self": true, "side": "ally", "role": "MID", "dead": false},
                    {"side": "enemy", "role": "JUNGLE", "id": "p6", "champion": "Lee Sin", "token": "leesin",
                     "lastSeen": {"ageSec": 12, "region": "上河道", "oppositeMapSide": true},
                     "earliestPossibleToSelfSec": 8, "lastSeenToSelfTravelSec": 20}]})");
    EXPECT_EQ(assess_gank_risk(told, "en-US")->caption,
              "One of the other enemies could reach you in 8 seconds at the earliest. Retreat to your tower first.");
    // With 15.5 seconds the arrival is no longer pressing, and the sighting on the other side
    // becomes the reason. item(1) is Lee Sin, counted from 0.
    told.member("players").item(1).set("earliestPossibleToSelfSec", 15.5);
    EXPECT_EQ(assess_gank_risk(told, "en-US")->facts["basis"], Json("jungler_opposite_recent"));
    // The tower goes before the sighting, which is still in the facts.
    told.member("selfPosition").set("underOwnTower", true);
    EXPECT_EQ(assess_gank_risk(told, "en-US")->facts["basis"], Json("under_tower"));
}

TEST_F(Opponents, ShowThemselvesInTheRiver) {
    // Both are in the upper river. The champion's name is Chinese here and the English caption
    // still says Lee Sin, so the name can't just be copied from this field.
    const Json told = parsed(R"({"role": "MID", "selfPosition": {"region": "上河道", "positionSource": "observed"},
        "players": [{"self": true, "side": "ally", "role": "MID", "dead": false},
                    {"side": "enemy", "role": "JUNGLE", "champion": "李青", "token": "leesin",
                     "observed": {"ageSec": 0, "region": "上河道"}}]})");
    EXPECT_EQ(assess_gank_risk(told, "en-US")->caption,
              "Medium gank risk. Move toward your jungle entrance. Lee Sin was last seen in the upper river. Their "
              "current position is unknown.");
    EXPECT_EQ(assess_gank_risk(told, "zh-CN")->caption,
              "被抓风险中。先往自家野区入口退。打野刚在上河道露头，现在不知道在哪。");
    EXPECT_EQ(assess_gank_risk(told, "zh-CN")->voice_line, "有风险，往自家野区入口退，打野刚在上河道露头。");
}

TEST_F(Opponents, TakeWhatAbilitiesDeal) {
    // Reckons with the match as it is at the call, which is why the item set further down counts
    // for the last check.
    const auto reckon = [&](const char* plan, std::string_view locale = "en-US") {
        return reckon_abilities(parsed(plan), context.match(), locale);
    };
    const AbilityAnswer mana = reckon(R"({"family": "mana_budget", "skills": ["Q"]})");
    EXPECT_EQ(mana.voice_line, "Known cost: 55 mana.");
    EXPECT_EQ(mana.caption, "Q costs at least 55 mana; current 500.");

    const AbilityAnswer damage = reckon(R"({"family": "combat_budget", "skills": ["Q", "IGNITE"], "targetRef": "p7"})");
    // Only the form is checked, because the amount changes with the ability data.
    EXPECT_THAT(damage.voice_line, testing::MatchesRegex("All hits: about [0-9]+ damage\\."));
    // He doesn't have Ignite, so it is left out of the damage and named. The facts keep its
    // Chinese name whatever the locale.
    EXPECT_THAT(damage.caption, testing::HasSubstr("Unavailable skills: Ignite."));
    EXPECT_EQ(damage.facts["skippedSkills"], parsed(R"(["点燃"])"));

    // p3 is a friend and can't be the target. Below, a small q isn't taken for Q.
    EXPECT_EQ(reckon(R"({"family": "combat_budget", "targetRef": "p3"})").facts["reason"], Json("target_missing"));
    EXPECT_EQ(reckon(R"({"skills": ["q"]})").facts["reason"], Json("skill_profile_unavailable"));
    set(7, R"({"items": [{"itemID": 999999, "count": 1}]})");
    // No defenses can be reckoned with an item that isn't known, so the answer says so and gives
    // no damage.
    EXPECT_EQ(reckon(R"({"skills": ["Q"], "targetRef": "p7"})").voice_line,
              "The opponent's defense data is incomplete.");
}

}
}
