/*
 * Checks conditions about who is dead and who returns in time, including the answer when a death
 * is in doubt. Each case marks some players of a fresh WatchedMatch as dead, by index, and asks
 * state_asked_for for one condition given as JSON. The cases use low indices for the player's own
 * team, with the player at 2, and 5 and 6 for enemies.
 */
#include "coach/reminders/conditions/alive.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/life_history.hpp"
#include "coach/reminders/conditions/state_conditions.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// The dead ones are back after so many seconds; below zero nobody knows whether they are dead.
Truth truth(std::string_view condition, const std::map<std::size_t, double>& dead) {
    WatchedMatch match;
    for (const auto& [index, seconds] : dead) {
        match.player(index).set("isDead", true);
        match.player(index).set("respawnTimer", seconds);
        // The observation contradicts the death set above, and it is this conflict that makes the
        // state unknown, not the negative timer alone.
        if (seconds < 0) match.player(index).set("observed", Json::object({{"isDead", false}}));
    }
    // The history is new and empty for each question, so an answer rests on the present state
    // alone.
    LifeHistory history;
    return match.ask(
        [&](const ConditionContext& context) { return state_asked_for(parsed(condition), context, history).truth; });
}

TEST(AliveConditions, TellWhoLivesAndWhoReturns) {
    struct Case {
        const char* name;
        const char* condition;
        std::map<std::size_t, double> dead;
        Truth expected;
    };
    const char* lead = R"({"kind":"alive_advantage","value":1})";
    const char* back = R"({"kind":"alive_diff","compare":"gte","value":1,"withinSeconds":10})";
    const char* ending = R"({"kind":"alive_lead_ending","seconds":10})";
    const char* two = R"({"kind":"respawn_within","team":"enemy","position":"any","value":10,"count":2})";
    const char* top = R"({"kind":"life_state","team":"enemy","position":"TOP","dead":true})";
    const char* self = R"({"kind":"life_state","team":"my","position":"self","dead":true})";
    // Time limits include their end: with a limit of 10, an enemy back in 10 seconds already
    // counts as alive and the lead is gone, while 10.5 leaves it standing. Doubt gives unknown
    // only where it could change the answer: with one enemy sure to return and one in doubt, the
    // count may be one or two, and two are needed.
    const Case cases[] = {
        {"one more", lead, {{5, 20}}, Truth::yes},
        {"even", lead, {{0, 20}, {5, 20}}, Truth::no},
        {"somebody in doubt", lead, {{5, -1}}, Truth::unknown},
        {"back in time", back, {{5, 10}}, Truth::no},
        {"back too late", back, {{5, 10.5}}, Truth::yes},
        {"the lead ends", ending, {{5, 10}}, Truth::yes},
        {"the lead lasts", ending, {{5, 11}}, Truth::no},
        {"no lead to end", ending, {{0, 5}, {5, 5}}, Truth::no},
        {"two return", two, {{5, 5}, {6, 10}}, Truth::yes},
        {"one returns, one in doubt", two, {{5, 5}, {6, -1}}, Truth::unknown},
        {"one returns", two, {{5, 5}}, Truth::no},
        {"own deaths don't count", two, {{0, 5}, {1, 5}}, Truth::no},
        {"their top", top, {{5, 5}}, Truth::yes},
        {"another of theirs", top, {{6, 5}}, Truth::no},
        {"the player", self, {{2, 5}}, Truth::yes},
        {"an ally", self, {{1, 5}}, Truth::no},
    };
    for (const Case& c : cases) EXPECT_EQ(truth(c.condition, c.dead), c.expected) << c.name;
}

}
}
