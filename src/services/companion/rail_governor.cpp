#include "services/companion/rail_governor.hpp"

namespace tarnivel::companion {

namespace {

struct Gate {
    bool RailGates::*closed;
    std::string_view reason;
};
constexpr Gate gates_by_weight[] = {
    {&RailGates::terminal, "terminal"},         {&RailGates::queue, "queue_suspended"},
    {&RailGates::runtime, "runtime_suspended"}, {&RailGates::activity, "activity_suspended"},
    {&RailGates::mute, "mute_suspended"},       {&RailGates::first_say, "first_say_suspended"}};

}

void RailGovernor::note(Change change, std::string_view default_reason) {
    generation_ += 1;
    last_change_ = {clip_text_or_default(change.reason, default_reason), change.now_ms};
}

RailGovernor::Outcome RailGovernor::apply(const RailGates& gates, VisualRails running, Change change) {
    const RailGates before = std::exchange(gates_, gates);
    const bool was_blocked = before != RailGates();
    last_change_.at_ms = change.now_ms;
    if (gates.terminal) {
        resumes_ = {};
        if (before.terminal) return Outcome::none;
        note(change, "rail_gate_terminal");
        return Outcome::terminal;
    }
    if (is_blocked()) {
        resumes_.main_screen |= running.main_screen;
        resumes_.second_window |= running.second_window;
        if (was_blocked) {
            if (before == gates) return Outcome::none;
            note(change, "rail_gate_changed");
            return Outcome::changed;
        }
        suspend_count_ += 1;
        suspended_at_ms_ = change.now_ms;
        note(change, "rail_gate_blocked");
        return Outcome::blocked;
    }
    if (!was_blocked) return Outcome::none;
    resume_count_ += 1;
    resumed_at_ms_ = change.now_ms;
    note(change, "rail_gate_resumed");
    return Outcome::resumed;
}

VisualRails RailGovernor::take_resume_intents(Change change) {
    const VisualRails taken = std::exchange(resumes_, {});
    if (taken.main_screen) note({"rail_governor_main_resume_consumed", change.now_ms}, "");
    if (taken.second_window) note({"rail_governor_second_resume_consumed", change.now_ms}, "");
    return taken;
}

void RailGovernor::resume_later(VisualRails rails, Change change) {
    resumes_.main_screen |= rails.main_screen;
    resumes_.second_window |= rails.second_window;
    note(change, "rail_resume_intent_changed");
}

void RailGovernor::forget_resuming(VisualRails rails, Change change) {
    const auto forget = [&](bool& resumes, bool wanted) { return wanted && std::exchange(resumes, false); };
    const bool main_screen = forget(resumes_.main_screen, rails.main_screen);
    if (forget(resumes_.second_window, rails.second_window) || main_screen) note(change, "rail_resume_intent_changed");
}

std::string_view RailGovernor::reason() const {
    for (const Gate& gate : gates_by_weight)
        if (gates_.*gate.closed) return gate.reason;
    return "allowed";
}

Json RailGovernor::to_json() const {
    Json reasons = Json::array();
    for (const Gate& gate : gates_by_weight)
        if (gates_.*gate.closed) reasons.push(gate.reason);
    return Json::object({{"schemaVersion", "tarnivel_companion_rail_governor_v1"},
                         {"status", gates_.terminal ? "terminal"
                                    : is_blocked()  ? "blocked"
                                                    : "ready"},
                         {"blocked", is_blocked()},
                         {"terminal", gates_.terminal},
                         {"runtimeSuspended", gates_.runtime},
                         {"queueSuspended", gates_.queue},
                         {"activityPaused", gates_.activity},
                         {"muteSuspended", gates_.mute},
                         {"firstSayBlocked", gates_.first_say},
                         {"blockReasons", std::move(reasons)},
                         {"gateGeneration", generation_},
                         {"mainScreenResumePending", resumes_.main_screen},
                         {"secondWindowResumePending", resumes_.second_window},
                         {"suspendCount", suspend_count_},
                         {"resumeCount", resume_count_},
                         {"lastSuspendedAtMs", suspended_at_ms_},
                         {"lastResumedAtMs", resumed_at_ms_},
                         {"lastTransitionReason", last_change_.reason},
                         {"updatedAtMs", last_change_.at_ms}});
}

}
