/*
 * Holds the condition catalog against the code that uses it, and the condition checker against
 * good and bad input. The catalog tests compare its rows with the TN_CONDITION_KINDS list, the
 * decision outcomes and the number limits. The checker tests feed JSON text through valid(), or
 * call the check for one part of a condition directly. The catalog's own editor forms serve as the
 * good input, so a new form is tested without a change here.
 */
#include "coach/reminders/rules/condition_checks.hpp"
#include <gtest/gtest.h>
#include <set>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/condition_catalog.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Takes the condition first, the other way round from is_valid_condition, so that the rule can be
// left out. An empty rule sets nothing that could get in the condition's way.
bool valid(std::string_view condition, std::string_view rule = "{}") {
    return is_valid_condition(parsed(rule), parsed(condition));
}

TEST(ConditionCatalog, HasARowForEachKind) {
// TN_CONDITION_KINDS applies the macro it is given to each kind, so this one turns the list into
// string literals with a comma after each. It's undefined again right after its one use.
#define TN_NAME(name) #name,
    const std::set<std::string_view> kinds{TN_CONDITION_KINDS(TN_NAME)};
#undef TN_NAME
    std::set<std::string_view> rows, without_engine;
    for (const auto& [name, row] : condition_catalog().members()) {
        rows.insert(name);
        // The exact set is compared below, so a second kind without an engine fails the test, and
        // so does giving reviewed_teaching one.
        if (!row.contains("engine")) without_engine.insert(name);
    }
    EXPECT_EQ(rows, kinds);
    EXPECT_EQ(without_engine, std::set<std::string_view>{"reviewed_teaching"}) << "players couldn't share it";
}

TEST(ConditionCatalog, HasTheCallsThatThereAre) {
    for (const char* kind : {"jungle_call", "resource_call"}) {
        std::set<std::string_view> calls;
        // Both sides become sets, so order doesn't matter but a difference either way does: a call
        // the editor offers and no source yields, or an outcome the editor can't choose.
        for (const Json& call : condition_catalog()[kind]["choices"]["call"].items()) calls.insert(text_of(call));
        const auto outcomes = decision_source_outcomes(kind);
        EXPECT_EQ(calls, std::set(outcomes.begin(), outcomes.end())) << kind;
    }
}

// What the editor begins with is what players have in their libraries.
TEST(ConditionChecks, EveryKindOfTheEditorIsValid) {
    for (const auto& [kind, entry] : condition_catalog().members())
        for (const auto& [name, form] : entry["editor"].members()) {
            // The copy gets the changes while the loop below walks the form itself, so setting
            // fields can't disturb the iteration.
            Json condition = form;
            condition.set("kind", kind);
            // A form may hold the text "$default" in place of a number. It has to be replaced by
            // the default from the limits of that kind and field before the form is a real
            // condition.
            for (const auto& [field, value] : form.members())
                if (value.as_text() == "$default") condition.set(field, number_limits_of(kind, field)["default"]);
            EXPECT_TRUE(is_valid_condition(Json::object(), condition)) << condition.to_text();
        }
}

// Several cases sit just past an edge: spawn_within and lane_return at 301 have a limit of 300.
// Others carry a member too many, such as the value beside the state "up", or lack one, such as
// the stat without compare.
TEST(ConditionChecks, RefuseWhatNoEvaluatorUnderstands) {
    for (
        const char* condition : {
            R"({})",
            R"({"kind": "jungle", "team": "my", "position": "self", "compare": "gte"})",
            R"({"kind": "stat", "metric": "gold", "value": 1, "team": "enemy", "position": "self", "compare": "gte"})",
            R"({"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self"})",
            R"({"kind": "stat", "metric": "level", "value": 6, "team": "my", "position": "self", "compare": "abs_gte"})",
            R"({"kind": "opening_once", "value": 1, "team": "my", "position": "self", "compare": "gte"})",
            R"({"kind": "self_area", "area": "lower_half", "note": 1})",
            R"({"kind": "stakes", "value": 1})",
            R"({"kind": "objective_state", "objective": "baron", "state": "up", "value": 3})",
            R"({"kind": "objective_state", "objective": "baron", "state": "spawn_within", "value": 301})",
            R"({"kind": "local_count", "compare": "ally_total_lte", "horizonSeconds": 20, "value": 2.0})",
            R"({"kind": "enemy_vitals", "position": "self", "value": 100})",
            R"({"kind": "lane_wave", "lane": "self", "state": "middle", "holdSeconds": 21})",
            R"({"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "ADC"})",
            R"({"kind": "cannon_wave", "value": 61})",
            R"({"kind": "cannon_wave", "value": 0, "team": "my"})",
            R"({"kind": "team_diff", "metric": "cs", "value": 5, "team": "my", "position": "self", "compare": "gte",
                "my": [{"position": "TOP", "weight": 1}]})",
            R"({"kind": "stat", "metric": "lane_return", "value": 301, "team": "my", "position": "self", "compare": "gte"})",
            R"({"kind": "self_travel", "target": "dragon", "seconds": 4})",
            R"({"kind": "item", "category": "boots", "team": "my", "position": "self", "compare": "gte"})",
            R"({"kind": "roster", "championKey": "nobody", "team": "enemy", "position": "any", "compare": "gte"})",
            R"({"kind": "roster", "category": "engage", "team": "enemy", "position": "any", "compare": "gte"})",
            R"({"kind": "roster", "damage": "single", "count": 1, "team": "my", "position": "any", "compare": "gte"})",
            R"({"kind": "alive_diff", "team": "my", "position": "self", "compare": "gte", "value": 0, "withinSeconds": 5})",
            R"({"kind": "event", "event": "ChampionKill", "byTeam": "my", "team": "my", "position": "self", "compare": "gte"})",
        })
        EXPECT_FALSE(valid(condition)) << condition;
}

// The condition is the same both times and just the rule around it changes, which is why
// is_valid_condition needs the rule too. A delay of 0 counts as no delay.
TEST(ConditionChecks, ACallOfTheJunglerCantBeDelayed) {
    const char* call = R"({"kind": "jungle_call", "call": "gank", "lane": "any", "objective": "any"})";
    EXPECT_FALSE(valid(call, R"({"delaySec": 5})"));
    EXPECT_TRUE(valid(call, R"({"delaySec": 0})"));
}

// Weights go in tenths: 0.7 passes and 0.75 doesn't. The whole team may stand as a single entry of
// weight 1 but not 2, a position may not come twice, and a side can't be empty.
TEST(ConditionChecks, SidesOfAComparisonAreWeighted) {
    EXPECT_TRUE(
        check_team_diff_side(parsed(R"([{"position": "TOP", "weight": 0.7}, {"position": "MID", "weight": 1}])")));
    EXPECT_TRUE(check_team_diff_side(parsed(R"([{"position": "team", "weight": 1}])")));
    for (const char* side :
         {R"([])", R"([{"position": "TOP", "weight": 0.75}])", R"([{"position": "team", "weight": 2}])",
          R"([{"position": "TOP", "weight": 1}, {"position": "TOP", "weight": 1}])"})
        EXPECT_FALSE(check_team_diff_side(parsed(side))) << side;
}

TEST(ConditionCatalog, KnowsItsTables) {
    EXPECT_EQ(jungle_locale_texts("numbers_up", false), "我们多{count}人");
    EXPECT_EQ(jungle_locale_texts("nothing", true), std::nullopt);
    // Zero is a valid hold, so a check for truth instead of presence would break this. A field
    // without limits, such as lane, is refused whatever number it holds.
    EXPECT_TRUE(whole_in_bounds(parsed(R"({"kind": "lane_wave", "holdSeconds": 0})"), "holdSeconds"));
    EXPECT_FALSE(number_in_bounds(parsed(R"({"kind": "lane_wave", "lane": 0})"), "lane")) << "no number of its own";
    // Filling the list makes this line fail, so it has to change together with the list.
    EXPECT_TRUE(engage_champions().empty()) << "not approved yet";
}

}
}
