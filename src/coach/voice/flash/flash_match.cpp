/*
 * Finds out which enemy a champion's name or a role means, from two sources that may disagree or
 * have gaps: the players the game tells of and the line-up by roles. Names are compared by
 * flash_champion_key and not as they stand. The searches for a player go through enemies_called
 * and give null when several enemies fit, so that a timer isn't pinned on the wrong one.
 * flash_slot_key then builds the key under which an enemy's timer is kept.
 */
#include "coach/voice/flash/flash_match.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/words.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel::coach {

namespace {

// The key must have come from flash_champion_key already and mustn't be empty. Either of the
// player's two names may fit.
bool is_called(const LivePlayer& player, std::string_view champion_key) {
    return flash_champion_key(player.champion) == champion_key ||
           flash_champion_key(player.champion_name) == champion_key;
}

// All that a player may call the champion of this name
void add_spoken_names(NameKeys& keys, std::string_view name) {
    if (!is_truthy_text(name)) return;
    // The plain name is added besides the aliases, so that a champion without aliases can still be
    // recognised.
    for (const std::string& alias : champion_aliases(flash_champion_key(name)))
        keys.push_back(champion_name_key(alias));
    keys.push_back(champion_name_key(champion_key_from_localization_key(name)));
}

void add_player_names(NameKeys& keys, const LivePlayer& player) {
    add_spoken_names(keys, player.champion_name);
    add_spoken_names(keys, player.champion);
}

}

// Two spellings of an unknown name are equal if letters_and_digits makes the same of them. The key
// can be empty, so test for that before comparing: two empty keys would pass for the same
// champion.
std::string flash_champion_key(std::string_view name) {
    if (const auto key = canonical_champion_key(name)) return std::string(*key);
    return letters_and_digits(champion_key_from_localization_key(name));
}

std::string flash_champion_display(std::string_view name) {
    if (const auto key = canonical_champion_key(name)) return std::string(*key);
    const std::string_view plain = champion_key_from_localization_key(name);
    return std::string(plain.empty() ? trim(name) : plain);
}

std::string flash_player_champion_display(const LivePlayer* player, std::string_view otherwise) {
    const std::string_view known = player ? std::string_view(player->champion) : "";
    const std::string_view shown = player ? player->champion_name : "";
    return flash_champion_display(!known.empty() ? known : !shown.empty() ? shown : otherwise);
}

// A role holds either the name itself or an object, where the first text under these keys counts.
// The result is a view, so the roster has to outlive it.
std::string_view roster_champion(const Json& roster, MatchRole role) {
    const Json& champion = roster[match_role_label(role)];
    return champion.is_text()
               ? text_of(champion)
               : json_first_string(champion, {"championName", "championKey", "rawChampionName", "name", "key"});
}

// A role that is empty in both line-ups counts as the same; one that has been filled in since
// counts as a change.
bool flash_roster_matches(const Json& before, const Json& now) {
    return std::ranges::all_of(known_match_roles, [&](MatchRole role) {
        return flash_champion_key(roster_champion(before, role)) == flash_champion_key(roster_champion(now, role));
    });
}

// The pointers lead into game.players and hold only as long as that list isn't changed.
std::vector<const LivePlayer*> FlashMatch::players(bool enemies) const {
    std::vector<const LivePlayer*> found;
    for (const LivePlayer& player : game.players) {
        // Without a team of his own, everybody is his enemy.
        const bool is_enemy = game.own_team == Team::unknown || game.is_enemy(player);
        if (enemies ? is_enemy : game.is_ally(player)) found.push_back(&player);
    }
    return found;
}

std::vector<const LivePlayer*> FlashMatch::enemies_called(std::string_view champion) const {
    const std::string key = flash_champion_key(champion);
    std::vector<const LivePlayer*> found = players(true);
    // An empty key removes everybody, or it would fit a player whose own names are empty.
    std::erase_if(found, [&](const LivePlayer* player) { return key.empty() || !is_called(*player, key); });
    return found;
}

const LivePlayer* FlashMatch::find_enemy_player_for_role(MatchRole role) const {
    const auto found = enemies_called(roster_champion(roster, role));
    return found.size() == 1 ? found.front() : nullptr;
}

const LivePlayer* FlashMatch::find_enemy_player_by_champion(std::string_view champion, MatchRole role) const {
    auto found = enemies_called(champion);
    // The role is asked only to choose among several. A single enemy with this champion is found
    // even if the game gives him another role than the caller does.
    if (found.size() > 1 && role != MatchRole::unknown)
        std::erase_if(found, [&](const LivePlayer* player) { return player->role != role; });
    return found.size() == 1 ? found.front() : nullptr;
}

bool FlashMatch::has_enemy(std::string_view champion) const {
    const std::string key = flash_champion_key(champion);
    return !enemies_called(champion).empty() || std::ranges::any_of(known_match_roles, [&](MatchRole role) {
        return !key.empty() && flash_champion_key(roster_champion(roster, role)) == key;
    });
}

MatchRole FlashMatch::role_in_roster(std::string_view champion) const {
    const std::string key = flash_champion_key(champion);
    MatchRole found = MatchRole::unknown;
    for (const MatchRole role : known_match_roles) {
        if (key.empty() || flash_champion_key(roster_champion(roster, role)) != key) continue;
        // A second role with the same champion makes the answer unknown at once, since neither can
        // be preferred.
        if (found != MatchRole::unknown) return MatchRole::unknown;
        found = role;
    }
    return found;
}

MatchRole FlashMatch::own_lane_role() const { return is_aram() || !game.me() ? MatchRole::unknown : game.me()->role; }

std::string FlashMatch::flash_slot_key(MatchRole role, std::string_view champion) const {
    const std::string key = flash_champion_key(champion);
    const auto in_roster = std::ranges::count_if(
        known_match_roles, [&](MatchRole each) { return flash_champion_key(roster_champion(roster, each)) == key; });
    // The champion makes the better key, as it stays the same whether or not a caller knows the
    // role. If two enemies or two roles have the champion, a known role tells them apart: reports
    // for top and middle then get two keys, where the champion's key would let one timer replace
    // the other.
    const bool is_clear = !key.empty() && enemies_called(champion).size() < 2 && in_roster < 2;
    if (role != MatchRole::unknown && !is_clear) return std::string(match_role_label(role));
    return "CHAMP:" + key;
}

SpokenNames FlashMatch::spoken_names() const {
    SpokenNames names;
    for (std::size_t at = 0; at < team_size; ++at) {
        // The place in names.enemies follows known_match_roles, so a name that is heard leads back
        // to its role by the index.
        NameKeys& keys = names.enemies.at(at);
        const MatchRole role = known_match_roles.at(at);
        add_spoken_names(keys, roster_champion(roster, role));
        // The game may name the champion otherwise than the line-up does, so both are taken in.
        // Where two enemies play him there is no single player, and the line-up's name has to do.
        if (const LivePlayer* player = find_enemy_player_for_role(role)) add_player_names(keys, *player);
        sort_and_unite(keys);
    }
    for (const LivePlayer* ally : players(false)) add_player_names(names.allies, *ally);
    sort_and_unite(names.allies);
    return names;
}

bool FlashMatch::is_aram() const { return game.map == GameMap::abyss || game.mode == GameMode::aram; }

}
