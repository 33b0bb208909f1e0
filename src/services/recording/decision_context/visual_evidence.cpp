/*
 * Reads what a visual model saw on the screen and reshapes it into evidence that names its source
 * and how it was observed. The summary works on the whole sample, since it compares the time of
 * the sample with that of the observation; the other public functions work on the model alone and
 * don't look at that verdict, so a caller who needs recent data must check "usable" first.
 * Readings that tell nothing are dropped, fields are accepted in more than one spelling, and the
 * lists are limited in length.
 */
#include "services/recording/decision_context/visual_evidence.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/match_state/sample_readers.hpp"
#include "services/recording/match_state/visual_fields.hpp"

namespace tarnivel::recording {

namespace {

// An estimate slightly outside the range is pulled back into it, 1.04 to 1; an unreadable one
// stays null and doesn't become 0.
Json ratio_of(const Json& value) {
    const auto ratio = json_f64_or_text(value);
    return ratio ? Json(std::clamp(*ratio, 0.0, 1.0)) : Json();
}

Json trimmed_or_null(const Json& value) { return text_or_null(trim(text_of(value))); }

// The camel-case spelling is the newer one.
Json semantic_of(const Json& source) {
    // Both spellings lead to the same name, and the camel-case one stands after the other, so it
    // overwrites it when a source has both. The order within each pair therefore matters.
    constexpr std::pair<const char*, const char*> keys[] = {
        {"zone_id", "zone_id"},           {"zoneId", "zone_id"},
        {"zone_role", "zone_role"},       {"zoneRole", "zone_role"},
        {"lane_code", "lane_code"},       {"laneCode", "lane_code"},
        {"lane_tag", "lane_tag"},         {"laneTag", "lane_tag"},
        {"segment_tag", "segment_tag"},   {"segmentTag", "segment_tag"},
        {"segment_code", "segment_code"}, {"segmentCode", "segment_code"},
        {"progress", "progress"}};
    Json semantic = Json::object();
    for (const auto& [key, name] : keys) {
        // A missing value or one of another kind sets nothing, so a null under the later spelling
        // doesn't wipe out what the earlier one gave. A stored false is kept, as as_bool is asked
        // only whether there is a boolean.
        const Json& value = source[key];
        if (const auto text = value.as_text())
            semantic.set(name, semantic_token(*text));
        else if (value.is_number() || value.as_bool())
            semantic.set(name, value);
    }
    return std::as_const(semantic).empty() ? Json() : semantic;
}

Json perspective_position(const Json& entry) {
    const Json& place = first_present_key(entry, {"game_coord", "gameCoord"});
    // Each axis falls back by itself to the entry's own x or y when the nested place lacks it or
    // holds no number there.
    const auto coordinate = [&](const char* axis) {
        const auto own = json_f64_or_text(place[axis]);
        return own ? own : json_f64_or_text(entry[axis]);
    };
    const auto x = coordinate("x"), y = coordinate("y");
    // Half a position is no position; the caller skips the null.
    if (!x || !y) return {};
    return Json::object(
        {{"participant_id", rounded_integer(first_present_key(entry, {"participantId", "participant_id"}))},
         {"champion", trimmed_or_null(first_present_key(entry, {"champion", "championKey", "champion_key"}))},
         {"team", trimmed_or_null(first_present_key(entry, {"team", "side"}))},
         {"game_coord", Json::object({{"x", *x}, {"y", *y}})},
         {"confidence", json_f64_or_text(entry["confidence"])},
         {"lane_region", first_present_key(entry, {"lane_region", "laneRegion"})},
         {"semantic", semantic_of(entry["semantic"])},
         {"source", "recording_visual_model"},
         {"epistemic_scope", "player_observed"}});
}

Json health_estimate(const Json& bar) {
    Json health = ratio_of(first_present_key(bar, {"hp_ratio", "health_pct"})),
         resource = ratio_of(bar["resource_ratio"]);
    // A bar needs at least one of the two ratios. With health 0.4 and no resource it is kept, with
    // the resource as null.
    if (health.is_null() && resource.is_null()) return {};
    // The team is given as seen from the player, which is why it can be turned into a scope
    // without knowing the player's real side. A team that is neither of the two stays "unknown"
    // and isn't guessed.
    const std::string_view team = team_label(text_of(bar["team"]));
    return Json::object({{"scope", team == "ALLY"    ? "team"
                                   : team == "ENEMY" ? "opponent"
                                                     : "unknown"},
                         {"team", team},
                         {"champion", trimmed_or_null(bar["champion"])},
                         {"health_ratio", std::move(health)},
                         {"resource_ratio", std::move(resource)},
                         {"confidence", json_f64_or_text(bar["confidence"])},
                         {"distance_to_self_px", json_f64_or_text(bar["distance_to_self_px"])},
                         {"source", "ostrel_on_screen_estimate"},
                         {"epistemic_scope", "player_observed_on_screen"}});
}

Json teammate_entry(std::string_view role, const Json& seen) {
    // "alive" wins if both are there, and "dead" is only turned round when "alive" is missing.
    // With neither the entry says null, so a teammate isn't taken for living or dead without a
    // sign of it.
    const auto dead = seen["dead"].as_bool();
    const auto alive = seen["alive"].as_bool();
    const std::string state = semantic_token(text_of(first_present_key(seen, {"ultimate_state", "ultimateState"})));
    return Json::object({{"role", semantic_token(role)},
                         {"champion", trimmed_or_null(seen["champion"])},
                         {"health_ratio", ratio_of(first_present_key(seen, {"health_pct", "healthPct"}))},
                         {"resource_ratio", ratio_of(first_present_key(seen, {"resource_pct", "resourcePct"}))},
                         {"alive", alive  ? Json(*alive)
                                   : dead ? Json(!*dead)
                                          : Json()},
                         {"ultimate_ready", first_present_key(seen, {"ultimate_ready", "ultimateReady"}).as_bool()},
                         {"ultimate_state", state == "unknown" ? Json() : Json(state)},
                         {"confidence", json_f64_or_text(seen["confidence"])},
                         {"source", "ostrel_teammate_hud"},
                         {"epistemic_scope", "player_hud_observed"}});
}

}

Json visual_observation_summary(const Json& sample) {
    constexpr std::int64_t oldest_ms = 1500;
    const Json& model = visual_model_of(sample);
    if (model.is_null()) return Json::object({{"usable", false}});
    const auto captured = rounded_integer(sample["capturedAtUnixMs"]),
               observed = rounded_integer(model["observedAtMs"]);
    // How long before the sample the observation was made: captured at 10'000 and observed at
    // 9'000 gives 1000 ms. Without both times there is no age, and so nothing usable.
    const auto age = captured && observed ? std::optional(*captured - *observed) : std::nullopt;
    const auto frame = sample_token(model["sourceFrameId"]), instance = sample_token(model["sourceInstanceId"]);
    const auto generation = model["sourceGeneration"].as_u64(), sequence = model["observationSeq"].as_u64();
    // Besides the model's own word this asks for an age from 0 to 1500 ms, both included, and for
    // a full origin. An observation dated after the sample has a negative age and is refused too.
    // Frame, instance, generation and sequence must all be there, so that the evidence can be
    // traced back to one observation.
    const bool usable = model["availability"]["usable"].as_bool() == true && age && *age >= 0 && *age <= oldest_ms &&
                        frame && instance && generation && sequence;
    // The times and the remaining origin are given even when unusable, so a reader can see why,
    // but the frame id is held back then. Reading the frame is sound only because usable already
    // implies that there is one.
    return Json::object({{"schema_version", "recording_visual_observation_v2"},
                         {"usable", usable},
                         {"age_ms", age},
                         {"observed_at_ms", observed},
                         {"captured_at_ms", captured},
                         {"source_frame_id", usable ? Json(*frame) : Json()},
                         {"source_instance_id", instance},
                         {"source_generation", generation},
                         {"observation_seq", sequence}});
}

Json player_perspective_positions(const Json& model) {
    constexpr std::size_t most = 12;
    Json positions = Json::array();
    std::set<std::string> known;
    for (const Json& entry : first_present_key(model, {"minimap_positions", "minimap_champions"}).items()) {
        // Only an explicit false rejects an entry; one that says nothing about its coordinates is
        // accepted.
        if (entry["xy_valid"].as_bool() == false) continue;
        Json position = perspective_position(entry);
        if (position.is_null()) continue;
        position.set("source_frame_id", model["sourceFrameId"]);
        // Entries are compared by their whole text, so only exact repeats are dropped: the same
        // champion at the same place with another confidence stays as a second entry.
        if (!known.insert(position.to_text()).second) continue;
        positions.push(std::move(position));
        // Counts distinct positions, so repeats and skipped entries don't use up the limit.
        if (known.size() == most) break;
    }
    return positions;
}

Json observed_health(const Json& model) {
    constexpr std::size_t most = 10;
    Json estimates = Json::array();
    // The first ten bars that tell something are kept, in the model's order and not by confidence
    // or distance. Bars without an estimate don't count towards the limit.
    for (const Json& bar : model["hero_health_estimates"].items())
        if (Json estimate = health_estimate(bar); !estimate.is_null() && std::as_const(estimates).size() < most)
            estimates.push(std::move(estimate));
    return estimates;
}

Json teammate_hud_state(const Json& model) {
    constexpr std::size_t most = 4;
    // The snake-case member is used as soon as it is there, even if empty; only its absence leads
    // to the camel-case one.
    const Json* allies = model["champion_state"].find("ally");
    Json entries = Json::array();
    // The allies are an object whose keys are the roles, so the role comes from the key and not
    // from the entry.
    for (const auto& [role, seen] : (allies ? *allies : model["championState"]["ally"]).members())
        if (std::as_const(entries).size() < most) entries.push(teammate_entry(role, seen));
    return entries;
}

}
