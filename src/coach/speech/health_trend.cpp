/*
 * Keeps recent health samples of one game and adds up the drops between neighbours to tell a calm
 * moment from a burst of damage. With 2000 full health, a living player is calm below 100 lost in
 * 6 s, and in a burst from 160 lost in 2 s.
 */
#include "coach/speech/health_trend.hpp"
#include <cmath>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t kept_ms = 8000, calm_ms = 6000, burst_ms = 2000;
constexpr double calm_share = 0.05, burst_share = 0.08;  // of the full health

std::uint64_t before(std::uint64_t now, std::uint64_t span) { return now > span ? now - span : 0; }

double drop(std::optional<double> earlier, std::optional<double> later) {
    return earlier && later && *earlier > *later ? *earlier - *later : 0;
}

}

void HealthTrend::add_health_sample(std::string_view key, std::uint64_t now_ms, std::optional<double> health,
                                    std::optional<double> max_health) {
    // A new key also clears the dead state, so that state has to be set after the first sample of
    // a game.
    if (key != key_) {
        *this = {};
        key_ = key;
    }
    if (!samples_.empty() && samples_.back().at_ms >= now_ms) return;
    if (health && !(std::isfinite(*health) && *health >= 0)) health.reset();
    if (max_health && !(std::isfinite(*max_health) && *max_health > 0)) max_health.reset();
    samples_.push_back({now_ms, health, max_health});
    while (samples_.size() >= 2 && samples_[1].at_ms < before(now_ms, kept_ms)) samples_.pop_front();
}

// Healing doesn't offset losses: samples of 500, 400, 450 and 430 give 100 + 0 + 20 = 120. A
// sample without health adds nothing on either side of it.
double HealthTrend::health_lost_within(std::uint64_t now_ms, std::uint64_t window_ms) const {
    double lost = 0;
    for (std::size_t i = 1; i < samples_.size(); ++i)
        if (samples_[i].at_ms > before(now_ms, window_ms) && samples_[i].at_ms <= now_ms)
            lost += drop(samples_[i - 1].health, samples_[i].health);
    return lost;
}

bool HealthTrend::is_dead() const { return is_dead_.value_or(!samples_.empty() && samples_.back().health == 0.0); }

bool HealthTrend::health_trend_is_steady(std::uint64_t now_ms) const {
    if (samples_.empty()) return false;
    if (is_dead()) return true;
    const HealthSample& last = samples_.back();
    return last.health && last.max_health && health_lost_within(now_ms, calm_ms) < calm_share * *last.max_health;
}

bool HealthTrend::health_trend_in_burst(std::uint64_t now_ms) const {
    if (samples_.empty() || !samples_.back().health || !samples_.back().max_health) return false;
    // The sample that brings death still belongs to the burst; the next one at 0 shows no drop,
    // which ends it.
    const bool has_just_died = samples_.size() > 1 && drop(samples_.end()[-2].health, samples_.back().health) > 1;
    if (is_dead() && !has_just_died) return false;
    return health_lost_within(now_ms, burst_ms) >= burst_share * *samples_.back().max_health;
}

}
