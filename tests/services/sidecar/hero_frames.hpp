/*
 * Builds a frame with enemy health bars and an official match that fit together, so that a test
 * can spoil one value and see its effect. The frame is captured 100 ms before heroes_seen_ms, and
 * both documents carry the context "c" and the game "7001", which must stay equal.
 */
#pragma once
#include "support/parsed.hpp"

namespace tarnivel::sidecar {

inline constexpr std::uint64_t heroes_seen_ms = 1'000'000;

// An enemy's health bar with this level, as the sidecar reads it
inline Json enemy_at_level(std::string_view id, int level) {
    // Confidence, score and margin are high enough for the level to be accepted; doubled braces
    // are literal ones for fmt.
    return changed(parsed(R"({"team": "enemy", "hp_ratio": 0.5, "confidence": 0.9})"),
                   fmt::format(R"({{"id": "{}", "level_reading":
                                   {{"schemaVersion": "hero_level_reading_v1", "method": "badge_digit_templates_v1",
                                     "status": "read", "score": 0.9, "margin": 0.2, "level": {}}}}})",
                               id, level));
}

// Taken just before now, in the match below
inline Json frame_with(Json::Items heroes) {
    return changed_at(parsed(R"({"frame_id": 41, "capturedAtMs": 999900, "sourceInstanceId": "a", "sourceGeneration": 1,
                                 "matchContext": {"status": "active", "contextId": "c", "gameId": "7001"}})"),
                      "/heroes", std::move(heroes));
}

// Allies at level 9 and five enemies from level 5 to 9; the player is Ahri.
inline Json match_seen_at(std::uint64_t observed_ms) {
    // Tests address the roster by index: allies take 0 to 4, and enemies 5 to 9 with the level
    // equal to the index, so syndra is at 7.
    Json roster = Json::array();
    for (const char* ally : {"garen", "vi", "ahri", "jinx", "thresh"})
        roster.push(Json::object({{"championKey", ally}, {"team", "ally"}, {"level", 9}, {"isDead", false}}));
    int level = 5;
    for (const char* enemy : {"darius", "leesin", "syndra", "caitlyn", "nautilus"})
        roster.push(Json::object({{"championKey", enemy}, {"team", "enemy"}, {"level", level++}, {"isDead", false}}));
    return Json::object({{"active", true},
                         {"contextId", "c"},
                         {"gameId", "7001"},
                         {"selfChampionKey", "ahri"},
                         {"observedAtMs", observed_ms},
                         {"levelRoster", std::move(roster)}});
}

}
