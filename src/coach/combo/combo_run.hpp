#pragma once
#include <cmath>
#include <optional>
#include <string_view>
#include "coach/combo/attacker_kit.hpp"
#include "coach/combo/combo_fight.hpp"
#include "coach/combo/critical_strikes.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

// One run of a combo, as the simulations and the champions' rules see it.
class ComboRun {
public:
    // Without a scenario nobody follows the target's health.
    ComboRun(const ComboFight& of, const ComboScenario* in);

    // A rule that lacks a value it can't do without ends the run without a result. The rest of the action may still
    // run; nobody sees it.
    void fail() { has_failed_ = true; }
    bool has_failed() const { return has_failed_; }
    double need(std::optional<double> value) {
        if (!value || !std::isfinite(*value) || *value < 0) fail();
        return value.value_or(0);
    }

    void begin_action(std::size_t position);
    void gain_attack_damage(double amount);  // for the rest of the combo
    bool misses_now() const { return scenario && scenario->misses(combat.position); }
    const OwnState& own() const { return fight.own; }
    std::optional<std::uint64_t> rank(std::string_view slot) const { return own().rank(slot); }
    // The damage factor of an attack now, on a target whose health is followed
    std::optional<double> crit_factor() const {
        return crits.factor(*scenario, combat.profile.target.has_randuins_omen);
    }

    // The item actions
    void use_item(std::uint64_t slot, std::string_view note, MarkedDamage* marked = nullptr);

    const ComboFight& fight;
    const ComboScenario* const scenario;
    const CarriedItems carried;
    const bool has_ignite;
    ComboCombat combat;
    CriticalStrikes crits;
    SelfStats self;
    AttackerKit kit;
    CasterStats stats;  // of this action, with what the combo has added

private:
    double gained_attack_damage_ = 0;
    bool has_failed_ = false;
};

}
