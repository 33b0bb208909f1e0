#pragma once
#include "coach/reminders/conditions/condition_context.hpp"
#include "coach/reminders/conditions/watched_player.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// A match of ten players, seen by the one in the middle of ORDER: ORDER has Garen, Vi, Ahri, Jinx and Lulu, from top to
// support, and CHAOS has Camille, Nocturne, Zed, Ashe and Leona. What a test changes counts from then on.
struct WatchedMatch {
    static constexpr std::uint64_t moment = 1'000'000;

    Json snapshot;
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
    void happens(std::string_view event) { snapshot.member("events").member("Events").push(parsed(event)); }

    // Asks in the context of this moment.
    template <class Question>
    auto ask(Question question) {
        snapshot.member("gameData").set("gameTime", game_time);
        const ReminderPass pass{.snapshot = snapshot,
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
        const auto players = std::as_const(snapshot)["allPlayers"].items();
        const PassPlayer self = watch_player(snapshot, players[role == "JUNGLE" ? 1 : 2]);
        return question(ConditionContext{pass, self});
    }
};

}
