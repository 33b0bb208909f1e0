/*
 * Two predicates on pairs of rules are tested: whether they fire at the same moment and whether
 * they say the same. Both look at the decks as well as the rules, so each side brings its deck,
 * champion and rule as text.
 */
#include "coach/reminders/library/deck_conflicts.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

struct Side {
    std::string deck, champion, rule;
};

// Decks and rules are named locals that outlive the call, so the pairs handed to the test may
// refer to them.
bool holds(bool (*test)(const DeckRule&, const DeckRule&), const Side& current, const Side& other) {
    const Deck decks[] = {{.id = current.deck, .champion_key = current.champion},
                          {.id = other.deck, .champion_key = other.champion}};
    const Json rules[] = {parsed(current.rule), parsed(other.rule)};
    return test({decks[0], rules[0]}, {decks[1], rules[1]});
}

std::string rule_at(double seconds, std::string_view origin = "plaza:a@1") {
    return fmt::format(R"({{"origin":"{}","text":"Ward the river.","conditions":[{{"kind":"at_time","value":{}}}]}})",
                       origin, seconds);
}

// The braces are doubled because the text goes through fmt, which fills in the origin.
constexpr std::string_view call = R"({{"origin":"{}","conditions":[{{"kind":"jungle_call","call":"gank","lane":"any",
                                                                      "objective":"any"}}]}})";

TEST(DeckConflicts, FindWhatFiresAtTheSameMoment) {
    struct Case {
        const char* name;
        Side current, other;
        bool expected;
    };
    const std::string own_call = fmt::format(call, "mine"), pack_call = fmt::format(call, "code:x");
    // Five seconds still count as the same moment, 65 against 60, and 65.5 doesn't. An empty
    // champion stands for all and meets Ahri's deck, while Ahri and Garen exclude each other. The
    // player's own rule may stand beside a pack's at one time, but not when both answer the
    // jungler's call.
    const Case cases[] = {
        {"five seconds apart", {"a", "", rule_at(60)}, {"b", "", rule_at(65)}, true},
        {"a little more", {"a", "", rule_at(60)}, {"b", "", rule_at(65.5)}, false},
        {"the same deck", {"a", "", rule_at(60)}, {"a", "", rule_at(60)}, false},
        {"for two champions", {"a", "Ahri", rule_at(60)}, {"b", "Garen", rule_at(60)}, false},
        {"for one and for all", {"a", "Ahri", rule_at(60)}, {"b", "", rule_at(60)}, true},
        {"the player's own beside a pack's", {"a", "", rule_at(60, "mine")}, {"b", "", rule_at(60)}, false},
        {"calls of the jungler", {"a", "", own_call}, {"b", "", pack_call}, true},
        {"both the player's own", {"a", "", own_call}, {"b", "", own_call}, false},
    };
    for (const Case& c : cases) EXPECT_EQ(holds(rules_same_moment, c.current, c.other), c.expected) << c.name;
}

TEST(DeckConflicts, FindWhatSaysTheSame) {
    const Side ward{"a", "", rule_at(60)};
    // Unlike the moment, likeness is also looked for within one deck, and between the player's own
    // rule and a pack's.
    EXPECT_TRUE(holds(rules_similar, ward, {"a", "", rule_at(60, "mine")})) << "also in one deck";
    EXPECT_FALSE(holds(rules_similar, ward, {"b", "", R"({"text":"Buy boots.","conditions":[]})"}));
    Json silent = parsed(rule_at(60));
    // The words and the time are the same, but a rule that doesn't speak can't repeat what another
    // says.
    silent.set("speak", false);
    EXPECT_FALSE(holds(rules_similar, ward, {"b", "", silent.to_text()}));
}

}
}
