#pragma once
#include <cstdint>
#include <optional>

namespace tarnivel::telemetry {

// Lets one sample pass each second of the clock, and never two of the same moment of the game.
class SampleGate {
public:
    bool admit(std::uint64_t now_ms, double game_time);

private:
    std::optional<std::uint64_t> due_ms_, last_ms_;
    std::optional<double> game_time_;
};

}
