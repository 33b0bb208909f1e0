/*
 * Turns the stored samples of one match into a timeline of what the minimap showed, with a summary
 * of how much of it holds positions. Each sample whose map is Summoner's Rift goes through a
 * MinimapSample, which picks detections out of several possible places, drops those its receipt
 * does not cover and writes one record. The summary then counts these records by status, yet takes
 * map ids and game times from the whole span of samples. An invalid game id or a missing source
 * index ends the work before a sample is looked at.
 */
#include "services/recording/lookup/minimap_perspective.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_conversions.hpp"
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"
#include "services/recording/documents/compact_sample.hpp"
#include "services/recording/lookup/recorded_sessions.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view perspective_schema = "recording_minimap_perspective_v3";

// A null at one path counts as missing, so the next path is tried. The fallback is static because
// callers keep the returned reference, as MinimapSample does.
const Json& first_at(const Json& sample, Keys pointers) {
    for (const std::string_view pointer : pointers)
        if (const Json& value = sample.at_pointer(pointer); !value.is_null()) return value;
    static const Json none;
    return none;
}

// The first path that holds a value decides: if that value cannot be read as a number, the result
// is empty and later paths are not tried.
std::optional<std::int64_t> map_of(const Json& sample) {
    return json_i64_or_text(
        first_at(sample, {"/mapContextV1/mapId", "/allGameData/gameData/mapNumber", "/allGameData/gameData/mapId"}));
}

// Nulls are left out, so that a key in the result means the source had a value for it.
void copy_present(const Json& source, Keys keys, Json& into) {
    for (const std::string_view key : keys)
        if (const Json& value = source[key]; !value.is_null()) into.set(key, value);
}

// Null for an entry that says of nobody where he is.
Json minimap_detection_from_entry(const Json& entry) {
    // Any one of three things is enough: a coordinate object, a validity flag that is true, or
    // both x and y readable as numbers. An entry with x but no y, no flag and no object is
    // dropped.
    const bool has_place = present_or(entry, {"game_coord", "gameCoord"}, {}).is_object() ||
                           present_or(entry, {"xy_valid", "xyValid"}, {}).as_bool() == true ||
                           (json_f64_or_text(entry["x"]) && json_f64_or_text(entry["y"]));
    if (!has_place) return {};
    Json detection = Json::object();
    telemetry_position_confidence(entry, detection);
    copy_present(entry,
                 {"participantId",
                  "participant_id",
                  "champion",
                  "championKey",
                  "champion_key",
                  "name",
                  "team",
                  "side",
                  "confidence",
                  "lane_region",
                  "laneRegion",
                  "identityAmbiguous",
                  "identity_ambiguous",
                  "appearanceOnly",
                  "appearance_only",
                  "xy_valid",
                  "xyValid",
                  "x",
                  "y",
                  "source"},
                 detection);
    // These are taken only as objects; a point given as text or a bare number is left out.
    for (const char* key :
         {"game_coord", "gameCoord", "minimap_point", "minimapPoint", "screen_anchor", "screenAnchor"})
        if (entry[key].is_object()) detection.set(key, entry[key]);
    // Each key is looked for in both spellings, laneCode and lane_code for example, and keeps the
    // one it was found under, so readers must accept either. An entry without semantic fields gets
    // no empty object.
    Json semantic = Json::object();
    for (const char* key :
         {"schemaVersion", "laneCode", "laneTag", "segmentTag", "progress", "mapSide", "zoneId", "zoneLabel",
          "zoneRole", "laneIntervalId", "laneIntervalLabel", "mapVersion", "laneIntervalVersion", "classifierVersion",
          "boundaryStatus", "boundaryDistanceUnits", "ambiguous", "candidateZoneIds", "boundaryAmbiguity"})
        copy_present(entry["semantic"], {key, snake_case(key)}, semantic);
    if (!semantic.empty()) detection.set("semantic", std::move(semantic));
    return detection;
}

// The first of the lists that shows anybody
std::vector<Json> first_minimap_entries(const Json& sample, Keys lists) {
    constexpr std::size_t most_entries = 12;
    std::vector<Json> entries;
    for (const std::string_view list : lists) {
        for (const Json& entry : sample.at_pointer(list).items()) {
            // The limit counts entries that were kept, so skipped ones do not use it up.
            if (entries.size() == most_entries) break;
            // A list holding nothing but estimated entries stays empty here, which lets the next
            // list have its turn.
            if (entry["estimated"].as_bool() == true) continue;
            if (Json detection = minimap_detection_from_entry(entry); !detection.is_null())
                entries.push_back(std::move(detection));
        }
        // Lists are alternatives and are not merged, since the same player could otherwise turn up
        // once for each place that reports him.
        if (!entries.empty()) break;
    }
    return entries;
}

// Where the map only vouches for allies, nobody else is kept, and nothing of another match.
bool receipt_is_of_match(const evidence::MinimapPositionReceipt& receipt, const Json& sample) {
    // Compared as numbers, because the receipt's id is parsed from text while the sample may hold
    // either a number or text.
    return parse_i64(receipt.game_id) == json_i64_or_text(sample["gameId"]);
}

// With any false the whole list goes. Otherwise an entry stays only if its team reads exactly
// "ally" and the evidence rules find it confident; a missing team is not taken for an ally.
void retain_allied_confident_entries(std::vector<Json>& entries, bool any) {
    std::erase_if(entries, [&](const Json& entry) {
        return !any || entry["team"].as_text() != "ally" || !evidence::minimap_entry_confident(entry);
    });
}

// One sample read for its minimap evidence, with the filtering done in the constructor so that
// status, health and record all judge the same lists. It keeps references into the sample, which
// must outlive it. Members are initialised in the order they are declared, so visual_ has to stay
// before receipt_, which is parsed from it.
class MinimapSample {
public:
    explicit MinimapSample(const Json& sample)
        : sample_(sample),
          visual_(object_or_null(first_at(sample, {"/visualEvidence", "/runtimeEvidence/visualEvidence",
                                                   "/runtimeEvidence/visual_model", "/runtimeEvidence/visualModel"}))),
          receipt_(evidence::parse_minimap_position_receipt(visual_)),
          positions_(first_minimap_entries(
              sample,
              {"/minimapPositions", "/runtimeEvidence/minimapPositions",
               "/runtimeEvidence/visual_model/minimap_positions", "/runtimeEvidence/visualModel/minimap_positions",
               "/runtimeEvidence/visualEvidence/minimap_positions", "/visualEvidence/minimap_positions"})),
          champions_(first_minimap_entries(
              sample,
              {"/minimapChampions", "/runtimeEvidence/minimapChampions",
               "/runtimeEvidence/visual_model/minimap_champions", "/runtimeEvidence/visualModel/minimap_champions",
               "/runtimeEvidence/visualEvidence/minimap_champions", "/visualEvidence/minimap_champions"})) {
        // The filter applies as soon as the receipt key is there, even if the receipt could not be
        // parsed, or when the evidence is declared unusable. Without a parsed receipt for this
        // match, is_own is false and both lists end up empty. Evidence with neither sign keeps its
        // detections unfiltered.
        if (visual_.contains("minimapPositionReceipt") || visual_["availability"]["usable"].as_bool() == false) {
            const bool is_own = receipt_ && receipt_is_of_match(*receipt_, sample);
            for (auto* list : {&positions_, &champions_}) retain_allied_confident_entries(*list, is_own);
        }
    }

    Json record() const;

private:
    // Evidence of another type, such as text, is treated like missing evidence, so later look-ups
    // work on an object or on null.
    static const Json& object_or_null(const Json& value) {
        static const Json none;
        return value.is_object() ? value : none;
    }
    bool has_detections() const { return !positions_.empty() || !champions_.empty(); }
    std::string_view said(const char* key) const { return trim(text_of(visual_["availability"][key])); }
    // A flag in the evidence outranks what was found; only without one do the remaining detections
    // decide.
    bool is_usable() const { return visual_["availability"]["usable"].as_bool().value_or(has_detections()); }
    // Tells a minimap that was looked at and showed nobody from one for which no evidence was
    // kept.
    bool was_observed() const {
        return !present_or(visual_, {"map_position_evidence", "mapPositionEvidence", "minimap"}, {}).is_null();
    }
    // Has three outcomes: ready, not ready and unknown. The test asks whether a value was told,
    // not whether it is true, so a false under capabilities is final and the second place is not
    // asked.
    std::optional<bool> capture_target_ready() const {
        const auto told = sample_["capabilities"]["ostrelCaptureTargetReady"].as_bool();
        return told ? told : sample_["ostrel"]["captureTargetReady"].as_bool();
    }
    std::string_view observation_status() const;
    Json source_health() const;
    Json game_time_ms() const;
    Json map_context() const;

    const Json& sample_;
    const Json& visual_;
    const std::optional<evidence::MinimapPositionReceipt> receipt_;
    std::vector<Json> positions_, champions_;
};

// The order of the tests decides. Detections come first; with none left, "observed" needs evidence
// of the map and a usable flag that is true, since without the flag empty lists mean unusable.
// What remains is explained from the status text, by words it contains: "transform_missing" gives
// "geometry_invalid".
std::string_view MinimapSample::observation_status() const {
    if (has_detections()) return receipt_ ? "allied_positions_only" : "observed";
    if (is_usable() && was_observed()) return "observed";
    const std::string status = ascii_lower(said("status"));
    const auto mentions = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return status.contains(word); });
    };
    if (mentions({"geometry", "transform", "map"})) return "geometry_invalid";
    // Only an explicit false counts here; an unknown readiness falls through to the detector.
    if (capture_target_ready() == false || mentions({"capture_target", "capture_unavailable"}))
        return "capture_unavailable";
    return "detector_unavailable";
}

Json MinimapSample::source_health() const {
    return Json::object({{"availability_reason", text_or_null(said("reason"))},
                         {"availability_status", text_or_null(said("status"))},
                         {"capture_target_ready", capture_target_ready()},
                         {"minimap_observation_receipt", was_observed()},
                         {"source_status", present_or(visual_, {"sourceStatus", "source_status"}, {})},
                         {"usable", is_usable()}});
}

Json MinimapSample::game_time_ms() const {
    if (const Json* own = sample_.find("gameTimeMs")) return *own;
    const auto seconds = json_f64_or_text(sample_["gameTime"]);
    // Seconds become whole milliseconds, 12.3456 giving 12346. Negative times are raised to 0
    // before the cast, because -500 as an unsigned number would turn into a huge one.
    return seconds ? Json(static_cast<std::uint64_t>(std::max<std::int64_t>(rounded_i64(*seconds * 1000), 0))) : Json();
}

// The map can be a constant because only samples of that map are turned into records. A sample
// without a measured transform says so instead of leaving the field out.
Json MinimapSample::map_context() const {
    const Json& known = sample_["mapContextV1"];
    return Json::object(
        {{"coordinate_semantics_status", "supported"},
         {"coordinate_system_id", "riot_world_0_14820_bottom_left"},
         {"map_id", summoners_rift},
         {"map_profile_id", "summoners_rift_11_v1"},
         {"semantic_map_version", present_or(known, {"semanticMapVersion"}, "semantic_map_v1")},
         {"transform",
          present_or(known, {"transform"}, Json::object({{"available", false}, {"reason", "legacy_unmeasured"}}))}});
}

Json MinimapSample::record() const {
    // Positions come first, then champions, with no matching between them: a player who is in both
    // lists appears twice in detections.
    std::vector<Json> detections = positions_;
    detections.insert(detections.end(), champions_.begin(), champions_.end());
    const Json& time = sample_["timeV2"];
    return Json::object({{"captured_at_unix_ms", sample_["capturedAtUnixMs"]},
                         {"detections", std::move(detections)},
                         {"game_time", sample_["gameTime"]},
                         {"game_time_ms", game_time_ms()},
                         {"map_context", map_context()},
                         {"minimap_champions", champions_},
                         {"minimap_positions", positions_},
                         {"observation_status", observation_status()},
                         {"sample_bundle_id", sample_["sampleBundleId"]},
                         {"sample_index", sample_["sampleIndex"]},
                         {"schema_version", "user_perspective_minimap_sample_v3"},
                         {"segment_id", time["segmentId"]},
                         {"source_health", source_health()},
                         {"time_quality", Json::object({{"join_skew_ms", time["joinSkewMs"]},
                                                        {"segment_reason", time["segmentReason"]},
                                                        {"uncertainty_ms", time["uncertaintyMs"]}})},
                         {"visibility", "user_visible_minimap_detection"}});
}

// Samples are everything recorded, timeline only the records made from them, so a match on another
// map still reports its map ids and times beside counts of zero.
Json coverage_of(std::span<const Json> samples, const std::vector<Json>& timeline) {
    const auto count = [&](auto holds) { return std::ranges::count_if(timeline, holds); };
    const auto with_status = [&](std::string_view status) {
        return count([&](const Json& sample) { return sample["observation_status"].as_text() == status; });
    };
    // The two statuses exclude each other, so the unavailable samples are what is left: 10 records
    // with 6 observed and 3 allied leave 1. Allied records alone make coordinates ready but not
    // the observation stream.
    const auto observed = with_status("observed"), allied = with_status("allied_positions_only");
    const auto placed = count([](const Json& sample) { return !sample["detections"].empty(); });
    std::set<std::int64_t> maps;
    std::optional<double> first, last;
    for (const Json& sample : samples) {
        if (const auto map = map_of(sample)) maps.insert(*map);
        const auto time = json_f64_or_text(sample["gameTime"]);
        // Stays unset until a sample has a readable time. Times of none, 15.2, 30.4 and none give
        // 15.2 as first and 30.4 as last. These follow the order of the samples and are not a
        // minimum and maximum.
        if (!first) first = time;
        if (time) last = time;
    }
    // The map counts as supported only if it is the sole one found; a second id among the samples
    // makes it "unsupported_map".
    return Json::object({{"allied_position_only_samples", allied},
                         {"coordinate_semantics_status", maps.empty()                       ? "unknown_map"
                                                         : maps == std::set{summoners_rift} ? "supported"
                                                                                            : "unsupported_map"},
                         {"detected_map_ids", Json(Json::Items(maps.begin(), maps.end()))},
                         {"first_game_time", first},
                         {"last_game_time", last},
                         {"minimap_coordinates_ready", placed > 0},
                         {"observation_stream_ready", observed > 0},
                         {"unavailable_observation_samples", std::ssize(timeline) - observed - allied},
                         {"valid_observation_samples", observed},
                         {"valid_position_samples", placed}});
}

// This short form has neither coverage nor timeline, so a reader has to look at available first.
Json no_perspective(std::string_view reason) {
    return Json::object({{"available", false}, {"reason", reason}, {"source", perspective_schema}});
}

}

Json recorded_minimap_perspective(std::int64_t game_id, std::span<const Json> samples) {
    if (game_id < 1) return no_perspective("invalid_game_id");
    if (find_recording_source_index(game_id).empty()) return no_perspective("recording_source_index_missing");
    std::vector<Json> timeline;
    // A sample whose map is unknown is left out too, as an empty optional does not equal the map's
    // id.
    for (const Json& sample : samples)
        if (map_of(sample) == summoners_rift) timeline.push_back(MinimapSample(sample).record());
    const bool available = !timeline.empty();
    // Braced initialisers are evaluated from left to right, so coverage and samples_used still see
    // the full timeline. The entry that moves it has to stay last.
    return Json::object({{"available", available},
                         {"coverage", coverage_of(samples, timeline)},
                         {"path_available", true},
                         {"policy", Json::object({{"official_all_player_coordinates_are_auxiliary", true},
                                                  {"perspective", "user_visible_minimap"},
                                                  {"soft_visual_evidence", true},
                                                  {"use_for_postgame_execution_claims", true}})},
                         {"reason", available ? Json() : Json("no_summoners_rift_recording_samples")},
                         {"sample_count", samples.size()},
                         {"samples_used", timeline.size()},
                         {"schemaVersion", perspective_schema},
                         {"source", perspective_schema},
                         {"timeline", std::move(timeline)}});
}

}
