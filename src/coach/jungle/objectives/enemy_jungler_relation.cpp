/*
 * Tells where the enemy jungler is relative to the monster by trying sources in falling order of
 * certainty: his death, his icon on the minimap, the tracking state, an older tracking entry, and
 * then nothing. The first source that applies gives the whole answer, and sources aren't mixed. A
 * place becomes a relation to the monster's part of the map, and the relation becomes a threat
 * level. "known" tells a confirmed place from a mere projection, which goes into fields of its
 * own.
 */
#include "coach/jungle/objectives/enemy_jungler_relation.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/map_bands.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/lane_positions.hpp"
#include "coach/facts/presence_readers.hpp"

namespace tarnivel::coach {

namespace {

struct Place {
    std::string_view side = "unknown", relation = "unknown", threat = "unknown";
};

std::string_view or_unknown(std::string_view band) { return band.empty() ? "unknown" : band; }

// Tries the icon's lane first, then words found in its whole text, and last its coordinates. An
// icon with none of these gives "unknown", which the caller then reports as not known.
std::string_view band_of_icon(const Json& icon) {
    const std::string_view lane = evidence::evidence_lane_region(icon).value_or("");
    if (lane == "top") return "upper";
    if (lane == "bot") return "lower";
    if (lane == "mid") return lane;
    if (const std::string_view named = map_band_from_text(icon.to_text()); !named.empty()) return named;
    // Between the lanes, where a jungler mostly is, the map may have no name for the place.
    const auto at = entity_game_coord(icon);
    return !at ? "unknown" : coord_on_lane_side("top", *at) ? "upper" : "lower";
}

class Search {
public:
    explicit Search(const ObjectiveView& view) : view_(view) {}

    // The order of the checks is the ranking of the sources. Death comes first because a dead
    // jungler threatens nothing, whatever an icon or a guess may still say.
    Json run() const {
        if (jungler_["dead"].as_bool() == true)
            return answer(true, {"dead", "dead", "none"}, "liveclientdata.allPlayers.isDead", true);
        if (const Json* icon = sighting()) {
            const Place place = place_in(band_of_icon(*icon));
            return answer(place.side != "unknown", place, "ostrel_minimap_positions");
        }
        const Json* tracking =
            first_member(view_.champions, {"enemyJungleTrackingState", "enemy_jungle_tracking_state"});
        // A tracking state that doesn't call itself available is passed over, so the older entry
        // still gets its chance.
        if (tracking && (*tracking)["available"].as_bool() == true) return tracked(*tracking);
        if (const Json* older = view_.champions.find("enemyJungleTracking")) return tracked_before(*older);
        // answer() writes "available" as true for all sources, so it has to be overwritten here.
        Json missing = answer(false, {}, "missing");
        missing.set("available", false);
        return missing;
    }

private:
    Place place_in(std::string_view side) const {
        const std::string_view relation = map_band_relation(target_, side);
        return {side, relation, relation_threat_level(relation)};
    }

    Json answer(bool is_known, const Place& place, std::string_view source, bool is_dead = false) const {
        return Json::object({{"known", is_known},
                             {"available", true},
                             {"dead", is_dead},
                             {"relationToObjective", place.relation},
                             {"relation_to_objective", place.relation},
                             {"side", place.side},
                             {"targetSide", target_},
                             {"threat", place.threat},
                             {"source", source}});
    }

    // An icon counts if it is on the enemy team, bears one of the jungler's names and is bound to
    // the official roster. Without a name for him no icon can be matched, so the search ends
    // early.
    const Json* sighting() const {
        const auto names = champion_identity_from_json(jungler_);
        if (names.empty()) return nullptr;
        for (const Json& icon : frame_positions(view_.visual_evidence).items())
            if (icon["team"].as_text() == "enemy" && std::ranges::find(names, icon_champion_key(icon)) != names.end() &&
                evidence::official_roster_binding(icon, view_.visual_evidence))
                return &icon;
        return nullptr;
    }

    Json tracked(const Json& tracking) const {
        constexpr double sure = 0.7, recent_sec = 5;
        const Json* current = first_member(tracking, {"currentHypothesis", "current_hypothesis"});
        // Older or flatter states have no hypothesis object; their fields are then read from the
        // state itself.
        const Json& guess = current ? *current : tracking;
        const Json* told =
            first_member(guess, {"projectedSide", "projected_side", "lastSightingSide", "last_sighting_side"});
        const std::string_view side = told ? told->as_text().value_or("unknown") : "unknown";
        const Json* age = first_member(guess, {"lastSightingAgeSec", "last_sighting_age_sec"});
        // A missing age becomes -1, which fails the test for age_sec >= 0 below. Otherwise a
        // sighting of unknown age would pass as a fresh one.
        const double age_sec = age ? age->as_f64().value_or(-1) : -1;
        // Status, confidence and age must all hold. A "visible" jungler with confidence 0.7 and an
        // age of 5 seconds still passes; at 5.1 seconds he doesn't.
        const bool is_fresh = one_of(guess["status"], {"visible", "recently_seen"}) &&
                              guess["confidence"].as_f64().value_or(0) >= sure && age_sec >= 0 && age_sec <= recent_sec;

        // A stale guess leaves side, relation and threat "unknown", while projectedSide below
        // still carries the guess for readers who want it.
        Json found = answer(is_fresh && side != "unknown", is_fresh ? place_in(side) : Place{},
                            "enemy_jungle_tracking_state_v1");
        found.set("projectedSide", side);
        found.set("confidence", guess["confidence"]);
        found.set("status", guess["status"]);
        found.set("raw", tracking);
        return found;
    }

    // This entry has no age or confidence that is checked, so it is never "known". Its side and
    // relation stay "unknown" and the projected ones get their own fields, but the threat is taken
    // from the projection.
    Json tracked_before(const Json& entry) const {
        const Place projected = place_in(or_unknown(map_band_from_text(entry.to_text())));
        Json found = answer(false, {"unknown", "unknown", projected.threat},
                            entry["source"].as_text().value_or("runtime_evidence_cache"));
        const Json* raw = entry.find("raw");
        found.set("projectedSide", projected.side);
        found.set("projectedRelation", projected.relation);
        found.set("raw", raw ? *raw : entry);
        return found;
    }

    // The initializers of the two members below read view_, so it must stay declared before them.
    // It is a reference, so the view has to outlive the search.
    const ObjectiveView& view_;
    const Json& jungler_ = view_.champions["enemy"]["JUNGLE"];
    std::string_view target_ = objective_side(view_.key).band;
};

}

Json enemy_jungler_objective_relation(const ObjectiveView& view) { return Search(view).run(); }

}
