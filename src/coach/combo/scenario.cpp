/*
 * Builds the scenarios in which a combo is reckoned and searches for the health up to which it
 * kills. A scenario starts out plain, with a target's health alone; condition keys then set bits
 * in it, and a list of missed actions can be put beside them. The search knows nothing of combos:
 * it calls a function from health to damage, which ScenarioDamage can wrap to remember its
 * answers.
 */
#include "coach/combo/scenario.hpp"
#include <algorithm>
#include <array>
#include <cmath>

namespace tarnivel::coach {

namespace {

// In the order of the enum Condition, since the place of a name here becomes the bit that has()
// reads. A name added to one list alone would shift the meaning of those after it.
constexpr std::array<std::string_view, condition_count> condition_keys = {
    "critical",
    "isolated",
    "max_distance",
    "out_of_sight",
    "charged",
    "prior_stacks",
    "sweet_spot",
    "q_prior_stacks",
    "w_pull",
    "r_prior_stacks",
    "w_charge",
    "e_empowered",
    "r_full_bounces",
    "r_rebounds",
    "e_wall",
    "r_full_storm",
    "darkin_form",
    "e_five_dodges",
    "blue_card",
    "red_card",
    "r_seven_spheres",
    "e_aftershock",
    "r_six_ticks",
    "one_dagger",
    "two_daggers",
    "r_edge",
    "vladimir_empowered_q",
    "vladimir_full_e",
    "q_evolved",
    "swain_five_bolts",
    "thresh_first_charged",
    "camille_q2_ramped",
    "camille_w_outer",
    "fiora_vitals",
    "sett_right_first",
    "sett_w_center",
    "sett_w_full_grit",
    "illaoi_one_tentacle",
    "urgot_one_leg",
    "urgot_w_full",
    "zoe_w_shard",
    "gnar_r_wall",
    "jayce_q_gate",
    "jayce_full_aura",
};

constexpr int samples = 40;
constexpr int closer_looks = 12;

}

ComboScenario new_combo_scenario(double target_health) { return {.target_health = target_health}; }

void apply_scenario_condition(ComboScenario& scenario, std::string_view key) {
    const auto set = [&](std::string_view name) {
        const auto found = std::ranges::find(condition_keys, name);
        if (found != condition_keys.end())
            scenario.conditions.set(static_cast<std::size_t>(found - condition_keys.begin()));
    };
    // This key has no bit of its own and stands for two that do.
    if (key == "q_evolved_isolated") {
        set("isolated");
        return set("q_evolved");
    }
    if (key == "sett_w_full_grit") set("sett_w_center");
    set(key);
}

std::vector<bool> slot_missed_list(std::span<const std::string> actions, std::string_view slot,
                                   std::string_view champion) {
    std::vector<bool> missed(actions.size());
    // For Akali's R this starts as false, so her first R stays a hit and turns it true for the
    // next: R, Q, R gives false, false, true. For others each cast of the slot is marked.
    bool spared = champion != "akali" || slot != "R";
    for (std::size_t i = 0; i < actions.size(); ++i) {
        if (actions[i] != slot) continue;
        missed[i] = spared;
        spared = true;
    }
    return missed;
}

KillLine find_kill_line(double range, double margin, const DamageAtHealth& damage_at) {
    const auto is_positive = [](double value) { return std::isfinite(value) && value > 0; };
    if (!is_positive(range) || !is_positive(margin)) return {};
    const auto kills = [&](double health) -> std::optional<bool> {
        const auto damage = damage_at(health);
        if (!damage || !std::isfinite(*damage) || *damage < 0) return {};
        return *damage >= margin * health;
    };

    // The length of the unbroken run of kills from the lowest sample up. With kills at samples 1
    // to 20 and again at 25 it stays 20, and sample 25 sets kills_above.
    int leading = 0;
    bool kills_above = false;
    for (int i = 1; i <= samples; ++i) {
        const auto kill = kills(i * range / samples);
        if (!kill) return {};
        if (*kill && leading == i - 1) leading = i;
        kills_above |= *kill && leading < i;
    }
    if (leading == 0) return {.status = KillLine::Status::none};
    if (leading == samples) return {range, 1, KillLine::Status::found};

    double low = leading * range / samples;
    double high = (leading + 1) * range / samples;
    // The low end is a kill and the high end isn't, and each halving keeps it so. Over a range of
    // 2000 the gap shrinks from 50 to about 0.012. Low is what gets returned, so the answer is a
    // health that was itself found to be a kill.
    for (int i = 0; i < closer_looks; ++i) {
        const double middle = (low + high) * 0.5;
        const auto kill = kills(middle);
        if (!kill) return {};
        (*kill ? low : high) = middle;
    }
    return {low, low / range, kills_above ? KillLine::Status::not_alone : KillLine::Status::found};
}

std::optional<double> ScenarioDamage::operator()(double health) {
    const auto [known, is_new] = known_.try_emplace(health);
    // An evaluation without a result is kept as well and not tried again.
    if (is_new) known->second = evaluate_(health);
    return known->second;
}

}
