#pragma once
#include <fmt/format.h>
#include "coach/facts/domain_events.hpp"
#include "coach/quests/task_progress.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// A moment of a match in which the player has a lane opponent
struct TaskMoment {
    double time = 300;
    Json snapshot = lane("MID", 50, 50);
    Json previous, lane_pressure, active_task_ids, client_context, screen;
    std::vector<Json> domain_events;
    mutable LiveMatch match;  // the snapshot, as it was read last

    // The match has come to this moment with these events of the game's own.
    void tell(std::string_view events) {
        snapshot.set("events", Json::object({{"Events", parsed(events)}}));
        domain_events = normalize_domain_events(live_match(snapshot));
    }

    // Both bottom laners and supports are there too, at level 2.
    static Json lane(const char* position, int own_creeps, int their_creeps) {
        return parsed(
            fmt::format(R"({{"activePlayer": {{"summonerName": "Ahri"}}, "events": {{"Events": []}}, "allPlayers": [
            {{"summonerName": "Ahri", "championName": "Ahri", "team": "ORDER", "position": "{0}", "level": 2,
              "scores": {{"creepScore": {1}}}}},
            {{"summonerName": "Syndra", "championName": "Syndra", "team": "CHAOS", "position": "{0}", "level": 2,
              "scores": {{"creepScore": {2}}}}},
            {{"summonerName": "Nami", "championName": "Nami", "team": "ORDER", "position": "UTILITY", "level": 2}},
            {{"summonerName": "Lulu", "championName": "Lulu", "team": "CHAOS", "position": "UTILITY", "level": 2}}]}})",
                        position, own_creeps, their_creeps));
    }

    const LiveMatch& read() const { return match = live_match(snapshot); }
    TaskTick tick() const {
        static const Json none;
        return {.match = read(),
                .domain_events = domain_events,
                .game_time = time,
                .active_task_ids = active_task_ids,
                .previous_state = previous,
                .jungle_state = none,
                .jungle_status = none,
                .lane_pressure = lane_pressure,
                .client_context = client_context,
                .screen = screen};
    }
};

}
