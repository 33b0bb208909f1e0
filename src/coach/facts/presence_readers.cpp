/*
 * Reads champion places from the evidence of a frame, preferring the presence list that was worked
 * out for that same frame over the plain minimap icons. Callers fetch a list with frame_positions,
 * find a player's icon in it with only_icon_of, and ask estimated_position_radius how exact the
 * place is. Returned pointers and references lead into the JSON that was passed in.
 */
#include "coach/facts/presence_readers.hpp"
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t most_icons = 40;

// Both the frame and its time must agree, so a presence left over from an earlier frame isn't
// mixed with newer evidence.
bool is_of_this_frame(const Json& presence, const Json& evidence) {
    return presence["sourceFrameId"] == evidence["sourceFrameId"] &&
           presence["observedAtMs"] == evidence["observedAtMs"];
}

}

const Json* matching_status_presence(const Json& evidence) {
    const Json& presence = evidence["statusPresence"];
    const Json& positions = presence["positions"];
    // A list with more than 40 icons is refused as a whole, not cut short.
    const bool matches = presence["schemaVersion"].as_text() == "ally_overlap_presence_v1" &&
                         is_of_this_frame(presence, evidence) && positions.is_array() && positions.size() <= most_icons;
    return matches ? &positions : nullptr;
}

const Json& frame_positions(const Json& evidence) {
    if (const Json* positions = matching_status_presence(evidence)) return *positions;
    const Json* positions = first_member(evidence, {"minimap_positions", "minimapPositions"});
    return positions ? *positions : evidence["minimap_positions"];
}

// Teams aren't compared: the same champion on both sides counts as two icons and gives none.
const Json* only_icon_of(const LivePlayer& player, const Json& positions) {
    const Json* found = nullptr;
    for (const Json& icon : positions.items()) {
        if (!player.is_champion(icon_champion_key(icon))) continue;
        if (found) return nullptr;
        found = &icon;
    }
    return found;
}

double estimated_position_radius(const Json& entry) {
    if (entry["estimated"].as_bool() != true) return 0;
    // A missing radius becomes -1 and so ends up infinite, like a negative one: an estimate of
    // unknown size must not pass for an exact place.
    const double radius = entry["positionRadius"].as_f64().value_or(-1);
    return radius >= 0 ? radius : std::numeric_limits<double>::infinity();
}

// The largest possible distance: an ally estimated 3000 from the point with a radius of 500 is at
// most 3500 away. The first entry for the champion decides, and without its place or radius there
// is no answer. The schema version isn't asked for here.
std::optional<double> estimated_ally_distance_bound(const Json& evidence, std::string_view champion, MapPoint point) {
    const Json* presence = evidence.find("statusPresence");
    if (!presence || !is_of_this_frame(*presence, evidence)) return {};
    for (const Json& ally : (*presence)["allies"].items()) {
        if (ally["champion"].as_text() != champion) continue;
        const auto x = ally["x"].as_f64(), y = ally["y"].as_f64(), radius = ally["radius"].as_f64();
        return x && y && radius ? std::optional(distance(point, {*x, *y}) + *radius) : std::nullopt;
    }
    return {};
}

}
