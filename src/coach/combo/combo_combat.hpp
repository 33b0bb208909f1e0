#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/game/combat_stats.hpp"
#include "coach/combo/attacker.hpp"
#include "coach/combo/damage_parts.hpp"
#include "coach/combo/scenario.hpp"

namespace tarnivel::coach {

struct MitigationProfile {
    std::optional<Penetration> armor, magic;  // of the attacker
    TargetDefenses target;
};

// What weakens the target, as it stands at one moment
struct Weakening {
    double armor = 1;               // factors of its resistances
    double magic_resist = 1;        // for the damage to expect
    double upper_magic_resist = 1;  // and for the most there can be
    double penetration = 0;         // flat, beside the attacker's own
    double upper_penetration = 0;
};

struct CombatAction {
    enum class Timing : std::uint8_t { at_once, after_the_combo, after_the_mark };

    std::string label;
    DamageParts expected, upper;       // before resistances
    std::optional<DamageParts> dealt;  // to the target whose health is followed, after them
    std::uint64_t order = 0;           // among those dealt
    std::optional<double> missing_health_scale;
    Weakening weakening;         // when it was recorded
    std::uint64_t position = 0;  // of the combo's action that it belongs to
    double conqueror_attack_damage = 0, conqueror_ability_power = 0;
    bool coup_de_grace = false;
    Timing timing = Timing::at_once;
};

// Everything that happens in a combo, in order. Each action has the damage to expect and the most there can be. When
// the target's health is followed, every action lowers it, and both are the same but for what stays unknown.
class ComboCombat {
public:
    explicit ComboCombat(const MitigationProfile& of) : profile(of) {}

    // Follows the target's health from now on; false when it can't.
    bool track(const ComboScenario& scenario, const CarriedItems& items, bool is_zed);
    bool is_tracked() const { return target.has_value(); }
    bool has_parity() const { return target && target->scenario.reference_parity; }
    bool is(Condition condition) const { return target && target->scenario.has(condition); }
    double target_health() const;  // now, as far as it's known
    double missing_health_share() const;
    bool target_lives() const { return target && target->health > 0; }

    // The one way in which damage comes in. What it dealt, unless it waits or nobody follows the target's health.
    std::optional<DamageParts> record(std::string label, const DamageParts& expected, const DamageParts& upper);
    std::optional<DamageParts> record(std::string label, const DamageParts& damage) {
        return record(std::move(label), damage, damage);
    }
    // Each false when something that counts couldn't be dealt
    bool apply_deferred();
    bool detonate_death_mark();
    bool apply_held_by_mark();

    std::optional<DamageParts> mitigated(const DamageParts& raw, double armor, double magic_resist,
                                         double more_penetration) const;
    // With what weakens the target now; nothing for what can't be mitigated
    DamageParts preview_expected(const DamageParts& raw) const;
    DamageParts preview_upper(const DamageParts& raw) const;
    void deal_current_health_share(double share);  // of a target whose health nobody follows
    double more_penetration() const { return target ? weakening.penetration : weakening.upper_penetration; }

    // What the answer says beside the damage. The texts of the first two last for ever, or as long as the profile.
    void assume(std::string_view text) { assumptions.push_back(text); }
    void assume_once(std::string_view text);
    void require(std::string_view text) { conditions.push_back(text); }
    void require_first(std::string_view text) { conditions.insert(conditions.begin(), text); }
    void require_once(std::string_view text);
    void leave_out(std::string_view text);  // what isn't counted or verified, each once
    void adjust(std::string_view what, double value) { adjusted.emplace_back(what, value); }

    struct ExecuteRune {
        double health_share = 0;
        double bonus = 0;
    };
    struct Target {
        ComboScenario scenario;
        double health = 0;
        DamageParts dealt;
        std::uint64_t applied = 0;
        std::optional<ExecuteRune> coup_de_grace, cut_down;
        double conqueror_attack_damage = 0, conqueror_ability_power = 0;
        bool has_shadowflame = false, has_collector = false;
        bool holds_electrocute = false;  // until Zed's mark has burst
        bool is_zed = false;
    };
    struct DeathMark {
        double base = 0;
        double ratio = 0;
        std::size_t first = 0;  // action inside the mark
    };

    struct SpiritReturn {  // of Yone, who then deals a part of what he has dealt since
        std::size_t first = 0;
        double ratio = 0;
    };

    MitigationProfile profile;
    std::optional<Target> target;
    std::optional<DeathMark> death_mark;
    std::optional<SpiritReturn> spirit_return;
    std::vector<CombatAction> actions;
    std::vector<std::string> left_out;
    std::vector<std::string_view> assumptions, conditions;
    std::vector<std::pair<std::string_view, double>> adjusted;
    DamageParts expected_total, upper_total;  // before resistances
    Weakening weakening;
    double amplifier = 1, upper_amplifier = 1;
    double untracked_damage = 0;  // after resistances
    std::uint64_t position = 0;   // of the combo's action that runs now
    std::optional<std::size_t> last_attack;
    std::uint64_t damaging_abilities = 0;
    bool has_failed = false;    // some damage was none, or couldn't be mitigated
    bool surely_burns = false;  // an ability has hit that sets the target on fire for sure
    int black_cleaver_stacks = 0;

private:
    std::optional<DamageParts> apply(std::size_t index);
    bool apply_all(CombatAction::Timing timing);
    void execute_with_collector(std::size_t index);
};

}
