#pragma once
#include <string>
#include "base/core/json.hpp"

// A ranked match of 25 minutes: 1 to 5 are the blue team and 6 to 10 the red one, each from top to support, so that 2
// and 7 are the junglers. "p-1" is the first.
namespace tarnivel::test {

inline Json ganked_match(int game_id = 7) {
    constexpr std::string_view positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
    Json match = Json::object({{"gameId", game_id},
                               {"queueId", 420},
                               {"mapId", 11},
                               {"gameDuration", 1500},
                               {"gameVersion", "16.24.1.1"},
                               {"gameCreation", 1'750'000'000'000 + game_id}});
    for (int id = 1; id <= 10; ++id)
        match.member("participants")
            .push(Json::object({{"participantId", id},
                                {"puuid", "p-" + std::to_string(id)},
                                {"championId", 100 + id},
                                {"championName", "Champion" + std::to_string(id)},
                                {"teamId", id <= 5 ? 100 : 200},
                                {"win", id <= 5},
                                {"teamPosition", positions[(id - 1) % 5]}}));
    return match;
}

struct MadeUpKill {
    int time_ms, killer, victim;
    double x, y;
    Json assists = Json::array();
};

// A frame a minute with everybody in the top lane, and the kills. Numbers are floats, as the match history service
// writes them.
inline Json ganked_timeline(std::initializer_list<MadeUpKill> kills) {
    Json frames = Json::array();
    for (int minute = 0; minute <= 25; ++minute) {
        Json players = Json::object();
        for (int id = 1; id <= 10; ++id)
            players.set(std::to_string(id), Json::object({{"participantId", id},
                                                          {"totalGold", 500.0 + minute * (id <= 5 ? 400 : 300)},
                                                          {"position", Json::object({{"x", 1000}, {"y", 8000}})}}));
        frames.push(Json::object(
            {{"timestamp", minute * 60'000.0}, {"participantFrames", std::move(players)}, {"events", Json::array()}}));
    }
    for (const MadeUpKill& kill : kills)
        frames.item(static_cast<std::size_t>(kill.time_ms / 60'000 + 1))
            .member("events")
            .push(Json::object({{"type", "CHAMPION_KILL"},
                                {"timestamp", kill.time_ms},
                                {"killerId", kill.killer},
                                {"victimId", kill.victim},
                                {"assistingParticipantIds", kill.assists},
                                {"position", Json::object({{"x", kill.x}, {"y", kill.y}})}}));
    return Json::object({{"frames", std::move(frames)}});
}

}
