/*
 * Proposes what a top laner could do now, as a list of candidates with verdict, wording key,
 * priority and gates. Without the screen it checks the supplies and nothing else; with it, each
 * action's method runs in turn and returns early when its situation isn't there. A method that
 * goes on adds a candidate, records its gates, and then lowers the verdict or picks another
 * wording by what is blocked or missing. Choosing among the candidates is left to the caller.
 */
#include "coach/lanes/top_candidates.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/context/status_copy.hpp"
#include "coach/lanes/action_proposals.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

constexpr double low_health = 0.32;

// Actions that need more than the game tells; their conditions come with the evidence.
struct AdvancedAction {
    std::string_view name, go_key;
    // Points to a member, so that try_advanced can read the conditions of any of these actions
    // with the same code.
    ActionConditionGroup TopStatusEvidence::*group;
    std::string_view conditions[6];  // the last may be empty
};
// The order of the conditions matters: the first one missing chooses the wording. A name must be
// spelled as in the evidence's group, or its answer is taken as unknown.
constexpr AdvancedAction advanced_actions[] = {
    {"chase",
     "top_status.chase.go.{lane}",
     &TopStatusEvidence::chase_conditions,
     {"target_identity", "target_in_range", "self_skills_ready", "enemy_escape_accounted", "safe_exit"}},
    {"dive",
     "top_status.dive.go.{lane}",
     &TopStatusEvidence::dive_conditions,
     {"target_identity", "tower_aggro", "damage_window", "self_skills_ready", "ally_followup", "safe_exit"}},
    {"skill_window",
     "top_status.skill_window.go.{lane}",
     &TopStatusEvidence::skill_window_conditions,
     {"target_identity", "observed_enemy_cast", "cooldown_window", "self_skills_ready", "safe_exit"}},
    {"teleport",
     "top_status.teleport.go.{lane}",
     &TopStatusEvidence::teleport_conditions,
     {"support_needed", "teleport_ready", "legal_landing", "safe_landing", "wave_can_leave"}}};

// The wording for the first condition of which nothing is known; the last variant is for all others.
std::string_view unsure_action_key(std::string_view action, std::string_view condition) {
    // A condition's place is the number of its variant. The empty entry holds place 2 for the
    // others, so "legal_landing" gets 2 and "wave_can_leave" stays at 3.
    constexpr std::string_view of_teleport[] = {"support_needed", "teleport_ready", "", "wave_can_leave"};
    // Here the others come after the list: "safe_exit" gets 4, and "cooldown_window", which isn't
    // listed, gets 7. A new entry would shift that last number, which is passed in below.
    constexpr std::string_view of_others[] = {"target_identity",        "target_in_range", "self_skills_ready",
                                              "enemy_escape_accounted", "safe_exit",       "tower_aggro",
                                              "damage_window"};
    const auto variant = [&](std::span<const std::string_view> conditions, int other) {
        const auto found = std::ranges::find(conditions, condition);
        return found == conditions.end() ? other : static_cast<int>(found - conditions.begin());
    };
    return action == "teleport"
               ? lookup_status_label("top_status.advanced.prepare.teleport.{action}.{lane}", variant(of_teleport, 2))
               : lookup_status_label("top_status.advanced.prepare.other.{action}.{lane}", variant(of_others, 7));
}

class TopActions : ActionProposals {
public:
    TopActions(const TopStatusEvidence& evidence, const TradeBalance& balance) : ActionProposals(evidence, balance) {}

    std::vector<RoleStatusCandidate> propose() {
        // Everything further down reads positions, waves or nearby players, which need the screen.
        if (!evidence_.visual_source) {
            check_supplies("top_status.supply_check.prepare.{lane}");
            return std::move(candidates_);
        }
        back_off();
        push_lane();
        join_fight();
        recall();
        trade();
        take_sidewave();
        support_resource();
        wait_for_wave("top_status.wave_wait.prepare.{lane}");
        check_vision("top_status.vision_check.prepare.{lane}");
        for (const AdvancedAction& action : advanced_actions) try_advanced(action);
        // The list is moved out, so an object is good for one call.
        return std::move(candidates_);
    }

private:
    // Unknown health counts as full here, so a missing reading alone raises no alarm. The gates
    // treat it differently: health_at_least answers unknown.
    bool has_low_health() const { return evidence_.self_hp_ratio.value_or(1) <= low_health; }
    // Two more enemies than allies are needed, as the player counts too: with one ally, three
    // enemies are far more but two aren't. Adding on the allies' side also avoids subtracting from
    // an unsigned count that may be 0.
    bool is_far_outnumbered() const { return evidence_.near_enemy_count > evidence_.near_ally_count + 1; }

    void back_off() {
        // Being deep and outnumbered counts only without a ready ally, while low health under
        // threat is enough by itself, wherever he stands.
        const bool is_cut_off = is_deep() && is_far_outnumbered() && !evidence_.any_ready_near_ally;
        if (!is_threatened() || !(has_low_health() || is_cut_off)) return;
        GateLists& gates = add("back_off", "danger", "top_status.back_off.danger.{lane}", 100);
        gates.record("exposed_survival_risk", Answer::no);
        // Low health can bring the method here without bad numbers, so this second reason is
        // checked anew before it is written down.
        if (not_outnumbered(evidence_) == Answer::no && !evidence_.any_ready_near_ally)
            gates.record("observed_outnumbered_without_cover", Answer::no);
    }

    void push_lane() {
        // A ready ally nearby silences both warnings.
        if (!is_deep() || evidence_.any_ready_near_ally) return;
        // A seen danger goes before an unseen one. A single enemy who is no threat, with all the
        // others located, leads to no candidate.
        if (evidence_.local_threat || evidence_.near_enemy_count >= 2)
            add("push_lane", "danger", "top_status.push_lane.danger.{lane}", 95)
                .record("uncovered_local_threat", Answer::no);
        else if (!evidence_.enemies_all_located)
            add("push_lane", "prepare", "top_status.push_lane.prepare.{lane}", 65)
                .record("external_threat_coverage", Answer::unknown);
    }

    void join_fight() {
        if (!evidence_.outnumbered_near_allies) return;
        GateLists& gates = add("teamfight", "go", "top_status.teamfight.go.{lane}", 85);
        // These two can't be no: what wasn't seen is merely missing. So they can hold the fight
        // back to prepare, but never turn it into danger.
        const Answer allies = if_seen(evidence_.all_near_allies_ready),
                     enemies = if_seen(evidence_.enemies_all_located);
        gates.record("local_numbers", local_numbers(evidence_));
        gates.record("self_health", health_at_least(evidence_, enough_health));
        gates.record("self_resource", evidence_.self_mana_ok);
        gates.record("nearby_team_ready", allies);
        gates.record("enemy_locations", enemies);
        gates.record("safe_entry", evidence_.safe_sidewave);
        // The verdict goes by rank, not by the order of the gates: anything blocked, then unseen
        // enemies, then allies not known to be ready, then the rest. With both the player's health
        // and the enemies' places unknown, the wording is about the enemies.
        if (!gates.blocked.empty()) {
            change("danger", "top_status.teamfight.danger.{lane}");
        } else if (enemies != Answer::yes) {
            change("prepare", "top_status.teamfight.prepare.enemy_locations.{lane}");
            latest().limiting_cause = "enemy_locations";
        } else if (allies != Answer::yes) {
            change("prepare", "top_status.teamfight.prepare.nearby_team_ready.{lane}");
            latest().limiting_cause = "nearby_team_ready";
        } else if (!gates.missing.empty()) {
            // Enemies and allies have passed by now, and local_numbers is never unknown. What can
            // still be missing is health, resource or safe_entry, and the last gets variant 2.
            const std::string_view first = gates.missing.front();
            change("prepare",
                   lookup_status_label("top_status.teamfight.prepare.other.{lane}", first == "self_health"     ? 0
                                                                                    : first == "self_resource" ? 1
                                                                                                               : 2));
        }
    }

    void recall() {
        if (!evidence_.recall_local_ok) return;
        GateLists& gates = add("recall", "go", "top_status.recall.go.{lane}", 72);
        // Already settled by the return above; it is recorded so that the passed gates tell why
        // recall came up.
        gates.record("recall_value", Answer::yes);
        gates.record("wave_can_leave", wave_can_leave(evidence_));
        gates.record("safe_reset", evidence_.safe_sidewave);
        gates.record("no_close_enemy", no_close_enemy(evidence_));
        downgrade(recall_variant_key, "top_status.recall.prepare.{lane}", 45);
    }

    // At level 2 and at level 6 a champion grows much stronger at once.
    bool opponent_is_first_at_key_level() const {
        // Has to come first, because the comparison below reads both levels without checking them
        // and relies on this no to mean that both are known.
        if (balance_.level_not_worse() != Answer::no) return false;
        // True when the enemy has reached a level that the player hasn't. Level 5 against 6
        // counts, and so does 1 against 3, but 6 against 7 doesn't.
        const auto reached = [&](std::uint64_t level) {
            return *evidence_.self_level < level && *evidence_.opponent->level >= level;
        };
        return reached(2) || reached(6);
    }

    void trade() {
        if (!is_laning() || evidence_.near_enemy_count == 0 || evidence_.self_lane_region.empty()) return;
        const bool is_behind = opponent_is_first_at_key_level();
        // Either reason replaces the ordinary trade: the method returns with a warning of priority
        // 90 and doesn't ask the usual gates. If both hold, both are recorded.
        if (is_behind || has_low_health()) {
            GateLists& gates = add("short_trade", "danger", "top_status.short_trade.danger.{lane}", 90);
            if (is_behind) gates.record("enemy_key_level_first", Answer::no);
            if (has_low_health()) gates.record("low_self_health", Answer::no);
            return;
        }
        GateLists& gates = add("short_trade", "go", "top_status.short_trade.go.{lane}", 55);
        ask_trade_gates(gates);
        RoleStatusCandidate& candidate = latest();
        // A trade with every gate passed rises from 55 to 59, still well below the warnings.
        if (gates.all_passed()) {
            candidate.priority = 59;
            return;
        }
        // Unlike in a teamfight, a blocked gate makes this prepare and not danger.
        candidate.verdict = "prepare";
        if (const auto copy = trade_copy_key(gates.blocked, gates.missing)) {
            candidate.key = copy->key;
            candidate.limiting_cause = copy->gate;
        }
    }
    void ask_trade_gates(GateLists& gates) const {
        gates.record("opponent_identity", if_seen(evidence_.opponent.has_value()));
        gates.record("self_health", balance_.self_health_ok());
        gates.record("self_resource", evidence_.self_mana_ok);
        // Asked only where the trade depends on a lead in health; otherwise an unreadable health
        // bar would hold back a trade that doesn't need it.
        if (balance_.trade_needs_health_edge())
            gates.record("opponent_health", if_seen(evidence_.opponent && evidence_.opponent->hp_ratio));
        gates.record("wave_not_worse", balance_.wave_not_worse());
        balance_.record_trade_hazards(gates);
        gates.record("level_not_worse", balance_.level_not_worse());
        gates.record("positive_trade_advantage", balance_.positive_trade_advantage());
        // The question is turned round so that yes is the good answer, as for the other gates.
        // Unknown stays unknown.
        gates.record("equipment_economy", opposite(balance_.economy_behind()));
        record_lane_veto(gates, trade_risk_reasons(evidence_));
        gates.record("no_uncovered_threat", no_uncovered_threat(evidence_));
    }

    void take_sidewave() {
        // Meant for the time after laning, in an outer lane whose minions have been seen.
        if (is_laning() || !one_of(evidence_.self_lane_region, {"top", "bot"}) || !evidence_.lane_minions_seen) return;
        GateLists& gates = add("sidewave", "go", "top_status.sidewave.go.{lane}", 55);
        const Answer health = health_at_least(evidence_, enough_health);
        gates.record("known_wave", if_seen(evidence_.wave_balance.has_value()));
        gates.record("self_health", health);
        gates.record("safe_sidewave", evidence_.safe_sidewave);
        gates.record("enemy_locations", if_seen(evidence_.enemies_all_located));
        gates.record("no_close_enemy", no_close_enemy(evidence_));
        // A ready ally nearby prevents the danger verdict but not the block by no_close_enemy, so
        // a covered threat still ends in prepare.
        if ((evidence_.local_threat || is_far_outnumbered()) && !evidence_.any_ready_near_ally) {
            gates.record("uncovered_local_threat", Answer::no);
            change("danger", "top_status.sidewave.danger.{lane}");
            latest().priority = 95;
            latest().limiting_cause = "uncovered_local_threat";
        } else if (!gates.all_passed()) {
            // The first lack in this order chooses the wording, health before wave before enemies.
            // If those are all in order, 4 remains for an unsafe or unknown lane or a close enemy.
            const int variant = health == Answer::no             ? 0
                                : health == Answer::unknown      ? 1
                                : !evidence_.wave_balance        ? 2
                                : !evidence_.enemies_all_located ? 3
                                                                 : 4;
            change("prepare", lookup_status_label("top_status.sidewave.prepare.{lane}", variant));
        }
    }

    void support_resource() {
        if (evidence_.objective_key.empty() || !evidence_.near_objective_pit) return;
        GateLists& gates = add("resource_support", "go", "top_status.resource_support.go.{lane}", 60);
        const Answer wave = wave_can_leave(evidence_);
        gates.record("resource_window", Answer::yes);
        gates.record("wave_can_leave", wave);
        gates.record("self_health", health_at_least(evidence_, enough_health));
        gates.record("self_resource", evidence_.self_mana_ok);
        gates.record("nearby_team_ready", if_seen(evidence_.ready_ally_near_objective));
        gates.record("safe_approach", evidence_.safe_sidewave);
        downgrade(readiness_variant_key, "top_status.resource_support.prepare.other.{lane}", 40);
        // A wave that can't be left, or of which nothing is known, overrides the wording and cause
        // chosen before, even if health or resource is lacking too.
        if (wave == Answer::yes) return;
        latest().key = "top_status.resource_support.prepare.wave.{lane}";
        latest().limiting_cause = "wave_can_leave";
    }

    void try_advanced(const AdvancedAction& action) {
        const ActionConditionGroup& group = evidence_.*action.group;
        // An action without connected conditions is left out. Teleport is the exception when a
        // fight elsewhere needs the player and he has it; conditions without an answer then count
        // as missing.
        const bool is_wanted = action.name == "teleport" && evidence_.support_needed && evidence_.self_has_teleport;
        if (!group.connected && !is_wanted) return;
        GateLists& gates = add(action.name, "go", action.go_key, 62);
        for (std::string_view condition : action.conditions) {
            if (condition.empty()) continue;
            const auto known =
                std::ranges::find(group.conditions, condition, [](const auto& each) { return each.first; });
            gates.record(condition, known == group.conditions.end() ? Answer::unknown : known->second);
        }
        // The action's own conditions settle the verdict before health and resource are recorded.
        // Were those two asked earlier, low health would stand among the blocked gates and turn
        // prepare into danger.
        if (!gates.blocked.empty()) {
            change("danger", "top_status.advanced.danger.{action}.{lane}");
        } else if (!gates.missing.empty()) {
            change("prepare", unsure_action_key(action.name, gates.missing.front()));
            latest().priority = 35;
        }

        const Answer health = health_at_least(evidence_, enough_health);
        gates.record("self_health", health);
        gates.record("self_resource", evidence_.self_mana_ok);
        // Only an action whose own conditions all passed is held back here. Variant 2 means that
        // health is fine and the resource is low or unknown.
        if (latest().verdict == "go" && !gates.all_passed())
            change("prepare", lookup_status_label("top_status.advanced.prepare.self.{action}.{lane}",
                                                  health == Answer::no        ? 0
                                                  : health == Answer::unknown ? 1
                                                                              : 2));
    }
};

}

std::vector<RoleStatusCandidate> propose_top_actions(const TopStatusEvidence& evidence, const TradeBalance& balance) {
    return TopActions(evidence, balance).propose();
}

}
