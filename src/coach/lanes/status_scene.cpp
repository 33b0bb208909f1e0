/*
 * Builds the scene from a fresh frame and the game's own list of players, or gives nothing as soon
 * as one precondition fails. Frame, tick and icons are put into the scene first, because the
 * positions are then worked out through the scene itself. The positions point into the visual
 * evidence and the match, so a scene mustn't outlive either.
 */
#include "coach/lanes/status_scene.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/presence_readers.hpp"
#include "services/evidence/minimap_evidence.hpp"

namespace tarnivel::coach {

namespace {

// The first list that exists decides. If it isn't an array the answer is null, and the later
// places aren't tried.
const Json* presence_positions_array(const Json& evidence) {
    if (const Json* positions = matching_status_presence(evidence)) return positions;
    for (const Json* list : {evidence.find("minimap_positions"), evidence["map_position_evidence"].find("positions"),
                             evidence["mapPositionEvidence"].find("positions")})
        if (list) return list->is_array() ? list : nullptr;
    return nullptr;
}

// An icon counts only if it is fresh, belongs to a player of the match who isn't known to be dead,
// and names the same side as the game does. An unknown death is let through here.
std::optional<StatusPosition> position_by(const Json& icon, const StatusScene& scene) {
    if (!evidence::is_bound_to_roster(icon) || !scene.is_fresh(icon)) return {};
    const LivePlayer* player = scene.match().player(icon_champion_key(icon));
    if (!player || player->dead == true) return {};
    const bool is_ally = scene.match().is_ally(*player);
    const auto at = evidence::entry_minimap_point(icon);
    if (player->team == Team::unknown || text_of(icon["team"]) != (is_ally ? "ally" : "enemy") || !at) return {};
    return StatusPosition{&icon, player, *at, estimated_position_radius(icon), is_ally};
}

// Nobody stands in two places: of who seems to, nothing is known.
std::vector<StatusPosition> build_status_positions(const StatusScene& scene) {
    std::vector<StatusPosition> found;
    for (const Json& icon : scene.icons->items())
        if (const auto position = position_by(icon, scene)) found.push_back(*position);
    // Counting runs over all that was found, so both halves of a pair go: icons of A, B and A
    // leave B alone.
    std::vector<StatusPosition> sure;
    std::ranges::copy_if(found, std::back_inserter(sure), [&](const StatusPosition& each) {
        return std::ranges::count(found, each.player, &StatusPosition::player) == 1;
    });
    return sure;
}

}

MatchRole StatusPosition::role() const { return match_role_named(json_first_string(*icon, {"role"})); }

// Two icons 300 apart with radii of 50 and 100 give 450, the worst case.
double position_distance_bound(const StatusPosition& a, const StatusPosition& b) {
    return distance(a.at, b.at) + a.radius + b.radius;
}

// Compares addresses, so the player has to come from this scene's match.
const StatusPosition* StatusScene::position_of(const LivePlayer* player) const {
    const auto found = std::ranges::find(positions, player, &StatusPosition::player);
    return found == positions.end() ? nullptr : &*found;
}

std::optional<StatusScene> see_status_scene(const RoleView& view) {
    const TickView& tick = view.tick;
    const auto frame = evidence::fresh_evidence_frame(view.visual_evidence, tick.now_ms);
    const LivePlayer* self = frame ? tick.match.me() : nullptr;
    // Stricter than for the others: an unknown death of the player himself also ends it.
    if (!self || self->dead != false || self->team == Team::unknown) return {};

    StatusScene scene{.tick = tick,
                      .visual = view.visual_evidence,
                      .frame = *frame,
                      .self = self,
                      .icons = presence_positions_array(view.visual_evidence)};
    if (!scene.icons || tick.role == MatchRole::unknown || self->role != tick.role) return {};
    scene.positions = build_status_positions(scene);
    const StatusPosition* own = scene.position_of(self);
    // The tick, the game's entry and the icon must all agree on the role.
    if (!own || own->role() != tick.role) return {};
    scene.own = *own;
    return scene;
}

}
