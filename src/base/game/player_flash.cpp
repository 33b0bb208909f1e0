/*
 * Tells whether a player holds Flash by sorting each of his summoner spells into Flash, another
 * spell or unknown, and then counting. One Flash is enough for a yes, while a no takes two known
 * others.
 */
#include "base/game/player_flash.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel {

namespace {

constexpr std::int64_t flash = 4;

bool is_name_of_flash(std::string_view name) {
    const std::string lower = to_lower(name);
    return lower.contains("summonerflash") || one_of(lower, {"flash", "闪现", "閃現", "점멸", "フラッシュ"});
}

// An id other than Flash's makes the spell known but doesn't end the search, as a name may still
// say Flash. Nothing comes back when there is neither a positive id nor a text.
std::optional<bool> is_flash(const Json& spell) {
    const std::int64_t id = json_first_integer(spell, {"id", "spellId"}).value_or(0);
    if (id == flash) return true;
    bool is_known = id > 0;
    for (const Json* name : {&spell, &spell["rawDisplayName"], &spell["displayName"], &spell["name"], &spell["key"]}) {
        const std::string_view text = trim(text_of(*name));
        if (is_name_of_flash(text)) return true;
        is_known |= !text.empty();
    }
    return is_known ? std::optional(false) : std::nullopt;
}

}

std::optional<bool> player_has_flash(const Json& player) {
    int flashes = 0, others = 0;
    const auto count = [&](const Json& spell) {
        if (const auto found = is_flash(spell)) ++(*found ? flashes : others);
    };
    // The spells may come as a list or as an object with a member for each slot, so both forms are
    // counted.
    const Json& spells = player["summonerSpells"];
    std::ranges::for_each(spells.items(), count);
    for (const char* slot : {"summonerSpellOne", "summonerSpellTwo"}) count(spells[slot]);
    if (flashes > 0) return true;
    // With one known other spell the second could still be Flash, so the answer stays open.
    return others >= 2 ? std::optional(false) : std::nullopt;
}

}
