#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// The 18 towers that stand in the lanes, and the observations of their plates: one for each that was seen to fall
namespace tarnivel::coach {

struct TowerIdentity {
    std::string_view team;  // whose it is: "ORDER" or "CHAOS"
    std::string_view lane;  // "top", "mid" or "bot"
    std::string_view tier;  // "outer", "inner" or "inhibitor"

    std::string key() const;  // "ORDER:top:outer"
    int index() const;        // 0 to 17
    bool operator==(const TowerIdentity&) const = default;
};
std::optional<TowerIdentity> parse_tower_key(std::string_view key);

// The one that an event of the game says has fallen; none for what stands in a base.
std::optional<TowerIdentity> turret_kill_tower(const Json& event);

// The one that lost a plate; none unless the observation proves it.
std::optional<TowerIdentity> plate_event_tower(const Json& event);
// The same plate always has the same id.
std::int64_t plate_event_id(const TowerIdentity& tower, std::int64_t remaining);
Json build_plate_event(const TowerIdentity& tower, std::int64_t remaining, double game_time, const Json& proof);

// What it takes to believe a count on the minimap
bool is_clear_plate_reading(const Json& reading);
inline constexpr std::uint64_t fewest_plate_frames = 3, shortest_plate_span_ms = 500;

}
