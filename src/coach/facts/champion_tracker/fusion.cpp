/*
 * Weighs the evidence for each living champion into at most one estimate, in place of the
 * calibration's usual admission. For every player fuse_tracker_evidence takes the remembered
 * entry, builds a ChampionFusion around it and calls publish, which tries the fountain or the
 * minimap, then the tracker's candidates and the screen, and at last the stored place. The entry
 * holds the last accepted estimate and the streak of a doubtful icon, so the calls must follow the
 * course of the match. Entries of players who are no longer listed are dropped.
 */
#include "coach/facts/champion_tracker/fusion.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include "base/game/lane_paths.hpp"
#include "coach/facts/champion_tracker/screen_projection.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view settings_key = "p15_experimental";
constexpr double usual_speed = 350;

// Switches count only when they are plainly true, and numbers out of range are clamped.
struct FusionOptions {
    explicit FusionOptions(const Json& record)
        : fountain_and_events(is_on(record, "fountain_and_events")),
          screen_projection(is_on(record, "screen_projection")),
          camera_hint(is_on(record, "camera_hint")),
          motion_hint(is_on(record, "motion_hint")),
          carry(is_on(record, "carry")),
          low_confidence(std::clamp(record["low_confidence"].as_f64().value_or(0.3), 0.05, 1.0)),
          candidate_floor(std::clamp(record["candidate_floor"].as_f64().value_or(0.05), 0.0, low_confidence)) {}

    static bool is_on(const Json& record, std::string_view option) { return record[option].as_bool() == true; }

    bool fountain_and_events, screen_projection, camera_hint, motion_hint, carry;
    // The order of these two matters: candidate_floor is clamped to low_confidence, which must
    // have been set before. With 0.3 there, a recorded floor of 0.5 becomes 0.3.
    double low_confidence, candidate_floor;
};

// The score only ranks icons against each other; whether the best one is doubtful is decided by
// the bare confidence, so bonuses can't make up for a poor detection.
struct FusionCandidate {
    MapPoint at;
    double confidence = 0, score = 0;
};

// One champion at this moment
class ChampionFusion {
public:
    // Keeps references to all its arguments but the calibration, and writes to the entry. Without
    // a picture the game time stands in for the time of sight.
    ChampionFusion(FusionEntry& entry, const TrackedMatch& match, const TrackedPlayer& player,
                   const FusionOptions& options, const Json& calibration)
        : entry_(entry),
          match_(match),
          player_(player),
          options_(options),
          own_speed_(match.self_speed.value_or(usual_speed)),
          seen_at_(match.visible ? match.seen_at : match.game_time) {
        if (options.screen_projection && player.relation == "self" && match.visible)
            on_screen_ = project_health_bar_anchor(*match.visible, player.key, match.self_key, calibration);
    }

    std::optional<TrackedChampionEstimate> publish(std::span<const TrackedChampionEstimate> tracked, bool respawned) {
        // Just after a revival the fountain is taken without looking at the minimap.
        auto found = respawned ? std::optional(at_fountain()) : from_minimap();
        if (!found) found = fall_back(tracked);
        // Evidence older than what is stored is thrown away, such as a picture from 99.8 after a
        // revival noted at 100.0; the stored estimate is then carried on if that is switched on.
        if (found && entry_.stored && entry_.stored->observed_at > found->observed_at) found.reset();
        if (!found) return carry();
        entry_.stored = found;
        // An enemy who isn't seen now is withheld, but only after storing, so that his place still
        // serves the later checks of reach and of time.
        return player_.relation == "enemy" && !found->observed_now ? std::nullopt : found;
    }

private:
    TrackedChampionEstimate estimate(EstimateSource source, MapPoint at, double radius) const {
        return {.champion_key = player_.key,
                .team = std::string(player_.team),
                .relation = std::string(player_.relation),
                .at = at,
                .radius = radius,
                .source = source,
                .origin = source};
    }
    TrackedChampionEstimate seen(EstimateSource source, MapPoint at, double radius) const {
        TrackedChampionEstimate result = estimate(source, at, radius);
        result.last_observed_at = result.observed_at = seen_at_;
        result.age = std::max(match_.game_time - seen_at_, 0.0);
        result.observed_now = true;
        return result;
    }

    TrackedChampionEstimate at_fountain() {
        constexpr double radius = 800;
        entry_.streak.reset();
        TrackedChampionEstimate result = estimate(EstimateSource::respawn, team_fountain(player_.team), radius);
        if (entry_.stored) result.last_observed_at = entry_.stored->last_observed_at;
        result.observed_at = match_.game_time;
        return result;
    }

    std::optional<TrackedChampionEstimate> from_minimap() {
        constexpr double radius = 250;
        const auto best = best_candidate();
        // A picture without any usable icon breaks the streak, so the two frames that confirm a
        // doubtful icon can't have such a gap between them.
        if (!best) {
            entry_.streak.reset();
            return {};
        }
        if (best->confidence >= options_.low_confidence)
            entry_.streak.reset();
        else if (!is_confirmed(best->at))
            return {};
        return seen(EstimateSource::minimap, best->at, radius);
    }

    // Of equal scores the first icon stays. The check for a picture has to come first, as
    // fusion_candidate reads it without asking.
    std::optional<FusionCandidate> best_candidate() const {
        std::optional<FusionCandidate> best;
        if (!match_.visible) return best;
        for (const MinimapIcon& icon : match_.icons)
            if (const auto each = fusion_candidate(icon); each && (!best || each->score > best->score)) best = each;
        return best;
    }

    std::optional<FusionCandidate> fusion_candidate(const MinimapIcon& icon) const {
        constexpr double motion_bonus = 0.1, camera_bonus = 0.05, screen_bonus = 0.1, near_the_bar = 600;
        const Json& entry = *icon.entry;
        const auto confidence = entry["confidence"].as_f64();
        if (icon.key != player_.key || icon.team != match_.side_of(player_.team) || !icon.at || !confidence) return {};
        // The detection's own confidence is looked for under two spellings, and the general one
        // stands in for it. It serves only to reject the icon, when it is above 1 or under the
        // floor.
        const double detection = entry["detectionConfidence"].as_f64().value_or(
            entry["detection_confidence"].as_f64().value_or(*confidence));
        if (detection > 1 || detection < options_.candidate_floor) return {};
        FusionCandidate candidate{*icon.at, *confidence, *confidence};
        // An icon of confidence 0.25 that gets all three bonuses scores 0.25 + 0.1 + 0.05 + 0.1 =
        // 0.5, yet with a limit of 0.3 it remains doubtful.
        if (options_.motion_hint && is_within_reach(*icon.at)) candidate.score += motion_bonus;
        if (options_.camera_hint && player_.relation == "self" && point_in_camera_view(*match_.visible, *icon.at))
            candidate.score += camera_bonus;
        if (on_screen_ && distance(*on_screen_, *icon.at) <= near_the_bar) candidate.score += screen_bonus;
        return candidate;
    }

    bool is_within_reach(MapPoint at) const {
        constexpr double tolerance = 300;
        if (!entry_.stored) return false;
        const double seconds = std::max(seen_at_ - entry_.stored->observed_at, 0.0);
        // Two seconds after the stored estimate, at speed 350, the reach is 2 * 350 + 300 = 1000.
        // A slower speed of one's own doesn't narrow it, and without a stored estimate there is no
        // bonus.
        return distance(at, entry_.stored->at) <= seconds * std::max(own_speed_, usual_speed) + tolerance;
    }

    // A doubtful icon counts from the second frame that shows it where it can have gone.
    bool is_confirmed(MapPoint at) {
        constexpr double longest_gap = 2, fastest = 1200, tolerance = 300;
        const std::uint64_t observed = *(*match_.visible)["observedAtMs"].as_u64();
        auto& streak = entry_.streak;
        // Besides starting a first streak, this begins again when the picture's clock has gone
        // back. A picture with the same time changes nothing, so one frame looked at twice can't
        // confirm itself.
        if (!streak || observed < streak->observed_ms) {
            streak = {at, observed, 1};
        } else if (observed > streak->observed_ms) {
            const double seconds = static_cast<double>(observed - streak->observed_ms) / 1000;
            // Half a second apart, the two places may differ by 0.5 * 1200 + 300 = 900. A longer
            // jump, or a gap of over 2 seconds, starts a new streak of 1 at the new place.
            const bool goes_on = seconds <= longest_gap && distance(at, streak->at) <= seconds * fastest + tolerance;
            // The count stops at its highest value; wrapping round to 0 would make a confirmed
            // icon doubtful again.
            const bool is_full = streak->count == std::numeric_limits<std::uint32_t>::max();
            streak = {at, observed, !goes_on ? 1 : streak->count + (is_full ? 0 : 1)};
        }
        return streak->count >= 2;
    }

    std::optional<TrackedChampionEstimate> fall_back(std::span<const TrackedChampionEstimate> tracked) const {
        constexpr double radius = 400;
        const auto his = std::ranges::find_if(
            tracked, [&](const TrackedChampionEstimate& each) { return each.is_of(player_.key, player_.team); });
        // The first candidate of this champion is taken whatever its source, and before the health
        // bar.
        if (options_.fountain_and_events && his != tracked.end()) return *his;
        return on_screen_ ? std::optional(seen(EstimateSource::self_on_screen, *on_screen_, radius)) : std::nullopt;
    }

    std::optional<TrackedChampionEstimate> carry() const {
        constexpr double self_tolerance = 250, ally_speed = 600;
        constexpr double whole_map = map_extent * std::numbers::sqrt2;
        // There is no time limit here: a living player is carried on until something newer is
        // accepted, and only the radius shows how uncertain that is.
        if (!options_.carry || player_.relation == "enemy" || !entry_.stored) return {};
        TrackedChampionEstimate now = *entry_.stored;
        const double speed = player_.relation == "self" ? own_speed_ + self_tolerance : ally_speed;
        now.age = std::max(match_.game_time - now.observed_at, 0.0);
        // An ally last known 5 seconds ago within 250 gets 600 * 5 + 250 = 3250. The cap is the
        // diagonal of the map, beyond which a larger radius says nothing more.
        now.radius = std::min(speed * now.age + now.radius, whole_map);
        now.group = "alone";
        now.motion = "stationary";
        now.observed_now = false;
        now.source = EstimateSource::retained;
        return now;
    }

    FusionEntry& entry_;
    const TrackedMatch& match_;
    const TrackedPlayer& player_;
    const FusionOptions& options_;
    double own_speed_, seen_at_;
    std::optional<MapPoint> on_screen_;
};

}

bool fusion_is_enabled(const Json& calibration) { return calibration[settings_key]["enabled"].as_bool() == true; }

std::vector<TrackedChampionEstimate> fuse_tracker_evidence(FusionState& state, const TrackedMatch& match,
                                                           std::span<const TrackedChampionEstimate> candidates,
                                                           const Json& calibration) {
    const FusionOptions options(calibration[settings_key]);
    std::vector<TrackedChampionEstimate> fused;
    FusionState listed;
    for (const TrackedPlayer& player : match.players) {
        std::pair key(player.key, std::string(player.team));
        // A player met for the first time gets an empty entry. The entry is moved out, worked on
        // and moved into `listed` at the end, so everything that publish writes has to be done
        // before that.
        FusionEntry entry = std::move(state[key]);
        // The old life must be read before the next line overwrites it. With fountain_and_events
        // off, a revival isn't treated specially.
        const bool respawned =
            options.fountain_and_events && entry.life == ChampionLife::dead && player.life == ChampionLife::alive;
        entry.life = player.life;
        // Unknown life clears the entry as well as death does, unlike in the tracker's slots,
        // where only death erases the places.
        if (player.life != ChampionLife::alive) {
            entry.stored.reset();
            entry.streak.reset();
        } else if (auto estimate =
                       ChampionFusion(entry, match, player, options, calibration).publish(candidates, respawned)) {
            fused.push_back(std::move(*estimate));
        }
        listed.emplace(std::move(key), std::move(entry));
    }
    state = std::move(listed);  // without those who are no longer in the match
    return fused;
}

}
