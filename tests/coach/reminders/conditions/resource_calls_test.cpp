/*
 * Follows the calls to go for an objective, or to push first, from raw readings to rules. Readings
 * are written as short texts, turned into a view through the remembered calls, and then listed as
 * events or asked about by a condition. The memory is shared by the steps of a test, so their
 * order matters: a call that was told, or a newer reading, changes what later steps find. The last
 * two tests need no memory and look at the rules themselves.
 */
#include "coach/reminders/conditions/resource_calls.hpp"
#include <gmock/gmock.h>
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr std::uint64_t moment = 1'000'000;

struct ResourceCalls : testing::Test {
    ResourceCallMemory memory;

    // "go dragon 300.0"
    static Json readings(std::initializer_list<std::string_view> calls) {
        // The three words of each text are split at the spaces, so "go dragon 300.0" becomes a
        // call, an objective and a spawn time in seconds.
        Json list = Json::array();
        for (const std::string_view call : calls) {
            std::string kind, objective;
            double at = 0;
            std::istringstream(std::string(call)) >> kind >> objective >> at;
            list.push(Json::object({{"call", kind}, {"objective", objective}, {"spawnAt", at}, {"pitEn", "pit"}}));
        }
        return Json::object({{"readings", std::move(list)}, {"unavailable", false}});
    }
    static std::vector<std::string> told(const Json& view) {
        std::vector<std::string> calls;
        // An event's cycle names the objective together with its rounded spawn time, which gives
        // lines like "go dragon:300".
        for (const Json& event : view["events"].items())
            calls.push_back(fmt::format("{} {}", *event["call"].as_text(), *event["cycle"].as_text()));
        return calls;
    }
    // The clock moves on by the given milliseconds while the game time stays at 250, so what
    // spawns at 200 has already appeared.
    Json state(const Json& given, std::uint64_t after = 0) {
        return resource_call_state(memory, given, moment + after, 250);
    }
    static Truth holds(const Json& view, std::string_view call, std::string_view objective) {
        return evaluate_resource_call_condition(Json::object({{"call", call}, {"objective", objective}}), view,
                                                ResourceProof::none)
            .matches;
    }
};

TEST_F(ResourceCalls, AreNewsOnceForEachAppearance) {
    auto hear = [&](std::string_view call) { return told(resource_call_events(memory, readings({call}))); };
    // Both 299.5 and 300.4 round to 300 and so are one appearance. Without the rounding, a jitter
    // in the reading would be told as news again.
    EXPECT_THAT(hear("push_first dragon 299.5"), ElementsAre("push_first dragon:300"));
    EXPECT_THAT(hear("push_first dragon 300.4"), IsEmpty()) << "the same appearance";
    // Going is a step on from pushing first, so it is news for the same dragon. The way back
    // isn't, as the baron shows below.
    EXPECT_THAT(hear("go dragon 300"), ElementsAre("go dragon:300"));
    EXPECT_THAT(hear("go dragon 300"), IsEmpty());
    EXPECT_THAT(hear("go baron 1500"), ElementsAre("go baron:1500"));
    EXPECT_THAT(hear("push_first baron 1500"), IsEmpty()) << "nobody is sent back";
}

TEST_F(ResourceCalls, HoldWhileTheyAreFresh) {
    const Json view =
        state(readings({"go dragon 300", "go baron 200", "even herald 300", "go scuttle 300", "push_first elder 400"}));
    // The baron of 200 is past at 250, and neither "even" nor "scuttle" leads to an event.
    EXPECT_THAT(told(view), ElementsAre("go dragon:300", "push_first elder:400"));
    EXPECT_EQ(holds(view, "go", "any"), Truth::yes);
    EXPECT_EQ(holds(view, "go", "baron"), Truth::no);
    // An empty reading doesn't wipe the last one, which holds for 1999 ms. At 2000 ms the state is
    // unavailable, and conditions become unknown rather than no.
    EXPECT_THAT(told(state({}, 1999)), ElementsAre("go dragon:300", "push_first elder:400")) << "between two looks";
    EXPECT_EQ(state({}, 2000), parsed(R"({"unavailable": true})"));
    EXPECT_EQ(holds(state({}, 2000), "go", "any"), Truth::unknown);
    // The old reading has expired by now, but the memory still knows that "go" was said for the
    // dragon of 300.
    EXPECT_THAT(told(state(readings({"push_first dragon 300"}), 3000)), IsEmpty()) << "it was time to go before";
}

TEST_F(ResourceCalls, WhatContradictsItselfIsUnknown) {
    // Two different calls for the same dragon cancel each other, while the baron's single call
    // stays.
    const Json view = state(readings({"go dragon 300", "push_first dragon 300", "go baron 300"}));
    EXPECT_THAT(told(view), ElementsAre("go baron:300"));
    EXPECT_EQ(holds(view, "go", "dragon"), Truth::unknown);
    // The dragon might be the one to push for, so "any" can't be denied. The baron has a clear
    // call and can.
    EXPECT_EQ(holds(view, "push_first", "any"), Truth::unknown);
    EXPECT_EQ(holds(view, "push_first", "baron"), Truth::no);
}

TEST_F(ResourceCalls, AreProvenByTheirReading) {
    const Json view = state(readings({"go dragon 300"}));
    const auto found = evaluate_resource_call_condition(parsed(R"({"call": "go", "objective": "dragon"})"), view,
                                                        ResourceProof::wanted);
    const Json& evidence = std::as_const(found.details)["_resourceEvidence"];
    // Evidence lasts as long as the reading behind it, less than 2000 ms, and only before the
    // spawn at 300.
    EXPECT_TRUE(resource_reading_current(memory, 299, evidence, moment + 1999));
    EXPECT_FALSE(resource_reading_current(memory, 299, evidence, moment + 2000));
    EXPECT_FALSE(resource_reading_current(memory, 300, evidence, moment)) << "it has appeared";
    // A newer reading without the dragon replaces the old one, so the evidence fails after 1000 ms
    // although its time isn't up.
    state(readings({"go baron 300"}), 1000);
    EXPECT_FALSE(resource_reading_current(memory, 299, evidence, moment + 1000)) << "the reading is gone";
}

TEST_F(ResourceCalls, AreAskedForByRules) {
    const Json rules = parsed(R"([
        {"enabled": true, "conditions": [{"kind": "resource_call", "call": "go", "objective": "dragon"}]},
        {"enabled": true, "roles": ["TOP"], "conditions": [{"kind": "resource_call", "call": "go", "objective": "any"}]},
        {"enabled": true, "_logicalRuleId": "x",
         "conditions": [{"kind": "resource_call", "call": "go", "objective": "baron"}]},
        {"enabled": false, "conditions": [{"kind": "resource_call", "call": "go", "objective": "elder"}]}])");
    // The rule for TOP and the disabled one add nothing for MID. The rule with a logical id asks
    // for both calls of its baron, and the result is ordered by call and objective, not by rule.
    EXPECT_THAT(resource_call_objectives(rules, "MID"),
                ElementsAre(WantedResourceCall{"go", "baron"}, WantedResourceCall{"go", "dragon"},
                            WantedResourceCall{"push_first", "baron"}));
    // The jungler gets none of these, not even from the first rule, which names no roles.
    EXPECT_THAT(resource_call_objectives(rules, "JUNGLE"), IsEmpty());
}

TEST(DecisionSources, SomeCallsComeOnceByThemselves) {
    struct Case {
        const char* call;
        bool skips;
    };
    // Of these calls the gank alone skips the cooldown; a call that isn't known keeps it.
    for (const Case& c : {Case{R"({"kind": "jungle_call", "call": "gank"})", true},
                          {R"({"kind": "jungle_call", "call": "wave_short"})", false},
                          {R"({"kind": "jungle_call", "call": "no such call"})", false},
                          {R"({"kind": "resource_call", "call": "go"})", false}})
        EXPECT_EQ(call_rule_skips_cooldown(parsed(c.call)), c.skips) << c.call;
}

}
}
