/*
 * Prepares one run of a combo and keeps the caster's stats up to date while it is played. The
 * constructor lets runes and items alter the combat before the first action. After that the caller
 * opens each action with begin_action, and item actions go through use_item, which deals damage,
 * primes an attack or leaves a note.
 */
#include "coach/combo/combo_run.hpp"
#include <algorithm>
#include "coach/combo/item_actives.hpp"

namespace tarnivel::coach {

std::size_t ComboFight::count(std::string_view action) const {
    return static_cast<std::size_t>(std::ranges::count(actions, action));
}

ComboRun::ComboRun(const ComboFight& of, const ComboScenario* in)
    : fight(of),
      scenario(in),
      carried(of.attacker),
      has_ignite(of.attacker.has_spell(SummonerSpell::ignite) == true),
      combat(of.target),
      crits(of.own, carried, of.champion),
      self(combo_self_stats(of.own, of.attacker, of.champion)),
      kit(of.own, carried, of.champion, of.stats) {
    // When tracking can't start, the run is marked as failed but construction goes on, so the
    // caller has to ask has_failed().
    if (in && !combat.track(*in, carried, of.champion == "zed")) fail();
    read_execute_runes(combat, of.own);
    apply_giant_slayer(combat, carried, has_ignite);
    apply_voltaic_lethality(combat, carried, kit.items.reach());
    apply_sustained_amplifiers(combat, carried, has_ignite);
    begin_action(0);
}

// Rebuilds the stats from the fight's base values, so calling it twice counts no bonus twice: base
// 100, gained 10 and Conqueror 6 give 116 each time.
void ComboRun::begin_action(std::size_t position) {
    combat.position = position;
    const double attack_damage = gained_attack_damage_ + (combat.target ? combat.target->conqueror_attack_damage : 0);
    stats.attack_damage = fight.stats.attack_damage + attack_damage;
    stats.bonus_attack_damage = fight.stats.bonus_attack_damage + attack_damage;
    stats.ability_power = fight.stats.ability_power + (combat.target ? combat.target->conqueror_ability_power : 0);
}

// The sum carries the gain into later actions, the stats give it to the rest of this one.
void ComboRun::gain_attack_damage(double amount) {
    gained_attack_damage_ += amount;
    stats.attack_damage += amount;
    stats.bonus_attack_damage += amount;
}

void ComboRun::use_item(std::uint64_t slot, std::string_view note, MarkedDamage* marked) {
    const AttackerStats now{stats.attack_damage, stats.ability_power, stats.bonus_attack_damage, fight.stats.level};
    const ItemActive item = item_active_damage(carried, slot, !fight.is_players_own, now);
    switch (item.kind) {
        case ItemActive::Kind::damage:
            // Previewed before the hit is recorded, on the state that the item meets.
            if (marked) marked->expected += combat.preview_expected(item.damage);
            if (marked) marked->upper += combat.preview_upper(item.damage);
            combat.record(std::string(item.name), item.damage);
            combat.assume("装备主动技能就绪且命中");
            return kit.after_action(combat, {}, {}, marked);
        case ItemActive::Kind::next_attack:
            return kit.items.prime_titanic_hydra();
        case ItemActive::Kind::other_item:
            return combat.leave_out(note);
        case ItemActive::Kind::nothing:
            return;
    }
}

}
