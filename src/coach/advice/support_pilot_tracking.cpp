/*
 * Compares each observation of the support with what was settled before, and turns lasting changes
 * into pending events. A tracker made for a single observation updates both the pilot's state and
 * the tracking state, and only then does the observation replace the last one. Base and lane
 * revision pass through a candidate that must stay the same for a while, whereas permission to
 * leave the lane counts at once. The result tells the caller when the backend should be prepared.
 */
#include "coach/advice/support_pilot_tracking.hpp"
#include "base/core/hashing.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t settles_ms = 3'000;

class PilotTracker {
public:
    PilotTracker(SupportPilotState& pilot, SupportPilotTracking& tracking, const SupportPilotObservation& seen,
                 std::uint64_t now_ms)
        : pilot_(pilot), tracking_(tracking), seen_(seen), now_ms_(now_ms) {}

    // The revision is followed before pruning, since pruning asks whether the settled revision
    // equals the one seen now. Two unknown revisions are equal too.
    void take_in() {
        hold_while_fighting();
        follow_base();
        const bool may_leave = seen_.may_leave_lane == true;
        // Only the step from "may not" or unknown to "may" is an event, so a permission that lasts
        // isn't noticed again.
        if (may_leave && !tracking_.could_leave_lane) notice("leave_lane_strategy");
        tracking_.could_leave_lane = may_leave;
        follow_revision();
        prune_support_pilot_events(pilot_.pending_events, now_ms_, may_leave,
                                   tracking_.revision == seen_.comparison_revision);
    }

private:
    void notice(std::string_view kind) { pilot_.pending_events.push_back({std::string(kind), now_ms_}); }

    void hold_while_fighting() {
        constexpr double hit = 0.015;  // of his health
        // pilot_.observation is still the previous one here. A fall from 0.80 to 0.78 is 0.02 and
        // counts as a hit; one from 0.80 to 0.79 doesn't.
        const bool is_hit = pilot_.observation && pilot_.observation->own_health - seen_.own_health > hit;
        if (seen_.is_dead || seen_.enemy_is_near || is_hit) pilot_.hold_until_ms = now_ms_ + quiet_after_fight_ms;
    }

    void follow_base() {
        auto& next = tracking_.next_in_base;
        if (!seen_.in_base) {
            next.reset();
            // An unknown base alone drops just the candidate and keeps the settled state. When the
            // position is missing too, the stay and the departure are forgotten as well.
            if (seen_.fact["self"]["positionCell"].is_null()) {
                tracking_.in_base.reset();
                pilot_.entered_base_at.reset();
                pilot_.departure = {};
            }
        } else if (seen_.in_base == tracking_.in_base) {
            next.reset();
        } else if (!next || next->value != *seen_.in_base) {
            // A new value starts the clock. If it is first seen at 10,000 ms, it settles with an
            // observation about 3,000 ms later, provided that none in between differs.
            next = {*seen_.in_base, now_ms_};
        } else if (has_passed(next->since_ms, now_ms_, settles_ms)) {
            if (*seen_.in_base)
                enter_base();
            else
                leave_base();
            // Set after leave_base(), which needs the old value to tell a real departure from a
            // first sighting outside the base.
            tracking_.in_base = seen_.in_base;
            next.reset();
        }
    }

    void enter_base() {
        pilot_.entered_base_at = seen_.game_time;
        pilot_.departure = {};
    }

    void leave_base() {
        if (tracking_.in_base != true) return;
        notice("base_departure_strategy");
        pilot_.departure = support_departure_record(pilot_.entered_base_at, seen_.game_time);
    }

    void follow_revision() {
        const auto& now = seen_.comparison_revision;
        auto& known = tracking_.revision;
        auto& next = tracking_.next_revision;
        if (!now) {
            known.reset();
            next.reset();
            pilot_.revision_change = {};
        } else if (!known || known == now) {
            known = now;
            next.reset();
        } else if (!next || next->value != *now) {
            next = {*now, now_ms_};
        } else if (has_passed(next->since_ms, now_ms_, settles_ms)) {
            // Built before known is overwritten, because it names both the old revision and the
            // new one.
            pilot_.revision_change = Json::object({{"source", "ostrel_observations"},
                                                   {"previousRevision", known},
                                                   {"currentRevision", now},
                                                   {"observedAtGameTime", seen_.game_time},
                                                   {"stableDurationMs", settles_ms}});
            notice("leave_lane_strategy");
            known = now;
            next.reset();
        }
    }

    SupportPilotState& pilot_;
    SupportPilotTracking& tracking_;
    const SupportPilotObservation& seen_;
    const std::uint64_t now_ms_;
};

}

std::string support_pilot_fingerprint(std::string_view window_key, const Json& fact) {
    // The byte 0xff doesn't occur in UTF-8 text, so it marks where the key ends and the fact
    // begins: "ab" with "c" can't read like "a" with "bc".
    return fmt::format("{:016x}", siphash_1_3(std::string(window_key) + '\xff' + fact.to_text() + '\xff'));
}

bool track_support_pilot(SupportPilotState& pilot, SupportPilotTracking& tracking, SupportPilotObservation seen,
                         std::uint64_t now_ms) {
    constexpr std::uint64_t prepare_every_ms = 45'000;
    if (pilot.observation && pilot.observation->window_key != seen.window_key) {
        pilot = {.enabled_until_ms = pilot.enabled_until_ms};
        tracking = {};
    }
    // Must run before seen is moved into the pilot, as the tracker holds a reference to it and
    // compares it with the previous observation.
    PilotTracker(pilot, tracking, seen, now_ms).take_in();
    pilot.dependency_fingerprint = support_pilot_fingerprint(seen.window_key, seen.fact);
    pilot.observation = std::move(seen);
    pilot.observed_at_ms = now_ms;

    const bool is_due = tracking.prepared_at_ms == 0 || has_passed(tracking.prepared_at_ms, now_ms, prepare_every_ms);
    // While the pilot is off, prepared_at_ms stays as it was. A preparation that is due is
    // therefore asked for with the first observation after it is switched on.
    if (now_ms >= pilot.enabled_until_ms || !is_due) return false;
    tracking.prepared_at_ms = now_ms;
    return true;
}

}
