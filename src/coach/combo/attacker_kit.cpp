/*
 * Adds what the attacker's runes and items do around each action of a combo. The constructor
 * settles which of them are present, and after_action then runs once an action is recorded,
 * changing the combat and recording further damage. Counters and flags last for the whole combo,
 * so one AttackerKit serves one combo and its actions must come in order. Keystone damage is also
 * gathered before resistances, for a mark that takes it later. At the end add_notes tells which
 * assumptions the result rests on.
 */
#include "coach/combo/attacker_kit.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t black_cleaver = 3071;
constexpr std::uint64_t conqueror = 8010, coup_de_grace = 8014, cut_down = 8017, electrocute = 8112,
                        sudden_impact = 8143, scorch = 8237;
constexpr int most_cleaver_stacks = 5;
constexpr double cleaver_share = 0.06;
constexpr int hits_for_electrocute = 3;

const Json& effect_of(std::uint64_t rune) { return combat_values()["runes"][std::to_string(rune)]["effect"]; }

std::optional<ComboCombat::ExecuteRune> execute_rune(const OwnState& attacker, std::uint64_t id) {
    if (!attacker.has_rune(id)) return {};
    const Json& effect = effect_of(id);
    const auto health = effect["EnemyHealthPercentageThreshold"].as_f64(),
               bonus = effect["BonusPercentDamage"].as_f64();
    // Half a rule is of no use: if either number is missing, the rune is left out.
    return health && bonus ? std::optional(ComboCombat::ExecuteRune{*health, *bonus}) : std::nullopt;
}

// From the first to the last level
double grown(double first, double gain, std::uint64_t level) {
    return first + gain * (static_cast<double>(level) - 1) / 17;
}

}

// Runes that the attacker lacks are written as empty. Without a target there is nowhere to keep
// them.
void read_execute_runes(ComboCombat& combat, const OwnState& attacker) {
    if (!combat.target) return;
    combat.target->coup_de_grace = execute_rune(attacker, coup_de_grace);
    combat.target->cut_down = execute_rune(attacker, cut_down);
}

AttackerKit::AttackerKit(const OwnState& own, const CarriedItems& carried, std::string_view champion,
                         const AttackerStats& stats)
    : items(own, carried, champion, stats),
      stats_(stats),
      has_black_cleaver_(carried.has(black_cleaver)),
      has_electrocute_(own.has_rune(electrocute)),
      has_scorch_(own.has_rune(scorch)),
      has_sudden_impact_(own.has_rune(sudden_impact)),
      champion_(champion) {
    // Relies on items being built already. An unknown reach counts as melee, except for LeBlanc.
    stacks_fast_ = items.reach() == Reach::melee || (items.reach() == Reach::unknown && champion != "leblanc");
    if (!own.has_rune(conqueror)) return;

    const Json& effect = effect_of(conqueror);
    const auto least = effect["MinAdaptivePerStack"].as_f64(), most = effect["MaxAdaptivePerStack"].as_f64(),
               stacks = effect["MaxStacks"].as_f64();
    // Values that make no sense leave conqueror_ empty, which switches the rune off for the whole
    // combo.
    if (!least || !most || !stacks || *least < 0 || *least > *most || *stacks < 1) return;
    const bool prefers_power = text_of(combat_values()["champions"][champion]["adaptiveDefault"]) == "ap";
    // The bonus goes to whichever is larger, ability power or bonus attack damage. When they are
    // equal, as with 0 and 0, the champion's default decides.
    conqueror_ = Conqueror{.per_stack = grown(*least, *most - *least, stats.level),
                           .most = static_cast<int>(std::round(*stacks)),
                           .gives_ability_power = stats.ability_power == stats.bonus_attack_damage
                                                      ? prefers_power
                                                      : stats.ability_power > stats.bonus_attack_damage};
}

// The order counts: the action's own record is read first, then come the extra, the champion's
// part, items and keystones. Each of these may record more, after which the last action would no
// longer be the one that set them off.
void AttackerKit::after_action(ComboCombat& combat, const ActionKind& action, const std::optional<OnHitExtra>& extra,
                               MarkedDamage* marked, const std::function<void()>& champions_part) {
    if (action.attack && action.hit && !combat.actions.empty()) combat.last_attack = combat.actions.size() - 1;
    if (!combat.actions.empty()) {
        const CombatAction& last = combat.actions.back();
        if (action.ability && action.hit && last.upper.total() > 0) {
            ++combat.damaging_abilities;
            // Only these spells count as sure to burn. The flag is never cleared, and it needs
            // expected damage, while counting a damaging ability needs only an upper value.
            const bool burns = champion_ == "annie" ? one_of(last.label, {"Q", "W"})
                                                    : champion_ == "garen" && last.label.starts_with("E第");
            combat.surely_burns |= burns && last.expected.total() > 0;
        }
        // The stack comes after the hit is recorded, so the hit that brings it gains nothing from
        // it, but the extra, items and keystones below do.
        if (has_black_cleaver_ && action.hit && (action.attack || action.ability) && last.upper.physical > 0)
            stack_black_cleaver(combat);
    }
    if (extra) {
        // Previewed before the extra is recorded, so that both amounts start from the same state
        // of the combat.
        if (marked) marked->expected += combat.preview_expected(extra->expected);
        if (marked) marked->upper += combat.preview_upper(extra->upper);
        combat.record(std::string(extra->label), extra->expected, extra->upper);
    }
    if (champions_part) champions_part();
    items.apply(combat, action, marked);
    if (action.hit && action.keystone_hits > 0) strike_with_keystones(combat, action, marked);
}

void AttackerKit::stack_black_cleaver(ComboCombat& combat) {
    if (combat.black_cleaver_stacks >= most_cleaver_stacks) return;
    const auto left = [](int stacks) { return 1 - cleaver_share * stacks; };
    // Stacks add up instead of multiplying, so the old share is divided out first. The second
    // stack multiplies by 0.88 / 0.94, which gives 0.88 in all, and five give 0.70. Other
    // reductions held in the same factor are kept.
    combat.weakening.armor *= left(combat.black_cleaver_stacks + 1) / left(combat.black_cleaver_stacks);
    ++combat.black_cleaver_stacks;
    cleaver_stacked_ = true;
}

void AttackerKit::strike_with_keystones(ComboCombat& combat, const ActionKind& action, MarkedDamage* marked) {
    // While a mark gathers damage, keystones go to it; otherwise they wait in keystone_damage
    // until somebody takes them.
    DamageParts& keystones = marked ? marked->keystones : keystone_damage;
    const auto strike = [&](const char* label, const DamageParts& damage) {
        combat.record(label, damage);
        return damage * combat.upper_amplifier;
    };
    // Needs a dash or stealth before the hit and strikes once in a combo. Being true damage, it
    // isn't added to the gathered keystones.
    if (has_sudden_impact_ && has_dashed_ && !sudden_impact_struck_) {
        strike("猛然冲击", true_damage(grown(20, 60, stats_.level)));
        has_dashed_ = false;
        sudden_impact_struck_ = true;
    }
    keystone_hits_ += action.keystone_hits;
    // One action may bring several hits and step over the exact number, for instance from 2 to 4,
    // hence at least and not equal.
    if (has_electrocute_ && !electrocute_struck_ && keystone_hits_ >= hits_for_electrocute) {
        const double by_attack = 0.1 * stats_.bonus_attack_damage, by_power = 0.05 * stats_.ability_power;
        const double damage = grown(70, 170, stats_.level) + by_attack + by_power;
        // Both shares are added, and the larger one decides the type. At level 18 with 100 bonus
        // attack damage and 60 ability power it is 240 + 10 + 3 = 253, physical. A tie is magic.
        keystones += strike("电刑", by_attack > by_power ? physical_damage(damage) : magic_damage(damage));
        electrocute_struck_ = true;
    }
    if (has_scorch_ && !scorch_struck_ && action.ability) {
        keystones += strike("焦灼", magic_damage(grown(20, 20, stats_.level)));
        scorch_struck_ = true;
    }
    // Comes last, so the action that brings the stacks doesn't profit from them; only later ones
    // do.
    if (conqueror_ && (action.ability || action.attack)) stack_conqueror(combat, action);
}

// The caller must have checked that conqueror_ is there. Abilities give 2 stacks, and so do
// attacks if stacks_fast_ is set; other attacks give 1.
void AttackerKit::stack_conqueror(ComboCombat& combat, const ActionKind& action) {
    constexpr double attack_damage_share = 0.6;
    if (!combat.target) return;
    conqueror_->stacks = std::min(conqueror_->stacks + (action.ability || stacks_fast_ ? 2 : 1), conqueror_->most);
    const double value = conqueror_->stacks * conqueror_->per_stack;
    // Starts from the stats at the combo's beginning, since value already covers all stacks.
    // Adding to the last result would count earlier stacks again.
    AttackerStats now = stats_;
    if (conqueror_->gives_ability_power) {
        combat.target->conqueror_ability_power = value;
        now.ability_power += value;
    } else {
        // 6 stacks of 2 are worth 12 ability power but only 7.2 attack damage, unless the combat
        // has parity, which gives the full 12.
        const double gained = combat.has_parity() ? value : attack_damage_share * value;
        combat.target->conqueror_attack_damage = gained;
        now.attack_damage += gained;
        now.bonus_attack_damage += gained;
    }
    items.set_stats(now);
}

void AttackerKit::add_notes(ComboCombat& combat) const {
    if (electrocute_struck_) combat.assume("电刑就绪且三次命中在3秒内");
    if (sudden_impact_struck_) combat.assume("猛然冲击就绪且突进后4秒内命中");
    if (scorch_struck_) combat.assume("焦灼就绪且延迟伤害结算");
    if (cleaver_stacked_) combat.assume("黑切按已算物理动作从零层叠加，需6秒内衔接");
    if (conqueror_ && conqueror_->stacks > 0) {
        combat.assume("征服者按零层起手及连招内命中叠层估算");
        combat.leave_out("征服者换算、先前层数及重复技能叠层时序待核验");
    }
    items.add_notes(combat);
}

}
