/*
 * Weighs whether the next great monster can be taken, from lane states, living players, the enemy
 * jungler, power windows and presence at the pit. The Weighing constructor gathers these facts;
 * run then names them as stable, missing or risk codes and picks the verdict. The order inside run
 * matters, because later steps search the missing codes that earlier ones added. Some codes are
 * matched by prefix, here and where the wording is chosen, so their spelling has to stay in step
 * with those readers.
 */
#include "coach/jungle/objectives/resource_decision.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/facts/power_windows.hpp"
#include "coach/facts/team_power.hpp"
#include "coach/jungle/objectives/fight_checks.hpp"
#include "coach/jungle/objectives/jungle_power.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view jungler_unknown = "enemy_jungler_position_unknown";
constexpr std::string_view numbers_unknown = "team_numbers_unknown";

// A flag that is absent or isn't boolean true gives no power, so unknown strength can't offset a
// risk.
bool allows_contest(const Json& power) {
    const Json* flag = first_member(power, {"allowsContest", "strongNow"});
    return flag && flag->as_bool() == true;
}

// Gives for example "unknown_lanes:mid,bot". is_tolerable and the choice of wording match the name
// together with its colon.
std::string listed(std::string_view name, const std::vector<std::string_view>& lanes) {
    return fmt::format("{}:{}", name, fmt::join(lanes, ","));
}

// Names every reason in its order, then weighs them.
class Weighing {
public:
    Weighing(const ObjectiveView& view, const ObjectiveLaneCoverage& lanes, Json enemy_jungle)
        : view_(view), lanes_(lanes) {
        result_.enemy_jungle = std::move(enemy_jungle);
        result_.team_power = current_team_power_window(view.champions["teamPowerContext"], view.game_time);
        result_.jungle_power = build_jungle_power_context(view.match);
        result_.presence = evaluate_objective_presence(view);
        // The presence gaps come first in the list. is_tolerable accepts none of them, so a single
        // one rules out may_approach.
        reasons_.missing = result_.presence.missing;
        // An unknown spawn time falls back to the current time and so counts as spawned. A spawn
        // at 1200 with the clock at 1150 sets the flag.
        result_.not_spawned = objective_key_spawn_time(view.key).value_or(view.game_time) > view.game_time;
        read_teams();
        read_jungler();
    }

    ObjectiveResourceDecision run() && {
        if (result_.presence.is_clear()) support("objective_local_participants_cover_enemy_count_bound");
        if (result_.not_spawned) lack("objective_not_spawned_yet");
        name_lanes();
        name_jungler();
        name_numbers();
        const bool is_dragon = view_.key.starts_with("dragon") && !result_.not_spawned;
        // The short circuit keeps the dragon check, which is handed the reasons to write to, from
        // running for other monsters or before the spawn.
        const bool has_opening = is_dragon && evaluate_dragon_teamfight(view_, fight(), reasons_);
        // Has to follow name_jungler and name_numbers, since it looks for their codes among the
        // missing ones.
        name_offsets();
        // Of the baron, only a death that the relation itself tells counts.
        FightState front = fight();
        front.enemy_jungler_dead = jungler_dead_;
        // Other monsters get a ready approach, so the baron's conditions don't hold them back in
        // verdict.
        const BaronApproach baron = view_.key.starts_with("baron") ? evaluate_baron_approach(view_, front, reasons_)
                                                                   : BaronApproach{.is_ready = true};
        if (entry_supported_ && !jungler_located() && outweighs_jungler())
            support(is_stronger() ? "enemy_jungler_unknown_offset_by_team_state"
                                  : "enemy_jungler_unknown_offset_by_lane_control");
        // Comes last because may_approach goes through the whole missing list, and result_ can be
        // moved out only once the helpers have finished reading it.
        result_.verdict = verdict(has_opening, baron);
        return std::move(result_);
    }

private:
    void support(std::string_view code) { reasons_.stable.emplace_back(code); }
    void lack(std::string_view code) { reasons_.missing.emplace_back(code); }
    void warn(std::string_view code) { reasons_.risks.emplace_back(code); }
    bool lacks(std::string_view code) const {
        return std::ranges::find(reasons_.missing, code) != reasons_.missing.end();
    }

    void read_teams() {
        has_team_power_ = allows_contest(result_.team_power);
        has_jungle_power_ = allows_contest(result_.jungle_power);
        // With the own team unknown, the counts stay null and the flags false, so unknown numbers
        // aren't taken for even ones.
        if (view_.match.own_team == Team::unknown) return;
        const LivingPlayers living = count_living_players(view_.match);
        result_.allies_alive = living.own;
        result_.enemies_alive = living.enemy;
        is_ahead_ = living.own > living.enemy;
        is_even_ = living.own >= living.enemy;
        // Set at 3 against 5 but not at 4 against 5, which merely fails is_even_.
        result_.outnumbered_by_two = living.enemy >= living.own + 2;
    }

    void read_jungler() {
        const Json& jungler = result_.enemy_jungle;
        jungler_dead_ = jungler["dead"].as_bool() == true;
        jungler_known_ = jungler["known"].as_bool() == true;
        relation_ = text_of(jungler["relationToObjective"]);
        result_.enemy_jungler_on_objective_side = one_of(relation_, {"mid_adjacent", "same_side"});
    }

    bool jungler_located() const { return jungler_known_ || jungler_dead_; }
    bool jungler_is_away() const { return jungler_dead_ || one_of(relation_, {"dead", "opposite_side"}); }
    bool has_power() const { return has_team_power_ || has_jungle_power_; }
    bool is_stronger() const { return is_ahead_ || has_power(); }
    bool controls_evenly() const { return controls_lanes_ && is_even_; }
    bool outweighs_jungler() const { return is_stronger() || controls_evenly(); }
    // The jungler's absence helps only with numbers at least even and a supported lane to enter
    // from.
    bool profits_from_absence() const { return jungler_is_away() && is_even_ && entry_supported_; }

    FightState fight() const {
        return {.allies_alive = result_.allies_alive,
                .enemies_alive = result_.enemies_alive,
                .enemy_jungler_dead = jungler_dead_ || is_enemy_role_dead(view_, "JUNGLE") == true,
                .entry_supported = entry_supported_,
                .lanes_blocked = lanes_blocked_};
    }

    void name_lanes() {
        if (entry_supported_) support("resource_side_lane_entry_supported");
        if (!lanes_.supported.empty()) support(listed("supported_lanes", lanes_.supported));
        if (!lanes_.neutral.empty()) support(listed("neutral_lanes", lanes_.neutral));
        for (const std::string& state : lanes_.verified_states) support("objective_lane_verified:" + state);
        if (lanes_.tracks_camera && !lanes_.remaining.empty()) lack(listed("remaining_lanes", lanes_.remaining));
        if (lanes_verified_) support("objective_all_required_lanes_verified");
        if (controls_lanes_) support("resource_lane_control_verified");
        if (lanes_blocked_) warn(listed("blocked_lanes", lanes_.blocked));
        if (!lanes_.unknown.empty()) lack(listed("unknown_lanes", lanes_.unknown));
    }

    // Adds at most one code. For a jungler near the monster, a power window, or lane control with
    // even numbers, turns the warning into support. More living players alone don't silence the
    // warning, though they do keep verdict from treating him as pressure.
    void name_jungler() {
        if (!jungler_located()) return lack(jungler_unknown);
        if (jungler_dead_ || relation_ == "opposite_side") return support("enemy_jungler_not_contesting_side");
        if (!result_.enemy_jungler_on_objective_side) return;
        const std::string code = fmt::format("enemy_jungler_{}", relation_);
        if (has_power())
            support(code + "_but_ally_power_window");
        else if (controls_evenly())
            support(code + "_but_lane_control_verified");
        else
            warn(code);
    }

    void name_numbers() {
        if (is_ahead_) support("team_numbers_advantaged");
        if (is_even_) support("team_numbers_even_or_better");
        if (!result_.allies_alive) lack(numbers_unknown);
        if (result_.outnumbered_by_two) warn("team_numbers_disadvantaged");
        if (has_team_power_) support("ally_team_power_window_allows_contest");
        if (has_jungle_power_) support("ally_jungle_personal_lead_allows_contest");
    }

    void name_offsets() {
        // Lacking entry is named as a risk only once the picture is complete: evidence for the
        // relevant lanes, the jungler located and the numbers known. Until then the missing codes
        // speak for it.
        if (!entry_supported_ && lanes_blocked_ && lanes_.known_count >= lanes_.relevant.size() &&
            lanes_.unknown.empty() && !lacks(jungler_unknown) && !lacks(numbers_unknown))
            warn("no_entry_support");
        if (profits_from_absence()) support("enemy_jungler_not_contesting_offsets_uncertainty");
        if (lanes_blocked_ && !is_lane_risk()) support("team_state_offsets_blocked_lane");
    }

    // Who is more needs no lane to help.
    bool is_lane_risk() const {
        // With bot blocked and mid supported, a power window lifts the risk; with bot blocked and
        // no supported lane, only being ahead in numbers does.
        return lanes_blocked_ && !is_ahead_ && !(entry_supported_ && (has_power() || profits_from_absence()));
    }

    // A code not named here blocks the approach, unknown team numbers for instance. Lanes the
    // camera has yet to visit are tolerated, unknown lanes only when something outweighs them.
    bool is_tolerable(std::string_view lack) const {
        if (lack == jungler_unknown) return outweighs_jungler();
        if (lack.starts_with("unknown_lanes:")) return is_stronger() || profits_from_absence();
        return lack.starts_with("remaining_lanes:");
    }

    bool may_approach() const {
        return (entry_supported_ || is_ahead_) && (!result_.enemy_jungler_on_objective_side || outweighs_jungler()) &&
               std::ranges::all_of(reasons_.missing, [&](const std::string& each) { return is_tolerable(each); });
    }

    // The order sets the precedence: an unspawned monster is verify even when risks exist, and
    // risk comes before unclear presence. Skip needs clear presence and verified lanes, so a thin
    // picture ends in verify.
    ObjectiveVerdict verdict(bool has_opening, const BaronApproach& baron) const {
        if (result_.not_spawned) return ObjectiveVerdict::verify;
        // Power counts against the pressure only with even numbers: at 4 against 5, with no
        // supported lane, a strong team is still pressed.
        const bool is_pressed =
            result_.enemy_jungler_on_objective_side && !entry_supported_ && !is_ahead_ && !(has_power() && is_even_);
        const bool is_risk = result_.outnumbered_by_two || is_lane_risk() || is_pressed || baron.is_risk;
        if (is_risk) return ObjectiveVerdict::risk;
        if (!result_.presence.is_clear()) return ObjectiveVerdict::verify;
        // A dragon opening stands in for may_approach and so gets past missing evidence, but not
        // past unclear presence or the risks above.
        if (baron.is_ready && (may_approach() || has_opening)) return ObjectiveVerdict::commit;
        return lanes_verified_ ? ObjectiveVerdict::skip : ObjectiveVerdict::verify;
    }

    const ObjectiveView& view_;
    const ObjectiveLaneCoverage& lanes_;
    ObjectiveResourceDecision result_;
    // Bound to result_ in this same object, so a copied Weighing would go on writing to the
    // original's reasons.
    ObjectiveReasons& reasons_ = result_.reasons;

    // These four are initialized from lanes_ in declaration order, so they must stay below it, and
    // controls_lanes_ below the two flags it reads.
    bool entry_supported_ = !lanes_.supported.empty();
    bool lanes_blocked_ = !lanes_.blocked.empty();
    bool lanes_verified_ = lanes_.tracks_camera && lanes_.remaining.empty() && lanes_.unknown.empty();
    bool controls_lanes_ = entry_supported_ && !lanes_blocked_ && lanes_.unknown.empty();

    bool has_team_power_ = false, has_jungle_power_ = false;
    bool is_ahead_ = false, is_even_ = false;  // by the living
    bool jungler_known_ = false, jungler_dead_ = false;
    std::string_view relation_;
};

}

ObjectiveResourceDecision decide_objective_resource(const ObjectiveView& view, const ObjectiveLaneCoverage& lanes,
                                                    Json enemy_jungle) {
    return Weighing(view, lanes, std::move(enemy_jungle)).run();
}

}
