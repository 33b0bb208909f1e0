/*
 * Builds the enemy's combo against the player from what the live match shows. Level, items and
 * keystone go into an attacker, the player's live state becomes the target, and the champion's
 * reference combo supplies the actions. If a needed piece is missing, the result is empty rather
 * than a guess. An EnemyCombo keeps a reference to the LivePlayer it was built from, which must
 * outlive it.
 */
#include "coach/questions/combos/enemy_combo.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/game/combat_values.hpp"
#include "coach/combo/item_actives.hpp"
#include "coach/combo/opponent_attacker.hpp"
#include "coach/combo/profile_values.hpp"
#include "coach/combo/written_combos.hpp"

namespace tarnivel::coach {

namespace {

// Repeats an id once per copy carried, so that two of an item count twice. The cap keeps an absurd
// count from swelling the list: 12 copies become 9.
std::vector<std::uint64_t> carried_ids(const std::vector<LiveItem>& items) {
    constexpr std::uint64_t most_of_one = 9;
    std::vector<std::uint64_t> ids;
    for (const LiveItem& item : items) ids.insert(ids.end(), std::min(item.count, most_of_one), item.id);
    return ids;
}

// The player's own resistances are those of this moment, with all that he has besides items.
std::optional<TargetDefenses> own_defenses(const LiveMatch& match) {
    const OwnState& own = match.own;
    auto defenses = match.me() ? target_defenses(*match.me()) : std::nullopt;
    // An empty optional compares below any number, so the health test also rejects missing health.
    // Health above the maximum means the readings don't agree.
    if (!defenses || !own.armor || !own.magic_resist || !(own.health > 0.0) || !own.max_health ||
        own.health > own.max_health)
        return {};
    // Splits the live value into the computed part and a bonus that always add up to it. Computed
    // 80 and live 100 give 80 and 20; live 70 gives 70 and 0. The bonus must come first, because
    // the next line overwrites the computed value it is measured from.
    defenses->bonus_armor = std::max(*own.armor - defenses->armor, 0.0);
    defenses->armor = *own.armor - defenses->bonus_armor;
    defenses->bonus_magic_resist = std::max(*own.magic_resist - defenses->magic_resist, 0.0);
    defenses->magic_resist = *own.magic_resist - defenses->bonus_magic_resist;
    // The maximum, not the current health, which goes separately into target_health.
    defenses->health = *own.max_health;
    return defenses;
}

std::vector<std::string> usual_actions(std::string_view champion, const LivePlayer& enemy) {
    std::vector<std::string> actions = reference_combo(champion, true);
    const auto is_item = [](const std::string& action) { return action.starts_with("ITEM"); };
    if (!has_combo_item(CarriedItems(enemy)) || std::ranges::any_of(actions, is_item)) return actions;
    // The item goes right after the first basic spell or ultimate, so E, Q, R becomes E, ITEMAUTO,
    // Q, R. Combos that already name an item, or have no such spell, stay as they are.
    const auto first = std::ranges::find_if(actions, [](const std::string& action) {
        return one_of(action, {"Q", "W", "E", "R"});
    });
    if (first != actions.end()) actions.insert(first + 1, "ITEMAUTO");
    return actions;
}

}

const Json& EnemyCombo::combo_profile_of() const { return combo_profile(champion); }

bool levels_its_own_way(std::string_view champion) {
    return combat_values()["champions"][champion]["specialLeveling"] == Json(true);
}

std::optional<EnemyCombo> enemy_combo(const LiveMatch& match, const LivePlayer& enemy, const SpellRanks& known_ranks) {
    const std::string& champion = enemy.champion;
    const auto level = champion_level(enemy);
    // Champions with their own way of levelling are refused even when known_ranks is given.
    if (champion.empty() || !level || !enemy.items || levels_its_own_way(champion)) return {};
    const std::vector<std::uint64_t> items = carried_ids(*enemy.items);
    // Holds the keystone alone, or nothing when it is unknown.
    const std::vector<std::uint64_t> runes(enemy.runes.keystone ? 1 : 0, enemy.runes.keystone.value_or(0));
    auto attacker = opponent_attacker({.champion = champion,
                                       .level = *level,
                                       .items = items,
                                       .runes = runes,
                                       .role = enemy.role,
                                       .ranks = known_ranks});
    if (!attacker || !convert_crits(*attacker, champion, *level) || !attacker->own.ranks[0]) return {};

    const auto defenses = own_defenses(match);
    std::vector<std::string> actions = usual_actions(champion, enemy);
    if (!defenses || actions.empty()) return {};
    const auto stacks = [](std::uint64_t id) {
        return combat_values()["items"][std::to_string(id)]["stacking"] == Json(true);
    };
    const OwnState& own = attacker->own;
    // The fallback of 0 for target_health doesn't come into play, since own_defenses has already
    // required health above zero. One stacking item is enough to set may_have_stacks, as is the
    // champion itself, and duel_verdict then gives no edge.
    return EnemyCombo{.own = own,
                      .player = enemy,
                      .champion = champion,
                      .actions = std::move(actions),
                      .stats = {*own.attack_damage, *own.ability_power, attacker->bonus_attack_damage, *level},
                      .target = {own.armor_penetration, own.magic_penetration, *defenses},
                      .target_health = match.own.health.value_or(0),
                      .notes = attacker->notes,
                      .may_have_stacks = combat_values()["champions"][champion]["stacking"] == Json(true) ||
                                         std::ranges::any_of(items, stacks)};
}

}
