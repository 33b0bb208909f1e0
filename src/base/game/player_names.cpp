/*
 * Matches the names in the game's events to entries of a roster. find_player_by_name first
 * compares the players' own names, then, unless the name is that of a turret, minion or the like,
 * looks for a bot called by his champion. Either stage answers with a player when exactly one
 * fits, and several fits in the first stage end the search.
 */
#include "base/game/player_names.hpp"
#include <algorithm>
#include <array>
#include <optional>
#include "base/core/json_fields.hpp"

namespace tarnivel {

static bool has_name(const Json& player, std::string_view name) {
    // A name without a tag fits whoever bears it, whatever his tag: "Nova" fits "Nova#EUW". With a
    // tag, the tag must agree too.
    const bool has_tag = name.contains('#');
    for (std::string_view key : {"summonerName", "riotId", "riotIdGameName"}) {
        const std::string_view text = text_of(player[key]);
        if (ascii_equal(text, name) || (!has_tag && ascii_equal(text.substr(0, text.rfind('#')), name))) return true;
    }
    if (!has_tag) return false;
    const std::string_view game_name = text_of(player["riotIdGameName"]), tag = text_of(player["riotIdTagLine"]);
    // The length is compared first, which keeps the index and the cuts after it in range:
    // "Nova#EUW" needs 4 + 1 + 3 = 8 characters.
    return !game_name.empty() && !tag.empty() && name.size() == game_name.size() + 1 + tag.size() &&
           name[game_name.size()] == '#' && ascii_equal(name.substr(0, game_name.size()), game_name) &&
           ascii_equal(name.substr(game_name.size() + 1), tag);
}

// "Ahri Bot" becomes "Ahri". A name that is nothing but such a word stays whole, so it can't
// shrink to an empty text.
static std::string_view without_bot_word(std::string_view name) {
    name = trim(name.substr(0, name.rfind('#')));
    for (std::string_view word : {"（电脑）", "(电脑)", "（人机）", "（AI）", "(AI)", "(Bot)", " Bot"})
        if (name.size() > word.size() && ascii_equal(name.substr(name.size() - word.size()), word))
            return trim(name.substr(0, name.size() - word.size()));
    return name;
}

// Events may call a bot by his champion alone, or put another word for "bot" behind it than the roster does.
static bool is_bot_called(const Json& player, std::string_view champion) {
    return player["isBot"].as_bool() == true &&
           std::ranges::any_of(
               std::array{"summonerName", "riotId", "riotIdGameName", "championName"},
               [&](const char* key) { return ascii_equal(without_bot_word(text_of(player[key])), champion); });
}

const Json* find_player_by_name(std::string_view name, std::span<const Json> roster) {
    if (trim(name).empty()) return nullptr;
    // Nothing where it fits nobody, and null where it fits several
    const auto only = [&](const auto& fits) -> std::optional<const Json*> {
        const auto found = std::ranges::find_if(roster, fits);
        if (found == roster.end()) return {};
        return std::any_of(found + 1, roster.end(), fits) ? nullptr : &*found;
    };
    // Null inside the optional means several fit; it is returned as it is, so the bot stage can't
    // pick one of them.
    if (const auto player = only([name](const Json& each) { return has_name(each, name); })) return *player;
    // Asked after the real names, so a player whose name happens to begin with "HA_" is still
    // found.
    if (names_no_player(name)) return nullptr;
    const std::string_view champion = without_bot_word(name);
    return only([champion](const Json& each) { return is_bot_called(each, champion); }).value_or(nullptr);
}

bool names_no_player(std::string_view name) {
    constexpr std::string_view others[] = {"Turret_", "Minion_", "SRU_", "HA_", "TT_", "Barracks_"};
    return trim(name).empty() ||
           std::ranges::any_of(others, [&](std::string_view kind) { return name.starts_with(kind); });
}

}
