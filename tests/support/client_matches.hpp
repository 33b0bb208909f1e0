#pragma once
#include "base/core/json.hpp"

namespace tarnivel::test {

// A ranked match as the League client tells it: ten players, each with 5 kills, 2 deaths and 10 assists but for one in
// each team who has none, so that a team has 20 kills. The player is the first of them; the others are "friend-2" and
// so on. The later the game's id, the newer it is.
inline Json client_match(std::int64_t game_id, std::string_view puuid = "p-1", std::int64_t queue = 420) {
    constexpr std::string_view lanes[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "BOTTOM"};
    constexpr std::string_view roles[] = {"SOLO", "NONE", "SOLO", "DUO_CARRY", "DUO_SUPPORT"};
    Json match = Json::object({{"gameId", game_id},
                               {"gameCreation", 1'750'000'000'000 + game_id * 3'600'000},
                               {"gameDuration", 1800},
                               {"queueId", queue},
                               {"gameMode", "CLASSIC"},
                               {"gameType", "MATCHED_GAME"}});
    for (int n = 1; n <= 10; ++n) {
        const bool plays = n % 5 != 0;
        match.member("participants")
            .push(Json::object(
                {{"participantId", n},
                 {"championId", 100 + n},
                 {"teamId", n <= 5 ? 100 : 200},
                 {"stats", Json::object({{"participantId", n},
                                         {"win", n <= 5},
                                         {"kills", plays ? 5 : 0},
                                         {"deaths", plays ? 2 : 0},
                                         {"assists", plays ? 10 : 0},
                                         {"totalDamageDealtToChampions", 1000 * n}})},
                 {"timeline", Json::object({{"lane", lanes[(n - 1) % 5]}, {"role", roles[(n - 1) % 5]}})}}));
        const std::string name = n == 1 ? std::string(puuid) : fmt::format("friend-{}", n);
        match.member("participantIdentities")
            .push(
                Json::object({{"participantId", n}, {"player", Json::object({{"puuid", name}, {"gameName", name}})}}));
    }
    return match;
}

// The same match in the client's history, which shows the player alone.
inline Json history_row(Json match) {
    for (const char* list : {"participants", "participantIdentities"}) match.set(list, Json::array({match[list][0]}));
    return match;
}

// Pages ask for matches by number, from the newest.
inline Json client_history(const Json::Items& newest_first) {
    Json games = Json::array();
    for (const Json& match : newest_first) games.push(history_row(match));
    return Json::object({{"games", Json::object({{"games", std::move(games)}})}});
}

}
