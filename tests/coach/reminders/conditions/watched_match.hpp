#pragma once
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/watched_player.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// A match of ten players, seen by the one in the middle of ORDER: ORDER has Garen, Vi, Ahri, Jinx and Lulu, from top to
// support, and CHAOS has Camille, Nocturne, Zed, Ashe and Leona. What a test changes counts from then on.
struct WatchedMatch {
    static constexpr std::uint64_t moment = 1'000'000;

    Json snapshot;
    LiveMatch live;  // as it was asked the last time
    Json evidence = Json::object(), readings = Json::object(), receipt, cycles, rules = Json::array();
    std::vector<TrackedChampionEstimate> tracks;
    std::string role = "MID";
    double game_time = 600;
    std::uint64_t now_ms = moment;

    WatchedMatch() {
        Json players = Json::array();
        const char* champions[] = {"Garen",   "Vi",       "Ahri", "Jinx", "Lulu",
                                   "Camille", "Nocturne", "Zed",  "Ashe", "Leona"};
        const char* positions[] = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};
        for (std::size_t i = 0; i < 10; ++i)
            players.push(Json::object({{"riotId", fmt::format("P{}#1", i)},
                                       {"team", i < 5 ? "ORDER" : "CHAOS"},
                                       {"championName", champions[i]},
                                       {"position", positions[i % 5]},
                                       {"isDead", false},
                                       {"respawnTimer", 0.0},
                                       {"level", 8},
                                       {"items", Json::array()}}));
        snapshot = Json::object({{"activePlayer", Json::object({{"riotId", "P2#1"}})},
                                 {"allPlayers", std::move(players)},
                                 {"events", Json::object({{"Events", Json::array()}})},
                                 {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"mapNumber", 11}})}});
    }

    Json& player(std::size_t index) { return snapshot.member("allPlayers").item(index); }
    // Now, and after all others, where the event doesn't say otherwise
    void happens(std::string_view event) {
        Json& events = snapshot.member("events").member("Events");
        Json told = parsed(event);
        if (!told.contains("EventID")) told.set("EventID", events.size());
        if (!told.contains("EventTime")) told.set("EventTime", game_time);
        events.push(std::move(told));
    }

    // Asks in the context of this moment. Who watches in the jungle is Vi.
    template <class Question>
    auto ask(Question question) {
        snapshot.member("gameData").set("gameTime", game_time);
        snapshot.member("activePlayer").set("riotId", role == "JUNGLE" ? "P1#1" : "P2#1");
        live = read_match_with_lanes(snapshot, evidence);
        const ReminderPass pass{.match = live,
                                .evidence = evidence,
                                .objective_cycles = cycles,
                                .rules = rules,
                                .role = match_role_named(role),
                                .game_id = "7001",
                                .now_ms = now_ms,
                                .is_english = true,
                                .receipt = receipt,
                                .readings = &readings,
                                .tracks = tracks};
        const PassPlayer self = watch_player(live);
        return question(ConditionContext{pass, self});
    }
};

}
