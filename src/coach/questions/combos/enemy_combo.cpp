#include "coach/questions/combos/enemy_combo.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "base/game/player_champion.hpp"
#include "coach/combo/item_actives.hpp"
#include "coach/combo/opponent_attacker.hpp"
#include "coach/combo/profile_values.hpp"
#include "coach/combo/written_combos.hpp"

namespace tarnivel::coach {

namespace {

std::optional<std::vector<std::uint64_t>> carried_ids(const Json& player) {
    constexpr std::uint64_t most_of_one = 9;
    if (!player["items"].is_array()) return {};
    std::vector<std::uint64_t> ids;
    for (const Json& item : player["items"].items()) {
        const auto id = item["itemID"].as_u64();
        if (!id) return {};
        if (*id != 0)
            ids.insert(ids.end(), std::clamp<std::uint64_t>(item["count"].as_u64().value_or(1), 1, most_of_one), *id);
    }
    return ids;
}

// The player's own resistances are those of this moment, with all that he has besides items.
std::optional<TargetDefenses> own_defenses(const Json& stats, const Json& player) {
    auto defenses = target_defenses(player);
    const auto armor = stats["armor"].as_f64(), magic_resist = stats["magicResist"].as_f64(),
               health = stats["currentHealth"].as_f64(), most = stats["maxHealth"].as_f64();
    if (!defenses || !armor || !magic_resist || !health || !most || !(*health > 0) || *health > *most) return {};
    defenses->bonus_armor = std::max(*armor - defenses->armor, 0.0);
    defenses->armor = *armor - defenses->bonus_armor;
    defenses->bonus_magic_resist = std::max(*magic_resist - defenses->magic_resist, 0.0);
    defenses->magic_resist = *magic_resist - defenses->bonus_magic_resist;
    defenses->health = *most;
    return defenses;
}

std::vector<std::string> usual_actions(std::string_view champion, const Json& enemy) {
    std::vector<std::string> actions = reference_combo(champion, true);
    const auto is_item = [](const std::string& action) { return action.starts_with("ITEM"); };
    if (!combo_item(enemy) || std::ranges::any_of(actions, is_item)) return actions;
    const auto first = std::ranges::find_if(actions, [](const std::string& action) {
        return one_of(action, {"Q", "W", "E", "R"});
    });
    if (first != actions.end()) actions.insert(first + 1, "ITEMAUTO");
    return actions;
}

Json seen_by_enemy(const Json& snapshot, const OpponentAttacker& attacker, std::optional<std::uint64_t> keystone) {
    Json abilities = Json::object();
    constexpr const char* slots[] = {"Q", "W", "E", "R"};
    for (std::size_t i = 0; i < attacker.ranks->size(); ++i)
        abilities.set(slots[i], Json::object({{"abilityLevel", (*attacker.ranks)[i]}}));
    const Json runes = Json::object({{"keystone", Json::object({{"id", keystone}})}, {"generalRunes", Json::array()}});
    return Json::object({{"gameData", snapshot["gameData"]},
                         {"activePlayer", Json::object({{"championStats", attacker.stats}, {"fullRunes", runes}})},
                         {"activePlayerAbilities", std::move(abilities)}});
}

}

const Json& EnemyCombo::combo_profile_of() const { return combo_profile(champion); }

bool levels_its_own_way(std::string_view champion) {
    return combat_values()["champions"][champion]["specialLeveling"] == Json(true);
}

std::optional<EnemyCombo> enemy_combo(const Json& snapshot, const Json& player, const Json& enemy,
                                      const SpellRanks& known_ranks) {
    const std::string champion = player_champion_key(enemy);
    const auto level = champion_level(enemy);
    const auto items = carried_ids(enemy);
    if (champion.empty() || !level || !items || levels_its_own_way(champion)) return {};
    const auto keystone = enemy["runes"]["keystone"]["id"].as_u64();
    const std::vector<std::uint64_t> runes(keystone ? 1 : 0, keystone.value_or(0));
    auto attacker = opponent_attacker({.champion = champion,
                                       .level = *level,
                                       .items = *items,
                                       .runes = runes,
                                       .role = text_of(enemy["position"]),
                                       .ranks = known_ranks});
    if (!attacker || !convert_crits(*attacker, champion, *level) || !attacker->ranks) return {};

    const Json& own = snapshot["activePlayer"]["championStats"];
    const auto defenses = own_defenses(own, player);
    const Json& stats = attacker->stats;
    const auto attack_damage = stats["attackDamage"].as_f64(), ability_power = stats["abilityPower"].as_f64();
    std::vector<std::string> actions = usual_actions(champion, enemy);
    if (!defenses || !attack_damage || !ability_power || actions.empty()) return {};
    const auto stacks = [](std::uint64_t id) {
        return combat_values()["items"][std::to_string(id)]["stacking"] == Json(true);
    };
    return EnemyCombo{
        .snapshot = seen_by_enemy(snapshot, *attacker, keystone),
        .player = enemy,
        .champion = champion,
        .actions = std::move(actions),
        .stats = {*attack_damage, *ability_power, attacker->bonus_attack_damage, *level},
        .target = {penetration_of(stats, Resistance::armor), penetration_of(stats, Resistance::magic), *defenses},
        .target_health = own["currentHealth"].as_f64().value_or(0),
        .ranks = *attacker->ranks,
        .notes = attacker->notes,
        .may_have_stacks =
            combat_values()["champions"][champion]["stacking"] == Json(true) || std::ranges::any_of(*items, stacks)};
}

}
