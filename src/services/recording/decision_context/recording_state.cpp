/*
 * Builds the picture a recording has of one moment of a match. A caller picks the sample nearest
 * to a time, or walks a sequence by place, and build_recording_state turns that sample into one
 * object: first how far it lies from the wanted time, then the player's own figures, the other
 * players, the lanes, the camera and what was seen on the screen. state_time_ms is the one source
 * of a sample's time, so choice, offset and reference agree. A state that can't be built says why
 * under "reason".
 */
#include "services/recording/decision_context/recording_state.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/decision_context/evidence_values.hpp"
#include "services/recording/decision_context/player_states.hpp"
#include "services/recording/decision_context/visual_evidence.hpp"
#include "services/recording/match_state/sample_readers.hpp"
#include "services/recording/match_state/visual_fields.hpp"

namespace tarnivel::recording {

namespace {

Json number(const Json& value) { return json_f64_or_text(value); }

// The ratio needs both numbers and a maximum above 0, so a missing or zero maximum gives null and
// never a division by zero; 250 of 1000 gives 0.25.
Json gauge(const Json& current, const Json& most) {
    const auto value = json_f64_or_text(current), full = json_f64_or_text(most);
    const Json ratio = value && full && *full > 0 ? Json(rounded_by(10'000, *value / *full)) : Json();
    return Json::object({{"current", value}, {"max", full}, {"ratio", ratio}});
}

Json self_state(const Json& player) {
    if (!player.is_object()) return {};
    const Json& stats = player["championStats"];
    Json resource = gauge(stats["resourceValue"], stats["resourceMax"]);
    resource.set("type", stats["resourceType"]);
    Json levels = Json::object();
    // An ability without a readable level is left out instead of being set to 0, so that unknown
    // isn't taken for not yet learned.
    for (const auto& [key, name] : {std::pair("Q", "q"), {"W", "w"}, {"E", "e"}, {"R", "r"}})
        if (const auto level = rounded_integer(player["abilities"][key]["abilityLevel"])) levels.set(name, *level);
    return Json::object({{"level", rounded_integer(player["level"])},
                         {"current_gold", number(player["currentGold"])},
                         {"health", gauge(stats["currentHealth"], stats["maxHealth"])},
                         {"resource", std::move(resource)},
                         {"combat_stats", Json::object({{"attack_damage", number(stats["attackDamage"])},
                                                        {"ability_power", number(stats["abilityPower"])},
                                                        {"armor", number(stats["armor"])},
                                                        {"magic_resist", number(stats["magicResist"])},
                                                        {"move_speed", number(stats["moveSpeed"])},
                                                        {"attack_range", number(stats["attackRange"])},
                                                        {"ability_haste", number(stats["abilityHaste"])}})},
                         {"ability_levels", std::move(levels)},
                         {"cooldown_state", "not_recorded"},
                         {"source", "live_client_active_player"}});
}

Json lane_pressure(const Json& sample) {
    // The sample's own member wins as soon as it is there, even if it holds no usable lane; the
    // runtime evidence is read only when the member is absent.
    const Json* own = sample.find("lanePressure");
    const Json& source = own ? *own : sample["runtimeEvidence"]["lanePressure"];
    Json lanes = Json::object();
    for (const char* lane : {"top", "mid", "bot"}) {
        Json kept = Json::object();
        for (const char* key :
             {"ally_minions", "enemy_minions", "minion_delta", "pressure_score", "pressure_state", "pressing_team",
              "is_ally_pressing", "is_enemy_pressing", "line_position", "avg_progress", "ally_progress_avg",
              "enemy_progress_avg", "minion_count_confidence", "confidence", "frame_age_ms"}) {
            const Json& value = source[lane][key];
            // as_bool is asked here whether there is a boolean at all, so a stored false is kept
            // too. Nulls, lists and objects are dropped.
            if (value.is_text() || value.is_number() || value.as_bool()) kept.set(key, value);
        }
        if (!std::as_const(kept).empty()) lanes.set(lane, std::move(kept));
    }
    // Null rather than an empty object, so that a reader sees at once that no lane had anything to
    // tell.
    return std::as_const(lanes).empty() ? Json() : lanes;
}

Json camera_of(const Json& sample) {
    const Json* own = sample["runtimeAuthority"].find("camera");
    const Json& camera = own ? *own : sample["runtimeEvidence"]["runtimeAuthority"]["camera"];
    if (!camera.is_object()) return {};
    // Case and outer spaces don't matter: " Mid " counts as "mid". Other words than those listed
    // below become null.
    const std::string lane = ascii_lower(trim(text_of(first_present_key(camera, {"current_lane", "currentLane"}))));
    const bool is_known = one_of(lane, {"top", "mid", "bot", "jungle"});
    return Json::object(
        {{"current_lane", is_known ? Json(lane) : Json()}, {"source", "recording_runtime_authority_camera"}});
}

// Each bound still belongs to the better label: 2500 ms is "fresh", 2501 is "nearby". This label
// doesn't decide whether a state is built: a sample 20 s away is called "unavailable" here but
// still lies within the 30 s that build_recording_state accepts.
std::string_view freshness_of(std::uint64_t apart_ms) {
    return apart_ms <= 2500 ? "fresh" : apart_ms <= 6000 ? "nearby" : apart_ms <= 15'000 ? "stale" : "unavailable";
}

// Sample 7 at 12500 ms becomes "recording_sample:7:12500"; a missing index counts as 0. Links
// between states rest on this text, so sample_ref and previous_sample_ref must both be made here.
std::string reference_of(const Json& sample, std::int64_t time) {
    return fmt::format("recording_sample:{}:{}", rounded_integer(sample["sampleIndex"]).value_or(0), time);
}

}

std::uint64_t ms_between(std::int64_t a, std::int64_t b) {
    const auto [low, high] = std::minmax(a, b);
    // Subtracting as unsigned keeps the distance right even between the lowest and the highest
    // signed value, where a signed subtraction would overflow.
    return static_cast<std::uint64_t>(high) - static_cast<std::uint64_t>(low);
}

std::optional<std::int64_t> state_time_ms(const Json& sample) {
    const Json* ms = sample.find("gameTimeMs");
    // A missing, unreadable or negative time in milliseconds leads on to the seconds below. timeV2
    // is asked only if the sample has no gameTimeMs of its own, not if that one is unusable.
    if (const auto time = rounded_integer(ms ? *ms : sample["timeV2"]["gameTimeMs"]); time.value_or(-1) >= 0)
        return time;
    // Here a negative time means no time, unlike in ms_of_seconds, which raises it to 0. 61.25 s
    // gives 61250 ms.
    const auto seconds = json_f64_or_text(sample["gameTime"]);
    return seconds && *seconds >= 0 ? std::optional(rounded_i64(*seconds * 1000)) : std::nullopt;
}

const Json* nearest_recording_sample(std::span<const Json> samples, std::int64_t time_ms) {
    const Json* nearest = nullptr;
    std::uint64_t least = 0;
    for (const Json& sample : samples) {
        const auto time = state_time_ms(sample);
        if (!time) continue;
        const std::uint64_t apart = ms_between(*time, time_ms);
        // With equal distance the sample found first stays. The whole span is looked through, so
        // it needn't be sorted by time.
        if (nearest && apart >= least) continue;
        nearest = &sample;
        least = apart;
    }
    // Points into the caller's span and is null if no sample has a time; build_recording_state
    // takes that null and gives the reason.
    return nearest;
}

Json build_recording_state(const Json* sample, std::int64_t time_ms) {
    constexpr std::uint64_t farthest_ms = 30'000;
    Json state = Json::object({{"available", false}, {"target_time_ms", time_ms}});
    const auto time = sample ? state_time_ms(*sample) : std::nullopt;
    if (!time) {
        state.set("reason", sample ? "recording_sample_time_missing" : "recording_sample_missing");
        return state;
    }
    const std::uint64_t apart = ms_between(*time, time_ms);
    // Time, offset and freshness are set before the distance is checked, so a state refused for
    // being too far still tells how far. The offset is negative for a sample before the wanted
    // time: 10'000 for a wanted 12'000 gives -2000.
    state.set("source_time_ms", *time);
    state.set("offset_ms", saturating_add(*time, -time_ms));
    state.set("freshness", freshness_of(apart));
    if (apart > farthest_ms) {
        state.set("reason", "nearest_recording_sample_too_far");
        return state;
    }
    const Json &clock = (*sample)["timeV2"], &model = visual_model_of(*sample);
    Json seen = visual_observation_summary(*sample);
    // Has to be read before the summary is moved into the state further down.
    const bool trusts_screen = std::as_const(seen)["usable"].as_bool() == true;
    state.set("available", true);
    state.set("sample_ref", reference_of(*sample, *time));
    state.set("time_quality", Json::object({{"uncertainty_ms", rounded_integer(clock["uncertaintyMs"])},
                                            {"join_skew_ms", rounded_integer(clock["joinSkewMs"])},
                                            {"segment_reason", clock["segmentReason"]},
                                            {"segment_id", sample_token(clock["segmentId"])}}));
    state.set("visual_observation", std::move(seen));
    state.set("self_state", self_state((*sample)["allGameData"]["activePlayer"]));
    state.set("players", std::move(snapshot_player_states(*sample).states));
    // Only the positions depend on the summary's verdict; health and teammates below are taken
    // from the model either way and carry their own confidence.
    state.set("player_perspective_positions", trusts_screen ? player_perspective_positions(model) : Json::array());
    state.set("observed_health", observed_health(model));
    state.set("teammate_hud_state", teammate_hud_state(model));
    state.set("lane_pressure", lane_pressure(*sample));
    state.set("camera", camera_of(*sample));
    return state;
}

Json recording_state_in_sequence(std::span<const Json> samples, std::size_t place) {
    // The place must lie within the span; it isn't checked.
    const Json& sample = samples[place];
    // Measured against its own time a sample has offset 0 and is "fresh". The 0 put in for a
    // missing time only shows as target_time_ms, since such a sample gets no further than the
    // reason.
    Json state = build_recording_state(&sample, state_time_ms(sample).value_or(0));
    Json before;
    if (place > 0) {
        const Json& previous = samples[place - 1];
        // A neighbour in the span counts as the previous sample only if its index is exactly one
        // lower: 7 before 8 is linked, 6 before 8 leaves null, because a sample between them is
        // absent.
        const auto own = rounded_integer(sample["sampleIndex"]), earlier = rounded_integer(previous["sampleIndex"]);
        const auto time = state_time_ms(previous);
        if (own && earlier && time && *own - 1 == *earlier) before = reference_of(previous, *time);
    }
    state.set("previous_sample_ref", std::move(before));
    return state;
}

std::string_view state_field_coverage(std::span<const Json> states, std::string_view key, std::size_t least_items) {
    const auto known = std::ranges::count_if(states, [&](const Json& state) {
        const Json& value = state[key];
        // With a least count only lists can qualify. Without one an empty object counts as
        // nothing, yet an empty list counts as known, so a caller who wants lists to hold
        // something must ask for at least 1.
        if (least_items > 0) return value.is_array() && value.size() >= least_items;
        return !value.is_null() && !(value.is_object() && value.empty());
    });
    // Comes first so that no states at all give "unavailable"; otherwise 0 known of 0 would pass
    // for "available".
    if (known == 0) return "unavailable";
    return known == std::ssize(states) ? "available" : "partial";
}

}
