/*
 * Takes a monster's key apart and supplies what depends on its place on the map. The other checks
 * use these lanes, bands and names instead of reading the key on their own.
 */
#include "coach/jungle/objectives/objective.hpp"

namespace tarnivel::coach {

// The three sides are built once and live until the program ends, so callers may keep the
// reference. Keys are matched by prefix because the second follows the name; a key of another
// kind, even an empty one, gets the "mid" side.
const ObjectiveSide& objective_side(std::string_view key) {
    static const ObjectiveSide lower{"lower",
                                     {"mid", "bot"},
                                     "mid_bot_state",
                                     {"换上半区营地", "反对面上半区野", "守上河道口视野", "回城重置"},
                                     "objective_resource_verify.default_dragon"};
    static const ObjectiveSide upper{"upper",
                                     {"top", "mid"},
                                     "top_mid_state",
                                     {"换下半区营地", "反对面下半区野", "守下河道口视野", "回城重置"},
                                     "objective_resource_verify.default_upper"};
    static const ObjectiveSide other{"mid",
                                     {"mid"},
                                     "adjacent_lane_state",
                                     {"换对侧营地", "反对面野区", "守对侧河道口视野", "回城重置"},
                                     "objective_resource_verify.default_other"};
    if (key.starts_with("dragon")) return lower;
    const bool is_upper = key.starts_with("voidgrubs") || key.starts_with("herald") || key.starts_with("baron");
    return is_upper ? upper : other;
}

// The result is a view into the key, or the whole key if no name stands before the colon: ":300"
// stays ":300".
std::string_view objective_name(std::string_view key) {
    const std::string_view name = key.substr(0, key.find(':'));
    return trim(name).empty() ? key : name;
}

std::optional<double> objective_key_spawn_time(std::string_view key) {
    const auto parts = split(key, ':');
    // "dragon:300" gives 300 and "dragon" gives none.
    return parts.size() > 1 ? parse_f64(parts[1]) : std::nullopt;
}

std::string_view relation_threat_level(std::string_view relation) {
    if (relation == "same_side") return "high";
    if (relation == "mid_adjacent") return "medium";
    return relation == "opposite_side" ? "low" : "unknown";
}

}
