#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel::coach {

// The player's health during the last seconds: a long explanation begins in a calm moment only, and breaks off in a
// fight.
class HealthTrend {
public:
    // One tick of the game with this key; a sample that isn't newer than the last one is ignored.
    void add_health_sample(std::string_view key, std::uint64_t now_ms, std::optional<double> health,
                           std::optional<double> max_health);
    void set_health_dead_state(std::optional<bool> is_dead) { is_dead_ = is_dead; }

    double health_lost_within(std::uint64_t now_ms, std::uint64_t window_ms) const;
    bool health_trend_is_steady(std::uint64_t now_ms) const;
    bool health_trend_in_burst(std::uint64_t now_ms) const;

private:
    struct HealthSample {
        std::uint64_t at_ms = 0;
        std::optional<double> health, max_health;
    };
    bool is_dead() const;

    std::string key_;
    std::deque<HealthSample> samples_;  // of eight seconds, and the one before them
    std::optional<bool> is_dead_;
};

}
