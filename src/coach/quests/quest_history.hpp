#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// What is kept of a phase's tasks for a later review
struct QuestHistoryEntry {
    std::string phase_id;
    Json entry;  // {overallGrade, tasks}
};
// None when nothing was graded.
std::optional<QuestHistoryEntry> build_quest_history_entry(const Json& quest_state, const Json& rating);

}
