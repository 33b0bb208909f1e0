/*
 * Turns the hits of a combo into actions with an expected and an upper figure and, when a target
 * is tracked, into health it loses. Recording deals an action at once unless its label makes it
 * wait; later passes deal those that waited. Thresholds look at the health of the moment, so the
 * order of calls changes the result. Deferred damage has to be dealt before the death mark bursts,
 * and what the mark holds back comes after that.
 */
#include "coach/combo/combo_combat.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t shadowflame = 4645, the_collector = 6676;
constexpr double shadowflame_below = 0.4, shadowflame_factor = 1.2;
constexpr double collector_below = 0.05;

// Damage that comes later than whatever follows it in the combo
constexpr std::string_view late_labels[] = {
    "焦灼",
    "兰德里灼烧",
    "莫甘娜W持续伤害",
    "莫甘娜R二段",
    "塞拉斯Q爆炸",
    "皎月R爆炸",
    "男枪Q爆炸",
    "人马W持续伤害",
    "菲兹R鲨鱼",
    "菲兹W流血",
    "泰坦W灼烧",
    "纳亚菲利Q流血",
    "贾克斯E反击",
    "妮蔻Q再次绽放",
    "妮蔻R爆发",
    "卡尔玛W二段",
    "卡尔玛RQ爆炸",
    "维克托E余震",
    "维克托R持续伤害",
    "乐芙兰E二段",
    "乐芙兰RE二段",
    "乐芙兰锁链触发Q印记",
    "乐芙兰锁链触发RQ印记",
    "潘森E盾击",
    "弗拉基米尔R爆发",
    "斯维因W爆发",
    "斯维因E回程",
    "斯维因R持续伤害",
    "斯维因R爆发",
    "派克E回程",
    "锤石R首面墙",
    "内瑟斯E持续伤害",
    "内瑟斯R持续伤害",
    "俄洛伊触手一次猛击",
    "奈德丽陷阱持续伤害",
    "杰斯锤W持续伤害",
    "风暴狂涌",
    "W牵引",
    "E回身",
    "德莱厄斯流血",
    "泰隆被动流血",
    "厄斐琉斯R初段",
    "梦魇E持续伤害",
    "莉莉娅被动灼烧",
    "婕拉植物一次攻击",
    "布兰德被动爆炸",
    "布兰德被动灼烧",
};

// True damage has a factor of its own, so that callers can leave it unchanged by passing 1.
DamageParts amplified(const DamageParts& parts, double factor, double true_factor) {
    return {parts.physical * factor, parts.magic * factor, parts.pure * true_factor};
}

// Zero passes, but a negative, infinite or NaN part does not.
bool is_damage(const DamageParts& parts) {
    const auto is_amount = [](double amount) { return std::isfinite(amount) && amount >= 0; };
    return is_amount(parts.physical) && is_amount(parts.magic) && is_amount(parts.pure);
}

void add_once(std::vector<std::string_view>& texts, std::string_view text) {
    if (std::ranges::find(texts, text) == texts.end()) texts.push_back(text);
}

}

bool ComboCombat::track(const ComboScenario& scenario, const CarriedItems& items, bool is_zed) {
    const double full = profile.target.health, health = scenario.target_health;
    // Average crits are accepted only together with reference parity.
    if (scenario.average_crits && !scenario.reference_parity) return false;
    // Both zero and full health are accepted. A refusal leaves an earlier target as it was.
    if (!std::isfinite(full) || full <= 0 || !std::isfinite(health) || health < 0 || health > full) return false;
    // This starts a new target with nothing dealt and no runes, so runes and other state kept in
    // it must be set after this call.
    target = Target{.scenario = scenario,
                    .health = health,
                    .has_shadowflame = items.has(shadowflame),
                    .has_collector = items.has(the_collector),
                    .is_zed = scenario.reference_parity && is_zed};
    return true;
}

double ComboCombat::target_health() const {
    // Without tracking this is an estimate: 2000 health and 500 untracked damage leave 1500.
    return target ? target->health : std::max(profile.target.health - untracked_damage, 0.0);
}

double ComboCombat::missing_health_share() const {
    return std::clamp(1 - target_health() / profile.target.health, 0.0, 1.0);
}

std::optional<DamageParts> ComboCombat::record(std::string label, const DamageParts& expected,
                                               const DamageParts& upper) {
    // The weakening is copied, so an action that is dealt late still meets the resistances of the
    // moment it was recorded. True damage gets the expected amplifier only under parity, but the
    // upper amplifier in either case.
    CombatAction action{.label = std::move(label),
                        .expected = amplified(expected, amplifier, has_parity() ? amplifier : 1),
                        .upper = upper * upper_amplifier,
                        .weakening = weakening,
                        .position = position};
    // A bad figure doesn't stop the recording; it marks the whole combat as failed, which callers
    // check at the end.
    has_failed |= !is_damage(action.expected) || !is_damage(action.upper);
    expected_total += action.expected;
    upper_total += action.upper;
    if (target) {
        action.conqueror_attack_damage = target->conqueror_attack_damage;
        action.conqueror_ability_power = target->conqueror_ability_power;
    } else if (const auto dealt = mitigated(action.expected, weakening.armor, weakening.magic_resist, 0)) {
        // Damage that can't be mitigated is left out of the estimated health here, without marking
        // a failure.
        untracked_damage += dealt->total();
    }

    using enum CombatAction::Timing;
    // Without a held mark this label isn't among the late ones, so it lands at once.
    if (target && target->is_zed && target->holds_electrocute && action.label == "电刑")
        action.timing = after_the_mark;
    else if (std::ranges::find(late_labels, action.label) != std::end(late_labels))
        action.timing = after_the_combo;
    // This has to be read before action is moved into the list.
    const bool is_due = target && action.timing == at_once;
    actions.push_back(std::move(action));
    return is_due ? apply(actions.size() - 1) : std::nullopt;
}

std::optional<DamageParts> ComboCombat::apply(std::size_t index) {
    CombatAction& action = actions[index];
    const double full = profile.target.health;
    // Taken before this hit, so a hit that itself crosses a threshold gains nothing from crossing
    // it.
    const double health_share = target->health / full;
    DamageParts damage = action.expected;
    // With a scale of 2 and a quarter of the health left, the factor is 1 + 0.75 * 2 = 2.5. Since
    // record sets no scale and deals at once what is due, a scale matters only for actions that
    // wait.
    if (action.missing_health_scale) damage *= 1 + (1 - health_share) * *action.missing_health_scale;
    if (target->has_shadowflame && health_share < shadowflame_below) {
        damage.magic *= shadowflame_factor;
        damage.pure *= shadowflame_factor;
    }
    if (const auto& rune = target->coup_de_grace; rune && health_share < rune->health_share) {
        // Set only if some part of the damage gains from the rune; true damage does so only under
        // parity.
        action.coup_de_grace = damage.physical > 0 || damage.magic > 0 || (has_parity() && damage.pure > 0);
        damage = amplified(damage, 1 + rune->bonus, has_parity() ? 1 + rune->bonus : 1);
    }
    // The opposite case, for a target above the threshold. True damage never gains here, not even
    // under parity.
    if (const auto& rune = target->cut_down; rune && health_share > rune->health_share)
        damage = amplified(damage, 1 + rune->bonus, 1);

    const Weakening& then = action.weakening;
    action.dealt = mitigated(damage, then.armor, then.magic_resist, then.penetration);
    if (!action.dealt) {
        has_failed = true;
        return {};
    }
    // A copy, because the collector may add to actions, and a reference into the list could then
    // dangle.
    const DamageParts dealt = *action.dealt;
    // Health stops at zero, but dealt keeps the excess: 300 damage to a target with 200 health
    // left adds 300.
    target->health = std::max(target->health - dealt.total(), 0.0);
    target->dealt += dealt;
    action.order = target->applied++;
    if (dealt.total() > 0) execute_with_collector(index);
    return dealt;
}

void ComboCombat::execute_with_collector(std::size_t index) {
    const double health = target->health;
    // The limit itself doesn't count: of 2000 health, 99 left is executed and 100 is not.
    if (!target->has_collector || health <= 0 || health >= collector_below * profile.target.health) return;
    // The copy keeps the weakening, position and timing of the hit that caused it. Because dealt
    // is filled in below, later passes skip it.
    CombatAction execution = actions[index];
    execution.label = "收集者斩杀";
    execution.expected = execution.upper = true_damage(health);
    execution.dealt = true_damage(health);
    execution.missing_health_scale.reset();
    execution.coup_de_grace = false;
    execution.order = target->applied++;
    actions.push_back(std::move(execution));
    target->health = 0;
    target->dealt.pure += health;
    assume("收集者按扣抗后低于5%估算斩杀，护盾和免死未计");
}

bool ComboCombat::apply_all(CombatAction::Timing timing) {
    // Executions may be appended during the loop. They are already dealt, so the old count is
    // enough, and indices stay valid when the list grows.
    const std::size_t count = actions.size();
    for (std::size_t i = 0; i < count; ++i)
        if (actions[i].timing == timing && !actions[i].dealt && (!target || !apply(i))) return false;
    return true;
}

bool ComboCombat::apply_deferred() { return apply_all(CombatAction::Timing::after_the_combo); }
bool ComboCombat::apply_held_by_mark() { return apply_all(CombatAction::Timing::after_the_mark); }

bool ComboCombat::detonate_death_mark() {
    if (!death_mark) return true;
    // Clears the mark first, so a second call finds none and succeeds without dealing again.
    const DeathMark mark = *std::exchange(death_mark, {});
    double stored = 0;
    for (std::size_t i = 0; i < actions.size(); ++i) {
        const CombatAction& action = actions[i];
        // What was on its way before the mark lands while it lasts.
        const bool counts = i >= mark.first ? action.timing != CombatAction::Timing::after_the_mark
                                            : action.timing == CombatAction::Timing::after_the_combo;
        if (!counts) continue;
        // A counted action that still waits makes the burst fail, which is why apply_deferred must
        // run before this.
        if (!action.dealt) return false;
        // True damage isn't stored. With a base of 100, a ratio of 0.3 and 400 physical and 100
        // magic dealt, the mark deals 100 + 0.3 * 500 = 250 before resistances.
        stored += action.dealt->physical + action.dealt->magic;
    }
    return record("R印记", physical_damage(mark.base + mark.ratio * stored)).has_value();
}

std::optional<DamageParts> ComboCombat::mitigated(const DamageParts& raw, double armor, double magic_resist,
                                                  double more_penetration) const {
    DamageParts left = raw;
    if (raw.physical != 0) {
        // Only a kind of damage that is present needs the attacker's penetration, so pure magic
        // damage works without the armor figures.
        if (!profile.armor) return {};
        Penetration penetration = *profile.armor;
        // Changes a local copy, so the extra penetration lasts for this hit only. It applies to
        // armor, not to magic resist.
        penetration.flat += more_penetration;
        left.physical = after_resistance(raw.physical, profile.target.armor * armor, profile.target.bonus_armor * armor,
                                         penetration);
    }
    if (raw.magic != 0) {
        if (!profile.magic) return {};
        left.magic = after_resistance(raw.magic, profile.target.magic_resist * magic_resist,
                                      profile.target.bonus_magic_resist * magic_resist, *profile.magic);
    }
    return left;
}

// Changes nothing in the combat, and leaves true damage without the amplifier.
DamageParts ComboCombat::preview_expected(const DamageParts& raw) const {
    return mitigated(amplified(raw, amplifier, 1), weakening.armor, weakening.magic_resist, 0).value_or(DamageParts());
}

DamageParts ComboCombat::preview_upper(const DamageParts& raw) const {
    return mitigated(raw * upper_amplifier, weakening.armor, weakening.upper_magic_resist, weakening.upper_penetration)
        .value_or(DamageParts());
}

void ComboCombat::deal_current_health_share(double share) {
    // A tracked target makes this do nothing. Otherwise only the estimated health falls, and no
    // action is recorded.
    if (target) return;
    const DamageParts damage = physical_damage(share * target_health() * amplifier);
    if (const auto dealt = mitigated(damage, weakening.armor, 1, 0)) untracked_damage += dealt->total();
}

void ComboCombat::assume_once(std::string_view text) { add_once(assumptions, text); }
void ComboCombat::require_once(std::string_view text) { add_once(conditions, text); }

void ComboCombat::leave_out(std::string_view text) {
    // Stores its own string, so unlike an assumption the text needn't outlive the call.
    if (std::ranges::find(left_out, text) == left_out.end()) left_out.emplace_back(text);
}

}
