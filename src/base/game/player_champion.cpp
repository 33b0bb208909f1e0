/*
 * Works out which champion a JSON record speaks of, though the record may give it as a number, a
 * name or a localization key under many members. resolve_champion_id gathers each id it can read
 * or look up and notes when two disagree; champion_name_of_player and resolve_champion_key build
 * on its answer and turn to the bare names when no id helps. The tracked, icon and identity
 * functions skip that check and compare texts brought into one form by normalize_champion_key.
 */
#include "base/game/player_champion.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"

namespace tarnivel {

namespace {

constexpr double largest_champion_id = 2147483647;
constexpr std::string_view id_fields[] = {"championId", "championID", "champion_id"};
const Keys player_name_fields = {"rawChampionName", "championName", "championKey", "champion_key", "champion"};
constexpr std::string_view identity_fields[] = {"champion",       "championName", "championKey", "rawChampionName",
                                                "rawDisplayName", "displayName",  "name",        "key",
                                                "alias"};

void drop_prefix(std::string& text, std::string_view prefix) {
    if (text.starts_with(prefix)) text.erase(0, prefix.size());
}

bool has_more_than_digits(std::string_view text) {
    return std::ranges::any_of(text, [](char c) { return c < '0' || c > '9'; });
}

}

// The text " 266 " and the number 266.0 both give 266, while 0, -1 and 2.5 give nothing. NaN slips
// through both range tests and falls at the last one, since it equals nothing, not even its own
// floor. The upper bound also keeps the cast to an integer defined.
std::optional<std::int64_t> champion_id_of_field(const Json& value) {
    const auto text = value.as_text();
    const auto number = text ? parse_f64(trim(*text)) : value.as_f64();
    if (!number || *number < 1 || *number > largest_champion_id || *number != std::floor(*number)) return {};
    return static_cast<std::int64_t>(*number);
}

ResolvedChampion resolve_champion_id(const Json& record, Keys name_fields) {
    ResolvedChampion found;
    auto take = [&](std::optional<std::int64_t> id) {
        // The first id found is kept and later ones are held against it. A name that yields no id
        // neither supports nor contradicts it.
        if (id && found.id && *found.id != *id) found.conflict = true;
        if (id && !found.id) found.id = id;
    };
    auto take_name = [&](const Json& value) {
        if (auto text = value.as_text()) take(champion_id_by_name(champion_key_from_localization_key(*text)));
    };
    for (std::string_view field : id_fields) take(champion_id_of_field(record[field]));
    // A record may be a text alone, so it is tried as a name itself before its members.
    take_name(record);
    for (std::string_view field : name_fields) take_name(record[field]);
    // Callers must look at the conflict before the id: without it, two champions would look the
    // same as none.
    if (found.conflict) found.id.reset();
    return found;
}

std::string_view champion_name_of_player(const Json& player) {
    const ResolvedChampion champion = resolve_champion_id(player, player_name_fields);
    if (champion.conflict) return {};
    if (champion.id)
        if (auto key = champion_key_by_id(*champion.id)) return *key;
    // Reached when no id was found or the id has no key. Empty texts and pure digits such as "103"
    // are passed over, as a number isn't a name to show.
    for (std::string_view field : player_name_fields)
        if (auto text = player[field].as_text())
            if (auto name = champion_key_from_localization_key(*text); has_more_than_digits(name)) return name;
    return {};
}

std::string resolve_champion_key(const Json& record, Keys name_fields) {
    const ResolvedChampion champion = resolve_champion_id(record, name_fields);
    if (champion.conflict) return {};
    if (champion.id)
        if (auto key = champion_key_by_id(*champion.id)) return ascii_lower(*key);
    const auto key = first_champion_key_candidate(record, name_fields);
    return key && !has_conflicting_champion_key(record, name_fields, *key) ? *key : std::string();
}

std::string lineup_champion_key(const Json& player) {
    return resolve_champion_key(player, {"champion", "championKey", "champion_key", "championName", "rawChampionName",
                                         "rawDisplayName", "key", "name", "displayName"});
}

// The order of the members decides: the first text that is some champion's alias wins, and
// contradictions further down go unnoticed.
std::string tracked_champion_key(const Json& entry) {
    for (const char* field :
         {"rawChampionName", "championName", "championKey", "champion", "champion_key", "class_name"})
        if (auto key = champion_key_from_alias(text_of(entry[field])); !key.empty()) return key;
    return {};
}

std::string_view player_champion_name(const Json& entry) {
    return json_first_string(entry,
                             {"champion", "championName", "champion_key", "championKey", "class_name", "className"});
}

std::string icon_champion_key(const Json& entry) { return normalize_champion_key(player_champion_name(entry)); }

std::string normalize_champion_key(std::string_view text) {
    // The prefixes go twice: some sources write them without the underscores.
    std::string key = to_lower(trim(text));
    // The longer prefix must be tried first, as the shorter one begins it: cutting
    // "game_character_" from "game_character_displayname_ahri" would leave "displayname_ahri",
    // which no later step repairs.
    drop_prefix(key,
                key.starts_with("game_character_displayname_") ? "game_character_displayname_" : "game_character_");
    key = strip_non_alphanumeric(key);
    drop_prefix(key, "gamecharacterdisplayname");
    drop_prefix(key, "gamecharacter");
    return key;
}

std::string champion_key_from_alias(std::string_view alias) {
    const auto key = canonical_champion_key(alias);
    return key ? normalize_champion_key(*key) : std::string();
}

// Texts aren't checked against the known champions, so whatever stands under "name" joins the list
// as well.
std::vector<std::string> champion_identity_from_json(const Json& record) {
    std::vector<std::string> identity;
    auto take = [&](const Json& value) {
        std::string key = normalize_champion_key(value.as_text().value_or(""));
        if (!key.empty() && std::ranges::find(identity, key) == identity.end()) identity.push_back(std::move(key));
    };
    take(record);
    for (std::string_view field : identity_fields) take(record[field]);
    return identity;
}

// The key must already be in normalized form: "Lee Sin" matches nothing, since the list holds
// "leesin". An empty key matches nothing either.
bool player_matches_champion_key(const Json& player, std::string_view key) {
    const std::vector<std::string> identity = champion_identity_from_json(player);
    return std::ranges::find(identity, key) != identity.end();
}

}
