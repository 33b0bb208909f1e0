/*
 * Works out what it would be like for the player to walk to a great monster that is up already or
 * appears within 90 seconds. One reader object runs six steps in a fixed order; each stores what
 * later steps need, and the first that gives a reason ends the reading with that reason as the
 * error. Only when they have all passed is the situation sorted into named classes (lead, timing,
 * gold, position, tower) by the small functions at the top. The same reason strings then tell
 * callers whether the trouble lay with the player himself.
 */
#include "coach/questions/fights/objective_trip.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/great_monsters.hpp"
#include "base/game/lane_paths.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/map_places.hpp"
#include "base/game/roster_details.hpp"
#include "coach/facts/lane_front.hpp"
#include "coach/facts/objective_timers.hpp"
#include "coach/questions/fights/arrival_rules.hpp"
#include "coach/questions/fights/fight_facts.hpp"
#include "coach/questions/objectives/objective_verdict.hpp"

namespace tarnivel::coach {

namespace {

std::string_view role_word(MatchRole role) { return role == MatchRole::unknown ? "" : match_role_label(role); }

// For elemental dragons the soul point is tested before the sum. Counts of 3 and 0 give
// "soul_point_dragon", 1 and 0 "first_two_dragons", 2 and 1 "later_elemental_dragon".
std::string_view group_of(const ObjectiveTimer& timer, const ObjectiveTimerSet& timers) {
    // Half a second of slack, so that a slightly inexact timer still counts as the first baron.
    constexpr double first_baron = great_monsters::baron.appears + 0.5;
    constexpr int soul_point = 3;
    if (one_of(timer.objective, {"elder", "grubs", "herald"})) return timer.objective;
    if (timer.objective == "baron") return timer.spawns_at <= first_baron ? "first_baron" : "later_baron";
    if (std::max(timers.own_dragons, timers.enemy_dragons) >= soul_point) return "soul_point_dragon";
    return timers.own_dragons + timers.enemy_dragons < 2 ? "first_two_dragons" : "later_elemental_dragon";
}

// Needs the gold of everybody: one missing value or an incomplete team gives nothing, as the lead
// would be skewed. The bounds belong to the outer classes: 31000 against 28000 is ">=+3000", a
// lead of 2999 is "between".
std::optional<std::string_view> gold_class(const Json& facts) {
    constexpr double much = 3000;
    double lead = 0;
    std::size_t allies = 0, enemies = 0;
    for (const Json& player : facts["players"].items()) {
        const auto gold = player["itemGold"].as_f64();
        if (!gold) return {};
        const bool is_ally = is_of_side(player, "ally");
        lead += is_ally ? *gold : -*gold;
        ++(is_ally ? allies : enemies);
    }
    if (allies != team_size || enemies != team_size) return {};
    return lead <= -much ? "<=-3000" : lead >= much ? ">=+3000" : "between";
}

// The role goes first, so a jungler's place is never looked at, and the bases go before the lanes,
// which begin in them. For a dragon, (1000, 7000) is 1000 from the left edge, hence top and
// "opposite_side_lane"; (7000, 7500) is near no edge but 500 off the diagonal, hence "mid_lane".
std::string_view position_class(MapPoint at, std::string_view role, bool is_lower_objective) {
    constexpr double base = 2800, side_lane = 3500, middle = 1800, edge = 14800;
    constexpr std::string_view elsewhere = "jungle_or_base_non_jungler";
    if (role == "JUNGLE") return "jungler";
    if (std::min(distance(at, team_fountain("ORDER")), distance(at, team_fountain("CHAOS"))) < base) return elsewhere;
    // Near the two base corners both tests would hold. Top wins there, so that a point is never in
    // both lanes.
    const bool is_top = std::min(at.x, edge - at.y) < side_lane,
               is_bottom = !is_top && std::min(edge - at.x, at.y) < side_lane;
    if (!is_top && !is_bottom) return std::abs(at.x - at.y) < middle ? "mid_lane" : elsewhere;
    return is_bottom == is_lower_objective ? "same_side_lane" : "opposite_side_lane";
}

// Looks at the enemy's outer turret in the lane of the player's role, not in the lane where he
// stands. A role without a lane is a class of its own, while unknown turrets give nothing.
std::optional<std::string_view> tower_class(const std::optional<StandingTurrets>& turrets, std::string_view team,
                                            std::string_view role) {
    const auto lane = role_lane_word(role);
    if (!lane) return "no_lane";
    if (!turrets) return {};
    return turrets->contains({team == "ORDER" ? "CHAOS" : "ORDER",
                              *lane == "top"   ? "TOP"
                              : *lane == "mid" ? "MID"
                                               : "BOT",
                              "outer"})
               ? "enemy_outer_standing"
               : "enemy_outer_fallen";
}

// The sizes are unsigned, so the smaller is always taken from the larger. 3 against 5 gives a size
// of 2 and "<=-2".
std::string_view lead_class(std::size_t allies, std::size_t enemies) {
    if (allies == enemies) return "0";
    const std::size_t size = allies > enemies ? allies - enemies : enemies - allies;
    return allies > enemies ? (size > 1 ? ">=+2" : "+1") : (size > 1 ? "<=-2" : "-1");
}
std::string_view sure_lead_class(std::size_t allies, std::size_t enemies) {
    return allies == enemies ? "0" : allies < enemies ? "<=-1" : ">=+1";
}
// Late is the way minus the time until the monster appears: 40 s of way for one due in 25 s is 15,
// "late(10..30s)". Both -10 and 10 still count as on time.
std::string_view timing_class(double late) {
    if (late < -10) return "early(<-10s)";
    if (late <= 10) return "on_time(-10..10s)";
    return late <= 30 ? "late(10..30s)" : "very_late(>30s)";
}

// "别去小龙，先推线，对面多两人。": the reason comes third.
std::string skip_reason_of(std::string_view line) {
    // The Chinese marks take several bytes in UTF-8, so they are cut off by the size of their text
    // and not as one character. With fewer than two commas there is no third clause, and the
    // reason stays empty.
    if (line.ends_with("。")) line.remove_suffix(std::string_view("。").size());
    for (int clause = 0; clause < 2; ++clause) {
        const auto comma = line.find("，");
        if (comma == std::string_view::npos) return {};
        line.remove_prefix(comma + std::string_view("，").size());
    }
    return std::string(line);
}

class TripReader {
public:
    // Members are initialized in the order of their declaration below: match_ reads context_,
    // team_ and timers_ read match_. Reordering the fields would make them read what isn't set
    // yet.
    explicit TripReader(const FightQuestion& question)
        : question_(question),
          context_(question.context),
          match_(context_.match()),
          team_(team_label(match_.own_team)),
          timers_(objective_timers(match_, context_.game_time)) {}

    // The order of the steps matters: the way needs the objective and the origin, the count needs
    // the pit, and the description dereferences the timer and the origin without a check. The trip
    // is moved out at the end, so a reader is good for one reading.
    Result<ObjectiveTrip> read() {
        for (const auto step : {&TripReader::find_objective, &TripReader::find_player, &TripReader::find_way,
                                &TripReader::count_players, &TripReader::ask_for_verdict, &TripReader::find_role})
            if (const std::string_view reason = (this->*step)(); !reason.empty()) return fail(std::string(reason));
        describe_situation();
        return std::move(trip_);
    }

private:
    // Each step gives the reason why it can't go on, or nothing.
    std::string_view find_objective() {
        constexpr double soon = 90;
        const std::string_view asked = question_.destination();
        // The question may name the monster itself or a place, for which the facts tell what is
        // due there soon.
        const std::string_view name = one_of(asked, {"elder", "baron", "grubs", "dragon", "herald"})
                                          ? asked
                                          : objective_soon_there(question_.facts, asked);
        if (name.empty()) return "not_a_resource_question";
        if (timers_.is_dragon_uncertain && one_of(name, {"elder", "dragon"})) return "dragon_kind_unknown";
        timer_ = timers_.find(name, context_.game_time);
        if (!timer_) return "no_clock";
        if (timer_->is_gone || (timer_->available_until && *timer_->available_until <= context_.game_time))
            return "resource_gone";
        // A monster that is up has its time in the past and passes here; below, its waiting time
        // becomes 0 instead of negative.
        if (timer_->spawns_at - context_.game_time > soon) return "spawn_more_than_90s_away";
        // The group rests on each team's dragons, so these must add up to the total. With 3 killed
        // but only 1 and 1 assigned, the group could come out wrong.
        if (name == "dragon" && timers_.dragons != timers_.own_dragons + timers_.enemy_dragons)
            return "dragon_killer_unmatched";
        trip_.objective = timer_->objective;
        trip_.spawns_in = std::max(timer_->spawns_at - context_.game_time, 0.0);
        return {};
    }

    std::string_view find_player() {
        // Checked here because captured_at_ms() turns a missing time into 0, which couldn't be
        // told from a real one.
        if (!question_.facts["capturedAtMs"].as_u64()) return "no_capture_time";
        self_ = question_.self();
        if (!self_) return "no_self";
        if (!question_.facts["selfPosition"]["assumption"].is_null()) return "self_position_assumed";
        origin_ = own_origin(question_);
        if (!origin_) return "self_position_unknown_or_old";
        return question_.move_speed() ? "" : "no_move_speed";
    }

    std::string_view find_way() {
        constexpr double already_there = 15;
        const auto pit = objective_pit_position(trip_.objective);
        if (!pit) return "no_pit_point";
        pit_ = *pit;
        // The straight distance stretched by the detour factor. The speed can be dereferenced
        // because find_player has already refused a question without one.
        trip_.way = distance(origin_->at, pit_) * detour / *question_.move_speed();
        if (trip_.way <= already_there) return "route_15s_or_less";
        const auto best = best_arrival(trip_.way, *origin_);
        if (!best) return "position_age_unusable";
        // The margin makes the arrival the cautious figure: 30 s of way with a margin of 4 is 34.
        // The plain way is kept beside it for the timing class.
        trip_.arrival = trip_.way + best->margin;
        if (!origin_->is_current) trip_.position_age = rounded_i64(origin_->age);
        return {};
    }

    std::string_view count_players() {
        const Whereabouts match = question_.whereabouts();
        const ArrivalModel model = objective_arrivals(match, trip_.objective, trip_.spawns_in, Arrivals::careful);
        const ArrivalRow* own = model.row_of(self_->place);
        if (!own || !own->arrival) return "arrival_model_unusable";
        trip_.lasts = model.lasts;
        // The player may or may not be among the allies of the model; counting his place takes off
        // 1 or 0 accordingly.
        trip_.allies = model.allies.size() - static_cast<std::size_t>(std::ranges::count(model.allies, self_->place));
        trip_.sure_enemies = model.enemies.size();
        trip_.most_enemies = model.possible_enemies.size();
        // Enemies have until the end of the fight, not only until the monster appears.
        EnemyReach reach = enemies_who_reach(model, match_, pit_, trip_.spawns_in + trip_.lasts);
        trip_.enemies = reach.count;
        trip_.reach_reasons = std::move(reach.reasons);
        // The number of rows gathered so far is also the index of the next enemy, so reach.comes
        // must hold the enemies in the order of the model's rows.
        for (const ArrivalRow& row : model.rows)
            if (!row.is_ally)
                trip_.enemy_rows.push_back({role_word(match_.players[row.index].role), row.arrival, row.respawn,
                                            row.is_dead, reach.comes[trip_.enemy_rows.size()]});
        return {};
    }

    std::string_view ask_for_verdict() {
        // Asked in Chinese whatever the player's language, since skip_reason_of cuts the line at
        // Chinese commas.
        const LiveAnswer verdict = answer_objective_fight(context_, trip_.objective, "zh-CN", question_.now_ms);
        const Json& other = verdict.evidence["recommendedObjective"];
        if (one_of(verdict.stance, {"unknown", "early", "gone", "late"}) ||
            (!other.is_null() && other.as_text() != trip_.objective))
            return "resource_answer_not_comparable";
        // Advice to skip doesn't count when the evidence calls the moment critical or the copy is
        // a critical wait. A missing "critical" field counts as not critical.
        trip_.should_skip = verdict.stance == "skip" && verdict.evidence["critical"].as_bool() != true &&
                            !verdict.copy_id.ends_with("critical_wait");
        if (trip_.should_skip) trip_.skip_reason = skip_reason_of(verdict.voice_line());
        return {};
    }

    std::string_view find_role() {
        const MatchRole role = context_.lcu_cycle.role;
        if (role == MatchRole::unknown) return "role_unknown";
        trip_.role = match_role_label(role);
        return "";
    }

    void describe_situation() {
        const auto turrets = standing_turrets(match_);
        trip_.situation = {.group = group_of(*timer_, timers_),
                           .against_most = lead_class(trip_.allies, trip_.most_enemies),
                           .against_sure = sure_lead_class(trip_.allies, trip_.sure_enemies),
                           .timing = timing_class(trip_.way - trip_.spawns_in),
                           .gold = gold_class(question_.facts),
                           .position = position_class(origin_->at, trip_.role, trip_.is_lower()),
                           .tower = tower_class(turrets, team_, trip_.role)};
        // A role without a lane leaves can_push_first false.
        if (const auto lane = role_lane_word(trip_.role)) {
            const LaneOfTeam own{*lane, team_};
            const Json& seen = context_.map_position_evidence;
            trip_.can_push_first =
                stands_at_wave(seen, own, lane_wave_reading(seen, own, turrets), origin_->at, origin_->age);
        }
        trip_.enemies_near_player = enemies_near_player();
    }

    // Counts living enemies seen in the last 10 s who could be at the player within 10 s,
    // supposing that they have walked towards him since. Seen 6 s ago at 14 s of way leaves 8,
    // which counts; seen 12 s ago doesn't. A sighting from after the current game time is passed
    // over too.
    std::size_t enemies_near_player() const {
        constexpr double soon = 10;
        std::size_t count = 0;
        for (const Json& player : question_.facts["players"].items()) {
            const auto seen = context_.sightings.enemies.find(text_of(player["token"]));
            if (!is_of_side(player, "enemy") || player["dead"].as_bool() == true ||
                seen == context_.sightings.enemies.end())
                continue;
            const double age = context_.game_time - seen->second.game_time;
            count += age >= 0 && age <= soon &&
                     distance(seen->second.at, origin_->at) * detour / enemy_move_speed - age <= soon;
        }
        return count;
    }

    const FightQuestion& question_;
    const CoachLiveContext& context_;
    const LiveMatch& match_;
    const std::string_view team_;
    const ObjectiveTimerSet timers_;
    const ObjectiveTimer* timer_ = nullptr;
    const LivePlayer* self_ = nullptr;
    std::optional<Origin> origin_;
    MapPoint pit_;
    ObjectiveTrip trip_;
};

}

Result<ObjectiveTrip> objective_trip(const FightQuestion& question) { return TripReader(question).read(); }

// The strings must match those the steps return. A reason not listed here counts as one about the
// monster or the question.
bool is_about_player(std::string_view reason) {
    return one_of(reason, {"no_self", "no_capture_time", "self_position_assumed", "self_position_unknown_or_old",
                           "no_move_speed", "position_age_unusable", "arrival_model_unusable", "role_unknown"});
}

}
