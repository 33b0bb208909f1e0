/*
 * Keeps a short memory of what successive frames show, so that single readings gain stability and
 * direction. Each document passes through two branches: vision zones are followed by code until
 * they have held still long enough, and the minions on the camera's lane are summed up and
 * compared with the oldest sample kept. Both share one state and fall back to a fresh start when
 * the source changes or continuity breaks. The caller supplies the time and a key for the
 * observation, and repeated calls with the same key must not count as new evidence.
 */
#include "services/sidecar/observation_memory.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "services/evidence/surely_seen.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::sidecar {

namespace {

using evidence::unit_fraction;

// Bounds on what one document or a long run can make the state hold or the loops go through.
constexpr std::size_t most_minions = 160, longest_zone_code = 80, longest_history = 32;
constexpr double counted_from = 0.3;  // a confidence
constexpr double low_health = 0.25;
constexpr double farthest_jump = 24;  // of the camera's centre, in pixels of the minimap
constexpr std::uint64_t stable_after_ms = 1000, history_ms = 5000, trend_from_ms = 2000;
constexpr std::size_t trend_from_samples = 3;

// A flag counts only if it is truly `true`; missing or otherwise typed values don't make anything
// ambiguous.
bool is_ambiguous(const Json& value) {
    return std::ranges::any_of(
        Keys{"ambiguous", "boundary_ambiguous", "boundaryAmbiguous", "matched_by_offlane_filter_width"},
        [&](std::string_view flag) { return value[flag].as_bool() == true; });
}

// Numbers become text, so that a frame keeps one form of id however it was written.
Json source_frame_id(const Json& document) {
    const Json& id = first_present_key(document, {"frame_id", "frameId"});
    if (auto number = id.as_u64()) return std::to_string(*number);
    return id.is_text() ? id : Json();
}

// Turns corners into a position and a size: [10, 20, 110, 220] becomes x 10, y 20, w 100, h 200.
// Boxes that are empty, reversed or start below zero give null.
Json crop_of(const Json& box) {
    if (!box.is_array() || box.size() != 4 || !std::ranges::all_of(box.items(), &Json::is_number)) return {};
    const double left = *box[0].as_f64(), top = *box[1].as_f64(), right = *box[2].as_f64(), bottom = *box[3].as_f64();
    if (left < 0 || top < 0 || right <= left || bottom <= top) return {};
    return Json::object({{"x", left}, {"y", top}, {"w", right - left}, {"h", bottom - top}});
}

// One invalid field drops the whole zone. `stable` starts as false here and is decided by
// `follow_zones`, which knows the earlier frames.
Json zone_entry(const Json& zone) {
    const std::string_view code = trim(text_of(zone["code"]));
    const Json& centre = zone["center_norm"];
    const auto x = unit_fraction(centre[0]), y = unit_fraction(centre[1]), coverage = unit_fraction(zone["coverage"]);
    if (code.empty() || code.size() > longest_zone_code || centre.size() != 2 || !x || !y || !coverage ||
        !one_of(zone["status"], {"dark", "covered", "partial"}))
        return {};
    return Json::object({{"code", code},
                         {"center_norm", Json::array({*x, *y})},
                         {"coverage", *coverage},
                         {"status", zone["status"]},
                         {"stable", false}});
}

// A record is made even if the quality isn't accepted, but then without zones, so that a reader
// can tell a refused frame from a missing one.
Json read_zones(const Json& document, std::uint64_t now_ms) {
    const Json& vision = document["vision_control"];
    const Json* box = vision.find("minimap_box_on_screen");
    // The box must equal one that the document states elsewhere, since the zones' coordinates are
    // relative to it. A null box could equal an absent one, which is why the crop is tested as
    // well.
    const bool boxes_agree =
        box && (*box == document["minimap"]["box"] || *box == document["camera_view"]["minimap_box_on_screen"]);
    Json crop = box ? crop_of(*box) : Json();
    const bool accepted = boxes_agree && !crop.is_null() && document["degraded"].as_bool() != true &&
                          vision["enabled"].as_bool() == true && vision["status"].as_text() == "ok";
    Json zones = Json::array();
    if (accepted)
        for (const Json& zone : vision["key_zones"].items())
            if (Json entry = zone_entry(zone); !entry.is_null()) zones.push(std::move(entry));
    return Json::object({{"schemaVersion", "vision_zones_observation_v1"},
                         {"sourceFrameId", source_frame_id(document)},
                         {"observedAtMs", now_ms},
                         {"qualityAccepted", accepted},
                         {"coordinateSpace", "minimap_crop_normalized_top_left"},
                         {"crop", std::move(crop)},
                         {"zones", std::move(zones)}});
}

// A zone is stable once it has looked the same for a second.
void follow_zones(SidecarObservationState& state, Json& record, std::uint64_t now_ms) {
    // Tracks are moved over one by one, so those whose zones are missing from this frame vanish
    // with the old map. A zone that comes back starts again.
    std::map<std::string, ZoneTrack, std::less<>> seen;
    for (Json& zone : record.member("zones").items()) {
        const std::string code(text_of(zone["code"]));
        if (auto known = state.zone_tracks.extract(code)) seen.insert(std::move(known));
        ZoneTrack& track = seen[code];
        // A new track has the count 0. A changed status or centre also restarts the count and the
        // time, so stability belongs to one exact appearance.
        if (track.count == 0 || track.status != text_of(zone["status"]) || track.centre != zone["center_norm"])
            track = {
                .status = std::string(text_of(zone["status"])), .centre = zone["center_norm"], .first_seen_ms = now_ms};
        ++track.count;
        // Needs both a second sighting and the time: first seen at 5,000, a zone is still unstable
        // at 5,500 and stable at 6,100 if nothing changed in between.
        zone.set("stable", track.count >= 2 && has_passed(track.first_seen_ms, now_ms, stable_after_ms));
    }
    state.zone_tracks = std::move(seen);
}

void update_zones(SidecarObservationState& state, const Json& document, std::string_view observation_key,
                  std::uint64_t now_ms, std::uint64_t fresh_for_ms) {
    Json record = read_zones(document, now_ms);
    // Time must have moved forward, and by no more than `fresh_for_ms`. After a longer gap nobody
    // knows what the zones did meanwhile.
    const bool follows =
        !state.last_zones_ms || (*state.last_zones_ms < now_ms && now_ms - *state.last_zones_ms <= fresh_for_ms);
    // Has to happen before `follow_zones`, which would otherwise carry old tracks on. With another
    // crop the same normalized centre means another place, so those tracks can't be continued
    // either.
    if (record["qualityAccepted"].as_bool() != true || record["crop"] != state.last_crop || !follows)
        state.zone_tracks.clear();
    state.last_crop = record["crop"];
    state.last_observation_key = observation_key;
    state.last_zones_ms = now_ms;
    follow_zones(state, record, now_ms);
    // Stored last, because `follow_zones` still sets `stable` in the record and the crop had to be
    // copied out before the move.
    state.vision_zones = std::move(record);
}

const Json& lane_meta(const Json& minion) { return first_present_key(minion, {"lane_meta", "laneMeta"}); }

// The pointers lead into the document and are valid only as long as it is. The limit applies
// before filtering, so minions beyond the first 160 entries are ignored even if few of those
// match. A missing confidence counts as 0.
std::vector<const Json*> minions_on(std::string_view lane, const Json& minions) {
    std::vector<const Json*> found;
    for (const Json& minion : minions.items().first(std::min(minions.size(), most_minions)))
        if (first_present_key(minion, {"lane_region", "laneRegion"}).as_text() == lane &&
            minion["confidence"].as_f64().value_or(0) >= counted_from)
            found.push_back(&minion);
    return found;
}

// Takes a copy because it sorts. Of 0.2, 0.4 and 0.8 it gives 0.4; of 0.2, 0.4, 0.5 and 0.9 it
// gives 0.45.
Json median(std::vector<double> values) {
    if (values.empty()) return {};
    std::ranges::sort(values);
    const std::size_t middle = values.size() / 2;
    return values.size() % 2 ? values[middle] : (values[middle - 1] + values[middle]) / 2;
}

// Counting, health and progress have different demands, so a minion can count without adding
// health or progress. Healths of 0.2, 0.6 and 1.0 give a sum of 1.8 and a low share of one third.
Json side_summary(const std::vector<const Json*>& minions, std::string_view side) {
    int count = 0, with_health = 0, low = 0;
    double health_sum = 0;
    std::vector<double> progress;
    for (const Json* minion : minions) {
        if ((*minion)["team"].as_text() != side) continue;
        ++count;
        const auto health = unit_fraction((*minion)["hp_ratio"]);
        // Stricter than the count, as a doubtful minion would distort the sum of health.
        if (health && (*minion)["confidence"].as_f64().value_or(0) >= evidence::surely_seen) {
            ++with_health;
            health_sum += *health;
            low += *health <= low_health;
        }
        const Json& meta = lane_meta(*minion);
        if (auto position = unit_fraction(meta["progress"]); position && !is_ambiguous(meta))
            progress.push_back(*position);
    }
    // Unknown values are null rather than 0, so that the trend doesn't take an unreadable wave for
    // one that has died.
    return Json::object({{"count", count},
                         {"validHpCount", with_health},
                         {"lowHpShare", with_health ? Json(static_cast<double>(low) / with_health) : Json()},
                         {"hpRatioSum", with_health ? Json(health_sum) : Json()},
                         {"progressMedian", median(std::move(progress))}});
}

// The document's own statement comes before the camera's, and the first valid one wins. The view
// points into the document.
std::string_view camera_lane_of(const Json& document, const Json& camera) {
    for (const Json* lane : {&document["camera_lane"], &camera["camera_lane"], &camera["lane"]})
        if (one_of(*lane, {"top", "mid", "bot"})) return text_of(*lane);
    return {};
}

std::optional<std::pair<double, double>> centre_of(const Json& camera) {
    const auto x = camera["minimap_center"][0].as_f64(), y = camera["minimap_center"][1].as_f64();
    return x && y ? std::optional(std::pair(*x, *y)) : std::nullopt;
}

// Decides whether two samples show the same scene. A centre that moves from (100, 100) to (112,
// 116) has gone 20 pixels and continues; at (118, 124) it has gone 30 and doesn't. A centre that
// appears or disappears breaks the row too, since the movement can't be measured.
bool continues(const LaneWaveSample& sample, const LaneWaveSample& before, std::uint64_t fresh_for_ms) {
    if (sample.centre.has_value() != before.centre.has_value()) return false;
    if (sample.centre && std::hypot(sample.centre->first - before.centre->first,
                                    sample.centre->second - before.centre->second) > farthest_jump)
        return false;
    return sample.camera_lane == before.camera_lane && sample.minimap_box == before.minimap_box &&
           before.at_ms < sample.at_ms && sample.at_ms - before.at_ms <= fresh_for_ms;
}

// Compares the current summary with the oldest sample, not with the one before. Samples at 1,000,
// 2,000 and 3,000 span 2,000 ms and suffice; if the health sum went from 2.0 to 1.4, the delta is
// -0.6. A value missing at either end makes just its own delta null.
Json trend_of(const std::deque<LaneWaveSample>& history, const Json& summary, bool edge_uncertain,
              std::uint64_t now_ms) {
    const std::uint64_t span = history.empty() ? 0 : ms_since(history.front().at_ms, now_ms);
    const bool available = history.size() >= trend_from_samples && !edge_uncertain && span >= trend_from_ms;
    auto delta = [&](std::string_view side, std::string_view value) -> Json {
        if (!available) return {};
        const auto now = summary[side][value].as_f64(), then = history.front().lane_summary[side][value].as_f64();
        return now && then ? Json(*now - *then) : Json();
    };
    return Json::object({{"available", available},
                         {"sampleCount", history.size()},
                         {"spanMs", span},
                         {"allyHpRatioSumDelta", delta("ally", "hpRatioSum")},
                         {"enemyHpRatioSumDelta", delta("enemy", "hpRatioSum")},
                         {"allyProgressDelta", delta("ally", "progressMedian")},
                         {"enemyProgressDelta", delta("enemy", "progressMedian")}});
}

void update_lane_wave(SidecarObservationState& state, const Json& document, std::string_view observation_key,
                      std::uint64_t now_ms, std::uint64_t fresh_for_ms) {
    const Json& minions = document["minions"];
    // A missing list means that nothing is known, so the wave is forgotten. An empty list goes on
    // and gives counts of 0.
    if (!minions.is_array()) return clear_lane_wave_history(state);
    auto& history = state.lane_wave_history;
    // The same observation must not become a second sample, or repeated calls would fill up the
    // trend. After an uncertain frame the history is empty, so a repeat of it is worked through
    // again.
    if (!history.empty() && history.back().observation_key == observation_key) return;
    const Json& camera = first_present_key(document, {"camera_view", "cameraView"});
    const std::string_view lane = camera_lane_of(document, camera);
    if (lane.empty()) return clear_lane_wave_history(state);

    const auto on_lane = minions_on(lane, minions);
    // A single ambiguous minion on the lane is enough, because it may belong to a different lane
    // and would falsify the sums.
    const bool edge_uncertain =
        is_ambiguous(camera) || is_ambiguous(camera["semantic"]) ||
        std::ranges::any_of(on_lane, [](const Json* minion) { return is_ambiguous(lane_meta(*minion)); });
    Json summary = Json::object({{"ally", side_summary(on_lane, "ally")},
                                 {"enemy", side_summary(on_lane, "enemy")},
                                 {"edgeUncertain", edge_uncertain}});

    const Json* box = camera.find("minimap_box_on_screen");
    // Copies the summary before the trend is added, so the samples don't carry trends of their
    // own.
    LaneWaveSample sample{.minimap_box = box ? *box : document["minimap"]["box"],
                          .lane_summary = summary,
                          .at_ms = now_ms,
                          .observation_key = std::string(observation_key),
                          .camera_lane = std::string(lane),
                          .centre = centre_of(camera)};
    // An uncertain frame ends the row and isn't stored. After any other break the new sample is
    // the first of a new row.
    if (edge_uncertain || (!history.empty() && !continues(sample, history.back(), fresh_for_ms))) history.clear();
    if (!edge_uncertain) history.push_back(std::move(sample));
    // The newest sample has the age 0 and stays. Those older than 5 seconds leave from the front,
    // which also moves the point the trend is measured from.
    while (!history.empty() &&
           (history.size() > longest_history || ms_since(history.front().at_ms, now_ms) > history_ms))
        history.pop_front();

    summary.set("trend", trend_of(history, summary, edge_uncertain, now_ms));
    // Written for uncertain frames too: their counts are shown with `edgeUncertain` set and a
    // trend that isn't available.
    state.lane_wave = Json::object({{"schemaVersion", "lane_wave_observation_v1"},
                                    {"sourceFrameId", source_frame_id(document)},
                                    {"observedAtMs", now_ms},
                                    {"cameraLane", lane},
                                    {"lanes", Json::object({{lane, std::move(summary)}})}});
}

}

// Expects the documents in the order of their time; a step backwards in `now_ms` breaks the
// continuity of zones and waves.
void update_sidecar_observations(SidecarObservationState& state, const Json& document, std::string_view observation_key,
                                 std::uint64_t now_ms, std::uint64_t fresh_for_ms) {
    Json source = Json::array({document["sourceInstanceId"], document["sourceGeneration"]});
    // Keys and tracks of another source or generation aren't comparable, so everything is reset
    // first. The new identity is set afterwards, so the reset can't wipe it.
    if (state.source_identity != source) {
        reset_sidecar_observations(state);
        state.source_identity = std::move(source);
    }
    // `update_zones` stores the key, so by the next call it no longer tells whether the
    // observation is new. The lane wave therefore checks against its own history.
    if (state.last_observation_key != observation_key)
        update_zones(state, document, observation_key, now_ms, fresh_for_ms);
    update_lane_wave(state, document, observation_key, now_ms, fresh_for_ms);
}

// Drops the published wave along with the samples, so that no outdated one remains visible while
// the history starts over.
void clear_lane_wave_history(SidecarObservationState& state) {
    state.lane_wave_history.clear();
    state.lane_wave = {};
}

}
