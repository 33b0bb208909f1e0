#include "coach/context/live_rune_context.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"

namespace tarnivel::coach {

namespace {

// False when the slot says nothing.
bool add_rune(Json& entry, const Json& runes, const std::string& slot) {
    const Json& rune = runes[slot];
    const std::string_view name = json_first_string(rune, {"displayName", "rawDisplayName"});
    const std::string_view raw_name = json_first_string(rune, {"rawDisplayName"});
    const auto id = json_first_integer(rune, {"id"});
    if (!id && name.empty() && raw_name.empty()) return false;

    entry.set(slot, name);
    if (id) entry.set(slot + "Id", *id);
    append_nonempty(entry, slot + "RawDisplayName", raw_name);
    return true;
}

// Null for a player whose runes aren't told.
Json rune_entry(const Json& player) {
    Json entry = Json::object();
    bool has_runes = false;
    for (const char* slot : {"keystone", "primaryRuneTree", "secondaryRuneTree"})
        has_runes |= add_rune(entry, player["runes"], slot);
    if (!has_runes) return {};

    append_nonempty(entry, "role", normalize_role_text(player["position"].as_text().value_or("")).value_or(""));
    append_nonempty(entry, "team", player["team"].as_text().value_or(""));
    append_nonempty(entry, "championName", json_first_string(player, {"championName", "rawChampionName"}));
    append_nonempty(entry, "summonerName", json_first_string(player, {"summonerName", "riotId", "riotIdGameName"}));
    return entry;
}

}

Json build_live_rune_context(const Json& snapshot, const Json& local_player) {
    const std::string_view own_team = local_player["team"].as_text().value_or("");
    Json players = Json::array(), allies = Json::object(), enemies = Json::object();
    for (const Json& player : snapshot_all_players(snapshot)) {
        Json entry = rune_entry(player);
        if (entry.is_null()) continue;
        if (const auto team = player["team"].as_text(); team && !own_team.empty()) {
            const bool is_ally = *team == own_team;
            entry.set("side", is_ally ? "ally" : "enemy");
            if (auto role = std::as_const(entry)["role"].as_text()) (is_ally ? allies : enemies).set(*role, entry);
        }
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
