/*
 * Turns one hero of a frame into a flat record with rounded numbers and, where it can be told, the
 * champion's name. It keeps nothing between calls; the level and nameplate identities it relies on
 * must already be in the hero.
 */
#include "services/sidecar/hero_health.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/sidecar/level_identity.hpp"
#include "services/sidecar/nameplates.hpp"
#include "services/sidecar/observation_values.hpp"

namespace tarnivel::sidecar {

namespace {

Json whole_pixels(const Json& hero) {
    const Json* anchor = first_member(hero, {"screen_anchor", "screenAnchor"});
    if (!anchor || !anchor->is_array()) return {};
    Json point = Json::array();
    // Parts that aren't numbers are skipped and the first two numbers are kept: "x", 3.6, 8.2 and
    // 9 become 4 and 8.
    for (const Json& part : anchor->items())
        if (part.is_number() && point.size() < 2) point.push(rounded_i64(*part.as_f64()));
    return point;
}

}

Json hero_health_estimate(const Json& hero, const OwnHero& self, const Json& observation, std::uint64_t now_ms) {
    const Json health = rounded_number_value(first_number(hero, {"hp_ratio", "health_pct", "health_ratio"}), 3);
    Json estimate =
        Json::object({{"team", sidecar_team_text(text_of(hero["team"]))},
                      {"hp_ratio", health},
                      {"health_pct", health},
                      {"resource_ratio", rounded_number_value(hero["resource_ratio"].as_f64(), 3)},
                      {"confidence", rounded_number_value(hero["confidence"].as_f64(), 3)},
                      {"distance_to_self_px", rounded_number_value(hero["distance_to_self_px"].as_f64(), 1)},
                      {"screen_anchor", whole_pixels(hero)}});
    // Copied only when present, so a missing member stays missing instead of turning into null.
    for (std::string_view copied : {"id", "level_reading", "level_identity"})
        if (const Json* value = hero.find(copied)) estimate.set(copied, *value);

    // Without the test for empty, a hero whose id is an empty text would pass for the player.
    const bool is_self = !self.hero_id.empty() && hero["id"].as_text() == self.hero_id;
    std::string_view champion = is_self ? trim(self.champion) : std::string_view();
    // The grounds are tried in order: own hero, level, then nameplate. The nameplate identity is
    // copied only when it settled the name, so a reader can tell where the name came from.
    if (champion.empty()) champion = bound_level_identity_champion(observation, hero, now_ms);
    if (champion.empty()) {
        champion = bound_nameplate_identity_champion(observation, hero, now_ms);
        if (!champion.empty()) estimate.set("nameplate_identity", hero["nameplate_identity"]);
    }
    append_nonempty(estimate, "champion", champion);
    return estimate;
}

}
