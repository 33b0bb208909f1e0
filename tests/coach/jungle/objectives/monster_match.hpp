/*
 * Builds a whole match around the dragon, in which objective tests change a detail and ask again.
 * The constructor fills the player list and the minimap in step and gives bot and mid a favourable
 * wave. view() and coverage() work from the current fields at now_ms, and judge() passes both on
 * for a decision. look_at() is different in that it leaves a trace: it stores in memory what the
 * camera saw.
 */
#pragma once
#include "coach/jungle/objectives/objective_lanes.hpp"
#include "coach/jungle/objectives/resource_status.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// ORDER's jungler Vi and her marksman Jinx stand at the dragon; everyone else is seen elsewhere.
struct MonsterMatch {
    // Fixed, so that ages come out exact: the frame observed at 99900 is 100 ms old.
    static constexpr std::uint64_t now_ms = 100'000;

    // The summoner name ties the active player to Vi's entry in the list, since join() uses the
    // champion's name for both.
    Json snapshot = parsed(R"({"allPlayers": [], "activePlayer": {"summonerName": "Vi", "championStats": {
        "currentHealth": 900, "maxHealth": 1000, "resourceType": "MANA", "resourceValue": 200, "resourceMax": 300}}})");
    Json visual = parsed(R"({"availability": {"usable": true}, "observedAtMs": 99900, "sourceFrameId": "f1",
                             "minimap_positions": []})");
    Json champions = parsed(R"({
        "ally": {"ADC": {"champion": "Jinx", "dead": false, "visualHud": {"champion": "Jinx", "confidence": 0.9,
                         "source": "ostrel_teammate_hud", "healthPct": 0.8, "resourcePct": 0.6}}},
        "enemy": {"JUNGLE": {"champion": "LeeSin", "dead": false}}})");
    std::string key = "dragon:300";
    double game_time = 310;
    LaneGanks lanes{lane(), lane(), lane()};
    ObjectiveLaneMemory memory;
    // Mutable because view() is const and still refills it on each call; an edit to the snapshot
    // thus counts from the next view on.
    mutable LiveMatch match;  // the snapshot, as it was read last

    MonsterMatch() {
        // This order fixes the indexes in the enum below: Garen joins first, so vi is 1. Anyone
        // inserted in between shifts those after him.
        join("ORDER", "Garen", "TOP", 2000, 12000);
        join("ORDER", "Vi", "JUNGLE", 9900, 4400);
        join("ORDER", "Ahri", "MIDDLE", 7000, 7000);
        join("ORDER", "Jinx", "BOTTOM", 10500, 4000);
        join("ORDER", "Lulu", "UTILITY", 12500, 1500);
        join("CHAOS", "Darius", "TOP", 2500, 12500);
        join("CHAOS", "LeeSin", "JUNGLE", 5000, 12000, "top");
        join("CHAOS", "Zed", "MIDDLE", 8000, 8000);
        join("CHAOS", "Draven", "BOTTOM", 13000, 2500);
        join("CHAOS", "Leona", "UTILITY", 13200, 2600);
        lanes.bot.ally_pressing_by_map = true;
        lanes.mid.ally_even_or_better_by_map = true;
    }

    // Healthy allies against one living enemy, with the wave at 0.5. It claims neither pressing
    // nor even, so a lane offers no support until a test sets one of those flags.
    static LaneGankEvidence lane() {
        LaneGankEvidence found;
        found.teammates = {.health = 0.9, .resource = 0.9, .any_dead = false};
        found.teammates_seen.located = true;
        found.ally_map_progress = 0.5;
        found.enemy_alive_known = true;
        found.enemy_alive_count = 1;
        return found;
    }

    // Adds the champion to both lists at the same index, which player() and icon() rely on.
    // Without a region, only the coordinates place the icon.
    void join(const char* team, const char* champion, const char* position, double x, double y, Json region = {}) {
        snapshot.member("allPlayers")
            .push(Json::object({{"team", team},
                                {"championName", champion},
                                {"position", position},
                                {"isDead", false},
                                {"summonerName", champion}}));
        visual.member("minimap_positions")
            .push(Json::object({{"team", std::string_view(team) == "ORDER" ? "ally" : "enemy"},
                                {"champion", champion},
                                {"confidence", 0.9},
                                {"bindingAuthority", "official_roster_unique_token"},
                                {"lane_region", std::move(region)},
                                {"game_coord", Json::object({{"x", x}, {"y", y}})}}));
    }

    Json& player(std::size_t index) { return snapshot.member("allPlayers").item(index); }
    Json& icon(std::size_t index) { return visual.member("minimap_positions").item(index); }

    // Judges the lane as it stands at this call, so set up lanes first; later changes to them
    // don't rewrite what was stored.
    void look_at(std::string_view lane, std::uint64_t at_ms = now_ms) {
        update_objective_lanes(memory, key, lane, lanes, at_ms);
    }
    ObjectiveView view() const {
        match = live_match(snapshot);
        return {match, visual, champions, key, game_time, now_ms};
    }
    ObjectiveLaneCoverage coverage() const { return classify_objective_lanes(key, memory, lanes, now_ms); }
    JungleResourceDecision judge() const { return evaluate_jungle_resources(view(), coverage()); }
};

// The positions in the list of players
enum : std::size_t { vi = 1, jinx = 3, darius = 5, lee_sin = 6, zed = 7 };

}
