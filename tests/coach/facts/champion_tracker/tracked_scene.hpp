/*
 * Gives the tracker's tests a small match that they can change and replay. Icons go into the
 * evidence and players into the snapshot; at() or look() then hands both to track_champions
 * together with the state that it keeps. Nothing resets itself between calls, neither the icons
 * nor the state.
 */
#pragma once
#include "coach/facts/champion_tracker/champion_tracker.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {

// Jinx is the player, with Lulu and Vi; Zed and Ashe are the enemies. Everybody lives, and the minimap is empty.
struct TrackedScene {
    // The clock's time that belongs to second 600 of the game.
    static constexpr std::uint64_t start_ms = 1'000'000;

    ChampionTrackerState state;
    Json calibration = tracker_calibration();
    Json evidence = parsed(R"({"availability": {"usable": true}, "minimap_positions": []})");
    Json snapshot = parsed(R"({"activePlayer": {"riotId": "Jinx#1"}, "gameData": {}, "events": {"Events": []}})");

    TrackedScene() {
        // The order fixes the numbers for player(): 0 is Jinx and 4 is Ashe.
        for (const char* name : {"Jinx", "Lulu", "Vi", "Zed", "Ashe"})
            snapshot.member("allPlayers")
                .push(Json::object({{"riotId", fmt::format("{}#1", name)},
                                    {"championName", name},
                                    {"team", *name == 'Z' || *name == 'A' ? "CHAOS" : "ORDER"},
                                    {"isDead", false},
                                    {"items", Json::array()}}));
    }
    Json& player(std::size_t index) { return snapshot.member("allPlayers").item(index); }
    // Adds an icon and replaces none, so naming a champion twice makes him ambiguous.
    void see(std::string_view team, std::string_view champion, double x, double y = 7000, double confidence = 0.9) {
        evidence.member("minimap_positions")
            .push(Json::object({{"team", team},
                                {"champion", champion},
                                {"confidence", confidence},
                                {"game_coord", Json::object({{"x", x}, {"y", y}})}}));
    }
    void see_nobody() { evidence.set("minimap_positions", Json::array()); }

    // So many seconds after 600, with evidence of that very moment
    TrackerResult at(double seconds) {
        // Rounded rather than cut off, as a fraction times 1000 may fall just short of the whole
        // millisecond that a limit is tested at.
        const std::uint64_t now_ms = start_ms + static_cast<std::uint64_t>(std::lround(seconds * 1000));
        evidence.set("observedAtMs", now_ms);
        return look(seconds, now_ms);
    }
    // Sets the game's time but leaves the evidence's own, so the evidence may be older than
    // now_ms.
    TrackerResult look(double seconds, std::uint64_t now_ms) {
        snapshot.member("gameData").set("gameTime", 600 + seconds);
        return track_champions(state, {live_match(snapshot), evidence, now_ms, "7001", "account"}, calibration);
    }
};

// The pointer leads into the given vector and is good only as long as that lives; it is null for a
// champion without an estimate.
inline const TrackedChampionEstimate* estimate_of(const std::vector<TrackedChampionEstimate>& estimates,
                                                  std::string_view key) {
    const auto found = std::ranges::find(estimates, key, &TrackedChampionEstimate::champion_key);
    return found != estimates.end() ? &*found : nullptr;
}

}
