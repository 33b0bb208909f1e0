/*
 * Works out what carried items add to a combo, as an expected amount and an upper bound. The
 * apply_ functions set combat-wide factors when the combo begins; then ItemEffects::apply runs for
 * one action after another, and the prime_ methods arm effects that a later attack spends. Flags
 * and counters in ItemEffects carry cooldowns and stacks between actions, and add_notes turns them
 * into assumptions, requirements and omissions at the end. When the target's health is tracked,
 * effects are decided by the state of the fight; otherwise uncertain ones raise just the upper
 * bound.
 */
#include "coach/combo/item_effects.hpp"
#include <algorithm>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t titanic_hydra = 3748, guinsoos_rageblade = 3124, nashors_tooth = 3115, wits_end = 3091,
                        lich_bane = 3100, trinity_force = 3078, sheen = 3057, iceborn_gauntlet = 6662,
                        essence_reaver = 3508, statikk_shiv = 3087, rapid_firecannon = 3094, stormrazor = 3095,
                        newer_stormrazor = 3097, voltaic_cyclosword = 6699, umbral_glaive = 3179, ruined_king = 3153,
                        kraken_slayer = 6672, hextech_alternator = 3145, ludens = 6655, eclipse = 6692,
                        lord_dominiks = 3036, riftmaker = 4633, liandrys = 6653;
constexpr std::uint64_t actions_between_spellblades = 3;
constexpr double umbral_lethality = 18;
constexpr double steelcaps_share = 0.1;

}

// Records what one action sets off. Where only the target's health, or time, decides whether something happens, it
// counts for sure only when that is followed.
struct ItemEffects::Recorder {
    ComboCombat& combat;
    const ActionKind& action;
    MarkedDamage* marked;

    void sure(std::string_view label, const DamageParts& damage) { add(label, damage, damage); }
    void possible(std::string_view label, const DamageParts& damage) {
        add(label, combat.is_tracked() ? damage : DamageParts(), damage);
    }
    void add(std::string_view label, const DamageParts& expected, const DamageParts& upper) {
        // The mark's share is previewed before the hit is recorded, so it is reckoned on the
        // combat as this hit finds it.
        if (marked) marked->expected += combat.preview_expected(expected);
        if (marked) marked->upper += combat.preview_upper(upper);
        combat.record(std::string(label), expected, upper);
    }
};

// A maximum health of zero or less is stored as unknown, so Titanic Hydra is reported as left out
// instead of adding zero damage.
ItemEffects::ItemEffects(const OwnState& own, const CarriedItems& items, std::string_view champion,
                         const AttackerStats& stats)
    : items_(items),
      stats_(stats),
      reach_(reach_of(attack_range(own, champion))),
      crit_chance_(own.crit_chance),
      lethality_(own.lethality),
      maximum_health_(own.max_health > 0.0 ? own.max_health : std::nullopt) {}

void ItemEffects::prime_titanic_hydra() {
    // A second use before an attack has spent the first adds no damage. It is just remembered for
    // add_notes.
    titanic_was_primed_twice_ |= titanic_is_primed_;
    titanic_is_primed_ = true;
}

bool ItemEffects::has_stormrazor() const { return has(stormrazor) || has(newer_stormrazor); }

void ItemEffects::apply(ComboCombat& combat, const ActionKind& action, MarkedDamage* marked) {
    // The order below matters: discharge can change the combat's penetration, and Blade of the
    // Ruined King and Kraken Slayer then read the target's health after the earlier effects were
    // recorded.
    Recorder record{combat, action, marked};
    if (action.attack) {
        if (has(titanic_hydra)) strike_with_titanic_hydra(record);
        if (has(guinsoos_rageblade)) {
            record.sure("鬼索的狂暴之刃", magic_damage(30));
            rageblade_struck_ = true;
        }
        if (has(nashors_tooth)) record.sure("纳什之牙", magic_damage(15 + 0.15 * stats_.ability_power));
        if (has(wits_end)) record.sure("智慧末刃", magic_damage(45));
        strike_with_spellblade(record);
    }
    // An ability discharges only with the cyclosword carried, but then it also sets off the other
    // charged items, as they share one charge.
    if (action.hit && (action.attack || (action.ability && has(voltaic_cyclosword)))) discharge(record);
    if (action.attack) {
        if (action.hit && has(umbral_glaive)) strike_from_the_dark(record);
        if (has(ruined_king)) strike_with_ruined_king(record);
        if (has(kraken_slayer)) strike_with_kraken_slayer(record);
    }
    // The attack effects above that don't test hit run for any attack action; what follows needs a
    // hit.
    if (!action.hit) return;
    // The item is tested before the exchange, so the flag is set only when the item is carried and
    // strikes. From then on it blocks a second strike in this combo.
    if (has(hextech_alternator) && !std::exchange(alternator_struck_, true))
        record.sure("海克斯科技发电机", magic_damage(65));
    if (action.ability && has(ludens) && !std::exchange(ludens_struck_, true))
        record.sure("卢登的回声", magic_damage(150 + 0.1 * stats_.ability_power));
    if ((action.attack || action.ability) && has(eclipse)) strike_with_eclipse(record);
}

void ItemEffects::strike_with_titanic_hydra(Recorder& record) {
    if (!maximum_health_) return;
    // A ranged attacker's deals half. Who is neither for sure is expected to be one, and a melee at most.
    const double expected = reach_ == Reach::melee ? 1 : 0.5, upper = by_reach(1, 0.5);
    const auto strike = [&](std::string_view label, double share) {
        record.add(label, physical_damage(share * *maximum_health_ * expected),
                   physical_damage(share * *maximum_health_ * upper));
    };
    // The use is spent by the first attack after it, and adds to that attack's cleave instead of
    // replacing it.
    if (std::exchange(titanic_is_primed_, false)) {
        strike("巨型九头蛇主动", 0.04);
        titanic_was_used_ = true;
    }
    strike("巨型九头蛇裂地", 0.01);
    titanic_cleaved_ = true;
}

void ItemEffects::strike_with_spellblade(Recorder& record) {
    // The priming is spent even when the spacing check below refuses the strike, so another
    // ability must prime the next one.
    if (!std::exchange(spellblade_is_primed_, false)) return;
    const std::uint64_t position = record.combat.position;
    // Untracked combos aren't refused here; their repeated strikes count toward the upper bound
    // alone, through is_sure below.
    if (record.combat.is_tracked() && spellblade_struck_ &&
        position < spellblade_position_ + actions_between_spellblades)
        return;

    struct Blade {
        std::string_view label;
        DamageParts expected, upper;
    };
    // The spellblades scale with attack damage without its bonus part. The floor of 0 guards
    // against stats whose bonus exceeds the total.
    const double own = std::max(stats_.attack_damage - stats_.bonus_attack_damage, 0.0);
    std::vector<Blade> blades;
    const auto add = [&](std::uint64_t id, std::string_view label, const DamageParts& damage) {
        if (has(id)) blades.push_back({label, damage, damage});
    };
    add(lich_bane, "巫妖之祸", magic_damage(0.75 * own + 0.45 * stats_.ability_power));
    add(trinity_force, "三相之力", physical_damage(2 * own));
    add(sheen, "耀光", physical_damage(own));
    add(iceborn_gauntlet, "冰脉护手", physical_damage(1.5 * own));
    if (has(essence_reaver)) {
        // An unknown critical chance is taken as 0% for the expected damage and 100% for the upper
        // bound: with 100 own attack damage that is 125 and 175. A known chance gives the same
        // value for both.
        const double sure = 1.25 * own;
        blades.push_back({"夺萃之镰", physical_damage(sure + 50 * crit_chance_.value_or(0)),
                          physical_damage(sure + 50 * crit_chance_.value_or(1))});
        crit_chance_was_missed_ |= !crit_chance_;
    }
    if (blades.empty()) return;
    had_several_spellblades_ |= blades.size() > 1;

    // Blades are compared after the target's resistances, because a physical one may lose more
    // than a magic one. If the preview comes to nothing, the raw damage decides.
    const auto strength = [&](const Blade& blade) {
        const DamageParts seen = record.combat.preview_upper(blade.upper);
        const DamageParts& known = seen.total() > 0 ? seen : blade.upper;
        return known.physical + known.magic;
    };
    const Blade* strongest = &blades.front();
    // Only one blade strikes. On a tie the one added later wins.
    for (const Blade& blade : blades)
        if (strength(blade) >= strength(*strongest)) strongest = &blade;
    // The first strike is taken as ready. In an untracked combo a later one depends on time nobody
    // measures, so its expected damage is zero.
    const bool is_sure = record.combat.is_tracked() || !spellblade_struck_;
    record.add(strongest->label, is_sure ? strongest->expected : DamageParts(), strongest->upper);
    spellblade_struck_ = true;
    spellblade_position_ = position;
}

// All that move with their owner share one charge.
void ItemEffects::discharge(Recorder& record) {
    const bool has_any = has(statikk_shiv) || has(rapid_firecannon) || has_stormrazor() || has(voltaic_cyclosword);
    // Tracked combos discharge once. Untracked ones may do so on each fitting action, but
    // possible() then adds to the upper bound alone.
    if (!has_any || (record.combat.is_tracked() && has_discharged_)) return;
    has_discharged_ = true;
    if (has(statikk_shiv)) record.possible("斯塔缇克电刃", magic_damage(60));
    if (has(rapid_firecannon)) record.possible("疾射火炮", magic_damage(40));
    if (has_stormrazor() && !record.combat.has_parity()) record.possible("岚切", magic_damage(100));
    if (!has(voltaic_cyclosword)) return;
    // Without tracking the current health is unknown, so the profile's health serves as its
    // ceiling: 2000 gives a melee attacker at most 180.
    const double health =
        record.combat.is_tracked() ? record.combat.target_health() : record.combat.profile.target.health;
    record.possible("电震涡流剑", physical_damage(by_reach(0.09, 0.07) * health));
    // Set after the strike is recorded, so it helps what follows and not the discharge itself. For
    // untracked combos apply_voltaic_lethality sets the upper value beforehand.
    if (record.combat.is_tracked()) record.combat.weakening.penetration = by_reach(15, 12);
}

void ItemEffects::strike_from_the_dark(Recorder& record) {
    ComboCombat& combat = record.combat;
    // Counted before the checks, so that add_notes can tell that an attack hit even when lethality
    // is unknown or too low.
    const bool is_first = glaive_checks_++ == 0;
    if (!lethality_ || *lethality_ < umbral_lethality) return;
    // When tracked, just the first attack that hits can qualify, and only if the attacker began
    // out of sight.
    if (combat.is_tracked() && (!is_first || !combat.is(Condition::out_of_sight))) return;
    // With 18 lethality and no further penetration this is 50 + 27 = 77 true damage.
    record.possible("黯影阔剑", true_damage(50 + 1.5 * (*lethality_ + combat.more_penetration())));
}

void ItemEffects::strike_with_ruined_king(Recorder& record) {
    // With unknown reach the recorded hit takes the melee 9%, as a bound, while the share passed
    // on in the next call takes the ranged 6%.
    record.possible("破败王者之刃", physical_damage(by_reach(0.09, 0.06) * record.combat.target_health()));
    record.combat.deal_current_health_share(reach_ == Reach::melee ? 0.09 : 0.06);
    ruined_king_struck_ = true;
}

void ItemEffects::strike_with_kraken_slayer(Recorder& record) {
    constexpr double more_on_no_health = 0.75;
    // The count starts at zero for a combo and returns to zero after a strike, so the third, sixth
    // and ninth attacks trigger it.
    if (++attacks_ < 3) return;
    attacks_ = 0;
    kraken_struck_ = true;
    // Stays at 150 up to level 8 and grows by 5 a level to 200 at level 18.
    const double base = 150 + 5 * std::max(static_cast<double>(stats_.level) - 8, 0.0);
    const double melee = reach_ == Reach::melee ? base : base * 0.8, upper = by_reach(base, base * 0.8);
    if (record.combat.is_tracked()) {
        record.sure("海妖杀手",
                    physical_damage(melee * (1 + more_on_no_health * record.combat.missing_health_share())));
    } else {
        // At level 18 a melee attacker gets 200 expected, as if the target had lost no health, and
        // 350 at most, as if it had lost nearly all.
        record.add("海妖杀手", physical_damage(melee), physical_damage(upper * (1 + more_on_no_health)));
    }
}

void ItemEffects::strike_with_eclipse(Recorder& record) {
    // The second hit of the combo sets it off, once. Hits after that are no longer counted.
    if (eclipse_struck_ || ++eclipse_hits_ < 2) return;
    eclipse_struck_ = true;
    record.possible("星蚀", physical_damage(by_reach(0.08, 0.05) * record.combat.profile.target.health));
}

void ItemEffects::add_notes(ComboCombat& combat) const {
    if (titanic_cleaved_) combat.assume("巨九按自身当前最大生命计算普攻命中特效");
    if (titanic_was_used_) combat.assume("巨九主动就绪且后续普攻命中");
    // Still primed at the end means that no attack came to spend the use.
    if (titanic_is_primed_) combat.leave_out("巨九主动需要后续普攻");
    if (titanic_was_primed_twice_) combat.leave_out("巨九主动重复施放");
    if (has(titanic_hydra) && !maximum_health_) combat.leave_out("巨九所需自身最大生命");
    if (titanic_cleaved_ && reach_ == Reach::unknown) combat.leave_out("巨九近远程类型");
    if (rageblade_struck_) {
        combat.assume("鬼索每次普攻命中特效");
        combat.leave_out("鬼索叠层对攻速与其他攻击特效的影响");
    }
    if (has_discharged_) {
        combat.assume("盈能伤害仅计上限，每次需提前充满，多件装备共用当次充能");
        combat.require("盈能充满时");
        combat.leave_out("盈能当前充能和连招内移动");
        if (has_stormrazor()) combat.assume("岚切伤害依Riot资料估算，参考站该被动未实现");
        if (has(voltaic_cyclosword))
            combat.assume("电震涡流剑按目标最大生命估计当前生命的伤害上限，技能也可触发共用盈能");
    }
    // Lethality below the threshold is treated like a missing one: strike_from_the_dark recorded
    // nothing, so the other branch reports an omission instead of an assumption.
    if (glaive_checks_ > 0 && lethality_ && *lethality_ >= umbral_lethality) {
        combat.assume("黯影阔剑需先脱离敌方视野1秒，显形后4秒内普攻；再次触发需重新脱离视野，仅计上限");
        combat.require("脱离视野触发时");
        combat.leave_out("黯影阔剑视野及触发状态");
    } else if (glaive_checks_ > 0) {
        combat.leave_out("黯影阔剑所需实时穿甲属性缺失或不一致");
    }
    if (spellblade_struck_) combat.assume("咒刃首次就绪，后续触发取决于间隔");
    if (crit_chance_was_missed_) combat.leave_out("夺萃之镰所需暴击率，按0%至100%给范围");
    if (had_several_spellblades_) combat.leave_out("多件咒刃装备的触发优先级未核验，按一次较高伤害估算");
    if (alternator_struck_) combat.assume("海克斯科技发电机就绪");
    if (ludens_struck_) combat.assume("卢登就绪且单目标弹体命中");
    if (eclipse_struck_) {
        combat.assume("星蚀按HPMP参考，需就绪且两次命中在2秒内");
        combat.require("星蚀触发时");
    }
    if (ruined_king_struck_) {
        combat.assume("破败伤害随敌方当前生命变化，按未知生命范围估算");
        combat.require("破败随目标血量变化");
    }
    if (kraken_struck_) {
        combat.assume("海妖按零层起手，需4秒内三次普攻；伤害随目标已损生命变化");
        combat.require("海妖三次普攻触发");
    }
}

void apply_giant_slayer(ComboCombat& combat, const CarriedItems& items, bool has_ignite) {
    constexpr double most = 0.15, health_for_most = 1500;
    if (!items.has(lord_dominiks)) return;
    // Assigns both factors instead of multiplying them, so it must run before
    // apply_sustained_amplifiers or it would wipe out that function's work. With 750 known bonus
    // health the expected factor is 1.075; the upper one is 1.15 whatever the health.
    combat.amplifier = 1 + most * std::clamp(combat.profile.target.bonus_health / health_for_most, 0.0, 1.0);
    combat.upper_amplifier = 1 + most;
    combat.assume("多米尼克增伤按目标已知装备生命至最大增幅估算；真实伤害增幅仅按参考站计上限");
    combat.require("大穿甲随额外生命变化");
    combat.leave_out("目标其他额外生命及多米尼克真实伤害交互");
    if (has_ignite) combat.leave_out("多米尼克与点燃交互");
}

void apply_voltaic_lethality(ComboCombat& combat, const CarriedItems& items, Reach reach) {
    if (!items.has(voltaic_cyclosword)) return;
    // Unknown reach takes the melee value, to keep this an upper bound.
    combat.weakening.upper_penetration = reach == Reach::ranged ? 12 : 15;
    combat.assume("电震涡流剑临时护穿仅计上限，假设触发后4秒内且面板未包含该增益");
    combat.require("电震剑触发时");
    combat.leave_out("电震涡流剑当前充能、增益状态和命中时序");
    if (reach == Reach::unknown) combat.leave_out("电震涡流剑近远程类型，按近战上限估算");
}

std::vector<std::string> sustained_amplifiers(const CarriedItems& items) {
    std::vector<std::string> found;
    if (items.has(riftmaker)) found.emplace_back("裂隙制造者8%");
    if (items.has(liandrys)) found.emplace_back("兰德里6%");
    return found;
}

void apply_sustained_amplifiers(ComboCombat& combat, const CarriedItems& items, bool has_ignite) {
    const bool has_riftmaker = items.has(riftmaker), has_liandrys = items.has(liandrys);
    if (!has_riftmaker && !has_liandrys) return;
    // Multiplies onto what is already there: both items give 1.08 × 1.06 = 1.1448, on top of any
    // giant slayer factor. Without prior stacks the expected factor stays as it was.
    if (has_riftmaker) combat.upper_amplifier *= 1.08;
    if (has_liandrys) combat.upper_amplifier *= 1.06;
    if (combat.is(Condition::prior_stacks)) combat.amplifier = combat.upper_amplifier;
    combat.assume("持续战斗装备增伤仅计上限，假设开始前已与敌方英雄交战并达到满层");
    combat.require("持续战斗满层时");
    combat.leave_out("持续战斗增伤的当前层数、时序及真实伤害交互");
    if (has_riftmaker && has_liandrys) combat.leave_out("裂隙制造者与兰德里增伤叠加规则");
    if (has_ignite) combat.leave_out("持续战斗增伤与点燃交互");
}

DamageParts after_steelcaps(ComboCombat& combat, const DamageParts& attack, DamageParts damage) {
    if (!combat.is_tracked() || combat.has_parity() || !combat.profile.target.has_plated_steelcaps) return damage;
    // The boots reduce just the part that came from the attack itself. If the attack dealt 100
    // physical out of 160, the result is 150. The inner limits keep negative amounts from adding
    // damage, and true damage passes unchanged.
    damage.physical -= steelcaps_share * std::min(std::max(damage.physical, 0.0), std::max(attack.physical, 0.0));
    damage.magic -= steelcaps_share * std::min(std::max(damage.magic, 0.0), std::max(attack.magic, 0.0));
    combat.assume_once("目标布甲鞋减少普通攻击伤害");
    return damage;
}

void note_steelcaps_left_out(ComboCombat& combat) {
    // Tests the same conditions as after_steelcaps, so the omission is noted only where the boots
    // would have counted.
    if (combat.is_tracked() && !combat.has_parity() && combat.profile.target.has_plated_steelcaps)
        combat.leave_out("布甲鞋对强化普攻的减伤未完整计算");
}

}
