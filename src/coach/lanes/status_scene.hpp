#pragma once
#include <optional>
#include <string_view>
#include <vector>
#include "coach/lanes/lane_players.hpp"
#include "coach/lanes/status_evidence.hpp"
#include "services/evidence/visual_evidence.hpp"

// One fresh frame beside the game's own word: who plays, and whose place on the minimap is sure. What the status
// evidence is made of is read from here.
namespace tarnivel::coach {

// A player of the match by his icon
struct StatusPosition {
    const Json* icon = nullptr;
    const LivePlayer* player = nullptr;
    MapPoint at;
    double radius = 0;  // how far he may be from there
    bool is_ally = false;

    bool is_estimated() const { return (*icon)["estimated"].as_bool() == true; }
    MatchRole role() const;
};
// The most that can lie between two players
double position_distance_bound(const StatusPosition& a, const StatusPosition& b);

struct StatusScene {
    const TickView& tick;
    const Json& visual;
    evidence::EvidenceFrame frame;
    const LivePlayer* self = nullptr;
    const Json* icons = nullptr;  // all of them, however sure they are
    std::vector<StatusPosition> positions;
    StatusPosition own;

    const LiveMatch& match() const { return tick.match; }
    const StatusPosition* position_of(const LivePlayer* player) const;
    bool is_fresh(const Json& entry) const { return evidence::evidence_entry_is_fresh(entry, frame, tick.now_ms); }
};
// None without a fresh frame that shows the living player in his role.
std::optional<StatusScene> see_status_scene(const RoleView& view);

}
