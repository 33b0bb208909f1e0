/*
 * Follows the plate counts read from the minimap and turns each lost plate into an event in the
 * tracker. A sample is checked for age and source, then its counts must repeat over several
 * samples before they are committed. A committed count that drops gives one event per plate, and
 * when the game reports that the turret fell, the plates still left are reported as well. The
 * tracker carries the streaks and counts between calls, while PlateTracking lives for one call
 * only.
 */
#include "coach/facts/turret_plates.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/tower_keys.hpp"
#include "services/evidence/visual_evidence.hpp"

namespace tarnivel::coach {

namespace {

// What a sample says of one turret, if it can be believed
std::optional<TowerIdentity> tower_of_observation(const Json& observation) {
    constexpr std::int64_t most_plates = 5;
    const auto tower = parse_tower_key(text_of(observation["towerKey"]));
    // A missing count reads as 0 and is refused with it below. So a sample can't say that no plate
    // is left; that comes from the turret's fall.
    const std::int64_t remaining = observation["remaining"].as_i64().value_or(0);
    const bool agrees = tower && text_of(observation["ownerTeam"]) == tower->team &&
                        text_of(observation["lane"]) == tower->lane && text_of(observation["tier"]) == tower->tier;
    return agrees && remaining >= 1 && remaining <= most_plates && one_of(observation["iconColour"], {"red", "blue"}) &&
                   is_clear_plate_reading(observation)
               ? tower
               : std::nullopt;
}

bool is_usable_sample(const Json& evidence, std::uint64_t now_ms) {
    constexpr std::uint64_t longest_age_ms = 2500;
    const Json& plates = evidence["turret_plates"];
    const auto age = plates["sampleAgeMs"].as_u64();
    // The age at capture and the time since then count together: 1500 + 900 ms passes, 1500 + 1100
    // doesn't. The age is tested alone first, so a huge one can't wrap the sum around to a small
    // one.
    return evidence::evidence_hp_ratio_fresh(evidence, now_ms) && age && *age <= longest_age_ms &&
           *age + ms_since(evidence["observedAtMs"].as_u64().value_or(0), now_ms) <= longest_age_ms &&
           plates["available"].as_bool() == true && text_of(plates["schemaVersion"]) == "minimap_turret_plates_v1" &&
           text_of(plates["method"]) == "fixed_position_template_v1" && plates["minimapBox"].items().size() == 4 &&
           plates["minimapBox"] == evidence["minimap"]["box"];
}

class PlateTracking {
public:
    // The match must have a game time, which track_turret_plates checks before.
    PlateTracking(TurretPlateTracker& tracker, const LiveMatch& match, const Json& evidence)
        : tracker_(tracker), match_(match), evidence_(evidence), game_time_(*match.game_time) {}

    void read_sample(std::uint64_t now_ms) {
        constexpr std::size_t longest_id = 80;
        const Json& plates = evidence_["turret_plates"];
        const bool is_usable = is_usable_sample(evidence_, now_ms);
        // Samples continue each other only if the source, its generation and the minimap box are
        // the same.
        std::string signature =
            Json::array({evidence_["sourceInstanceId"], evidence_["sourceGeneration"], plates["minimapBox"]}).to_text();
        // Ends the running streaks but leaves committed counts alone, so a short break in the
        // picture doesn't lose what is known of a tower.
        if (!is_usable || signature != tracker_.source_signature) {
            for (auto& [key, track] : tracker_.tracks) track.stable_frames = 0;
            tracker_.last_sample_id.clear();
            tracker_.source_signature = std::move(signature);
        }
        const std::string_view id = text_of(plates["sampleId"]);
        // The same sample handed in twice is ignored without breaking a streak; counting it again
        // would make one reading look like several.
        if (!is_usable || id.empty() || id.size() > longest_id || id == tracker_.last_sample_id) return;
        tracker_.last_sample_id = id;
        take_observations(plates["observations"]);
    }

    void close_fallen_turrets() {
        if (tracker_.tracks.empty()) return;
        for (const LiveEvent& event : match_.events)
            if (event.kind == LiveEvent::Kind::turret_killed) close(event);
    }

private:
    void take_observations(const Json& observations) {
        constexpr std::size_t most_towers = 18;
        // A list longer than the number of lane towers is dropped whole. It then counts as a
        // sample without towers, which ends every streak below.
        const auto list = observations.size() <= most_towers ? observations.items() : std::span<const Json>();
        std::vector<std::string> seen;
        for (const Json& observation : list) {
            const auto tower = tower_of_observation(observation);
            auto is_of_it = [&](const Json& other) { return other["towerKey"] == observation["towerKey"]; };
            // If a tower is named twice in one sample, neither reading is taken, even when only
            // one of them is believable.
            if (!tower || std::ranges::count_if(list, is_of_it) != 1) continue;
            seen.push_back(tower->key());
            TowerPlateTrack& track = tracker_.tracks[seen.back()];
            if (!track.closed && is_confirmed(track, *observation["remaining"].as_i64()))
                commit(track, *tower, observation);
        }
        // A tower that this sample doesn't show believably starts over, as the readings have to
        // follow each other directly.
        for (auto& [key, track] : tracker_.tracks)
            if (std::ranges::find(seen, key) == seen.end()) track.stable_frames = 0;
    }

    // A count is believed after three samples in a row, over half a second.
    bool is_confirmed(TowerPlateTrack& track, std::int64_t remaining) const {
        constexpr std::uint64_t longest_gap_ms = 3000;
        const std::uint64_t observed = evidence_["observedAtMs"].as_u64().value_or(0);
        // The same count at 1000, 1300 and 1600 ms is believed at the third, after 600 ms. At
        // 1000, 1200 and 1400 only 400 ms have passed, so it takes one more.
        const bool goes_on = track.stable_frames > 0 && track.candidate_remaining == remaining &&
                             observed >= track.last_seen_ms && observed - track.last_seen_ms <= longest_gap_ms;
        if (!goes_on) {
            track.candidate_remaining = remaining;
            track.stable_frames = 1;
            track.first_seen_ms = track.last_seen_ms = observed;
            return false;
        }
        // Stops at the highest number. Wrapped around to 0, the streak would look broken.
        const bool is_full = track.stable_frames == std::numeric_limits<std::uint32_t>::max();
        // A sample with the same time as the one before keeps the streak going but doesn't count
        // as another frame.
        if (observed > track.last_seen_ms && !is_full) ++track.stable_frames;
        track.last_seen_ms = observed;
        return track.stable_frames >= fewest_plate_frames && observed - track.first_seen_ms >= shortest_plate_span_ms;
    }

    void commit(TowerPlateTrack& track, const TowerIdentity& tower, const Json& observation) {
        const std::int64_t now = track.candidate_remaining;
        // The first believed count is only a starting point. A tower first seen with 3 plates
        // gives no events for those lost before.
        if (!track.committed_remaining) {
            track.committed_at = game_time_;
        } else if (now > *track.committed_remaining) {
            return;  // plates don't grow back
        } else if (now < *track.committed_remaining) {
            const Json& plates = evidence_["turret_plates"];
            // The proof carries what is_stable_decrease and is_clear_plate_reading ask for later,
            // so these names must match theirs.
            add_events(tower, {*track.committed_remaining, now}, game_time_,
                       Json::object({{"confirmation", "stable_counter_decrease"},
                                     {"templateScore", observation["templateScore"]},
                                     {"templateMargin", observation["templateMargin"]},
                                     {"stableFrames", track.stable_frames},
                                     {"observedDurationMs", track.last_seen_ms - track.first_seen_ms},
                                     {"producerSampleId", tracker_.last_sample_id},
                                     {"producerFrameId", plates["captureFrameId"]},
                                     {"sourceFrameId", evidence_["sourceFrameId"]},
                                     {"observedFromRemaining", *track.committed_remaining},
                                     {"observedToRemaining", now},
                                     {"intervalStartGameTime", track.interval_start}}));
        }
        track.committed_remaining = now;
        // Also moved on when the count is unchanged, so the next loss is known to lie between this
        // moment and the one that shows it.
        track.interval_start = game_time_;
    }

    void close(const LiveEvent& event) {
        const auto tower = turret_kill_tower(*event.record);
        const auto found = tower ? tracker_.tracks.find(tower->key()) : tracker_.tracks.end();
        // An event ahead of the game time isn't used yet; the list is gone through again with the
        // next call.
        if (found == tracker_.tracks.end() || event.time > game_time_) return;
        TowerPlateTrack& track = found->second;
        const LivePlayer* killer = match_.at(event.killer);
        // The first believed count must not be later than the fall, or it says nothing about the
        // plates before it. A fall with no known killer is accepted, but not one whose killer is
        // on the tower's own team.
        if (track.closed || track.committed_at > event.time || !track.committed_remaining ||
            (killer && team_label(killer->team) == tower->team))
            return;
        // Brings the count to 0: with 2 left there are events for 1 and 0. The interval's start is
        // held to the time of the fall, as the count may have been confirmed again after it.
        add_events(*tower, {*track.committed_remaining, 0}, event.time,
                   Json::object({{"confirmation", "official_turret_destroyed"},
                                 {"turretName", (*event.record)["TurretKilled"]},
                                 {"rawEventId", (*event.record)["EventID"]},
                                 {"intervalStartGameTime", std::min(track.interval_start, event.time)}}));
        // From here on neither samples nor the same event, met again in a later answer, can report
        // this tower's plates a second time.
        track.closed = true;
        track.committed_remaining = 0;
    }

    struct Decrease {
        std::int64_t from, to;
    };
    void add_events(const TowerIdentity& tower, Decrease plates, double game_time, const Json& proof) {
        // Goes down one plate at a time and leaves out the starting count: from 5 to 3 gives
        // events with 4 and 3 remaining.
        for (std::int64_t remaining = plates.from - 1; remaining >= plates.to; --remaining)
            tracker_.pending_plate_events.push_back(build_plate_event(tower, remaining, game_time, proof));
    }

    TurretPlateTracker& tracker_;
    const LiveMatch& match_;
    const Json& evidence_;
    double game_time_;
};

}

void track_turret_plates(TurretPlateTracker& tracker, const LiveMatch& match, const Json& evidence,
                         std::string_view game_key, std::uint64_t now_ms) {
    if (!match.game_time) return;
    const bool is_tracked = !game_key.empty() && match.is_classic();
    // A new game, an earlier game time or a mode that isn't tracked drops everything, pending
    // events included. An answer without a game time has returned above and changes nothing.
    if (!is_tracked || tracker.game_key != game_key || tracker.last_game_time > *match.game_time) tracker = {};
    if (!is_tracked) return;
    tracker.game_key = game_key;
    tracker.last_game_time = *match.game_time;
    // Skips the reading but keeps the tracks, so tracking goes on once the players are known
    // again.
    if (!match.me() || match.own_team == Team::unknown || match.players.size() > 2 * team_size) return;
    PlateTracking tracking(tracker, match, evidence);
    // Samples go first, so a loss they confirm gets its own proof, and the fall then covers just
    // the plates that remain.
    tracking.read_sample(now_ms);
    tracking.close_fallen_turrets();
}

}
