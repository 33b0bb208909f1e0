#include "services/telemetry/calibration/sample_gate.hpp"
#include <cmath>

namespace tarnivel::telemetry {

bool SampleGate::admit(std::uint64_t now_ms, double game_time) {
    constexpr std::uint64_t period_ms = 1000, early_ms = 50;
    if (!std::isfinite(game_time) || game_time < 0) return false;
    if (last_ms_ && now_ms < *last_ms_) due_ms_.reset();  // the clock was set back
    last_ms_ = now_ms;
    if (game_time_ == game_time) return false;
    const std::uint64_t reached_ms = now_ms + early_ms;
    if (due_ms_ && reached_ms < *due_ms_) return false;

    // The beat stays the same, however late a sample comes.
    due_ms_ = due_ms_ ? *due_ms_ + period_ms * ((reached_ms - *due_ms_) / period_ms + 1) : now_ms + period_ms;
    game_time_ = game_time;
    return true;
}

}
