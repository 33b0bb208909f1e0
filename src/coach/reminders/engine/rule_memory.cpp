/*
 * Copies, restores or erases what the match memory holds for one rule. RuleMemory takes its copy
 * when it is made, so it has to be made before the conditions are evaluated.
 */
#include "coach/reminders/engine/rule_memory.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

// The keys of one rule lie side by side.
template <class Memory>
auto range_of(Memory& memory, const std::string& rule_id) {
    // ";" follows ":" directly in ASCII, so for "r1" the range takes in "r1:level" but neither
    // "r1" itself nor "r10:level".
    return std::pair(memory.lower_bound(rule_id + ":"), memory.lower_bound(rule_id + ";"));
}

template <class Memory>
void forget_in(Memory& memory, const std::string& rule_id) {
    const auto [first, end] = range_of(memory, rule_id);
    memory.erase(first, end);
}

template <class Memory, class Kept>
void keep(const Memory& memory, const std::string& rule_id, Kept& kept) {
    const auto [first, end] = range_of(memory, rule_id);
    kept.assign(first, end);
}

template <class Memory, class Kept>
void put_back_in(Memory& memory, const std::string& rule_id, const Kept& kept) {
    // insert leaves existing keys as they are, so without clearing first, newer values would
    // survive.
    forget_in(memory, rule_id);
    memory.insert(kept.begin(), kept.end());
}

}

RuleMemory::RuleMemory(const ReminderEngineState& state, std::string rule_id) : rule_id_(std::move(rule_id)) {
    keep(state.value_memory, rule_id_, values_);
    keep(state.latches, rule_id_, latches_);
    if (const auto held = state.last_match.find(rule_id_); held != state.last_match.end()) held_ = held->second;
}

void RuleMemory::put_back(ReminderEngineState& state) const {
    put_back_in(state.value_memory, rule_id_, values_);
    put_back_in(state.latches, rule_id_, latches_);
    if (held_) state.last_match.insert_or_assign(rule_id_, *held_);
}

// The range also holds marks such as ":opening-limit", so a refusal can be recorded again
// afterwards.
void forget_conditions(ReminderEngineState& state, const std::string& rule_id) {
    forget_in(state.value_memory, rule_id);
    forget_in(state.situation_holds, rule_id);
    forget_in(state.latches, rule_id);
    state.last_match.erase(rule_id);
}

}
