/*
 * Turns the game's live document into one checked JSON picture of the match. project_build_plan
 * runs its checks in a fixed order: phase, mode and map, time, match id, version, number of
 * players, roster. The first one that fails gives the caller its code. The small readers at the
 * top turn a missing or out-of-range value into an empty one, and the code above them decides
 * whether that is fatal. projection_identity_key uses the same readers to say which match and
 * player a document is about even when no picture can be made of it. Nothing is kept between
 * calls.
 */
#include "services/draft/build_plan/match_picture.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"
#include "services/bridge/champion_catalog.hpp"

namespace tarnivel::draft {

namespace {

// Both the mark that the client's lanes must carry to be believed and the mark written into the
// picture for a known role.
constexpr std::string_view official = "official_in_game";
constexpr std::size_t most_players = 10, most_items = 7;
// Slots run from 0 to 6, which is why an inventory may hold most_items = 7 entries. All these
// bounds are inclusive.
constexpr std::int64_t last_champion = 10'000, last_item = 100'000, last_slot = 6, most_of_one = 10, last_level = 30;
constexpr double longest_match = 86'400, most_gold = 100'000, strongest = 10'000;

// Empty when the value isn't an integer or lies outside the bounds, both of which still count as
// inside: a level of 30 passes within(level, 1, 30), 31 doesn't.
std::optional<std::int64_t> within(const Json& value, std::int64_t first, std::int64_t last) {
    const auto number = value.as_i64();
    return number && *number >= first && *number <= last ? number : std::nullopt;
}

// The same for fractions. A NaN fails both comparisons and so comes out empty too.
std::optional<double> between(const Json& value, double least, double most) {
    const auto number = value.as_f64();
    return number && *number >= least && *number <= most ? number : std::nullopt;
}

// The player's own fields come first, and the catalogue is asked by name only when they yield no
// id. Fields that contradict each other end the search at once, so the name can't break the tie.
// Whatever the source, the id must lie between 1 and last_champion.
std::optional<std::int64_t> player_champion_id(const bridge::BridgeState& state, const Json& player) {
    const auto named =
        resolve_champion_id(player, {"rawChampionName", "championName", "championKey", "champion_key", "champion"});
    if (named.conflict) return {};
    Json id = named.id;
    if (!named.id) id = bridge::champion_id_for_key(state, champion_name_of_player(player));
    return within(id, 1, last_champion);
}

Json normalize_build_role(const Json& value) { return normalize_role(text_of(value)); }

// The game's own word, else the League client's, where that is official.
Json role_of(const Json& player, std::int64_t champion, std::string_view side, const Json& client,
             const bridge::BridgeState& state) {
    if (Json role = normalize_build_role(player["position"]); !role.is_null()) return role;
    if (client["laneAuthority"].as_text() != official) return {};
    const auto team = client["matchContext"]["teams"][side].items();
    // An entry whose champion can't be told gives an empty optional, which never equals a real id,
    // so it can't be taken for this player.
    const auto entry =
        std::ranges::find_if(team, [&](const Json& each) { return player_champion_id(state, each) == champion; });
    // The mark on the whole isn't enough: the single entry must be official as well, or the role
    // stays null.
    if (entry == team.end() || (*entry)["roleAuthority"].as_text() != official) return {};
    return normalize_build_role((*entry)["role"]);
}

// Null as soon as anything in it can't be: a wrong inventory would give wrong advice.
Json inventory_of(const Json& player) {
    const Json& items = player["items"];
    if (!items.is_array() || items.size() > most_items) return {};
    std::map<std::int64_t, Json> by_slot;
    for (const Json& item : items.items()) {
        const Json* id = first_member(item, {"itemID", "itemId"});
        // Has to come before the range check, which starts at 1: an entry with id 0 is passed
        // over, while any other bad id voids the whole inventory.
        if (id && id->as_i64() == 0) continue;
        const auto item_id = id ? within(*id, 1, last_item) : std::nullopt;
        const auto slot = within(item["slot"], 0, last_slot);
        // A missing count means one item; a count that is there but outside 1 to 10 voids the
        // inventory.
        const auto count = item.contains("count") ? within(item["count"], 1, most_of_one) : 1;
        // Two items in the same slot contradict each other, so this too gives null instead of
        // keeping one of them.
        if (!item_id || !slot || !count || by_slot.contains(*slot)) return {};
        by_slot[*slot] = Json::object({{"itemId", *item_id}, {"slot", *slot}, {"count", *count}});
    }
    // The map is ordered by slot, so the list is as well, whatever order the game told it in. A
    // player without items gets an empty list, which is a known inventory, unlike null.
    Json inventory = Json::array();
    for (auto& [slot, item] : by_slot) inventory.push(std::move(item));
    return inventory;
}

std::optional<std::int64_t> told_game_id(const Json& snapshot) {
    return positive(snapshot["gameData"]["gameId"].as_i64());
}

// A missing or blank mode passes, but a mode that is neither null nor text fails. For the map, the
// document's number goes first and map_id stands in when it is null. With neither told, map_id is
// 0 and fails; with both, each must be Summoner's Rift.
Result<> check_mode_and_map(const Json& snapshot, std::int64_t map_id) {
    const Json& mode = snapshot["gameData"]["gameMode"];
    const std::string_view name = trim(text_of(mode));
    if ((!mode.is_null() && !mode.is_text()) || (!name.empty() && !ascii_equal(name, "CLASSIC")))
        return fail("unsupported_mode");
    const Json& told = snapshot["gameData"]["mapNumber"];
    const auto map = told.is_null() ? std::optional(map_id) : told.as_i64();
    if (map != summoners_rift || (map_id > 0 && map_id != summoners_rift)) return fail("unsupported_map");
    return {};
}

// One source is enough. When both the document and the context name a match they must agree, since
// a plan for the wrong one would otherwise go unnoticed.
Result<std::int64_t> match_id(const Json& snapshot, const PictureContext& context) {
    const auto told = told_game_id(snapshot), known = context.game_id;
    if (told && known && told != known) return fail("match_identity_conflict");
    if (!told && !known) return fail("match_identity_unknown");
    return told ? *told : *known;
}

Result<std::string> version_of(const Json& snapshot, const PictureContext& context) {
    // Two levels: the outer one fails when the version can't be made out, the inner one is empty
    // when none was told. Only the second becomes "unknown", which plan_answers.cpp later reads as
    // null.
    const auto version = extract_game_version(snapshot, context.version);
    if (!version) return fail("game_version_unknown");
    return version->value_or("unknown");
}

// Keyed by champion id, which makes a duplicate within a team easy to see and gives the lists a
// steady order.
struct Roster {
    Json own;
    std::map<std::int64_t, Json> allies, enemies;
};

Result<Roster> read_roster(const Json& snapshot, const Json& own_entry, double game_time, const PictureContext& context,
                           const bridge::BridgeState& state) {
    const std::string_view own_team = text_of(own_entry["team"]);
    if (!is_side(own_team)) return fail("player_identity_unknown");
    const auto own_champion = player_champion_id(state, own_entry);
    if (!own_champion) return fail("champion_identity_unknown");

    Roster roster;
    std::size_t of_own_team = 0, of_other_team = 0;
    for (const Json& player : snapshot["allPlayers"].items()) {
        const std::string_view team = text_of(player["team"]);
        if (!is_side(team)) return fail("team_unknown");
        const bool is_ally = team == own_team;
        // Counted before the champion is looked up, so that a player left out below still counts
        // towards the size of the team.
        ++(is_ally ? of_own_team : of_other_team);
        const auto champion = player_champion_id(state, player);
        if (!champion) continue;

        auto& side = is_ally ? roster.allies : roster.enemies;
        // A champion may appear once on each side, but twice on one side would make the entries
        // impossible to tell apart.
        if (side.contains(*champion)) return fail("duplicate_champion_identity");
        const Json role = role_of(player, *champion, is_ally ? "ally" : "enemy", context.client, state);
        Json items = inventory_of(player);
        // The members are evaluated from top to bottom, so "observedAtGameTime" must stay above
        // "items": it looks at the items before they are moved away.
        side[*champion] = Json::object({{"championId", *champion},
                                        {"role", role},
                                        {"roleAuthority", role.is_null() ? Json() : Json(official)},
                                        {"level", within(player["level"], 1, last_level)},
                                        {"observedAtGameTime", items.is_null() ? Json() : Json(game_time)},
                                        {"items", std::move(items)}});
    }
    // Takes the player out of the allies, who from here on are only the others. It finds nothing
    // when the player's champion isn't listed on their own team.
    auto own = roster.allies.extract(*own_champion);
    if (!own) return fail("player_identity_unknown");
    roster.own = std::move(own.mapped());
    // Other players may lack a role or an inventory and keep null there; for the player the plan
    // is for, both are required.
    if (roster.own["role"].is_null()) return fail("player_role_unknown");
    if (roster.own["items"].is_null()) return fail("player_inventory_unknown");
    // The limit on all players can't notice an uneven split, so each team is measured by itself.
    if (of_own_team > team_size || of_other_team > team_size) return fail("roster_invalid");
    return roster;
}

// Empties the entries by moving them out, so each map can be listed only once.
Json values_of(std::map<std::int64_t, Json>& players) {
    Json list = Json::array();
    for (auto& [champion, player] : players) list.push(std::move(player));
    return list;
}

}

Result<Json> project_build_plan(const Json& snapshot, const Json& own_entry, const PictureContext& context,
                                const bridge::BridgeState& state) {
    if (!is_playing(context.phase)) return fail("game_not_in_progress");
    TRY(check_mode_and_map(snapshot, context.map_id));
    const auto game_time = between(snapshot["gameData"]["gameTime"], 0, longest_match);
    if (!game_time) return fail("game_time_unknown");
    const std::int64_t match = TRY(match_id(snapshot, context));
    std::string version = TRY(version_of(snapshot, context));
    const std::size_t players = snapshot["allPlayers"].items().size();
    if (players < 1 || players > most_players) return fail("players_unknown");
    Roster roster = TRY(read_roster(snapshot, own_entry, *game_time, context, state));

    Json picture = Json::object({{"matchId", std::to_string(match)},
                                 {"gameVersion", std::move(version)},
                                 {"gameTime", snapshot["gameData"]["gameTime"]},
                                 {"mapId", summoners_rift},
                                 {"phase", game_phase_label(context.phase)},
                                 {"role", roster.own["role"]},
                                 {"laneAuthority", official},
                                 {"locale", context.locale},
                                 {"currentGold", nullptr}});
    // Gold that is missing or out of range leaves the null set above and doesn't fail the picture.
    if (const Json& gold = snapshot["activePlayer"]["currentGold"]; between(gold, 0, most_gold))
        picture.set("currentGold", gold);
    picture.set("player", std::move(roster.own));
    picture.set("allies", values_of(roster.allies));
    picture.set("enemies", values_of(roster.enemies));
    return picture;
}

// Fails on nothing: what can't be told becomes null in its place. The document's match id wins
// over the context's without a check that they agree, and without a champion there is no role
// either.
Json projection_identity_key(const Json& snapshot, const Json& own_entry, const PictureContext& context,
                             const bridge::BridgeState& state) {
    const auto champion = player_champion_id(state, own_entry);
    const auto told = told_game_id(snapshot);
    const auto match = told ? told : context.game_id;
    const auto version = version_of(snapshot, context);
    return Json::array({match ? Json(std::to_string(*match)) : Json(), champion,
                        champion ? role_of(own_entry, *champion, "ally", context.client, state) : Json(),
                        version ? Json(*version) : Json()});
}

Json project_ability_snapshot(const Json& snapshot, std::int64_t champion, double game_time) {
    struct Observed {
        std::int64_t champion;
        std::string_view slot, ability;
    };
    // Champion id, the slot to read, and the ability id the game must report there. For 222 that
    // is slot "W" with the id "JinxW".
    static constexpr Observed observed[] = {
        {21, "E", "MissFortuneScattershot"}, {51, "Q", "CaitlynQ"}, {222, "W", "JinxW"}};
    const auto found = std::ranges::find(observed, champion, &Observed::champion);
    if (found == std::end(observed)) return {};
    const Json& player = snapshot["activePlayer"];
    const Json& ability = player["abilities"][found->slot];
    const auto damage = between(player["championStats"]["attackDamage"], 1, strongest);
    const auto power = between(player["championStats"]["abilityPower"], 0, strongest);
    const auto rank = within(ability["abilityLevel"], 0, 5);
    // The id must match as well, so numbers are never reported for another ability in that slot.
    // Rank 0 and an ability power of 0 are valid; attack damage must be at least 1.
    if (!damage || !power || !rank || ability["id"].as_text() != found->ability) return {};
    return Json::object({{"championId", champion},
                         {"gameTime", game_time},
                         {"attackDamage", *damage},
                         {"abilityPower", *power},
                         {"spell", Json::object({{"slot", found->slot}, {"id", found->ability}, {"rank", *rank}})}});
}

}
