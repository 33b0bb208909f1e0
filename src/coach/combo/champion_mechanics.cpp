/*
 * Holds what champions share when their spells are turned into damage, and picks the rules for the
 * one in the fight. Champions without an entry in the table get the plain ChampionMechanics. Its
 * record tries the known spell hits first and deals the cast as a whole only if they didn't handle
 * it.
 */
#include "coach/combo/champion_mechanics.hpp"
#include "coach/combo/champions/champions.hpp"
#include "coach/combo/spell_hits.hpp"

namespace tarnivel::coach {

std::optional<double> ChampionMechanics::health_factor(double) { return {}; }

void ChampionMechanics::record(SpellCast& cast) {
    if (!record_spell_hits(run, cast)) deal(std::string(cast.action), cast);
}

void ChampionMechanics::need_exactly(std::string_view slot, std::string_view key, double expected) const {
    constexpr double rounding = 0.000001;
    // For rules that hold only for one value in the data: with 3 expected, 3.1 fails the run
    // instead of giving a wrong result.
    if (std::abs(need(slot, key) - expected) > rounding) run.fail();
}

void ChampionMechanics::deal_hits(std::string_view label, const SpellCast& cast, int hits, double first,
                                  double later) const {
    // The label is a format text that takes the hit's number, counted from 1.
    for (int hit = 1; hit <= hits; ++hit) deal(fmt::format(fmt::runtime(label), hit), cast, hit == 1 ? first : later);
}

void ChampionMechanics::shred_armor(const SpellCast& cast, std::string_view assumption,
                                    std::string_view not_known) const {
    const auto reduction = rank_value(*cast.spell, "armorReduction", cast.rank);
    // A reduction of 0.2 leaves 0.8 of the armor factor. Anything outside 0 up to but not
    // including 1 is noted and changes nothing.
    if (!reduction || *reduction < 0 || *reduction >= 1) return note(not_known);
    combat.weakening.armor *= 1 - *reduction;
    assume(assumption);
}

void ChampionMechanics::add_critical_strike(SpellCast& cast) const {
    if (!is_tracked()) return;
    const auto factor = run.crit_factor();
    if (!factor) note("Q暴击规则");
    // Adds only what the critical strike brings on top: a ratio of 1.2, 100 attack damage and a
    // factor of 1.75 add 90. An unknown factor counts as 1 and adds nothing.
    cast.damage +=
        run.need(rank_value(cast["damage"], "totalAD", cast.rank)) * stats().attack_damage * (factor.value_or(1) - 1);
    note("Q暴击与命中特效交互未完整核验");
}

MechanicsPtr champion_mechanics(ComboRun& run) {
    for (const auto& [key, make] : champions_with_mechanics)
        if (key == run.fight.champion) return make(run);
    return std::make_unique<ChampionMechanics>(run);
}

}
