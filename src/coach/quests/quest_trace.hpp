#pragma once
#include <cstdint>
#include <span>
#include "base/core/json.hpp"

namespace tarnivel::coach {

struct QuestTraceInputs {
    const Json& snapshot;
    std::span<const Json> domain_events;  // of that snapshot
    const Json& plan;
    const Json& quest_state;
};
// For developers, "quest_runtime_trace_v1": what earned the tasks their points, and why everything else that happened
// in the match earned none.
Json build_quest_runtime_trace(const QuestTraceInputs& inputs, std::uint64_t now_ms);

}
