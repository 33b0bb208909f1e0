/*
 * Compares a value with the one remembered under its key, then stores the new one.
 */
#include "coach/reminders/conditions/condition_memory.hpp"

namespace tarnivel::coach {

bool note_flag_rise(ConditionMemory& memory, const std::string& key, bool value) {
    const auto before = memory.value_memory.find(key);
    const bool was_false = before != memory.value_memory.end() && before->second.as_bool() == false;
    // Stored only after the comparison, as this overwrites what the iterator points to.
    memory.value_memory.insert_or_assign(key, value);
    return value && was_false;
}

bool note_number_rise(ConditionMemory& memory, const std::string& key, double value) {
    const auto before = memory.value_memory.find(key);
    const auto last = before == memory.value_memory.end() ? std::nullopt : before->second.as_f64();
    // Falls are stored too: after 5, 3, 4 the last is a rise.
    memory.value_memory.insert_or_assign(key, value);
    return last && value > *last;
}

}
