/*
 * Turns whatever names a champion into its id, and the id into a key or a name in one language.
 * The tables are built from the localisation catalog and the alias documents. A name must go
 * through the same normalisation when an index is built and when it is asked, or the two won't
 * meet. The tables are static locals, so views and references into them stay valid while the
 * program runs. Beside them, a simpler comparison reduces the texts of a record to bare ASCII keys
 * and needs no table.
 */
#include "base/game/champion_identity.hpp"
#include <algorithm>
#include "base/core/resources.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_aliases.hpp"

namespace tarnivel {

namespace {

// Gnar's other form has a name of its own in the game.
constexpr std::int64_t gnar = 150;
constexpr std::string_view mega_gnar_aliases[] = {"GnarBig",  "Mega Gnar", "巨型纳尔",
                                                  "巨型吶兒", "メガナー",  "메가나르"};

// Marks that one source writes and another leaves out
bool is_ignored_in_names(std::string_view character) {
    // These take several bytes each in UTF-8, so they are compared as whole characters, apart from
    // the single bytes below.
    constexpr std::string_view marks[] = {"·", "ʼ", "‐", "‑", "–", "—", "‘", "’", "‧", "・", "＇", "．"};
    if (character.size() == 1) return std::string_view("'-._ \t\n\v\f\r").contains(character);
    return trim(character).empty() || std::ranges::find(marks, character) != std::end(marks);
}

// The first claim stores the id, and a repeated claim by the same champion changes nothing. A
// second champion empties the entry but leaves it in place, so that it stays empty: after claims
// by 1, 2 and 1 again the key still belongs to nobody.
void claim(ChampionIndex& index, std::string key, std::int64_t id) {
    const auto [entry, is_new] = index.try_emplace(std::move(key), id);
    if (!is_new && entry->second != id) entry->second.reset();
}

void claim_name(ChampionIndex& index, std::string_view prefix, const Json& name, std::int64_t id) {
    // A name made of ignored marks alone has an empty key, which must not enter the index.
    const std::string key = normalize_champion_name_key(name.as_text().value_or(""));
    if (!key.empty()) claim(index, std::string(prefix) + key, id);
}

void claim_names(ChampionIndex& index, std::string_view prefix, const Json& by_language, std::int64_t id) {
    for (const auto& [language, name] : by_language.members()) claim_name(index, prefix, name, id);
}

// Each text once that isn't blank
std::vector<std::string> names_of_champion(std::string_view id_text, const Json& champion) {
    std::vector<std::string> names;
    const auto add = [&](const Json& name) {
        if (const std::string_view text = text_of(name); !trim(text).empty()) names.emplace_back(text);
    };
    add(champion["key"]);
    for (const char* kind : {"names", "titles", "commonNames"})
        for (const auto& [language, name] : champion[kind].members()) add(name);
    for (const auto& [language, aliases] : champion["aliases"].members()) std::ranges::for_each(aliases.items(), add);
    // The alias documents are keyed by the same id text as the catalog.
    for (const Json& document : champion_alias_documents())
        std::ranges::for_each(document["champions"][id_text].items(), add);
    if (parse_i64(id_text) == gnar)
        for (std::string_view alias : mega_gnar_aliases) names.emplace_back(alias);
    sort_and_unite(names);
    return names;
}

ChampionIndex build_name_index() {
    ChampionIndex index;
    for (const auto& [id_text, champion] : champion_localization_catalog()["champions"].members()) {
        const std::int64_t id = parse_i64(id_text).value_or(0);
        // An id that isn't a number has become 0 and is skipped here as well.
        if (id < 1) continue;
        for (const std::string& name : names_of_champion(id_text, champion)) claim_name(index, "", name, id);
    }
    return index;
}

// The prefixes keep spell keys and ability names apart, so that one champion's spell key can't
// clash with another's ability name. The same name in several languages of one champion is no
// clash, since the id is equal.
ChampionIndex build_ability_index() {
    ChampionIndex index;
    for (const auto& [id_text, champion] : champion_localization_catalog()["champions"].members()) {
        const std::int64_t id = parse_i64(id_text).value_or(0);
        if (id < 1) continue;
        for (const char* slot : {"P", "Q", "W", "E", "R"}) {
            const Json& ability = champion["abilities"][slot];
            // Spell keys are reduced to ASCII letters and digits, while ability names go through
            // normalize_champion_name_key, which keeps other scripts. A lookup has to prepare its
            // key in the same way.
            const std::string key = ascii_lower(strip_non_alphanumeric(ability["id"].as_text().value_or("")));
            if (!key.empty()) claim(index, "id:" + key, id);
            claim_names(index, "name:", ability["names"], id);
        }
    }
    return index;
}

// The record's own text comes first, then the fields in the order given; this decides which one
// first_champion_key_candidate returns. The views point into the record.
std::vector<std::string_view> texts_naming_a_champion(const Json& record, Keys fields) {
    std::vector<std::string_view> texts;
    if (auto text = record.as_text()) texts.push_back(*text);
    for (std::string_view field : fields)
        if (auto text = record[field].as_text()) texts.push_back(*text);
    return texts;
}

}

// Works by whole characters, not bytes, so that letters of other scripts survive: "Dr. Mundo"
// becomes "drmundo", and a Chinese name loses only its marks.
std::string normalize_champion_name_key(std::string_view name) {
    std::string key;
    const std::string lower = to_lower(name);
    for (std::string_view rest = lower; !rest.empty();) {
        const std::string_view character = first_characters(rest, 1);
        rest.remove_prefix(character.size());
        if (character == "&" || character == "＆")
            key += "and";
        else if (!is_ignored_in_names(character))
            key += character;
    }
    return key;
}

// Returns a part of the caller's text, which must outlive the result. Text in none of the known
// forms comes back trimmed.
std::string_view champion_key_from_localization_key(std::string_view text) {
    text = trim(text);
    for (std::string_view prefix : {"game_character_displayname_", "game_character_"})
        if (ascii_equal(text.substr(0, prefix.size()), prefix)) return text.substr(prefix.size());

    constexpr std::string_view prefix = "character_", suffix = "_name";
    // The length is tested first because prefix and suffix could share an underscore:
    // "character_name" has 14 bytes, the two together 15, and the subtraction below would wrap
    // around.
    if (text.size() >= prefix.size() + suffix.size() && ascii_equal(text.substr(0, prefix.size()), prefix) &&
        ascii_equal(text.substr(text.size() - suffix.size()), suffix))
        return text.substr(prefix.size(), text.size() - prefix.size() - suffix.size());
    return text;
}

std::string strip_non_alphanumeric(std::string_view text) {
    std::string kept;
    std::ranges::copy_if(text, std::back_inserter(kept),
                         [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); });
    return kept;
}

std::optional<std::string> champion_key_candidate(std::string_view text) {
    const std::string key = strip_non_alphanumeric(champion_key_from_localization_key(text));
    // Without a letter there is no key, so a numeric id isn't taken for a name.
    if (!std::ranges::any_of(key, is_ascii_letter)) return {};
    return ascii_lower(key);
}

std::optional<std::string> first_champion_key_candidate(const Json& record, Keys fields) {
    for (std::string_view text : texts_naming_a_champion(record, fields))
        if (auto key = champion_key_candidate(text)) return key;
    return {};
}

// Expects the lower-case form that champion_key_candidate gives. Texts that yield no key, such as
// "42", count as agreeing: they neither confirm nor contradict.
bool has_conflicting_champion_key(const Json& record, Keys fields, std::string_view found) {
    return std::ranges::any_of(texts_naming_a_champion(record, fields), [&](std::string_view text) {
        return champion_key_candidate(text).value_or(std::string(found)) != found;
    });
}

const Json& champion_localization_catalog() {
    static const Json catalog = json_resource("game/champion_localization_catalog.json");
    return catalog;
}

const std::vector<Json>& champion_alias_documents() {
    static const std::vector<Json> documents = {json_resource("game/champion_aliases/zh-TW.json"),
                                                json_resource("game/champion_aliases/ja-JP.json"),
                                                json_resource("game/champion_aliases/ko-KR.json")};
    return documents;
}

const std::unordered_map<std::int64_t, ChampionIdentityEntry>& champion_id_table() {
    static const auto table = [] {
        std::unordered_map<std::int64_t, ChampionIdentityEntry> entries;
        for (const auto& [id_text, champion] : champion_localization_catalog()["champions"].members()) {
            // The id comes from the champion's own field, while the name index takes it from the
            // member's key. Both must agree in the catalog, or a name leads to an id without a
            // key.
            const std::int64_t id = lenient_i64(champion["id"]);
            const std::string_view key = champion["key"].as_text().value_or("");
            if (id < 1 || key.empty()) continue;
            // Without a Chinese name the key stands in for it, so name_zh is not proof that one
            // exists.
            entries[id] = {std::string(key), std::string(champion["names"]["zh-CN"].as_text().value_or(key))};
        }
        return entries;
    }();
    return table;
}

const ChampionIndex& champion_name_index() {
    static const ChampionIndex index = build_name_index();
    return index;
}

const ChampionIndex& champion_ability_index() {
    static const ChampionIndex index = build_ability_index();
    return index;
}

std::optional<std::int64_t> champion_id_by_name(std::string_view name) {
    const auto found = champion_name_index().find(normalize_champion_name_key(name));
    // An unknown name and one that several champions share both end as nothing; a caller can't
    // tell them apart.
    return found == champion_name_index().end() ? std::nullopt : found->second;
}

std::optional<std::string_view> champion_key_by_id(std::int64_t id) {
    const auto found = champion_id_table().find(id);
    if (found == champion_id_table().end()) return {};
    return found->second.key;
}

Json champion_names(std::string_view champion) {
    const auto id = champion_id_by_name(champion_key_from_localization_key(champion));
    const auto name = [&](std::string_view locale) { return id ? champion_localized_name(*id, locale) : std::nullopt; };
    return Json::object({{"zh-CN", name("zh-CN")}, {"en-US", name("en-US")}});
}

std::optional<std::string_view> canonical_champion_key(std::string_view name) {
    const auto id = champion_id_by_name(champion_key_from_localization_key(name));
    return id ? champion_key_by_id(*id) : std::nullopt;
}

// Takes the key alone, in any ASCII case, and not a nickname; canonical_champion_key turns other
// names into it.
const std::vector<std::string>& champion_aliases(std::string_view key) {
    static const auto aliases = [] {
        std::unordered_map<std::string, std::vector<std::string>> all;
        for (const auto& [id_text, champion] : champion_localization_catalog()["champions"].members())
            all[ascii_lower(text_of(champion["key"]))] = names_of_champion(id_text, champion);
        return all;
    }();
    // The result is a reference, so an unknown key needs an empty list that lasts.
    static const std::vector<std::string> none;
    const auto found = aliases.find(ascii_lower(key));
    return found == aliases.end() ? none : found->second;
}

std::optional<std::string_view> champion_localized_name(std::int64_t id, std::string_view locale) {
    const Json& champion = champion_localization_catalog()["champions"][std::to_string(id)];
    // The common name goes before the official one, both in the locale asked for.
    const auto common = champion["commonNames"][locale].as_text();
    return common ? common : champion["names"][locale].as_text();
}

std::string everyday_champion_name(std::string_view name, std::string_view locale) {
    const auto id = champion_id_by_name(champion_key_from_localization_key(name));
    // An unknown name loses its outer blanks but keeps a localisation prefix, because the original
    // text is returned and not the stripped one.
    return std::string((id ? champion_localized_name(*id, locale) : std::nullopt).value_or(trim(name)));
}

}
