/*
 * Fills the metrics that rules read about health, mana and ready ultimates, and tells which health
 * bars a rule depends on. The player's own shares come from the match itself, while those of
 * allies and enemies come from the pass's receipt and are used only while it is fresh. What isn't
 * known is left out of the metrics instead of being set to zero, so a reader can tell the two
 * apart.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/json_optionals.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/conditions/metric_lanes.hpp"
#include "coach/reminders/conditions/rule_metrics.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "services/evidence/surely_seen.hpp"

namespace tarnivel::coach {

namespace {

// Turns 0.35 into 35. A ratio outside 0 to 1 is dropped, not clamped, since it can't be a real
// share.
std::optional<double> percent(const Json& ratio) {
    const auto value = ratio.as_f64();
    return value && *value >= 0 && *value <= 1 ? std::optional(*value * 100) : std::nullopt;
}

void set_percent(Json& metrics, std::string_view name, std::optional<double> share) {
    if (share) metrics.set(name, *share * 100);
}

void fill_allies(Json& metrics, const Json& allies) {
    bool is_reported = false;
    Json ready = Json::array();
    for (const MetricLane& lane : metric_lanes) {
        const Json& ally = allies[match_role_label(lane.role)];
        set_if_any(metrics, fmt::format("ally_{}_hp", lane.name), percent(ally["healthPct"]));
        set_if_any(metrics, fmt::format("ally_{}_mana", lane.name), percent(ally["resourcePct"]));
        const auto has_ultimate = ally["ultimateReady"].as_bool();
        // One known ultimate state is enough for the list to be written, so an empty list means
        // that none of the reported ones is ready, and no list means that nothing was reported.
        is_reported |= has_ultimate.has_value();
        if (has_ultimate == true) ready.push(match_role_label(lane.role));
    }
    if (is_reported) metrics.set("ally_ult_ready_roles", std::move(ready));
}

// An enemy's health bar, and whose it is
struct HealthBar {
    double percent = 0;
    const LivePlayer* enemy = nullptr;  // none when it can't be told
};

std::vector<HealthBar> enemy_health_observations(const Json& estimates, const LiveMatch& match) {
    std::vector<HealthBar> bars;
    for (const Json& estimate : estimates.items()) {
        const auto health = percent(estimate["hp_ratio"]);
        // An estimate without a confidence counts as 0.
        if (!health || estimate["team"].as_text() != "enemy" ||
            estimate["confidence"].as_f64().value_or(0) < evidence::surely_seen)
            continue;
        // A bar is kept even when the match has no player for it: it can still be the lowest,
        // though it belongs to no lane.
        bars.push_back({*health, match.player(other_team(match.own_team), tracked_champion_key(estimate))});
    }
    return bars;
}

void fill_enemies(Json& metrics, std::span<const HealthBar> bars) {
    // With a known enemy at 40 and an untold one at 25, `enemy_low_hp` is 25 and neither name nor
    // key is set. Of equal bars the first one counts.
    const auto lowest = std::ranges::min_element(bars, {}, &HealthBar::percent);
    if (lowest == bars.end()) return;
    metrics.set("enemy_low_hp", lowest->percent);
    if (const LivePlayer* enemy = lowest->enemy) {
        if (!enemy->champion_name.empty()) metrics.set("enemy_low_name", enemy->champion_name);
        metrics.set("enemy_low_key", enemy->champion);
    }
    for (const MetricLane& lane : metric_lanes) {
        // Should two bars belong to the same role, the earlier one in the estimates is used.
        const auto bar = std::ranges::find_if(
            bars, [&](const HealthBar& each) { return each.enemy && each.enemy->role == lane.role; });
        if (bar != bars.end()) metrics.set(fmt::format("enemy_{}_hp", lane.name), bar->percent);
    }
}

}

void fill_vitals_metrics(Json& metrics, const ReminderPass& pass) {
    constexpr std::uint64_t fresh_ms = 1500;
    // Set before the receipt is looked at, so the player's own values don't depend on its age.
    set_percent(metrics, "my_hp", pass.match.own.health_share());
    set_percent(metrics, "my_mana", pass.match.own.resource_share());

    const auto observed = pass.receipt["observedAtMs"].as_u64();
    // A receipt observed at 10000 ms still serves at 11500 and is ignored from 11501 on.
    if (!observed || pass.now_ms > *observed + fresh_ms) return;
    fill_allies(metrics, pass.receipt["championState"]["ally"]);
    const Json& estimates = pass.receipt["hero_health_estimates"];
    if (!estimates.empty()) fill_enemies(metrics, enemy_health_observations(estimates, pass.match));
}

// A rule can need bars in two ways, through its conditions or through placeholders in its text,
// and both are looked at. An allied lane condition on "home" needs no bars.
NeededBars needed_bars(const Json& rule) {
    constexpr std::string_view of_allies[] = {
        "ally_top_hp",   "ally_jungle_hp",   "ally_mid_hp",   "ally_adc_hp",   "ally_support_hp",   "ally_ult_ready",
        "ally_top_mana", "ally_jungle_mana", "ally_mid_mana", "ally_adc_mana", "ally_support_mana",
    };
    constexpr std::string_view of_enemies[] = {"enemy_low_hp", "enemy_low_name", "enemy_top_hp",    "enemy_jungle_hp",
                                               "enemy_mid_hp", "enemy_adc_hp",   "enemy_support_hp"};
    const auto names = placeholders_in(text_of(rule["text"]));
    const bool asks_of_allies = std::ranges::any_of(rule["conditions"].items(), [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::ally_lane_state && text_of(condition["metric"]) != "home";
    });
    return {.allies = asks_of_allies || std::ranges::find_first_of(names, of_allies) != names.end(),
            .enemies = has_condition(rule, {ConditionKind::enemy_vitals}) ||
                       std::ranges::find_first_of(names, of_enemies) != names.end()};
}

}
