/*
 * Keeps used keys, the count and the pause in step while a request goes from try_admit through
 * mark_sent to finish or rollback.
 */
#include "coach/backend/strategic_gate.hpp"
#include "base/core/numbers.hpp"

namespace tarnivel::coach {

StrategicGate::Answer StrategicGate::try_admit(std::string_view key, std::uint64_t now_ms) {
    constexpr std::uint64_t pause_ms = 90'000;
    constexpr std::uint32_t most = 6;
    if (in_flight_) return Answer::busy;
    if (admitted_ >= most) return Answer::limit;
    if (last_start_ms_ != 0 && !has_passed(last_start_ms_, now_ms, pause_ms)) return Answer::cooldown;
    // Must stay the last check, because emplace already uses up the key: a refusal above leaves it
    // free for later.
    if (!used_keys_.emplace(key).second) return Answer::duplicate;
    current_key_ = key;
    in_flight_ = true;
    is_sent_ = false;
    // The former start is kept so that rollback can undo the pause as well.
    start_before_ms_ = std::exchange(last_start_ms_, now_ms);
    ++admitted_;
    return Answer::admitted;
}

void StrategicGate::mark_sent(std::string_view key) {
    if (is_current(key)) is_sent_ = true;
}

void StrategicGate::finish(std::string_view key, Outcome outcome) {
    if (outcome == Outcome::withdrawn) forget(key);
    if (outcome != Outcome::used) give_back_place();
    in_flight_ = false;
}

void StrategicGate::rollback(std::string_view key) {
    if (!is_current(key)) return;
    // Once sent, the request keeps its key, place and pause, and only the way for the next one is
    // cleared.
    if (!is_sent_) {
        forget(key);
        give_back_place();
        last_start_ms_ = start_before_ms_;
    }
    in_flight_ = false;
}

void StrategicGate::forget(std::string_view key) {
    if (const auto used = used_keys_.find(key); used != used_keys_.end()) used_keys_.erase(used);
}

void StrategicGate::give_back_place() {
    if (admitted_ > 0) --admitted_;
}

}
