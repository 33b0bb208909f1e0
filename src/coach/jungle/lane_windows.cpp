/*
 * Finds the lane where the jungler could act now, and remembers between ticks how long each lane
 * has offered something. On each tick the icons go through a LaneSearch per lane, which keeps its
 * best scored candidate; lasting_window then holds back young ones and ranks the rest, and the
 * highest rank wins. The memories belong to the caller and must be passed in again on the next
 * tick, or no window without an alert would ever get old enough. The remaining functions name the
 * lane to look at and write a window or alert as JSON.
 */
#include "coach/jungle/lane_windows.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "coach/facts/live_champion_state.hpp"
#include "coach/facts/position_reports.hpp"
#include "coach/jungle/ally_health.hpp"
#include "coach/jungle/jungler_tracking.hpp"
#include "coach/jungle/lane_icons.hpp"
#include "coach/jungle/near_lane.hpp"

namespace tarnivel::coach {

namespace {

// The order must match LaneWindowMemories, which is indexed by position here. Views of these names
// are handed out, which works because the literals live as long as the program.
constexpr std::array<std::string_view, 3> lanes{"top", "mid", "bot"};
constexpr std::string_view enemy_over_river = "enemy_over_river_window";
constexpr std::string_view ally_pressing = "ally_pressing_countergank_window";

// The best candidate of one lane
class LaneSearch {
public:
    LaneSearch(std::string_view lane, const JunglerView& view, std::optional<AllyHealthAlert> alert)
        : lane_(lane), view_(view), alert_(alert), allies_(ally_lane_unit_state(view.champions, lane)) {}

    // An icon whose champion wasn't recognised is let through, since there is no name to hold
    // against the lane's players.
    void consider_enemy(const LaneIcon& enemy) {
        const auto depth = depth_in_own_half(view_.self.team, enemy.icon, enemy.progress);
        std::string champion = icon_champion_key(enemy.icon);
        if (!depth || (!champion.empty() && !may_play_here(champion))) return;
        // Depth 0.1 and confidence 0.9 with a healthy ally give 10 + 9 + 8 = 27. A strong alert
        // with an alert score of 20 adds 36 + 20 and makes it 83. The cap of 28 keeps an extreme
        // alert from adding more than 64 in total.
        double score = 100 * *depth + 10 * enemy.confidence + (allies_.health_ready() ? 8 : 0) +
                       (allies_.resource_ready() ? 4 : 0);
        if (alert_) score += (alert_->strong ? 36 : 26) + std::min(28.0, alert_score(*alert_));
        offer(enemy, {.lane = lane_,
                      .kind = enemy_over_river,
                      .enemy_progress = enemy.progress,
                      .ally_alert = alert_,
                      .enemy_champion = std::move(champion),
                      .score = score});
    }

    // An ally who presses where the enemy jungler may come by
    void consider_ally(const LaneIcon& ally) {
        // All three must hold: no ally of the lane is known to be dead, the enemy jungler is on
        // this side or next to the middle, and the setup suits a pushed ally. An unknown death
        // doesn't count against the lane.
        if (allies_.any_dead.value_or(false) ||
            !one_of(enemy_jungler_lane_relation(view_.champions, lane_), {"same_side", "mid_adjacent"}) ||
            !gank_setup_for_pushed_ally(view_.visual_evidence, view_.champions, view_.self, lane_,
                                        {ally.icon, ally.progress, true}))
            return;
        // Progress runs from the lower left base, so the two teams push in opposite directions.
        // ORDER at 0.66 and CHAOS at 0.34 are both 0.10 too far, worth 12 points; an ally short of
        // the mark gets 0 rather than a deduction, and so does an unknown team.
        const double pushed = view_.self.team == "ORDER"   ? ally.progress - 0.56
                              : view_.self.team == "CHAOS" ? 0.44 - ally.progress
                                                           : 0;
        // A badly hurt ally weighs more than a healthy one, as he needs the help more. Unknown
        // health counts as full and adds nothing.
        const double health = allies_.health_ready() ? 4 : allies_.health.value_or(1) <= 0.42 ? 10 : 0;
        offer(ally, {.lane = lane_,
                     .kind = ally_pressing,
                     .ally_progress = ally.progress,
                     .score = 44 + 120 * std::max(pushed, 0.0) + 8 * ally.confidence + health +
                              (allies_.resource_ready() ? 2 : 0)});
    }

    std::optional<LaneWindowCandidate> best;

private:
    // The enemy jungler doesn't, nor does anybody else while those who play the lane are known.
    bool may_play_here(std::string_view champion) const {
        const Json& enemies = view_.champions["enemy"];
        if (player_matches_champion_key(enemies["JUNGLE"], champion)) return false;
        const auto roles = lane_role_codes(lane_);
        // Without a single identified player in the lane's roles, the second test lets any other
        // champion through. Once one role is known, a champion who matches none of them is turned
        // away.
        return std::ranges::any_of(roles,
                                   [&](auto role) { return player_matches_champion_key(enemies[role], champion); }) ||
               std::ranges::all_of(roles,
                                   [&](auto role) { return champion_identity_from_json(enemies[role]).empty(); });
    }

    void offer(const LaneIcon& target, LaneWindowCandidate candidate) {
        // On equal scores the earlier offer stays. Enemies are offered before allies, so an ally
        // has to score strictly higher to take the lane.
        if (best && candidate.score <= best->score) return;
        // The sources are looked up after the score test, so a candidate that can't win costs no
        // search.
        candidate.strong_proximity_source =
            strong_proximity_source(view_.visual_evidence, view_.live_context, view_.self, lane_, target.icon);
        candidate.source = candidate.strong_proximity_source.empty()
                               ? self_position_source(view_.visual_evidence, view_.live_context, view_.self, lane_)
                               : candidate.strong_proximity_source;
        // Without a sign that the player can come, even the highest score is dropped and the
        // previous best remains.
        if (!candidate.source.empty()) best = std::move(candidate);
    }

    std::string_view lane_;
    const JunglerView& view_;
    std::optional<AllyHealthAlert> alert_;
    AllyLaneUnits allies_;
};

// None while the candidate is too young to be relied on.
std::optional<LaneWindowRecord> lasting_window(LaneWindowMemory& memory, LaneWindowCandidate candidate,
                                               const JunglerView& view) {
    constexpr std::uint64_t young_ms = 5000, most_age_ms = 20'000, camera_counts_ms = 15'000;
    // The age belongs to the lane and not to a champion: another enemy, or a change from enemy to
    // ally, carries it on. It is noted before the early return below, since otherwise a young
    // candidate would start anew on each tick.
    const std::uint64_t first_seen = memory.first_seen_ms.value_or(view.now_ms);
    memory.first_seen_ms = first_seen;
    memory.last_seen_ms = view.now_ms;
    const std::uint64_t age = ms_since(first_seen, view.now_ms);
    // First seen at 10,000 ms, a candidate is held back at 14,000 and passes at 15,000. An ally in
    // trouble can't wait, so an alert passes at once.
    if (!candidate.ally_alert && age < young_ms) return {};

    const bool camera_on_lane = normalize_lane(view.camera_lane) == candidate.lane;
    // Reached by candidates that passed the age test; a look at the lane before that isn't
    // remembered.
    if (camera_on_lane) memory.camera_until_ms = view.now_ms + camera_counts_ms;
    // One point per second, up to 20: a score of 60 ranks 80 after 20 seconds and no higher after
    // 30. This favours a window that lasts over a new one of similar score.
    const double rank = candidate.score + static_cast<double>(std::min(age, most_age_ms)) / 1000;
    return LaneWindowRecord{
        std::move(candidate), age, first_seen, rank, camera_on_lane, memory.camera_until_ms > view.now_ms};
}

// Called when the lane has no candidate. A gap of up to 4500 ms is bridged, so an icon that drops
// out briefly doesn't cost the window its age. The camera's time runs on by itself.
void forget_old_window(LaneWindowMemory& memory, std::uint64_t now_ms) {
    constexpr std::uint64_t kept_ms = 4500;
    if (!memory.last_seen_ms || ms_since(*memory.last_seen_ms, now_ms) <= kept_ms) return;
    memory.first_seen_ms.reset();
    memory.last_seen_ms.reset();
}

bool tells_of_pressure(const Json& lane) {
    std::string words;
    // The space keeps a sign from being found across the seam of two fields.
    for (const char* key : {"enemyDepth", "enemy_depth", "enemyPosition", "enemy_position"})
        words += to_lower(text_of(lane[key])) + " ";
    constexpr std::string_view signs[] = {"past_river",   "over_river",    "enemy_pushed", "overextended",
                                          "ally_pushing", "ally_pressing", "pushed_past",  "deep",
                                          "压线",         "压过",          "过河道"};
    return std::ranges::any_of(signs, [&](std::string_view sign) { return words.contains(sign); });
}

// A lane named outright wins over words about pressure. Among lanes with such words, the first of
// top, mid and bot is taken.
std::string_view target_lane_of(const Json& source) {
    if (const auto lane = runtime_target_lane(source)) return *lane;
    const Json* state =
        first_object_field(source, {"minimapHeroPositionState", "minimap_hero_position_state", "minimap"});
    if (!state) return {};
    const auto lane = std::ranges::find_if(lanes, [&](auto each) { return tells_of_pressure((*state)[each]); });
    return lane == lanes.end() ? std::string_view() : *lane;
}

}

std::optional<LaneWindowRecord> choose_lane_window(LaneWindowMemories& memories, const JunglerView& view) {
    const std::vector<LaneIcon> enemies = icons_in_lanes(view.visual_evidence, "enemy"),
                                allies = icons_in_lanes(view.visual_evidence, "ally");
    std::optional<LaneWindowRecord> chosen;
    for (std::size_t i = 0; i < lanes.size(); ++i) {
        LaneWindowMemory& memory = memories[i];
        // Done for each lane on every tick, with or without an icon there, because the health
        // memory has to be kept up for a drop to be noticed.
        LaneSearch search(lanes[i], view,
                          update_ally_health(memory.ally_health, lanes[i], view.champions, view.now_ms));
        for (const LaneIcon& enemy : enemies)
            if (enemy.lane == lanes[i]) search.consider_enemy(enemy);
        for (const LaneIcon& ally : allies)
            if (ally.lane == lanes[i]) search.consider_ally(ally);
        if (!search.best) {
            forget_old_window(memory, view.now_ms);
            continue;
        }
        auto window = lasting_window(memory, std::move(*search.best), view);
        // Here the later lane wins a tie, so bot goes before mid and mid before top.
        if (window && (!chosen || window->rank >= chosen->rank)) chosen = std::move(window);
    }
    return chosen;
}

// The window keeps its age; an unknown lane changes nothing. If the camera is still on the lane at
// the next tick, lasting_window sets the time again.
void forget_camera(LaneWindowMemories& memories, std::string_view lane) {
    const auto found = std::ranges::find(lanes, lane);
    if (found != lanes.end()) memories[static_cast<std::size_t>(found - lanes.begin())].camera_until_ms = 0;
}

std::string_view jungle_target_lane(const Json& live_context, const std::optional<LaneWindowRecord>& window) {
    // The first source that yields a lane decides, in the order in which evidence_sources gives
    // them.
    for (const Json* source : evidence_sources(live_context))
        if (const std::string_view lane = target_lane_of(*source); !lane.empty()) return lane;
    return window ? window->lane : std::string_view();
}

// The kind decides whether the fields speak of the ally or the enemy. A missing progress is
// written as null, as is an unrecognised champion.
Json river_presence_evidence_json(const LaneWindowRecord& window) {
    const bool is_ally = window.kind == ally_pressing;
    const auto progress = is_ally ? window.ally_progress : window.enemy_progress;
    Json state = in_both_spellings(
        {{is_ally ? "allyDepth" : "enemyDepth", is_ally ? "ally_pushed_past_river" : "enemy_pushed_past_river"},
         {is_ally ? "allyPosition" : "enemyPosition", "over_river"},
         {is_ally ? "allyProgress" : "enemyProgress", progress ? Json(to_thousandths(*progress)) : Json()},
         {"durationMs", window.age_ms},
         {"enemyChampion", window.enemy_champion.empty() ? Json() : Json(window.enemy_champion)},
         {"selfNearbyHalf", true},
         {"targetReason", is_ally ? "ally_over_river_countergank_watch" : "enemy_over_river_held_and_self_nearby"},
         {"source", "ostrel_minimap_positions"}});
    return Json::object({{window.lane, std::move(state)}});
}

Json self_nearby_evidence_json(const LaneWindowRecord& window) {
    return in_both_spellings({{"nearTargetLane", window.lane}, {"nearbyHalf", true}, {"source", window.source}});
}

Json low_hp_rescue_window_json(const AllyHealthAlert& alert, std::string_view strong_proximity_source) {
    return in_both_spellings(
        {{"schemaVersion", "low_hp_rescue_window_v1"},
         {"lane", alert.lane},
         {"role", alert.role},
         {"healthPct", to_thousandths(alert.health_pct)},
         {"dropPct", to_thousandths(alert.drop_pct)},
         {"dropWindowMs", health_drop_window_ms},
         {"strong", alert.strong},
         {"source", alert.source},
         {"strongProximitySource", strong_proximity_source.empty() ? "unavailable" : strong_proximity_source},
         {"policy", "ally_low_hp_or_recent_health_drop_plus_enemy_over_river_plus_strong_nearby_can_direct_go"}});
}

}
