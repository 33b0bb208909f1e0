/*
 * Decides frame by frame whether an enemy laner comes to the player, and keeps a warning window
 * open while he does. A frame that shows him goes to SeenRoamer, which stores his places and
 * judges his steps; any other goes to UnseenRoamer, which works from those stored places and lets
 * roam_missing_decision score his absence. Both objects live for one frame, so whatever must last
 * is in the RoamTracker. Frames have to come in the order of time, since streaks, gaps and waits
 * are differences between their times.
 */
#include "coach/reminders/conditions/roam_tracker.hpp"
#include <algorithm>
#include <ranges>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/lanes/travel.hpp"
#include "coach/reminders/conditions/roam_missing.hpp"

namespace tarnivel::coach {

namespace {

using Spot = RoamTracker::Spot;

constexpr double same_sighting = 0.1;  // seconds
// After a longer gap a sighting starts a new streak, and he has to earn his time in sight again.
constexpr double streak_ends = 2.5;
constexpr double trusted_after = 1.5;  // seconds in sight
constexpr double other_lane_settles = 25;

// His latest place that was seen between so many seconds before a moment
const Spot* spot_before(const std::deque<Spot>& history, double moment, double least, double most) {
    const auto newest = history | std::views::reverse;
    // The newest place that is old enough is the only candidate: if it is too old, those before it
    // are older still. With places at 5, 17 and 19, moment 20 and limits 2 and 10, this finds 17.
    // The pointer holds only until the history changes.
    const auto found = std::ranges::find_if(newest, [&](const Spot& spot) { return moment - spot.at >= least; });
    return found != newest.end() && moment - found->at <= most ? &*found : nullptr;
}

// Trust, the last decision and the mark of an earlier warning outlast the window.
void close(RoamTracker& tracker) {
    tracker.open = false;
    tracker.cue = {};
    tracker.approach_since.reset();
    tracker.approaches = 0;
}

// Takes the trust away, so that after this window he must earn it again before another one opens.
// The cue is kept as a view, so pass only text that outlives the tracker, such as a literal.
void open(RoamTracker& tracker, std::string_view cue) {
    tracker.open = tracker.armed = true;
    tracker.confirmed = false;
    tracker.cue = cue;
}

bool is_settled_elsewhere(const RoamTracker& tracker, double now) {
    return tracker.other_lane && now - tracker.other_lane->since >= other_lane_settles;
}

// The minimap shows him in this frame.
class SeenRoamer {
public:
    // Needs roamer.seen to be set.
    SeenRoamer(RoamTracker& tracker, const Roamer& roamer, const RoamScene& scene)
        : tracker_(tracker),
          roamer_(roamer),
          scene_(scene),
          spot_(*roamer.seen),
          off_lane_(lane_distance(roamer.position, spot_.point)) {}

    Truth follow() {
        // A place that isn't believed yet changes nothing: the answer stays that of the window.
        if (!is_believed()) return truth_of(tracker_.open);
        // Must be taken before remember() replaces the last place.
        const double gap = tracker_.last ? spot_.at - tracker_.last->at : std::numeric_limits<double>::infinity();
        note_sight(gap);
        remember();
        const bool approaches = approaches_straight();
        if (visible_for_ >= trusted_after && off_lane_ <= 1500 && !approaches) return is_at_lane();
        if (off_lane_ >= 1500 || approaches) return judge(approaches);
        tracker_.approach_since.reset();
        tracker_.approaches = 0;
        // After a longer gap a first glimpse near his lane isn't enough to close a window; it only
        // ends the count of approaches.
        return gap < 3 ? is_at_lane() : Truth::no;
    }

private:
    // Nobody walks that far at once. A second sighting near the first one proves it.
    bool is_believed() {
        constexpr double longest_gap = 8, proof_within = 4;
        const auto is_far = [&](const Spot& from) {
            // After 2 s up to 3000 units are believed. The floor of 900 keeps small errors between
            // two quick frames from looking like a jump.
            return distance(from.point, spot_.point) > std::max(900.0, 1500 * (spot_.at - from.at));
        };
        const auto follows = [&](const Spot& from, double within) {
            return spot_.at > from.at && spot_.at - from.at <= within;
        };
        // Taken out at once, so a doubtful place can only be proved by the next sighting.
        const auto jump = std::exchange(tracker_.jump, std::nullopt);
        if (!tracker_.last || !follows(*tracker_.last, longest_gap) || !is_far(*tracker_.last)) return true;
        if (jump && follows(*jump, proof_within) && !is_far(*jump)) {
            // Starts the history anew at the jump, or the steps measured later would span the leap
            // between two places.
            tracker_.history = {*jump};
            return true;
        }
        tracker_.jump = spot_;
        return false;
    }

    void note_sight(double gap) {
        constexpr double near_lane = 1600, returned = 3500;
        if (!tracker_.visible_since || gap > streak_ends) tracker_.visible_since = spot_.at;
        visible_for_ = spot_.at - *tracker_.visible_since;
        if (off_lane_ > near_lane)
            tracker_.near_lane_since.reset();
        else if (!tracker_.near_lane_since || gap > streak_ends)
            tracker_.near_lane_since = spot_.at;

        // Before the first warning 1.5 s in sight are enough. After one he must have been back
        // near his lane for that long, or be seen for that long at least 3500 units away while no
        // window is open.
        const bool is_back = tracker_.near_lane_since && spot_.at - *tracker_.near_lane_since >= trusted_after;
        const bool is_far = visible_for_ >= trusted_after && !tracker_.open && scene_.self && away() >= returned;
        tracker_.confirmed |= tracker_.armed ? is_back || is_far : visible_for_ >= trusted_after;

        const auto nearest = off_lane_ > near_lane ? nearest_lane_projection(spot_.point) : std::nullopt;
        // The visit keeps its start as long as the nearest lane stays the same. Coming near his
        // own lane, or changing to a third one, ends it.
        if (!nearest || nearest->lane == role_lane_word(roamer_.position))
            tracker_.other_lane.reset();
        else if (!tracker_.other_lane || tracker_.other_lane->lane != nearest->lane)
            tracker_.other_lane = RoamTracker::Visit{nearest->lane, spot_.at};
    }

    void remember() {
        constexpr std::size_t most = 48;
        constexpr double oldest = 12;
        auto& history = tracker_.history;
        // The same sighting can come in several frames; stored once, it keeps the times in the
        // history strictly rising.
        if (history.empty() || spot_.at > history.back().at) history.push_back(spot_);
        while (history.size() > most || spot_.at - history.front().at > oldest) history.pop_front();
        tracker_.last = spot_;
    }

    double away() const { return distance(spot_.point, *scene_.self); }

    // Two steps in a row led him straight to the player.
    bool approaches_straight() const {
        constexpr double left_lane = 1050;
        if (!scene_.self || visible_for_ < trusted_after || off_lane_ < left_lane || !tracker_.confirmed) return false;
        // The two steps take 0.45 to 1.5 s each, whatever the frame rate.
        const Spot* middle = spot_before(tracker_.history, spot_.at, 0.45, 1.5);
        const Spot* first = middle ? spot_before(tracker_.history, middle->at, 0.45, 1.5) : nullptr;
        const auto leads_here = [&](MapPoint from, MapPoint to) {
            const double step = distance(from, to);
            return step >= 125 && step <= 1200 &&
                   distance(from, *scene_.self) - distance(to, *scene_.self) > 0.7 * step;
        };
        // Two straight steps of 350 units suffice, two of 250 don't. He must also be 450 units
        // farther from his lane than at the first place, so a walk along it doesn't count.
        return first && leads_here(first->point, middle->point) && leads_here(middle->point, spot_.point) &&
               distance(first->point, spot_.point) >= 600 &&
               off_lane_ >= lane_distance(roamer_.position, first->point) + 450;
    }

    Truth is_at_lane() {
        // Seen at his lane, he starts with a clean slate: an earlier absence or a companion left
        // behind no longer counts.
        tracker_.companion.reset();
        tracker_.missing_since.reset();
        return closed();
    }
    Truth closed() {
        close(tracker_);
        return Truth::no;
    }

    Truth judge(bool approaches) {
        constexpr double guarded = 2200, guarded_reach = 2800;
        // An open window stands in for the trust that opening it took away; without that, it would
        // close in the next frame.
        if ((!tracker_.confirmed && !tracker_.open) || is_settled_elsewhere(tracker_, spot_.at) || !scene_.self ||
            scene_.is_at_home || !is_in_reach())
            return closed();
        const int allies = scene_.allies(), enemies = scene_.enemies_but(roamer_.person);
        if (allies > enemies) return closed();
        const Truth is_covered = scene_.near_own_structure();
        // Leaves the window and the count of approaches as they are, since nothing was learned.
        if (is_covered == Truth::unknown) return Truth::unknown;
        // Near a building he matters within 2200 units, or within 2800 when the other enemies
        // outnumber the allies.
        if (is_covered == Truth::yes && away() > guarded && (away() > guarded_reach || enemies <= allies))
            return closed();

        // Two seconds of a walk are long enough to be told from a step aside, however often he is seen.
        const Spot* before = spot_before(tracker_.history, spot_.at, 2, 10);
        if (!before) return truth_of(tracker_.open);
        if (!comes_from(*before, approaches)) return closed();
        // This also counts the approach, so it must run just once for each judged frame.
        const bool is_confirmed = confirm_approach();
        const double moved = distance(before->point, spot_.point);
        // Someone this near who was already far off his lane and keeps walking isn't made to wait
        // for a second approach.
        const bool is_close = off_lane_ >= 1700 && away() <= 2400 && moved >= 1000 &&
                              lane_distance(roamer_.position, before->point) >= 1000;
        // Not closed here, because that would reset the count that the next frame needs.
        if (!tracker_.open && !is_confirmed && !is_close) return Truth::no;
        const std::string_view cue = away() > 1600 ? "approaching" : "nearby";
        if (tracker_.open)
            tracker_.cue = cue;
        else
            open(tracker_, cue);
        return Truth::yes;
    }

    bool is_in_reach() const {
        constexpr double usual = 4200, with_leap = 5400, already_there = 750;
        const double furthest = roam_reach_threat(roamer_.player, roamer_.person) ? with_leap : usual;
        // The first approach must begin at least 750 units away. Once it is counted or the window
        // is open, he may come as near as he likes.
        const double nearest = tracker_.open || tracker_.approaches > 0 ? 0 : already_there;
        return away() <= furthest && away() >= nearest;
    }

    bool comes_from(const Spot& before, bool approaches) const {
        const double moved = distance(before.point, spot_.point);
        const bool leaves_lane = off_lane_ >= lane_distance(roamer_.position, before.point) + 250;
        const bool is_clear = approaches || (moved >= 650 && (leaves_lane || off_lane_ >= 2400));
        // Of 1000 units walked, 550 must have brought him nearer to the player.
        return is_clear && distance(before.point, *scene_.self) - away() >= 0.55 * moved;
    }

    bool confirm_approach() {
        constexpr double settles = 0.5;
        if (!tracker_.approach_since) tracker_.approach_since = roamer_.frame_time;
        ++tracker_.approaches;
        tracker_.decision = {true, 7};
        // Approaches at 10.0, 10.3 and 10.6 s confirm with the third: the second has the count,
        // but not yet the half second.
        return tracker_.approaches >= 2 && roamer_.frame_time - *tracker_.approach_since >= settles;
    }

    RoamTracker& tracker_;
    const Roamer& roamer_;
    const RoamScene& scene_;
    const Spot spot_;
    const double off_lane_;
    double visible_for_ = 0;
};

// Nobody sees him now.
class UnseenRoamer {
public:
    UnseenRoamer(RoamTracker& tracker, const Roamer& roamer, const RoamScene& scene)
        : tracker_(tracker), roamer_(roamer), scene_(scene), now_(roamer.frame_time) {}

    Truth follow() {
        // Must come first: it makes sure that there is a last place, which the steps below read
        // unchecked.
        if (!is_followed()) {
            tracker_.confirmed = false;
            return closed(Truth::no);
        }
        // Without a fresh place of the player no distance to him means anything, so the answer is
        // "unknown" rather than "no".
        if (!is_self_current()) {
            tracker_.missing_since.reset();
            return closed(Truth::unknown);
        }
        // Asked before the early return below, so that the companion is already noted during the
        // first seconds of an absence.
        const bool left_companion = leaves_companion();
        const double missing_for = now_ - tracker_.last->at;
        const bool was_near_lane = lane_distance(roamer_.position, tracker_.last->point) <= 1500;
        // Near his lane he may just be hidden for a moment, so that absence has to last 5 s
        // instead of 3.
        if (missing_for < (was_near_lane ? 5 : 3)) return truth_of(tracker_.open);

        // Counted back from the last sighting, not from now, to get the direction in which he
        // vanished.
        const Spot* before = spot_before(tracker_.history, tracker_.last->at, 1, 2.5);
        if (!before) before = spot_before(tracker_.history, tracker_.last->at, 1, 6);
        tracker_.decision = roam_missing_decision({.roamer = roamer_,
                                                   .last = tracker_.last->point,
                                                   .before = before ? std::optional(before->point) : std::nullopt,
                                                   .missing_for = missing_for,
                                                   .left_companion = left_companion},
                                                  scene_);
        if (tracker_.decision.is_threat()) return wait_for_him();
        tracker_.missing_since.reset();
        return closed(tracker_.decision.is_known ? Truth::no : Truth::unknown);
    }

private:
    bool is_followed() {
        constexpr double forgotten_after = 22;
        if (!tracker_.last) return false;
        const double missing_for = now_ - tracker_.last->at;
        // Also ends his streaks here, so a later sighting can't join on to the time before he
        // vanished.
        if (missing_for > streak_ends) {
            tracker_.visible_since.reset();
            tracker_.near_lane_since.reset();
            tracker_.approach_since.reset();
            tracker_.approaches = 0;
        }
        const auto is_latest = [&](const std::optional<Spot>& spot) {
            return spot && std::abs(spot->at - roamer_.seen_at) < same_sighting;
        };
        // If the latest sighting is neither the stored place nor the doubted one, the stored place
        // is out of date and can't be built on.
        return missing_for <= forgotten_after && (is_latest(tracker_.last) || is_latest(tracker_.jump)) &&
               (tracker_.confirmed || tracker_.open) && !is_settled_elsewhere(tracker_, now_);
    }

    bool is_self_current() const {
        constexpr double current = 1.5;
        const ConditionContext& context = scene_.context;
        const auto age = json_first_number({context.reading("selfCurrentPosition")["ageSec"],
                                            context.reading("selfObservedPosition")["ageSec"],
                                            context.reading("selfPosition")["ageSec"]});
        return age && *age >= 0 && *age <= current;
    }

    // The player goes where the enemy was, and the ally who stood beside him doesn't.
    bool leaves_companion() {
        constexpr double together = 1800, apart = 2400, went = 1000;
        if (!scene_.self) return false;
        const double away = distance(*scene_.self, tracker_.last->point);
        const auto allies = scene_.battlefield["allies"].items();
        const auto distance_of = [&](const Json& ally) {
            const auto at = recently_seen_at(ally, 3);
            return at ? std::optional(distance(*at, *scene_.self)) : std::nullopt;
        };
        // An ally without a recent sighting gets the distance 2400 and so isn't beside the player.
        // The check at the end gives him 0, so he isn't apart either: not knowing never proves a
        // companion was left.
        const auto beside = std::ranges::find_if(
            allies, [&](const Json& ally) { return distance_of(ally).value_or(apart) <= together; });
        if (beside != allies.end()) {
            tracker_.companion = RoamTracker::Companion{std::string(text_of((*beside)["key"])), now_, away};
            return false;
        }
        // Between 1 and 8 s after they stood together, the player must be 1000 units nearer to the
        // enemy's last place. Noted at 4000, he qualifies at 2900 if the same ally is now seen at
        // least 2400 units from him.
        const auto& companion = tracker_.companion;
        if (!companion || now_ - companion->at < 1 || now_ - companion->at > 8 || companion->distance - away < went)
            return false;
        return std::ranges::any_of(allies, [&](const Json& ally) {
            return text_of(ally["key"]) == companion->name && distance_of(ally).value_or(0) >= apart;
        });
    }

    // He is told of when he has seemed to come for a second.
    Truth wait_for_him() {
        constexpr double settles = 0.95, lost_after = 2.5;
        auto& since = tracker_.missing_since;
        // A closed window starts the wait again when the old start is more than 2.5 s back, so a
        // pause between frames can't pass for a steady threat. Begun at 30.0, the wait ends with a
        // frame at 31.0, but one at 33.0 begins it anew.
        if (!since || (!tracker_.open && now_ - *since > lost_after)) since = now_;
        if (now_ - *since < settles) return truth_of(tracker_.open);
        // Also runs while the window is open, which turns the cue of a visible approach into
        // "missing".
        open(tracker_, "missing");
        return Truth::yes;
    }

    Truth closed(Truth answer) {
        close(tracker_);
        return answer;
    }

    RoamTracker& tracker_;
    const Roamer& roamer_;
    const RoamScene& scene_;
    const double now_;
};

}

Truth follow_roamer(RoamTracker& tracker, const Roamer& roamer, const RoamScene& scene) {
    tracker.frame_time = roamer.frame_time;
    const bool was_open = tracker.open;
    const Truth comes =
        roamer.seen ? SeenRoamer(tracker, roamer, scene).follow() : UnseenRoamer(tracker, roamer, scene).follow();
    // Only the change from closed to open sets the time, so it stays the start of the window
    // however long that lasts.
    if (tracker.open && !was_open) tracker.opened_at = roamer.frame_time;
    return comes;
}

}
