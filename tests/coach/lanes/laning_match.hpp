/*
 * Builds the snapshot of a running match in memory and lets a test change it step by step: players
 * die, turrets fall, the clock moves. tick() turns the present state into the view the lane code
 * takes. The snapshot holds its own copy of the game time, which set_time and go_on keep in step
 * with time and now.
 */
#pragma once
#include <string>
#include "coach/context/lane_assignment.hpp"
#include "coach/lanes/return_runtime.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {

// A match of ten, seen once a second by the player of one role of ORDER
struct LaningMatch {
    explicit LaningMatch(std::string_view own_role = "MID") : role(own_role) {
        // First the position as written in the snapshot, then the role key from which names such
        // as CHAOSMID are made; player() finds people by the key.
        constexpr std::pair<const char*, const char*> roles[] = {
            {"TOP", "TOP"}, {"JUNGLE", "JUNGLE"}, {"MIDDLE", "MID"}, {"BOTTOM", "ADC"}, {"UTILITY", "SUPPORT"}};
        Json players = Json::array();
        for (const char* team : {"ORDER", "CHAOS"})
            for (const auto& [position, key] : roles)
                players.push(parsed(fmt::format(
                    R"({{"championName": "{0}{1}", "rawChampionName": "game_character_displayname_{0}{1}", "level": 6,
                        "summonerName": "{0}{1}", "team": "{0}", "position": "{2}", "isDead": false, "respawnTimer": 0.0,
                        "scores": {{"deaths": 0}}}})",
                    team, key, position)));
        snapshot.set("allPlayers", std::move(players));
        snapshot.set("activePlayer", Json::object({{"summonerName", "ORDER" + role}}));
        snapshot.set("events", Json::object({{"Events", Json::array()}}));
        // Counts from 0, so now starts at 1,500,000.
        set_time(500);
    }

    // Gives the entry in the snapshot itself, so changes to it show in the next tick; an unknown
    // name throws.
    Json& player(std::string_view team, std::string_view of_role) {
        const std::string name = fmt::format("{}{}", team, of_role);
        for (Json& each : snapshot.member("allPlayers").items())
            if (std::as_const(each)["summonerName"].as_text() == name) return each;
        throw std::invalid_argument(name);
    }
    Json& enemy(std::string_view of_role) { return player("CHAOS", of_role); }

    void set_time(double seconds) {
        // Both clocks move by the same span. The new time must not be below the old one, as a
        // negative value can't be converted to an unsigned one.
        now += static_cast<std::uint64_t>((seconds - time) * 1000);
        time = seconds;
        snapshot.set("gameData", Json::object({{"gameTime", seconds}, {"gameMode", "CLASSIC"}, {"mapNumber", 11}}));
    }
    void kill(Json& victim, double respawn_seconds) {
        victim.set("isDead", true);
        victim.set("respawnTimer", respawn_seconds);
        Json& scores = victim.member("scores");
        scores.set("deaths", *std::as_const(scores)["deaths"].as_u64() + 1);
    }
    void fell(std::string_view turret) {
        snapshot.member("events").member("Events").push(
            Json::object({{"EventName", "TurretKilled"}, {"EventTime", time}, {"TurretKilled", turret}}));
    }
    // A second later; the dead come closer to their return.
    void go_on() {
        set_time(time + 1);
        for (Json& each : snapshot.member("allPlayers").items()) {
            // A timer of 1 reaches 0 and its owner is alive again; for the living it goes to -1,
            // which max brings back to 0.
            const double left = std::as_const(each)["respawnTimer"].as_f64().value_or(0) - 1;
            each.set("respawnTimer", std::max(left, 0.0));
            each.set("isDead", left > 0);
        }
    }

    TickView tick() const {
        return {read_match_with_lanes(snapshot, context), context, match_role_named(role), time, now, "7"};
    }

    std::string role;
    Json snapshot = Json::object(), context = Json::object();
    double time = 0;
    std::uint64_t now = 1'000'000;
    LaneOpportunityState state;
};

}
