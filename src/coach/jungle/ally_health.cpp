#include "coach/jungle/ally_health.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr double low_health = 0.4, very_low_health = 0.3;
constexpr double fast_drop = 0.22, very_fast_drop = 0.3;

std::optional<double> living_health(const Json& ally) {
    const Json* dead = first_member(ally, {"dead", "isDead"});
    const double health = json_first_number({ally["healthPct"], ally["health_pct"]}).value_or(0);
    if ((dead && dead->as_bool() == true) || !std::isfinite(health) || health <= 0) return {};
    return std::min(health, 1.0);
}

std::optional<AllyHealthAlert> alert_for(const AllyHealthSample& current, std::span<const AllyHealthSample> history,
                                         std::string_view lane) {
    double peak = current.health;
    for (const AllyHealthSample& sample : history)
        if (sample.role == current.role && sample.observed_at_ms + health_drop_window_ms >= current.observed_at_ms)
            peak = std::max(peak, sample.health);
    const double drop = peak - current.health;
    const bool is_low = current.health <= low_health, is_dropping = drop >= fast_drop;
    if (!is_low && !is_dropping) return {};
    return AllyHealthAlert{.lane = lane,
                           .role = current.role,
                           .source = !is_low       ? "recent_health_drop"
                                     : is_dropping ? "low_health_and_recent_drop"
                                                   : "low_health",
                           .health_pct = current.health,
                           .drop_pct = drop,
                           .strong = drop >= very_fast_drop || current.health <= very_low_health};
}

}

double alert_score(const AllyHealthAlert& alert) {
    return 100 * std::max(low_health - alert.health_pct, 0.0) + 120 * alert.drop_pct + (alert.strong ? 20 : 0);
}

std::optional<AllyHealthAlert> update_ally_health(std::vector<AllyHealthSample>& history, std::string_view lane,
                                                  const Json& champions, std::uint64_t now_ms) {
    constexpr std::uint64_t kept_ms = 8000;
    // Samples from the future are those of a clock that was set back.
    std::erase_if(history, [&](const AllyHealthSample& sample) {
        return sample.observed_at_ms > now_ms || now_ms - sample.observed_at_ms > kept_ms;
    });
    std::optional<AllyHealthAlert> worst;
    for (std::string_view role : lane_role_codes(lane)) {
        const auto health = living_health(champions["ally"][role]);
        if (!health) continue;
        history.push_back({role, now_ms, *health});
        const auto alert = alert_for(history.back(), history, lane);
        if (alert && (!worst || alert_score(*alert) > alert_score(*worst))) worst = alert;
    }
    return worst;
}

}
