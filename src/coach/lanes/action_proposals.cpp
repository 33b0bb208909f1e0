/*
 * Collects proposed actions for a lane role, with the gates that speak for or against them. An
 * action is added first and its gates are recorded next; change and downgrade then rewrite the
 * action added last, so the order of calls matters.
 */
#include "coach/lanes/action_proposals.hpp"

namespace tarnivel::coach {

// The reference points into the vector, so it must be used before the next add, which may move the
// elements.
GateLists& ActionProposals::add(std::string_view action, std::string_view verdict, std::string_view key,
                                std::uint8_t priority) {
    candidates_.push_back(propose_action(action, verdict, key, priority));
    return latest().gates;
}

void ActionProposals::change(std::string_view verdict, std::string_view key) {
    latest().verdict = verdict;
    latest().key = key;
}

// Call it after the gates are recorded: if all have passed, the verdict, key and priority stay as
// they were.
void ActionProposals::downgrade(VariantKey variant, std::string_view base_key, std::uint8_t priority) {
    const GateLists& gates = latest().gates;
    if (gates.all_passed()) return;
    change("prepare", variant(base_key, gates.blocked, gates.missing));
    latest().priority = priority;
}

void ActionProposals::check_supplies(std::string_view key) {
    if (!evidence_.recall_local_ok) return;
    GateLists& gates = add("supply_check", "prepare", key, 30);
    gates.record("official_supply_value", Answer::yes);
    gates.record("current_position_and_safe_departure", Answer::unknown);
}

void ActionProposals::wait_for_wave(std::string_view key) {
    // An unknown answer proposes nothing; it takes a definite no.
    if (evidence_.wave_hp_mass_ok == Answer::no)
        add("wave_wait", "prepare", key, 58).record("observed_weak_ally_wave_hp_mass", Answer::yes);
}

void ActionProposals::check_vision(std::string_view key) {
    if (evidence_.forward_dark_zone == Answer::yes && (is_deep() || evidence_.near_objective_pit))
        add("vision_check", "prepare", key, 60).record("fresh_near_forward_dark_zone", Answer::yes);
}

}
