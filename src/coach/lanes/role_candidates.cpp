/*
 * Proposes what a player in mid, an adc or a support could do now. One RoleActions object is made
 * per call; its methods check whether their situation applies, add a candidate and record its
 * conditions as gates, which tell later why the advice is open or refused. Where gates stay open,
 * some methods turn go into prepare themselves and others leave the verdict alone. The list goes
 * back unranked; holding back the bottom trade and sorting are left to role_status.cpp.
 */
#include "coach/lanes/role_candidates.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "coach/lanes/action_proposals.hpp"
#include "coach/lanes/side_by_side.hpp"

namespace tarnivel::coach {

namespace {

// Between the two values, at 0.40 for example, health alone is no reason to back off, but staying
// with the partner asks for more.
constexpr double low_health = 0.35, enough_to_stay = 0.45;

// The other one at the bottom. Without him everything about him is unknown.
struct Partner {
    const TeammateState* state = nullptr;

    bool is_seen() const { return state && state->exact_distance; }
    Answer alive() const { return state ? state->alive : Answer::unknown; }
    Answer near() const {
        if (is_seen()) return answer_of(*state->exact_distance <= side_by_side);
        return if_seen(state && state->estimated_distance && *state->estimated_distance <= side_by_side);
    }
    Answer health() const {
        return state && state->hp_ratio ? answer_of(*state->hp_ratio >= enough_to_stay) : Answer::unknown;
    }
    Answer resource() const { return state ? state->mana_ok : Answer::unknown; }

    // He may stand so close that their icons cover each other.
    bool covers_player() const {
        return !is_seen() && alive() == Answer::yes && near() == Answer::yes && health() == Answer::yes &&
               resource() == Answer::yes;
    }
};

// The base class provides the evidence, the balance and the candidate list. partner_ points into
// the evidence's teammates, so the evidence must outlive this object, and propose moves the list
// out, so it serves for one call.
class RoleActions : ActionProposals {
public:
    RoleActions(const TopStatusEvidence& evidence, const TradeBalance& balance)
        : ActionProposals(evidence, balance),
          is_mid_(evidence.role == MatchRole::mid),
          is_adc_(evidence.role == MatchRole::adc) {
        // The two at the bottom look for each other. A player in mid gets no partner even if an
        // adc is found.
        const auto partner =
            std::ranges::find(evidence.teammates, is_adc_ ? MatchRole::support : MatchRole::adc, &TeammateState::lane);
        if (!is_mid_ && partner != evidence.teammates.end()) partner_.state = &*partner;
    }

    std::vector<RoleStatusCandidate> propose() {
        // Without a visual source the supply check is the one thing proposed.
        if (!evidence_.visual_source) {
            check_supplies("role_status.supply_check.prepare.{role}.{lane}");
            return std::move(candidates_);
        }
        // Candidates of equal rank keep this order later, because the sort in rank is stable.
        back_off();
        follow_fight();
        recall();
        support_resource();
        if (is_mid_) {
            trade_in_mid();
        } else {
            stay_with_partner();
            trade_at_bottom();
        }
        wait_for_wave("role_status.wave_wait.prepare.{role}.{lane}");
        check_vision("role_status.vision_check.prepare.{role}.{lane}");
        return std::move(candidates_);
    }

private:
    void back_off() {
        const bool is_outnumbered = not_outnumbered(evidence_) == Answer::no;
        // Unknown health counts as full, so it can't raise this alarm. At 0.35 a threat is enough;
        // at 0.36 the player must also be deep and outnumbered.
        if (!is_threatened() || !(evidence_.self_hp_ratio.value_or(1) <= low_health || (is_deep() && is_outnumbered)))
            return;
        GateLists& gates = add("back_off", "danger", "role_status.back_off.danger.{role}.{lane}", 100);
        // The verdict is danger from the start, and the gates recorded as no carry the reasons for
        // it.
        gates.record("observed_local_survival_risk", Answer::no);
        if (is_outnumbered && !evidence_.any_ready_near_ally)
            gates.record("observed_outnumbered_without_cover", Answer::no);
    }

    void follow_fight() {
        if (is_laning() || !evidence_.outnumbered_near_allies) return;
        GateLists& gates = add("follow_fight", "go", "role_status.follow_fight.go.{role}.{lane}", 85);
        gates.record("self_health", health_at_least(evidence_, enough_health));
        gates.record("self_resource", evidence_.self_mana_ok);
        gates.record("local_numbers", local_numbers(evidence_));
        gates.record("nearby_team_ready", if_seen(evidence_.all_near_allies_ready));
        gates.record("safe_entry", evidence_.safe_sidewave);
        downgrade(readiness_variant_key, "role_status.follow_fight.prepare.{role}.{lane}", 85);
    }

    void recall() {
        if (!evidence_.recall_local_ok) return;
        GateLists& gates = add("recall", "go", "role_status.recall.go.{role}.{lane}", 70);
        gates.record("supply_value", Answer::yes);
        gates.record("wave_can_leave", wave_can_leave(evidence_));
        gates.record("safe_reset", evidence_.safe_sidewave);
        gates.record("no_close_enemy", no_close_enemy(evidence_));
        downgrade(recall_variant_key, "role_status.recall.prepare.{role}.{lane}", 35);
    }

    void support_resource() {
        if (evidence_.objective_key.empty() || !evidence_.near_objective_pit) return;
        GateLists& gates = add("resource_support", "go", "role_status.resource_support.go.{role}.{lane}", 65);
        gates.record("actual_resource_window", Answer::yes);
        gates.record("wave_can_leave", wave_can_leave(evidence_));
        gates.record("self_health", health_at_least(evidence_, enough_health));
        gates.record("self_resource", evidence_.self_mana_ok);
        gates.record("nearby_allies_ready", if_seen(evidence_.ready_ally_near_objective));
        gates.record("safe_approach", evidence_.safe_sidewave);
        downgrade(readiness_variant_key, "role_status.resource_support.prepare.{role}.{lane}", 30);
    }

    void trade_in_mid() {
        if (!is_laning() || evidence_.near_enemy_count == 0 || evidence_.self_lane_region.empty()) return;
        GateLists& gates = add("short_trade", "go", "role_status.mid.short_trade.go.{role}.{lane}", 55);
        gates.record("opponent_identity", if_seen(evidence_.opponent.has_value()));
        // The opponent's health is asked for when the balance says that the trade needs a health
        // edge; otherwise a missing value doesn't hold it back.
        if (balance_.trade_needs_health_edge())
            gates.record("opponent_health", if_seen(evidence_.opponent && evidence_.opponent->hp_ratio));
        gates.record("self_health", balance_.self_health_ok());
        gates.record("self_resource", evidence_.self_mana_ok);
        gates.record("wave_not_worse", balance_.wave_not_worse());
        gates.record("level_not_worse", balance_.level_not_worse());
        gates.record("trade_advantage", balance_.positive_trade_advantage());
        gates.record("equipment_economy", opposite(balance_.economy_behind()));
        record_lane_veto(gates, trade_risk_reasons(evidence_));
        gates.record("no_uncovered_threat", no_uncovered_threat(evidence_));
        balance_.record_trade_hazards(gates);

        RoleStatusCandidate& candidate = latest();
        if (!gates.all_passed()) candidate.verdict = "prepare";  // its conclusion says why
        // The danger replaces the go or prepare set above, so it has to come last. With the level
        // gate at no, an opponent at level 2 or 6 raises the priority from 55 to 90; at level 7
        // the candidate stays as it was.
        if (balance_.level_not_worse() != Answer::no ||
            (evidence_.opponent->level != 2u && evidence_.opponent->level != 6u))
            return;
        candidate.verdict = "danger";
        candidate.key = "role_status.mid.short_trade.danger.{role}.{lane}";
        candidate.priority = 90;
        gates.record("enemy_key_level_first", Answer::no);
    }

    void stay_with_partner() {
        if (!is_threatened() && !evidence_.lane_minions_seen) return;
        std::string_view key =
            is_deep() ? "support.protected_lane.go.deep.{lane}" : "support.protected_lane.go.lane.{lane}";
        if (is_adc_) key = is_deep() ? "adc.protected_lane.go.deep.{lane}" : "adc.protected_lane.go.lane.{lane}";
        GateLists& gates = add(is_adc_ ? "farm_with_cover" : "protect_carry", "go", key, 50);
        gates.record("partner_alive", partner_.alive());
        gates.record("partner_near", partner_.near());
        if (is_adc_) {
            gates.record("partner_health", partner_.health());
            // An unknown resource of the partner is left out and can't hold the advice back,
            // whereas unknown health is recorded.
            if (partner_.resource() != Answer::unknown) gates.record("partner_resource", partner_.resource());
        }
        // Yes means here that nobody threatens. Whatever isn't a plain yes, unknown included, is
        // folded into false, unless the partner covers the player.
        const Answer threat = answer_of(no_uncovered_threat(evidence_) == Answer::yes || partner_.covers_player());
        gates.record("self_health", health_at_least(evidence_, enough_to_stay));
        gates.record("lane_position_safe", lane_position_safe(threat));
        gates.record("local_numbers", not_outnumbered(evidence_));
        gates.record("no_uncovered_extra_threat", threat);
    }

    Answer lane_position_safe(Answer no_threat) const {
        // Outside the deep part of the lane it is enough not to be overextended. Deep in it, being
        // outnumbered or threatened settles the matter; otherwise the region, the numbers, the
        // minions and the places of the enemies must all be confirmed, while an unknown dark zone
        // is let through.
        if (!is_deep()) return if_seen(evidence_.overextended == Answer::no);
        const Answer numbers = not_outnumbered(evidence_);
        if (numbers == Answer::no || no_threat == Answer::no) return Answer::no;
        return if_seen(evidence_.self_lane_region == "bot" && numbers == Answer::yes && evidence_.lane_minions_seen &&
                       evidence_.enemies_all_located && evidence_.forward_dark_zone != Answer::yes);
    }

    // Only an enemy jungler who may be near lets this trade wait; anything else drops it.
    void trade_at_bottom() {
        if (!is_laning() || evidence_.self_lane_region != "bot" || evidence_.near_enemy_count == 0) return;
        RoleStatusCandidate trade =
            propose_action("short_trade", "go", "role_status.bot_short_trade.go.{role}.{lane}", 54);
        // hold_back_trade finds the candidate by this name.
        trade.candidate_action = "bot_short_trade";
        GateLists& gates = trade.gates;
        // He counts as absent when he is dead or when an exact distance shows him too far off. An
        // estimate isn't enough, nor is having no partner in the evidence.
        const bool is_absent =
            partner_.state && (partner_.alive() == Answer::no || (partner_.is_seen() && partner_.near() == Answer::no));
        gates.record("partner_not_absent", answer_of(!is_absent));
        gates.record("self_health", health_at_least(evidence_, enough_health));
        // An unknown economy passes; a certain deficit doesn't.
        gates.record("equipment_economy", answer_of(balance_.economy_behind() != Answer::yes));
        gates.record("trade_advantage", balance_.positive_trade_advantage());
        record_lane_veto(gates, trade_risk_reasons(evidence_));
        if (!gates.all_passed()) {
            // The comparison is with the whole list: the jungler's gate alone makes it prepare,
            // but the same gate together with a missing trade_advantage drops the trade. It was
            // built aside by propose_action, so leaving here adds nothing to the list.
            if (!gates.blocked.empty() ||
                gates.missing != std::vector<std::string_view>{"enemy_jungle_side_unconfirmed"})
                return;
            trade.verdict = "prepare";
            trade.key = "role_status.bot_short_trade.prepare.{role}.{lane}";
        }
        candidates_.push_back(std::move(trade));
    }

    const bool is_mid_, is_adc_;
    Partner partner_;
};

}

std::vector<RoleStatusCandidate> propose_role_actions(const TopStatusEvidence& evidence, const TradeBalance& balance) {
    return RoleActions(evidence, balance).propose();
}

}
