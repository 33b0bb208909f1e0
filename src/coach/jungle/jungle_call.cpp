#include "coach/jungle/jungle_call.hpp"
#include <algorithm>
#include <array>
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::string_view jungle_call_kind_name(JungleCallKind kind) {
    constexpr std::string_view names[] = {"gank",           "countergank", "rescue",           "objective_go",
                                          "objective_risk", "gank_almost", "self_state",       "gank_skip",
                                          "ally_changed",   "wave_short",  "objective_almost", "objective_skip"};
    return names[static_cast<std::size_t>(kind)];
}

bool is_pressing_jungle_call(std::string_view kind) {
    constexpr std::array<std::string_view, 5> pressing{"gank", "rescue", "countergank", "objective_go",
                                                       "objective_risk"};
    return std::ranges::find(pressing, kind) != pressing.end();
}

const JungleCall* active_jungle_call(const JungleCallState& state, std::uint64_t now_ms) {
    const auto& call = state.active_call;
    return call && call->observed_at_ms <= now_ms && now_ms < call->expires_at_ms ? &*call : nullptr;
}

bool match_jungle_call_event(const JungleCallState& state, const Json& call, std::uint64_t now_ms) {
    const JungleCall* active = active_jungle_call(state, now_ms);
    return active && call["call"].as_text() == jungle_call_kind_name(active->kind) &&
           call["lane"] == Json(active->lane) && call["objective"] == Json(active->objective) &&
           call["instance"].as_text() == active->instance;
}

std::optional<JungleCallEvent> evaluate_jungle_call(JungleCallState&, const JungleCallMoment&, const Json&) {
    return missing<"jungle: calls">();
}

Json build_jungle_call_event(const JungleCallEvent&) { return missing<"jungle: records of calls", Json>(); }

Json jungle_call_json(const JungleCallState&, std::uint64_t) { return missing<"jungle: records of calls", Json>(); }

}
