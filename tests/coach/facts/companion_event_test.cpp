/*
 * Checks the record that an event becomes for the companion: whether it is told at all, how much
 * it matters, and whose deed it was. Events are built as JSON and handed over with a match, the
 * player's role and the present game time.
 */
#include "coach/facts/companion_event.hpp"
#include <gtest/gtest.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(CompanionEvent, SaysHowMuchItMatters) {
    struct Case {
        const char *event, *changes;
        double game_time;
        const char* hint;  // null: nothing is told
    };
    // The event is of 600. A death is still told 90 seconds later, at 690, but not at 690.1. An
    // event may lie 2 seconds ahead of the game's time, not 2.1. A kill ranks high only with the
    // player's part in it.
    const Case cases[] = {
        {"player_death", "{}", 690, "critical"},
        {"player_death", "{}", 690.1, nullptr},
        {"tower_taken", "{}", 598, "ambient"},
        {"tower_taken", "{}", 597.9, nullptr},
        {"champion_kill_participated", R"({"evidence": {"playerParticipated": "yes"}})", 600, "high"},
        {"champion_kill_participated", "{}", 600, "ambient"},
        {"objective_taken", "{}", 600, "high"},
        {"soft_opportunity", "{}", 600, nullptr},
    };
    for (const Case& c : cases) {
        // The time is given as text on purpose; it has to be read as a number.
        Json event = changed(parsed(R"({"gameTimeSec": "600"})"), c.changes);
        event.set("eventType", c.event);
        const auto told = build_companion_event({}, event, MatchRole::mid, c.game_time);
        ASSERT_EQ(told.has_value(), c.hint != nullptr) << c.event << c.game_time;
        if (!told) continue;
        EXPECT_EQ(told->record["importanceHint"], Json(c.hint)) << c.event;
        EXPECT_EQ(told->record["role"], Json("MID"));
    }
}

TEST(CompanionEvent, KnowsWhoseItWas) {
    const LiveMatch match = live_match(R"({"allPlayers": [{"riotIdGameName": "Zed", "position": "MIDDLE"}]})");
    // The killer's name is in lower case, yet it finds Zed, and his position MIDDLE is told as
    // MID.
    const Json kill = parsed(R"({"eventType": "player_death", "gameTimeSec": 5, "evidence": {"killerName": "zed"}})");
    const Json told = build_companion_event(match, kill, MatchRole::top, 5)->record;
    EXPECT_EQ(told["killerRole"], Json("MID"));
    EXPECT_EQ(told["playerIsVictim"], Json(true));
    for (const char* owner : {"ally", "enemy"}) {
        Json taken = parsed(R"({"eventType": "objective_taken", "gameTimeSec": 5})");
        // Despite its name this field holds the owner, and "enemy" has to turn enemyObjective
        // true.
        taken.set("evidence", Json::object({{"allyObjective", owner}}));
        EXPECT_EQ(build_companion_event({}, taken, MatchRole::top, 5)->record["enemyObjective"],
                  Json(owner == std::string_view("enemy")));
    }
}

}
}
