#include "coach/lanes/status_scene.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "coach/facts/presence_readers.hpp"

namespace tarnivel::coach {

namespace {

const Json* presence_positions_array(const Json& evidence) {
    if (const Json* positions = matching_status_presence(evidence)) return positions;
    for (const Json* list : {evidence.find("minimap_positions"), evidence["map_position_evidence"].find("positions"),
                             evidence["mapPositionEvidence"].find("positions")})
        if (list) return list->is_array() ? list : nullptr;
    return nullptr;
}

std::optional<StatusPosition> position_by(const Json& icon, const StatusScene& scene) {
    if (!evidence::is_bound_to_roster(icon) || !scene.is_fresh(icon)) return {};
    const RosterPlayer* player = scene.player_called(icon_champion_key(icon));
    if (!player || player->record["isDead"].as_bool() == true) return {};
    const std::string_view team = text_of(player->record["team"]);
    const bool is_ally = team == scene.team;
    const auto at = evidence::entry_minimap_point(icon);
    if (!is_side(team) || text_of(icon["team"]) != (is_ally ? "ally" : "enemy") || !at) return {};
    return StatusPosition{&icon, &player->record, *at, estimated_position_radius(icon), is_ally};
}

// Nobody stands in two places: of who seems to, nothing is known.
std::vector<StatusPosition> build_status_positions(const StatusScene& scene) {
    std::vector<StatusPosition> found;
    for (const Json& icon : scene.icons->items())
        if (const auto position = position_by(icon, scene)) found.push_back(*position);
    std::vector<StatusPosition> sure;
    std::ranges::copy_if(found, std::back_inserter(sure), [&](const StatusPosition& each) {
        return std::ranges::count(found, each.player, &StatusPosition::player) == 1;
    });
    return sure;
}

}

MatchRole StatusPosition::role() const { return match_role_named(json_first_string(*icon, {"role"})); }

double position_distance_bound(const StatusPosition& a, const StatusPosition& b) {
    return distance(a.at, b.at) + a.radius + b.radius;
}

const RosterPlayer* StatusScene::player_called(std::string_view champion) const {
    const RosterPlayer* found = nullptr;
    for (const RosterPlayer& player : roster) {
        if (champion.empty() || !player.is_called(champion)) continue;
        if (found) return nullptr;
        found = &player;
    }
    return found;
}

const StatusPosition* StatusScene::position_of(const Json* player) const {
    const auto found = std::ranges::find(positions, player, &StatusPosition::player);
    return found == positions.end() ? nullptr : &*found;
}

MatchRole StatusScene::role_of(const Json* player) const {
    const auto found = std::ranges::find(lanes, player, &LanePlayer::player);
    return found == lanes.end() ? MatchRole::unknown : found->role;
}

std::optional<StatusScene> see_status_scene(const RoleView& view) {
    const TickView& tick = view.tick;
    const auto frame = evidence::fresh_evidence_frame(view.visual_evidence, tick.now_ms);
    const Json* self = frame ? active_player_roster_entry_by(tick.snapshot, tick.client_context) : nullptr;
    if (!self || (*self)["isDead"].as_bool() != false || !is_side(text_of((*self)["team"]))) return {};

    StatusScene scene{.tick = tick,
                      .visual = view.visual_evidence,
                      .frame = *frame,
                      .self = self,
                      .team = text_of((*self)["team"]),
                      .icons = presence_positions_array(view.visual_evidence)};
    scene.lanes = assigned_players(tick.snapshot, scene.team, tick.client_context);
    if (!scene.icons || tick.role == MatchRole::unknown || scene.role_of(self) != tick.role) return {};
    scene.roster = roster_players(tick.snapshot);
    scene.positions = build_status_positions(scene);
    const StatusPosition* own = scene.position_of(self);
    if (!own || own->role() != tick.role) return {};
    scene.own = *own;
    return scene;
}

}
