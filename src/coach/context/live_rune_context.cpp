/*
 * Turns the runes that the game tells of its players into one document: a flat list, and the same
 * entries by role for allies and for enemies. build_live_rune_context() gets an entry per player
 * from rune_entry(), which has add_rune() read three slots; a player with nothing in them appears
 * nowhere. An entry without a side or without a role stands in the list alone.
 */
#include "coach/context/live_rune_context.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {

// False when the slot says nothing.
bool add_rune(Json& entry, const Json& runes, const std::string& slot) {
    const Json& rune = runes[slot];
    const std::string_view name = json_first_string(rune, {"displayName", "rawDisplayName"});
    const std::string_view raw_name = json_first_string(rune, {"rawDisplayName"});
    const auto id = json_first_integer(rune, {"id"});
    // One of id, name or raw name is enough. A slot with just an id still gets its member, with an
    // empty name.
    if (!id && name.empty() && raw_name.empty()) return false;

    entry.set(slot, name);
    if (id) entry.set(slot + "Id", *id);
    append_nonempty(entry, slot + "RawDisplayName", raw_name);
    return true;
}

// The whole document is the game's own word: what the player or the draft corrects doesn't count.
MatchRole role_by_game(const LivePlayer& player) { return match_role_named(text_of((*player.record)["position"])); }

// Null for a player whose runes aren't told.
Json rune_entry(const LivePlayer& player) {
    Json entry = Json::object();
    bool has_runes = false;
    // The |= calls add_rune() whatever has_runes holds already, so a keystone that was found
    // doesn't keep the two trees from being read.
    for (const char* slot : {"keystone", "primaryRuneTree", "secondaryRuneTree"})
        has_runes |= add_rune(entry, (*player.record)["runes"], slot);
    if (!has_runes) return {};

    const MatchRole role = role_by_game(player);
    if (role != MatchRole::unknown) entry.set("role", match_role_label(role));
    append_nonempty(entry, "team", team_label(player.team));
    append_nonempty(entry, "championName", player.champion_name);
    append_nonempty(entry, "summonerName", player.name());
    return entry;
}

}

Json build_live_rune_context(const LiveMatch& match) {
    Json players = Json::array(), allies = Json::object(), enemies = Json::object();
    for (const LivePlayer& player : match.players) {
        Json entry = rune_entry(player);
        if (entry.is_null()) continue;
        if (match.is_ally(player) || match.is_enemy(player)) {
            // The side has to be set before the entry is copied into a role table, or the copy
            // would lack it.
            entry.set("side", match.is_ally(player) ? "ally" : "enemy");
            if (const Json* role = entry.find("role"))
                (match.is_ally(player) ? allies : enemies).set(text_of(*role), entry);
        }
        // The move comes last because the role tables above still read the entry.
        players.push(std::move(entry));
    }
    return Json::object({{"schemaVersion", "live_rune_context_v1"},
                         {"source", "liveclientdata.allgamedata.allPlayers.runes"},
                         {"authority", "official_in_game"},
                         {"allyRunes", std::move(allies)},
                         {"enemyRunes", std::move(enemies)},
                         {"players", std::move(players)}});
}

}
