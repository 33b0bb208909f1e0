#include "services/companion/input_focus.hpp"
#include <array>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

constexpr std::uint64_t blur_suppressed_ms = 300;

}

void InputFocus::note(Change change, std::string_view default_reason) {
    last_change_ = last_change_by(change);
    if (last_change_.reason.empty()) last_change_.reason = default_reason;
}

void InputFocus::begin(std::uint64_t generation, Change change) {
    *this = InputFocus(change.now_ms);
    generation_ = generation;
    status_ = Status::recovering;
    started_at_ms_ = change.now_ms;
    blur_suppressed_until_ms_ = change.now_ms + blur_suppressed_ms;
    note(change, "input_focus_recovery_started");
}

bool InputFocus::attempt(std::uint64_t generation, std::uint8_t number, Manner manner, Change change) {
    if (!is_recovering(generation) || number < 1 || number > most_attempts) return false;
    attempt_ = number;
    manner_ = manner;
    acknowledged_ = false;
    blur_suppressed_until_ms_ = change.now_ms + blur_suppressed_ms;
    last_error_.clear();
    note(change, "input_focus_attempt");
    return true;
}

bool InputFocus::report(std::uint64_t generation, std::uint8_t number, bool focused, Change change) {
    if (!is_recovering(generation) || number != attempt_) return false;
    acknowledged_ = focused;
    last_error_ = focused ? "" : "renderer_focus_missed";  // a later attempt may still succeed
    if (focused) {
        status_ = Status::focused;
        focused_at_ms_ = completed_at_ms_ = change.now_ms;
    }
    note(change, "input_focus_renderer_report");
    return true;
}

bool InputFocus::give_up(std::uint64_t generation, std::string_view error, Change change) {
    if (!is_recovering(generation)) return false;
    const std::string_view given = trim(error);
    finish(Status::failed, given.empty() ? "input_focus_not_acquired" : given, change);
    note(change, "input_focus_recovery_failed");
    return true;
}

void InputFocus::cancel(Change change) {
    blur_suppressed_until_ms_.reset();
    if (status_ == Status::idle || status_ == Status::cancelled) return;
    finish(Status::cancelled, "", change);
    note(change, "input_focus_recovery_cancelled");
}

void InputFocus::finish(Status status, std::string_view error, Change change) {
    status_ = status;
    manner_ = Manner::polite;
    acknowledged_ = false;
    completed_at_ms_ = change.now_ms;
    last_error_ = error;
}

bool InputFocus::is_blur_suppressed(std::uint64_t now_ms) const {
    return blur_suppressed_until_ms_ && pause_lasts(*blur_suppressed_until_ms_, now_ms, blur_suppressed_ms);
}

Json InputFocus::to_json() const {
    constexpr std::array<std::string_view, 5> statuses{"idle", "recovering", "focused", "failed", "cancelled"};
    return Json::object({{"schemaVersion", "tarnivel_companion_input_focus_owner_v1"},
                         {"generation", generation_},
                         {"status", statuses[static_cast<std::size_t>(status_)]},
                         {"attempt", attempt_},
                         {"maxAttempts", most_attempts},
                         {"forceForeground", manner_ == Manner::forced},
                         {"rendererAcknowledged", acknowledged_},
                         {"blurSuppressedUntilMs", blur_suppressed_until_ms_},
                         {"startedAtMs", started_at_ms_},
                         {"focusedAtMs", focused_at_ms_},
                         {"completedAtMs", completed_at_ms_},
                         {"lastReason", last_change_.reason},
                         {"lastError", last_error_},
                         {"updatedAtMs", last_change_.at_ms}});
}

}
