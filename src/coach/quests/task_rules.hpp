#pragma once
#include <algorithm>
#include <string_view>
#include "coach/quests/task_lookups.hpp"

namespace tarnivel::coach {

// A row of a table that goes by a task's id or by its type; the other is empty. The first row that fits counts.
template <class Value>
struct TaskRule {
    std::string_view id, type;
    Value value;

    bool fits(const TaskKind& task) const { return id.empty() ? task.type == type : task.id == id; }
};

template <class Rules>
const auto* find_task_rule(const Rules& rules, const TaskKind& task) {
    const auto* found = std::ranges::find_if(rules, [&](const auto& rule) { return rule.fits(task); });
    return found == std::end(rules) ? nullptr : found;
}

}
