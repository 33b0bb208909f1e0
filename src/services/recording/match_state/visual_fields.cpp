/*
 * Reads what was recognised in the picture out of a record and adds it to the sample.
 * add_visual_fields finds the model, then VisualJoin weighs the times of the sample, the
 * observation and its arrival against each other and decides whether they belong together. Lane
 * waves and vision zones are taken only when they do; minimap points and the early lane fields are
 * taken regardless, with the join stored beside them. Values that can't be read become null or are
 * left out, depending on the field.
 */
#include "services/recording/match_state/visual_fields.hpp"
#include <algorithm>
#include <cstdlib>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/core/numbers.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::int64_t apart_ms = 1500;  // at most, between moments that belong together

using Ms = std::optional<std::int64_t>;

// Empty when either time is missing; is_within then says no, so an unknown time fails the checks
// below.
Ms difference(Ms later, Ms earlier) { return later && earlier ? Ms(*later - *earlier) : std::nullopt; }
bool is_within(Ms value, std::int64_t least, std::int64_t most) { return value && *value >= least && *value <= most; }

bool is_lane(std::string_view lane) { return one_of(lane, {"top", "mid", "bot"}); }

Json token_or_null(const Json& value) { return sample_token(value); }
Json whole_or_null(const Json& value) { return value.as_u64(); }

// The picture's own times against those of the game's answer
class VisualJoin {
public:
    VisualJoin(const VisualMoment& moment, const Json& model)
        : sampled_(sample_integer(moment.record["capturedAtUnixMs"])),
          received_(sample_integer(model["generatedAtMs"])),
          observed_(sample_integer(model["observedAtMs"])),
          can_be_used_(model["availability"]["usable"].as_bool() == true) {
        // Without its own arrival time the model counts as received with the sample. The check of
        // arrival then holds by itself, and the age is measured from the sample.
        if (!received_) received_ = sampled_;
        join_ = Json::object({{"schema_version", "match_state_visual_join_v1"},
                              {"sample_captured_at_ms", sampled_},
                              {"received_at_ms", received_},
                              {"observed_at_ms", observed_},
                              {"age_ms", difference(received_, observed_)},
                              {"join_skew_ms", difference(observed_, sampled_)},
                              {"source_frame_id", token_or_null(model["sourceFrameId"])},
                              {"source_instance_id", token_or_null(model["sourceInstanceId"])},
                              {"source_generation", whole_or_null(model["sourceGeneration"])},
                              {"observation_seq", whole_or_null(model["observationSeq"])}});
        // Set only now, because is_usable() looks up the source's four keys in join_ and would
        // find none before.
        join_.set("usable", is_usable());
        // The frame fields are there only when the model has this key, even if its value can't be
        // read.
        if (const Json* frame = model.find("sourceCapturedAtMs")) add_frame(moment, sample_integer(*frame));
    }

    const Json& json() const { return join_; }

private:
    bool names_its_source() const {
        return std::ranges::none_of(
            Keys{"source_frame_id", "source_instance_id", "source_generation", "observation_seq"},
            [&](std::string_view key) { return std::as_const(join_)[key].is_null(); });
    }
    // The picture may arrive shortly before or after the sample, so the range goes both ways.
    bool arrived_with_sample() const { return is_within(difference(received_, sampled_), -apart_ms, apart_ms); }

    bool is_usable() const {
        // Sampled at 10000, observed at 10200 and received at 11000: the age is 800, the skew 200
        // and the arrival 1000 ms off, all within 1500. Received at 11600 the age of 1400 would
        // still do, but the arrival is 1600 off and the join fails.
        return can_be_used_ && is_within(difference(received_, observed_), 0, apart_ms) &&
               is_within(difference(observed_, sampled_), -apart_ms, apart_ms) && arrived_with_sample() &&
               names_its_source();
    }

    void add_frame(const VisualMoment& moment, Ms taken) {
        constexpr std::int64_t longest_way = 3000;
        // The frame is measured against the moment the game's answer was in, if that is known,
        // since the game time comes from that answer.
        Ms answered = sample_integer(moment.record["timeV2"]["captureRequestFinishedAtUnixMs"]);
        if (!answered) answered = sampled_;
        const Ms age = difference(answered, taken);
        // Shifts the game time back by the age of the frame: at 65000 ms, with a frame taken 800
        // ms before the answer, it shows the match at 64200.
        Ms game_time = difference(moment.time_ms, age);
        // A frame from before the start has no game time, and thus isn't usable either.
        if (game_time && *game_time < 0) game_time.reset();
        join_.set("frame_captured_at_ms", taken);
        join_.set("frame_time_ms", game_time);
        // Weighed apart from "usable": a frame may be up to 3000 ms old here, but it can't have
        // been taken after it was observed.
        join_.set("frame_usable", can_be_used_ && is_within(age, -apart_ms, longest_way) && observed_ && taken &&
                                      *observed_ >= *taken && arrived_with_sample() && game_time && names_its_source());
    }

    const Ms sampled_;
    Ms received_;
    const Ms observed_;
    const bool can_be_used_;
    Json join_;
};

// A flag that is there but no boolean counts as set.
bool says(const Json& entry, Keys keys) {
    const Json* flag = first_member(entry, keys);
    return flag && flag->as_bool().value_or(true);
}

bool is_no_participant(const Json& id) {
    // No id at all is no false claim; only one that is there but no number from 1 to 10 is
    // invalid. For 12 the point keeps 12 as participant_id and is flagged.
    if (id.is_null()) return false;
    const auto number = json_i64_or_text(id);
    return !number || *number < 1 || *number > 10;
}

Json named_team(const Json& team) {
    if (team.is_null() || one_of(team, {"ally", "enemy"})) return team;
    // Keeps a wrong word apart from a missing one, which stays null.
    return "invalid";
}

Json minimap_point(const Json& entry, const Json& frame, MinimapIdentity identity) {
    const Json* place = first_member(entry, {"game_coord", "gameCoord"});
    // Coordinates may lie in an object of their own or in the entry itself.
    const Json& at = place ? *place : entry;
    const auto x = sample_number(at["x"]), y = sample_number(at["y"]);
    // Without both coordinates there is no point; minimap_points drops the null.
    if (!x || !y) return {};
    const Json& participant = first_present_key(entry, {"participantId", "participant_id"});
    const Json* valid = entry.find("xy_valid");
    // The entry's own flag goes before the one beside the coordinates.
    const Json& is_valid = valid ? *valid : at["xy_valid"];
    Json point = Json::object(
        {{"champion", token_or_null(first_present_key(entry, {"champion", "championKey", "champion_key"}))},
         {"participant_id", sample_integer(participant)},
         {"x", *x},
         {"y", *y},
         {"confidence", sample_number(entry["confidence"])},
         {"xy_valid", is_valid.as_bool().value_or(true)},
         {"source_frame_id", frame}});
    if (identity == MinimapIdentity::plain) return point;
    point.set("identity_ambiguous", says(entry, {"identityAmbiguous", "identity_ambiguous"}));
    point.set("appearance_only", says(entry, {"appearanceOnly", "appearance_only"}));
    // Replaces the lenient value from above: with plain identity a missing flag means valid, here
    // only an explicit true does.
    point.set("xy_valid", is_valid.as_bool() == true);
    point.set("participant_id_invalid", is_no_participant(participant));
    point.set("team", named_team(entry["team"]));
    return point;
}

Json minimap_points(const Json& model, const Json& frame, MinimapIdentity identity) {
    constexpr std::size_t most_points = 32;
    Json points = Json::array();
    const auto entries = first_present_key(model, {"minimap_positions", "minimap_champions"}).items();
    // The limit applies to the entries looked at, so those without coordinates use up places too.
    for (const Json& entry : entries.first(std::min(entries.size(), most_points)))
        if (Json point = minimap_point(entry, frame, identity); !point.is_null()) points.push(std::move(point));
    return points;
}

Json minimap_lane(const Json& lane) {
    // A lane without a known source loses its numbers too, but keeps the same keys, so readers
    // find one shape.
    if (!one_of(lane["source"], {"dots", "laners", "none"}))
        return Json::object({{"ally_dots", nullptr},
                             {"enemy_dots", nullptr},
                             {"ally_front", nullptr},
                             {"enemy_front", nullptr},
                             {"meet", nullptr},
                             {"source", "unknown"}});
    return Json::object({{"ally_dots", sample_integer(lane["ally_dots"])},
                         {"enemy_dots", sample_integer(lane["enemy_dots"])},
                         {"ally_front", sample_unit_ratio(lane["ally_front"])},
                         {"enemy_front", sample_unit_ratio(lane["enemy_front"])},
                         {"meet", one_of(lane["meet"], {"two_waves"}) ? lane["meet"] : sample_unit_ratio(lane["meet"])},
                         {"source", lane["source"]}});
}

Json minimap_waves(const Json& waves) {
    static const Json none;
    const bool counts = waves["available"].as_bool() == true && text_of(waves["schema_version"]) == "minimap_waves_v1";
    Json by_side = Json::object();
    for (const char* side : {"blue", "red"}) {
        Json lanes = Json::object();
        for (const char* lane : {"top", "mid", "bot"})
            lanes.set(lane, minimap_lane(counts ? waves["by_side"][side][lane] : none));
        by_side.set(side, std::move(lanes));
    }
    return Json::object({{"by_side", std::move(by_side)}});
}

Json camera_wave(const Json& observation) {
    const std::string_view lane = text_of(observation["cameraLane"]);
    const Json& wave = observation["lanes"][lane];
    // Only "top", "mid" and "bot" pass, so a camera elsewhere gives null rather than an empty
    // wave.
    if (!is_lane(lane) || !wave.is_object()) return {};
    return Json::object({{"lane", lane},
                         {"ally_count", sample_integer(wave["ally"]["count"])},
                         {"enemy_count", sample_integer(wave["enemy"]["count"])},
                         {"ally_hp_ratio_sum", sample_number(wave["ally"]["hpRatioSum"])},
                         {"enemy_hp_ratio_sum", sample_number(wave["enemy"]["hpRatioSum"])},
                         {"edge_uncertain", wave["edgeUncertain"].as_bool()}});
}

// Null where they weren't seen in this very frame
Json vision_zones(const Json& observation, const Json& frame) {
    // The caller asks only when the join is usable, so frame isn't null and a missing
    // sourceFrameId can't match it.
    if (text_of(observation["schemaVersion"]) != "vision_zones_observation_v1" ||
        observation["qualityAccepted"].as_bool() != true || observation["sourceFrameId"] != frame ||
        !observation["zones"].is_array())
        return {};
    Json zones = Json::object();
    for (const Json& zone : observation["zones"].items()) {
        const auto code = sample_token(zone["code"]);
        const std::string_view status = text_of(zone["status"]);
        // "covered" is kept as "lit", so readers see three states; a zone with another word is
        // left out.
        if (code && one_of(status, {"lit", "covered", "partial", "dark"}))
            zones.set(*code, status == "covered" ? "lit" : status);
    }
    return zones;
}

std::string_view camera_lane(const Json& model) {
    return text_of(first_present_key(model, {"camera_lane", "cameraLane"}));
}

std::optional<std::int64_t> lowest_enemy_health(const Json& model, std::string_view focus_lane) {
    const std::string lane = ascii_lower(trim(camera_lane(model)));
    // With a known focus lane the camera must be on that very lane, as enemies seen elsewhere say
    // nothing about his opponent; without one, any of the three lanes will do.
    if (focus_lane.empty() ? !is_lane(lane) : lane != focus_lane) return {};
    std::optional<std::int64_t> lowest;
    for (const Json& hero : first_present_key(model, {"hero_health_estimates", "heroHealthEstimates"}).items()) {
        // Both keys are read as ratios, so 42 under "health_pct" is turned down, while 0.42 gives
        // 42 percent.
        const auto health = sample_unit_ratio(first_present_key(hero, {"hp_ratio", "health_pct"}));
        if (!health || !ascii_equal(text_of(hero["team"]), "enemy")) continue;
        const std::int64_t percent = rounded_i64(*health * 100);
        // The first reading stands in for the missing minimum: 0.42 and then 0.17 leave 17.
        lowest = std::min(lowest.value_or(percent), percent);
    }
    return lowest;
}

Json lane_pressure(const Json& pressure, std::string_view lane) {
    const Json& entry = pressure[lane];
    if (!is_lane(lane) || !entry.is_object()) return {};
    Json kept = Json::object({{"lane", lane}});
    set_if_any(kept, "ally_minions", sample_integer(first_present_key(entry, {"ally_minions", "ally"})));
    set_if_any(kept, "enemy_minions", sample_integer(first_present_key(entry, {"enemy_minions", "enemy"})));
    // Only the lane's name is in it, so neither count could be read, and the other fields would
    // mean little without them.
    if (std::as_const(kept).size() == 1) return {};
    set_if_any(kept, "pressure_state", sample_token(entry["pressure_state"]));
    Json counts = Json::object();
    for (const auto& [zone, value] : entry["zone_counts"].members())
        if (const auto count = sample_integer(value); count.value_or(0) >= 1) counts.set(zone, *count);
    if (!std::as_const(counts).empty()) kept.set("zone_counts", std::move(counts));
    for (const char* key : {"avg_progress", "ally_progress_avg", "enemy_progress_avg"})
        set_if_any(kept, key, sample_unit_ratio(entry[key]));
    set_if_any(kept, "confidence",
               sample_unit_ratio(first_present_key(entry, {"minion_count_confidence", "confidence"})));
    return kept;
}

// What is only of use while the players are in their lanes
void add_early_fields(const VisualMoment& moment, const Json& model, Json& sample) {
    constexpr std::int64_t until_ms = 360'000;
    // Six minutes; a sample at exactly 360000 ms still gets the fields.
    if (moment.time_ms > until_ms) return;
    if (const auto health = lowest_enemy_health(model, moment.focus_lane)) sample.set("enemy_hp_pct", *health);
    const std::string_view lane = moment.focus_lane.empty() ? camera_lane(model) : moment.focus_lane;
    Json pressure = lane_pressure(first_present_key(moment.record, {"lanePressure", "lane_pressure"}), lane);
    if (!pressure.is_null()) sample.set("lane_pressure", std::move(pressure));
}

}

// The first place that holds an object wins, even an empty one. The static null lets callers look
// up keys in the result without asking whether there was a model.
const Json& visual_model_of(const Json& record) {
    static const Json none;
    for (const char* place : {"/visualEvidence", "/runtimeEvidence/visualEvidence", "/runtimeEvidence/visual_model",
                              "/runtimeEvidence/visualModel"})
        if (const Json& found = record.at_pointer(place); found.is_object()) return found;
    return none;
}

void add_visual_fields(const VisualMoment& moment, Json& sample) {
    const Json& model = visual_model_of(moment.record);
    const VisualJoin join(moment, model);
    // Refers into join, which therefore has to live until the points and zones are built.
    const Json& frame = join.json()["source_frame_id"];
    const bool is_usable = join.json()["usable"].as_bool() == true;
    sample.set("minimap_points", minimap_points(model, frame, moment.identity));
    sample.set("lane_wave", Json::object({{"minimap", is_usable ? minimap_waves(model["minimap_waves"]) : Json()},
                                          {"camera", is_usable ? camera_wave(model["laneWaveObservation"]) : Json()}}));
    // Zones that weren't seen leave no key at all, whereas lane_wave keeps its two keys with null.
    if (is_usable)
        if (Json zones = vision_zones(model["visionZones"], frame); !zones.is_null())
            sample.set("vision_zones", std::move(zones));
    add_early_fields(moment, model, sample);
    sample.set("visual_observation", join.json());
}

}
