#include "coach/facts/sightings.hpp"
#include <algorithm>
#include "base/core/missing.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

void update_enemy_sightings(SightingsMemory&, std::string_view, const Json&, const Json&, double, const Json&,
                            std::uint64_t) {
    missing<"facts: memory of sightings">();
}

bool enemy_sightings_update(SightingsMemory&, std::string_view, const Json&, const Json&, const Json&, std::uint64_t) {
    return missing<"facts: memory of sightings", bool>();
}

bool note_jungler_seen(SightingsMemory&, std::uint64_t, std::uint64_t) {
    return missing<"facts: memory of sightings", bool>();
}

bool minimap_receipt_positions(const Json&, std::string_view, std::uint64_t) {
    return missing<"facts: memory of sightings", bool>();
}

std::optional<std::uint64_t> fresh_minimap_sightings(SightingsMemory&, std::string_view, const Json&, const Json&,
                                                     const Json&, std::uint64_t) {
    return missing<"facts: memory of sightings">();
}

Json fresh_battlefield_facts(const SightingsMemory&, std::string_view, double) {
    return missing<"facts: memory of sightings", Json>();
}

SightingSituation count_enemy_sightings(const Json& snapshot, const Json& player, const Json& visual_evidence,
                                        std::uint64_t now_ms) {
    using enum SightingSituation;
    if (player.is_null()) return suspended;
    if (!evidence::evidence_hp_ratio_fresh(visual_evidence, now_ms)) return stale;
    const Json* entry = find_player_entry(player, snapshot_all_players(snapshot));
    if (!entry || (*entry)["team"] != player["team"]) return no_roster_match;
    if ((*entry)["isDead"].as_bool() == true) return dead;

    const Json* positions = evidence::minimap_positions_array(visual_evidence);
    if (!positions) return no_map;
    bool any_marker = false;
    for (const Json& marker : positions->items()) {
        if (marker["team"].as_text() != "enemy") continue;
        if (evidence::usable_minimap_position(marker)) return measured;
        any_marker = true;
    }
    return any_marker ? rejected_marker : no_enemy_marker;
}

}
