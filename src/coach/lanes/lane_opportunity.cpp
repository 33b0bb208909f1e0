/*
 * Tells the laner when his opponent's death gives him time to push, or that the opponent is about
 * to be back. A fresh return event goes first; otherwise DeadOpponent takes one tick, brings the
 * remembered clock and position up to date, and weighs the shortest respawn against the player's
 * way, the enemy jungler and the numbers in the lane. The result carries evidence even when an
 * obstacle withholds the decision, and is empty when the situation doesn't apply at all.
 * LaneOpportunityState lives on between ticks and is changed by mark_player_dead and by
 * DeadOpponent::remember.
 */
#include "coach/lanes/lane_opportunity.hpp"
#include <algorithm>
#include <bit>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"
#include "coach/lanes/return_tracker.hpp"
#include "coach/lanes/side_by_side.hpp"
#include "coach/lanes/travel.hpp"

namespace tarnivel::coach {

namespace {

constexpr double margin_seconds = 3;    // for what the estimates miss
constexpr double minimum_seconds = 15;  // pays the way into the lane
constexpr double handoff_seconds = 5;   // from then on the return itself is told
constexpr double clock_jump_back = 1;   // more is another match, or a replay that was wound back
// An event is picked up to an age of 2999 ms, so it has at least a millisecond left of the 3000 it
// is published for.
constexpr std::uint64_t event_fresh_ms = 2999, return_shown_ms = 3000;
// Serves twice: as the time the game clock may stand still, and as the time a push stays
// published.
constexpr std::uint64_t frozen_after_ms = 1500;
constexpr std::uint64_t position_holds_ms = 10'000;

Json publication(std::string key, std::uint64_t observed_at_ms, std::uint64_t fresh_for_ms) {
    return Json::object({{"key", std::move(key)}, {"observedAtMs", observed_at_ms}, {"freshForMs", fresh_for_ms}});
}

const ReturnEvent* recent_return(const ReturnTracker& tracker, std::uint64_t now_ms) {
    if (tracker.closed) return nullptr;
    // Takes the first fresh event in the tracker's order. The pointer leads into tracker.events
    // and holds as long as that isn't changed.
    const auto found = std::ranges::find_if(tracker.events, [&](const ReturnEvent& event) {
        return ms_since(event.observed_at_ms, now_ms) <= event_fresh_ms;
    });
    return found == tracker.events.end() ? nullptr : &*found;
}

// The death count in the publication key gives each death of the same champion a key of its own.
// Priority 62 ranks below both the 66 and the 80 of a push.
LaneOpportunity returning_opponent(const ReturnEvent& event, std::string_view role, std::string_view lane) {
    LaneOpportunity found{
        .evidence = Json::object({{"schemaVersion", "lane_opportunity_v1"},
                                  {"kind", "enemy_lane_return"},
                                  {"role", role},
                                  {"lane", lane},
                                  {"gameTime", event.game_time},
                                  {"estimated", true},
                                  {"targetChampion", event.champion},
                                  {"arrivalAtGameTime", event.arrives_at},
                                  {"walkingSeconds", return_walk_seconds(lane)},
                                  {"reminderLeadSeconds", return_lead_seconds},
                                  {"grantsTaskProgress", false},
                                  {"provesEnemyAbsent", false},
                                  {"provesEnemyPosition", false},
                                  {"publicationObservation",
                                   publication(fmt::format("lane-return:{}:{}:{}", lane, event.champion, event.deaths),
                                               event.observed_at_ms, return_shown_ms)}}),
        .decision = LaneOpportunityDecision{.target_champion = event.champion,
                                            .candidate_action = "enemy_lane_return",
                                            .action = "state_change",
                                            .verdict = "prepare",
                                            .status_key = "lane_opportunity.enemy_lane_return.{role}.{lane}",
                                            .lane = lane,
                                            .priority = 62}};
    found.decision->gates.record("death_relative_return_estimate", Answer::yes);
    return found;
}

struct Lane {
    std::string_view name;                     // "top", "mid" or "bot"
    std::string_view team;                     // the player's
    std::vector<const LivePlayer*> opponents;  // of whom the game tells whether they live
};

// Made for a single tick: it holds references to the state and the view, so both have to outlive
// it. judge is the way in, and its order matters, since the later steps use what remember has set.
class DeadOpponent {
public:
    DeadOpponent(LaneOpportunityState& state, const RoleView& view)
        : state_(state),
          view_(view),
          tick_(view.tick),
          match_(tick_.match),
          game_time_(match_.game_time.value_or(-1)) {}

    LaneOpportunity judge(std::string_view lane_name, std::string_view match_key) {
        // remember goes first: it fills the clock that is_laning dereferences, and it has to keep
        // the state current even in ticks that tell nothing.
        if (!remember(match_key) || !is_laning()) return {};
        const auto lane = find_lane(lane_name);
        if (!lane || outer_turret_destroyed(match_, lane_name)) return {};
        const auto respawn = shortest_respawn(lane->opponents);
        return respawn ? weigh(*lane, *respawn) : LaneOpportunity();
    }

private:
    // The clock and the player's place; false without a game time.
    bool remember(std::string_view match_key) {
        if (state_.match_key != match_key) {
            // A death marked before the first match key was known still counts for that match. One
            // left over from an earlier match is dropped.
            const bool respawns = state_.match_key.empty() && state_.respawn_pending;
            begin_lane_match(state_, std::string(match_key));
            state_.respawn_pending = respawns;
        }
        // Catches the -1 that stands for a missing game time, and NaN as well.
        if (!(game_time_ >= 0)) return false;
        // From 600 back to 599.5 goes on as before; back to 598.5 begins anew under the same key.
        if (state_.last_game_time > game_time_ + clock_jump_back) begin_lane_match(state_, state_.match_key);
        state_.last_game_time = game_time_;
        // The time is stored just when the game clock has moved. While it stands still,
        // observed_at_ms grows old, and that is how is_laning notices a pause.
        if (!state_.clock || state_.clock->game_time != game_time_) state_.clock = {game_time_, tick_.now_ms};
        // The first tick with a game time after mark_player_dead starts the walk from the
        // fountain. This stands before the measurement, which cancels that start when the map
        // shows where the player really is.
        if (std::exchange(state_.respawn_pending, false)) state_.fountain_start = game_time_;
        measured_ = self_status_position(view_);
        if (measured_) {
            state_.own_position = {*measured_, tick_.now_ms};
            state_.fountain_start.reset();
        }
        return true;
    }

    bool is_laning() const {
        return ms_since(state_.clock->observed_at_ms, tick_.now_ms) <= frozen_after_ms &&
               match_.mode == GameMode::classic && game_time_ < laning_ends;
    }

    std::optional<Lane> find_lane(std::string_view name) const {
        const LivePlayer* me = match_.me();
        // dead is optional, so a player of whom it isn't known is turned away like a dead one.
        if (!me || me->team == Team::unknown || me->dead != false || me->role != tick_.role) return {};
        Lane lane{.name = name, .team = team_label(me->team), .opponents = enemy_laners_for_role(me->role, match_)};
        // Asks whether dead is known, not whether it is true: living opponents pass as well.
        const auto is_told = [](const LivePlayer* enemy) { return enemy->dead && known_level(*enemy); };
        if ((measured_ && is_at_fountain(*measured_, lane.team)) || !std::ranges::all_of(lane.opponents, is_told))
            return {};
        return lane;
    }

    // None when nobody is dead, or somebody for an unknown time.
    static std::optional<double> shortest_respawn(const std::vector<const LivePlayer*>& opponents) {
        std::optional<double> shortest;
        for (const LivePlayer* opponent : opponents) {
            if (opponent->dead != true) continue;
            const auto seconds = seconds_to_respawn(*opponent);
            // One unknown time spoils the whole answer, as that opponent might be back first. With
            // 20 and 35 seconds the result is 20.
            if (!seconds) return {};
            shortest = std::min(shortest.value_or(*seconds), *seconds);
        }
        return shortest;
    }

    LaneOpportunity weigh(const Lane& lane, double respawn) const {
        const bool is_measured = view_.evidence && view_.evidence->visual_source;
        const JunglerThreat threat = threat_to(lane, is_measured);
        const std::optional<bool> partner_absent = is_partner_absent(lane, is_measured);
        const Json timing = timing_of(lane, respawn);
        // The key holds the exact bits of the game time: it stays the same while the clock stands
        // and changes with the slightest step. The evidence is built before the obstacles are
        // tested, so that a refusal can be told with its numbers.
        Json evidence = Json::object(
            {{"schemaVersion", "lane_opportunity_v1"},
             {"kind", "opponent_dead"},
             {"role", match_role_label(tick_.role)},
             {"lane", lane.name},
             {"gameTime", game_time_},
             {"counterparts", counterparts_json(lane.opponents)},
             {"veto", lane_veto_json(threat, is_measured ? "measured_local" : "unplaced_lane_half")},
             {"timing", timing},
             {"partnerAbsent", partner_absent},
             {"grantsTaskProgress", false},
             {"provesEnemyAbsent", false},
             {"publicationObservation",
              publication(fmt::format("lane-opportunity:{}:{:x}", lane.name, std::bit_cast<std::uint64_t>(game_time_)),
                          state_.clock->observed_at_ms, frozen_after_ms)}});

        // The first obstacle that applies gives the verdict, so a respawn within 5 seconds is a
        // handoff even if the jungler threatens as well.
        const std::string_view obstacle = respawn <= handoff_seconds ? "respawn_notice_handoff"
                                          : *timing["availableSeconds"].as_f64() < minimum_seconds ? "insufficient_time"
                                          : !threat.reasons.empty()                                ? "vetoed"
                                                                                                   : "";
        if (!obstacle.empty()) {
            evidence.set("verdict", obstacle);
            return {std::move(evidence), {}};
        }
        // An unknown partner is neither true nor false here, so the numbers press needs a definite
        // false.
        LaneOpportunityDecision decision = decide(lane, threat, partner_absent == false);
        evidence.set("verdict", decision.verdict);
        evidence.set("candidateAction", decision.candidate_action);
        return {std::move(evidence), std::move(decision)};
    }

    static LaneOpportunityDecision decide(const Lane& lane, const JunglerThreat& threat, bool outnumbers) {
        LaneOpportunityDecision decision{.candidate_action = outnumbers ? "bot_numbers_press" : "opponent_dead_push",
                                         .action = "push_lane",
                                         .lane = lane.name};
        decision.gates.record("official_counterpart_dead_time", Answer::yes);
        record_lane_veto(decision.gates, threat);
        // Read after the veto has been recorded, since that may leave gates missing. What is
        // missing turns go into prepare and lowers the priority from 80 to 66.
        const bool is_sure = decision.gates.missing.empty();
        decision.verdict = is_sure ? "go" : "prepare";
        decision.priority = is_sure ? 80 : 66;
        if (outnumbers)
            decision.status_key = is_sure ? "lane_opportunity.bot_numbers_press.{role}.{lane}"
                                          : "lane_opportunity.bot_numbers_press.jungle_caution.{role}.{lane}";
        else
            decision.status_key = is_sure ? "lane_opportunity.opponent_dead_push.{role}.{lane}"
                                          : "lane_opportunity.opponent_dead_push.jungle_caution.{role}.{lane}";
        // In the bottom lane no single target is named. front() has an element, because weigh is
        // reached just when shortest_respawn has found somebody dead.
        if (lane.name != "bot") decision.target_champion = lane.opponents.front()->champion;
        return decision;
    }

    JunglerThreat threat_to(const Lane& lane, bool is_measured) const {
        const LivePlayer* jungler = match_.enemy_in(MatchRole::jungle);
        const bool is_dead = jungler && jungler->dead == true;
        const auto projection = read_enemy_jungler_projection(view_.enemy_jungle_tracking, game_time_, tick_.now_ms);
        // The match's own word that he is dead goes before the evidence, and without measured
        // evidence he counts as unknown.
        const EnemyJungler known = is_dead       ? EnemyJungler::dead
                                   : is_measured ? view_.evidence->enemy_jungler
                                                 : EnemyJungler::unknown;
        JunglerThreat threat =
            is_measured ? trade_risk_reasons(*view_.evidence) : jungler_threat(known, projection, {.lane = lane.name});
        // Of a living jungler nothing is known: he may be anywhere.
        if (known == EnemyJungler::unknown && !projection && !threat.covered) threat.possible_threat = true;
        return threat;
    }

    // Asked only where two can stand against one; none when nobody knows who the partner is.
    std::optional<bool> is_partner_absent(const Lane& lane, bool is_measured) const {
        // Exactly one opponent must be dead; with both dead there is nobody left to outnumber.
        if (lane.name != "bot" || std::ranges::count(lane.opponents, true, &LivePlayer::dead) != 1) return {};
        const MatchRole role = tick_.role == MatchRole::adc ? MatchRole::support : MatchRole::adc;
        const LivePlayer* partner = match_.ally_in(role);
        if (!partner) return {};
        // An ally without an exact distance counts as 0 away, so it takes a death or a measured
        // distance beyond side_by_side to make the partner absent.
        return partner->dead == true ||
               (is_measured && std::ranges::any_of(view_.evidence->teammates, [&](const TeammateState& ally) {
                    return ally.lane == role && ally.exact_distance.value_or(0) > side_by_side;
                }));
    }

    struct SelfPosition {
        TravelOrigin origin;
        std::string_view source;
        double age_seconds = 0;
    };
    SelfPosition own_position(const Lane& lane, double speed) const {
        using enum TravelOrigin::Kind;
        // From the best knowledge to the weakest: this tick's measurement, one up to 10 seconds
        // old, the fountain after a death, and at last the assumption that he is in his lane.
        if (measured_) return {{measured, *measured_}, "measured"};
        if (const auto& known = state_.own_position) {
            const std::uint64_t age = ms_since(known->observed_at_ms, tick_.now_ms);
            if (age <= position_holds_ms)
                return {{measured, known->at}, "recent_measured", static_cast<double>(age) / 1000};
        }
        const LaneLandmarks marks = lane_landmarks(lane.name, lane.team);
        // For as long as the walk to his own outer turret takes, he is counted as still at the
        // fountain. If that is 7000 at a speed of 350, it holds for 20 seconds. His progress isn't
        // credited, which errs towards too little time.
        const double walk_seconds = std::abs(marks.own_outer - marks.base) / speed;
        if (state_.fountain_start && game_time_ - *state_.fountain_start < walk_seconds)
            return {{.kind = fountain}, "respawn_fountain"};
        return {{.kind = on_lane}, "assumed_on_lane"};
    }

    Json timing_of(const Lane& lane, double respawn) const {
        const double speed = match_.own.steady_speed(), walk = return_walk_seconds(lane.name);
        const SelfPosition self = own_position(lane, speed);
        // The age of the position is added as if he had spent it walking the wrong way: 3500 at a
        // speed of 350, seen 4 seconds ago, makes 14 seconds.
        const double travel = distance_to_enemy_outer(lane.name, lane.team, self.origin) / speed + self.age_seconds;
        // What is available is the respawn plus the enemy's walk, less the player's own travel and
        // the margin. With a respawn of 20, a walk of 17 and a travel of 14 it is 20 + 17 - 14 - 3
        // = 20, enough for the minimum of 15; with a respawn of 10 it is 10 and too short.
        return Json::object({{"respawnSeconds", respawn},
                             {"enemyReturnSeconds", walk},
                             {"selfTravelSeconds", travel},
                             {"selfPositionSource", self.source},
                             {"selfMoveSpeed", speed},
                             {"enemyReturnModel", "lane_fixed_17_22_v1"},
                             {"estimated", true},
                             {"teleportDeductionSeconds", 0.0},
                             {"marginSeconds", margin_seconds},
                             {"availableSeconds", walk + respawn - travel - margin_seconds},
                             {"minimumSeconds", minimum_seconds},
                             {"respawnHandoffSeconds", handoff_seconds}});
    }

    static Json counterparts_json(const std::vector<const LivePlayer*>& opponents) {
        Json list = Json::array();
        // Living opponents are listed too. A teleport that isn't known is written as false.
        for (const LivePlayer* opponent : opponents)
            list.push(Json::object({{"champion", opponent->champion},
                                    {"level", opponent->level},
                                    {"dead", opponent->dead},
                                    {"respawnSeconds", seconds_to_respawn(*opponent)},
                                    {"teleport", opponent->has_spell(SummonerSpell::teleport) == true}}));
        return list;
    }

    LaneOpportunityState& state_;
    const RoleView& view_;
    // Members are initialised in the order they are declared: match_ is taken from tick_ and
    // game_time_ from match_, so these three must keep their order.
    const TickView& tick_;
    const LiveMatch& match_;
    const double game_time_;
    std::optional<MapPoint> measured_;  // where the minimap shows the player with this tick
};

}

void mark_player_dead(LaneOpportunityState& state) {
    state.respawn_pending = true;
    // A place from before the death would otherwise pass as recent for up to 10 seconds and hide
    // the walk from the fountain.
    state.own_position.reset();
    state.fountain_start.reset();
}

LaneOpportunity evaluate_lane_opportunity(LaneOpportunityState& state, const RoleView& view,
                                          std::string_view match_key) {
    const auto lane = role_lane_word(view.tick.role);
    if (!lane) return {};
    // While a return is being told, DeadOpponent doesn't run, so the remembered clock and position
    // stay as they were.
    if (const ReturnEvent* event = recent_return(state.own_lane, view.tick.now_ms))
        return returning_opponent(*event, match_role_label(view.tick.role), *lane);
    return DeadOpponent(state, view).judge(*lane, match_key);
}

}
