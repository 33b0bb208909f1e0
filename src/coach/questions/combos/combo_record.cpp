/*
 * Writes down as one flat JSON object what the figures of a reckoned combo rest on. combo_record
 * starts the object with versions and the sequence, then hands it by reference to add_limits,
 * add_attacker and add_target, which each set keys of their own. Most values are copied from the
 * question. Skill ranks, the attacker's own bonus stats and the effective resistances are worked
 * out again here from the same match and profile. The question and the analysis are only read.
 */
#include "coach/questions/combos/combo_record.hpp"
#include <array>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "coach/combo/assassins/assassins.hpp"
#include "coach/combo/item_effects.hpp"
#include "coach/combo/profile_values.hpp"

namespace tarnivel::coach {

namespace {

// Null stands for penetration that isn't given, which differs from a known penetration of [0, 0,
// 0]. The array has no names in it, so readers depend on the order: share, share of the bonus
// resistance, flat.
Json penetration_json(const std::optional<Penetration>& penetration) {
    if (!penetration) return {};
    return Json::array({penetration->share, penetration->bonus_share, penetration->flat});
}

// Base and bonus stay apart up to here because penetration can have a share that works on the
// bonus alone. Without penetration the result is null, not the unreduced resistance.
Json resistance_json(double base, double bonus, const std::optional<Penetration>& penetration) {
    return penetration ? Json(effective_resistance(base, bonus, *penetration)) : Json();
}

// Asks for the ranks in the order of the slots and pairs them up by index. The loop ends with the
// shorter list, so a slot without a rank is absent from the object.
Json ranks_json(const ComboQuestion& question) {
    const std::array<std::string, 4> slots = {"Q", "W", "E", "R"};
    const auto known = combo_step_ranks(question.match.own, slots, question.champion, question.stats.level);
    Json ranks = Json::object();
    for (std::size_t i = 0; i < slots.size() && i < known.size(); ++i) ranks.set(slots[i], known[i]);
    return ranks;
}

void add_target(Json& record, const ReckonedCombo& combo) {
    const MitigationProfile& profile = combo.question.target;
    const TargetDefenses& target = profile.target;
    const double armor = target.armor + target.bonus_armor,
                 magic_resist = target.magic_resist + target.bonus_magic_resist;
    record.set("estimatedTargetMaxHealth", target.health);
    record.set("targetItemHealthEstimate", target.bonus_health);
    record.set("targetRanduinEquipped", target.has_randuins_omen);
    // Both names carry the same sum of base and bonus, before any penetration. Change them
    // together.
    for (const char* key : {"estimatedArmor", "targetArmorEstimate"}) record.set(key, armor);
    for (const char* key : {"estimatedMagicResist", "targetMagicResistEstimate"}) record.set(key, magic_resist);
    record.set("effectiveArmor", resistance_json(target.armor, target.bonus_armor, profile.armor));
    record.set("effectiveMagicResist", resistance_json(target.magic_resist, target.bonus_magic_resist, profile.magic));

    // These only where the combo has damage that they lessen
    const DamageParts& dealt = combo.analysis.base.upper_total;
    // A combo with 0 physical and 300 magic damage gets null for physicalPenetration and
    // effectiveArmorVsPlayer, while effectiveArmor above still shows a number if the armor
    // penetration is known.
    const auto armor_used = dealt.physical > 0 ? profile.armor : std::nullopt;
    const auto magic_used = dealt.magic > 0 ? profile.magic : std::nullopt;
    record.set("physicalPenetration", penetration_json(armor_used));
    record.set("magicPenetration", penetration_json(magic_used));
    record.set("effectiveArmorVsPlayer", resistance_json(target.armor, target.bonus_armor, armor_used));
    record.set("effectiveMagicResistVsPlayer",
               resistance_json(target.magic_resist, target.bonus_magic_resist, magic_used));
}

void add_attacker(Json& record, const ComboQuestion& question) {
    record.set("attackDamage", question.stats.attack_damage);
    record.set("abilityPower", question.stats.ability_power);
    record.set("bonusAttackDamage", question.stats.bonus_attack_damage);
    record.set("skillRanks", ranks_json(question));
    record.set("sustainedDamageItems", sustained_amplifiers(CarriedItems(question.player)));
    record.set("igniteEquipped", question.player.has_spell(SummonerSpell::ignite));
    // The catalog's version goes into the source name, so that the duration on the next line can
    // be traced to the table it came from.
    record.set("igniteSource", "spell_catalog_" + std::string(text_of(spell_catalog()["version"])));
    record.set("igniteDurationSec", spell_catalog()["ignite"]["durationSec"]);
    const SelfStats self = combo_self_stats(question.match.own, question.player, question.champion);
    record.set("selfBonusHealth", self.bonus_health);
    record.set("selfMaxMana", maximum_mana(question.match.own));
    // For assassins this key is absent altogether, not null.
    if (!is_assassin(question.champion))
        record.set("estimatedSelfBonusStats", Json::object({{"armor", self.bonus_armor},
                                                            {"magicResist", self.bonus_magic_resist},
                                                            {"health", self.bonus_health},
                                                            {"mana", self.bonus_mana}}));
}

// Assassins have simulations of their own, which leave out less.
void add_limits(Json& record, bool has_own_simulation) {
    record.set("source", has_own_simulation ? "assassin_combo" : "combo_first_hits");
    // This branch returns early, so a record of an assassin has neither completeness nor
    // skillClassificationVersion.
    if (has_own_simulation) {
        record.set("excluded", Json::array({"shields", "other_runes", "other_item_passives", "other_item_actives",
                                            "temporary_stats", "enemy_health"}));
        return;
    }
    record.set("completeness", "partial_first_hits");
    record.set("skillClassificationVersion", spell_catalog()["version"]);
    record.set("excluded",
               Json::array({"special_auto_attacks", "unmodeled_champion_passives", "other_skill_stages", "other_runes",
                            "other_item_effects", "unmodeled_target_status_changes", "shields", "enemy_health"}));
}

}

Json combo_record(const ReckonedCombo& combo) {
    const ComboQuestion& question = combo.question;
    // versionMatch takes over the judgement made with the question and doesn't compare the
    // versions written beside it. inGameVerified is a constant here.
    Json record = Json::object({{"gameBuild", combo_profiles()["version"]},
                                {"dataVersion", combo_data_version()},
                                {"liveVersion", text_or_null(question.match.version)},
                                {"versionMatch", question.is_data_current},
                                {"inGameVerified", false},
                                {"champion", question.champion},
                                {"comboSequence", question.actions},
                                {"explicitSequence", question.is_explicit}});
    add_limits(record, is_assassin(question.champion));
    add_attacker(record, question);
    add_target(record, combo);
    return record;
}

}
