/*
 * Recognises summoner spells in the game's JSON by name or id and gives their key, enum value or
 * label. One table serves all of these but the raw names, which are looked at first when the enum
 * value is wanted. Answers on whether a spell matches have three states: yes, no, and nothing
 * where the data doesn't tell. Callers here keep no and nothing apart.
 */
#include "base/game/summoner_spells.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

struct SpellFacts {
    std::string_view key;
    std::int64_t id;
    // Must be lower case, as the text is lowered before it is searched. Unused places are empty.
    std::array<std::string_view, 4> names;  // parts of the names that the game gives it, in lower case
    std::string_view chinese, english;
};
constexpr SpellFacts summoner_spells[] = {
    {"flash", 4, {"flash", "闪现"}, "闪现", "Flash"},
    {"teleport", 12, {"teleport", "传送"}, "传送", "Teleport"},
    {"ignite", 14, {"summonerdot", "ignite", "点燃", "引燃"}, "点燃", "Ignite"},
    {"exhaust", 3, {"exhaust", "虚弱"}, "虚弱", "Exhaust"},
    {"barrier", 21, {"barrier", "屏障"}, "屏障", "Barrier"},
    {"heal", 7, {"heal", "治疗"}, "治疗", "Heal"},
    {"cleanse", 1, {"summonerboost", "cleanse", "净化"}, "净化", "Cleanse"},
    {"ghost", 6, {"summonerhaste", "ghost", "幽灵"}, "幽灵疾步", "Ghost"},
    {"smite", 11, {"smite", "惩戒"}, "惩戒", "Smite"},
    {"snowball", 32, {"snowball", "雪球"}, "雪球", "Snowball"},
};

const SpellFacts* spell_of(std::string_view key) {
    const auto found = std::ranges::find(summoner_spells, key, &SpellFacts::key);
    return found == std::end(summoner_spells) ? nullptr : found;
}

// What the game calls them whatever its language is, as a part of longer names: improved spells keep it.
constexpr std::pair<std::string_view, SummonerSpell> raw_names[] = {
    {"SummonerFlash", SummonerSpell::flash},     {"SummonerTeleport", SummonerSpell::teleport},
    {"SummonerDot", SummonerSpell::ignite},      {"SummonerSmite", SummonerSpell::smite},
    {"SummonerExhaust", SummonerSpell::exhaust}, {"SummonerBarrier", SummonerSpell::barrier},
    {"SummonerHeal", SummonerSpell::heal},       {"SummonerBoost", SummonerSpell::cleanse},
    {"SummonerHaste", SummonerSpell::ghost},     {"SummonerSnowball", SummonerSpell::snowball}};

}

SummonerSpell summoner_spell_named(std::string_view key) {
    const SpellFacts* spell = spell_of(key);
    // The id is cast as it is, so the enum's values must equal the ids in the table.
    return spell ? static_cast<SummonerSpell>(spell->id) : SummonerSpell::unknown;
}

SummonerSpell summoner_spell_of(const Json& spell) {
    const auto raw_name = spell["rawDisplayName"].as_text();
    for (const auto& [name, found] : raw_names)
        if (raw_name && raw_name->contains(name)) return found;
    // Past this line no key has matched, flash included, so the last test only asks whether there
    // is an answer at all: a no means another spell, nothing means unknown.
    if (const auto key = summoner_spell_key(spell)) return summoner_spell_named(*key);
    // None of them: then its name or id says that it is another one.
    return summoner_spell_matches(spell, "flash") ? SummonerSpell::other : SummonerSpell::unknown;
}

// Names outrank the id: once any text is found, the id isn't looked at. The spell may also be a
// plain text itself.
std::optional<bool> summoner_spell_matches(const Json& spell, std::string_view key) {
    const SpellFacts* wanted = spell_of(key);
    if (!wanted) return {};
    bool has_name = false;
    for (const Json* name : {&spell, &spell["rawDisplayName"], &spell["displayName"], &spell["name"]}) {
        const auto text = name->as_text();
        if (!text) continue;
        has_name = true;
        const std::string lower = to_lower(*text);
        // Empty parts must be skipped, since every text contains the empty one.
        for (const std::string_view part : wanted->names)
            if (!part.empty() && lower.contains(part)) return true;
    }
    if (has_name) return false;
    // {"id": 14} is a yes for "ignite" and a no for "flash"; zero, a negative or no number tells
    // nothing.
    const auto id = spell.contains("id") ? spell["id"].as_i64() : spell["spellId"].as_i64();
    return id && *id > 0 ? std::optional(*id == wanted->id) : std::nullopt;
}

std::optional<std::string_view> summoner_spell_key(const Json& spell) {
    for (const SpellFacts& each : summoner_spells)
        if (summoner_spell_matches(spell, each.key) == true) return each.key;
    return {};
}

std::optional<bool> player_has_spell(const Json& player, std::string_view key) {
    int others = 0;
    const auto matches = [&](const Json& spell) {
        const auto found = summoner_spell_matches(spell, key);
        // Counts only a sure no; a spell that can't be read must not count as another one.
        others += found == false;
        return found == true;
    };
    const Json& spells = player["summonerSpells"];
    const auto is_named = [&](const Json::Member& slot) { return matches(slot.value); };
    if (std::ranges::any_of(spells.items(), matches) || std::ranges::any_of(spells.members(), is_named)) return true;
    // A player has two spells, so a no needs two sure others. With one known other and one
    // unreadable, the answer stays open.
    return others >= 2 ? std::optional(false) : std::nullopt;
}

std::optional<std::string_view> summoner_spell_label(std::string_view key, bool is_english) {
    const SpellFacts* spell = spell_of(key);
    if (!spell) return {};
    return is_english ? spell->english : spell->chinese;
}

}
