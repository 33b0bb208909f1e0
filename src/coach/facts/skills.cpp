#include "coach/facts/skills.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/item_haste.hpp"
#include "base/game/patch_version.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

const Json& skill_catalog() {
    static const Json catalog = json_resource("game/skill_catalog.json");
    return catalog;
}

const Json& champion_under(std::string_view name) {
    static const Json none;
    static const auto champions = [] {
        std::map<std::string, const Json*, std::less<>> found;
        for (const auto& [id, champion] : skill_catalog()["champions"].members()) {
            found.emplace(id, &champion);
            for (const char* field : {"key", "name"})
                found.emplace(normalize_champion_key(text_of(champion[field])), &champion);
        }
        return found;
    }();
    const auto found = champions.find(name);
    return found == champions.end() ? none : *found->second;
}

bool has_rune(const Json& runes, std::uint64_t id) {
    return std::ranges::any_of(std::initializer_list<const char*>{"generalRunes", "statRunes"}, [&](const char* part) {
        return std::ranges::any_of(runes[part].items(), [&](const Json& rune) { return rune["id"].as_u64() == id; });
    });
}

struct Haste {
    double ordinary = 0;             // of all abilities
    double ultimate = 0, basic = 0;  // besides, of the ultimate and of the others
    double spell = 0;                // of summoner spells

    // False for an item that isn't known.
    bool add_item(const Json& item) {
        const Json& given = item_ability_haste(item["itemID"].as_u64().value_or(0));
        if (!given.is_object()) return false;
        ordinary += given["all"].as_f64().value_or(0);
        ultimate += given["ult"].as_f64().value_or(0);
        basic += given["normal"].as_f64().value_or(0);
        spell += given["spell"].as_f64().value_or(0);
        return true;
    }

    void add_runes(const Json& runes, std::uint64_t level) {
        constexpr std::uint64_t cosmic_insight = 8347, haste_shard = 5007, transcendence = 8210;
        if (has_rune(runes, cosmic_insight)) spell += 18;
        if (has_rune(runes, haste_shard)) ordinary += 8;
        if (has_rune(runes, transcendence)) ordinary += 5 * ((level >= 5) + (level >= 8));
    }

    void add_mode(const Json& game_data) {
        constexpr std::int64_t howling_abyss = 12;
        if (game_data["mapNumber"].as_i64() == howling_abyss || game_data["mapId"].as_i64() == howling_abyss ||
            game_data["gameMode"].as_text() == "ARAM")
            spell += 70;
    }
};

// Null when an item isn't known, since then nothing is.
Json haste_summary(const Json& player, const Json& active_player, const Json& game_data) {
    Haste haste;
    if (!player_item_ids(player)) return {};
    for (const Json& item : player["items"].items())
        if (!haste.add_item(item)) return {};
    const Json& runes = (active_player.contains("fullRunes") ? active_player : player)["fullRunes"];
    haste.add_runes(runes, player["level"].as_u64().value_or(0));
    haste.add_mode(game_data);

    constexpr double most = 2000;
    const auto told = active_player["championStats"]["abilityHaste"].as_f64();
    const bool is_observed = told >= 0.0 && told <= most;
    if (is_observed) haste.ordinary = *told;
    return Json::object({{"skill", haste.ordinary + haste.basic},
                         {"ult", haste.ordinary + haste.ultimate},
                         {"ordinary", haste.ordinary},
                         {"basicBonus", haste.basic},
                         {"ultimateBonus", haste.ultimate},
                         {"spell", haste.spell},
                         {"observedAbilityHaste", is_observed},
                         {"itemSourceVersion", item_haste_catalog_version()},
                         {"runesObserved", runes["generalRunes"].is_array()},
                         {"coverage", "partial_known_modifiers"}});
}

// [shortest, longest] of a known rank or of all; null without haste.
Json after_use_range(const Json& cooldowns, std::optional<std::uint64_t> rank, std::optional<double> haste) {
    std::vector<double> values;
    for (std::size_t i = 0; haste && i < cooldowns.size(); ++i) {
        const double base = cooldowns[i].as_f64().value_or(0);
        if (base <= 0 || (rank && i + 1 != *rank)) continue;
        const double value = std::round(base * (1 - *haste / (*haste + 100)));
        if (value >= 1) values.push_back(value);
    }
    if (values.empty()) return {};
    const auto [least, largest] = std::ranges::minmax(values);
    return Json::array({least, largest});
}

Json skill_entry(std::string_view slot, const Json& champion, const Json& active_player, const Json& haste,
                 bool is_verified) {
    static const Json none;
    const auto spells = champion["spells"].items();
    const auto found = std::ranges::find(spells, slot, [](const Json& spell) { return text_of(spell["slot"]); });
    const Json& spell = found == spells.end() ? none : *found;
    const Json& cooldowns = spell["baseCooldown"];
    auto rank = active_player["abilities"][slot]["abilityLevel"].as_u64();
    if (!cooldowns.is_array() || rank > cooldowns.size()) rank.reset();
    return Json::object({{"slot", slot},
                         {"name", spell["name"]},
                         {"image", is_verified ? spell["image"] : none},
                         {"rank", rank},
                         {"rankSource", rank ? "observed_active_player" : "unknown"},
                         {"estimatedAfterUseSecondsRange",
                          after_use_range(cooldowns, rank, haste[slot == "R" ? "ult" : "skill"].as_f64())},
                         {"availability", "unknown"},
                         {"castsObserved", false}});
}

}

const Json& own_abilities(const Json& snapshot) {
    const Json& alone = snapshot["activePlayerAbilities"];
    return alone.is_object() && !alone.empty() ? alone : snapshot["activePlayer"]["abilities"];
}

std::string_view skill_catalog_version() { return text_of(skill_catalog()["version"]); }

const Json& skill_champion_key(const Json& player) {
    for (const char* field : {"championKey", "championId", "rawChampionName", "championName"}) {
        const Json& value = player[field];
        if (value.is_null() || (value.is_text() && trim(text_of(value)).empty())) continue;
        const auto id = value.as_u64();
        return champion_under(id ? std::to_string(*id) : normalize_champion_key(text_of(value)));
    }
    return champion_under("");
}

std::optional<std::vector<std::uint64_t>> player_item_ids(const Json& player) {
    constexpr std::size_t places = 7;
    if (!player["items"].is_array() || player["items"].size() > places) return {};
    std::vector<std::uint64_t> ids;
    for (const Json& item : player["items"].items()) {
        const auto id = item["itemID"].as_u64();
        if (!id) return {};
        if (*id != 0) ids.push_back(*id);
    }
    std::ranges::sort(ids);
    return ids;
}

Json estimate_skill_cooldowns(const Json& player, const Json& active_player, const Json& game_data, bool knows_haste) {
    const Json& champion = skill_champion_key(player);
    const bool is_verified = knows_haste && item_haste_catalog_version() == skill_catalog_version();
    const Json haste = is_verified ? haste_summary(player, active_player, game_data) : Json();
    Json entries = Json::array();
    for (const char* slot : {"Q", "W", "E", "R"})
        entries.push(skill_entry(slot, champion, active_player, haste, is_verified));
    return Json::object({{"schemaVersion", "after_use_skill_estimates_v1"},
                         {"championKey", champion["key"]},
                         {"catalogVersion", skill_catalog_version()},
                         {"patchVerified", is_verified},
                         {"haste", haste},
                         {"entries", std::move(entries)},
                         {"availability", "unknown"},
                         {"castsObserved", false},
                         {"grantsActionPermission", false},
                         {"automaticSpeech", false}});
}

Json player_skill_estimates(const Json& player, const Json& game_data, std::optional<std::string_view> patch) {
    return estimate_skill_cooldowns(player, {}, game_data,
                                    patch && game_patch_version({}, skill_catalog_version()) == *patch);
}

}
