#include "base/game/player_names.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"

namespace tarnivel {

static bool has_name(const Json& player, std::string_view name) {
    const bool has_tag = name.contains('#');
    for (std::string_view key : {"summonerName", "riotId", "riotIdGameName"}) {
        const std::string_view text = text_of(player[key]);
        if (ascii_equal(text, name) || (!has_tag && ascii_equal(text.substr(0, text.rfind('#')), name))) return true;
    }
    if (!has_tag) return false;
    const std::string_view game_name = text_of(player["riotIdGameName"]), tag = text_of(player["riotIdTagLine"]);
    return !game_name.empty() && !tag.empty() && name.size() == game_name.size() + 1 + tag.size() &&
           name[game_name.size()] == '#' && ascii_equal(name.substr(0, game_name.size()), game_name) &&
           ascii_equal(name.substr(game_name.size() + 1), tag);
}

const Json* find_player_by_name(std::string_view name, std::span<const Json> roster) {
    if (trim(name).empty()) return nullptr;
    const auto fits = [name](const Json& player) { return has_name(player, name); };
    const auto found = std::ranges::find_if(roster, fits);
    if (found == roster.end() || std::any_of(found + 1, roster.end(), fits)) return nullptr;
    return &*found;
}

bool denotes_player(std::string_view name, const Json& player, std::span<const Json> roster) {
    return has_name(player, name) && find_player_by_name(name, roster);
}

bool names_no_player(std::string_view name) {
    constexpr std::string_view others[] = {"Turret_", "Minion_", "SRU_", "HA_", "TT_", "Barracks_"};
    return trim(name).empty() ||
           std::ranges::any_of(others, [&](std::string_view kind) { return name.starts_with(kind); });
}

}
