#pragma once
#include <set>
#include <span>
#include "base/game/game_patch.hpp"
#include "base/game/map_geometry.hpp"
#include "services/telemetry/growth/match_binding.hpp"

// A finished match as the measurements read it. Times are in milliseconds of the game.
namespace tarnivel::telemetry {

struct MatchEvent {
    std::int64_t at_ms = 0;
    const Json& told;

    bool is(std::string_view type) const { return told["type"] == type; }
    std::set<std::int64_t> killers() const;  // with all who helped
    std::optional<MapPoint> place() const;
    std::string_view area() const;  // "top", "mid", "bot", "river", "jungle" or "base"; empty when it isn't known
    Objective objective() const;    // of a great monster's death
};
std::string_view map_area_of_point(MapPoint point);

struct MatchFacts {
    // All of these must outlive it. The timeline may be null.
    MatchFacts(const Json& detail, const Json& timeline, const MatchBinding& who, std::span<const LiveSample> seen);

    const Json& match;
    const Json& frames;
    const MatchBinding& who;
    std::span<const LiveSample> samples;
    std::int64_t own_id, own_team, other_team;
    MatchRole role;
    std::optional<std::int64_t> opponent;
    const Json& own;    // the player's record; null when there is none
    const Json& stats;  // his figures
    std::int64_t duration_ms;
    std::vector<MatchEvent> events, kills;
    bool is_complete;  // the timeline goes to the end
    std::optional<GamePatch> patch;

    bool has(std::string_view type) const;
    const Json& frame_at(std::int64_t at_ms) const;  // null unless there is exactly one
    bool took_part(const MatchEvent& kill) const { return kill.killers().contains(own_id); }
    std::optional<std::int64_t> killing_team(const MatchEvent& event) const;
    std::vector<std::int64_t> objective_spawns() const;
};

const Json& participant_frame(const Json& frame, std::int64_t participant);
std::optional<std::int64_t> minions_in(const Json& frame, std::int64_t participant);  // with those of the jungle

}
