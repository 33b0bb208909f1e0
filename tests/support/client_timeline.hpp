#pragma once
#include <initializer_list>
#include "base/core/json.hpp"

namespace tarnivel::test {

struct TimelineEvent {
    int at_ms = 0;
    Json event;  // without its time
};

// The timeline of a client_match, as the League client tells it: a frame at the end of each minute with all ten
// players, where the first five have a little more gold, and the events in the frame of their minute.
inline Json client_timeline(int minutes, std::initializer_list<TimelineEvent> events = {}) {
    constexpr int minute_ms = 60'000;
    Json frames = Json::array();
    for (int minute = 0; minute <= minutes; ++minute) {
        Json players = Json::object(), told = Json::array();
        for (int n = 1; n <= 10; ++n)
            players.set(std::to_string(n),
                        Json::object({{"participantId", n},
                                      {"totalGold", 500 + (n <= 5 ? 420 : 400) * minute},
                                      {"currentGold", 300},
                                      {"level", 1 + minute / 2},
                                      {"xp", 450 * minute},
                                      {"minionsKilled", (n <= 5 ? 7 : 6) * minute},
                                      {"jungleMinionsKilled", 0},
                                      {"position", Json::object({{"x", 1000 * n}, {"y", 100 * minute + 1}})}}));
        for (const TimelineEvent& each : events)
            if (each.at_ms <= minute * minute_ms && each.at_ms > (minute - 1) * minute_ms) {
                Json event = each.event;
                event.set("timestamp", each.at_ms);
                told.push(std::move(event));
            }
        frames.push(Json::object({{"timestamp", minute * minute_ms},
                                  {"participantFrames", std::move(players)},
                                  {"events", std::move(told)}}));
    }
    return Json::object({{"frameInterval", minute_ms}, {"frames", std::move(frames)}});
}

inline Json champion_kill(int killer, int victim, Json more = Json::object()) {
    more.set("type", "CHAMPION_KILL");
    more.set("killerId", killer);
    more.set("victimId", victim);
    return more;
}

}
