#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/json_fields.hpp"

// Recognises a champion by any of its names, its key, its abilities or its id. Everything comes from documents that are
// compiled in; each table is made when it is first asked for.
namespace tarnivel {

// By any name in any language, a nickname or the key. Nothing when two champions share the name.
std::optional<std::int64_t> champion_id_by_name(std::string_view name);
std::optional<std::string_view> champion_key_by_id(std::int64_t id);  // "MonkeyKing"
// The name that players use, "zh-CN" or "en-US"; never another language's.
std::optional<std::string_view> champion_localized_name(std::int64_t id, std::string_view locale);
// The same of whatever names a champion: "烬" for "戏命师", as the game calls him in Chinese, and for "Jhin". This is
// what a player reads and hears. A name that nobody knows stays as it is.
std::string everyday_champion_name(std::string_view name, std::string_view locale);
// By language, of whatever names a champion: a page may change its language while it shows one.
Json champion_names(std::string_view name);
// The key of whatever names a champion, the game's own localisation keys included
std::optional<std::string_view> canonical_champion_key(std::string_view name);

// The forms under which names are compared
std::string normalize_champion_name_key(std::string_view name);  // "Nunu & Willump": "nunuandwillump"
std::string_view champion_key_from_localization_key(
    std::string_view text);                                                // "game_character_displayname_Ahri": "Ahri"
std::string strip_non_alphanumeric(std::string_view text);                 // keeps ASCII letters and digits
std::optional<std::string> champion_key_candidate(std::string_view text);  // "Kai'Sa": "kaisa"; nothing for "42"

// A record may name its champion by itself, being a text, and in several fields. When they differ, it names nobody.
std::optional<std::string> first_champion_key_candidate(const Json& record, Keys fields);
bool has_conflicting_champion_key(const Json& record, Keys fields, std::string_view found);

struct ChampionIdentityEntry {
    std::string key;
    std::string name_zh;
};
const std::unordered_map<std::int64_t, ChampionIdentityEntry>& champion_id_table();

// No id for what two champions share.
using ChampionIndex = std::unordered_map<std::string, std::optional<std::int64_t>>;
const ChampionIndex& champion_name_index();     // by normalize_champion_name_key
const ChampionIndex& champion_ability_index();  // by "id:" and the spell's key, "name:" and the ability's name

const Json& champion_localization_catalog();
const std::vector<Json>& champion_alias_documents();  // names in zh-TW, ja-JP and ko-KR

}
