/*
 * Estimates how many seconds a champion's Q, W, E and R take to come back after a use, from base
 * cooldowns in the skill catalog and the haste of the player's items and runes. The haste is
 * summed once per player, then each slot picks its base cooldowns and turns them into a shortest
 * and a longest time. An unknown haste travels on as null, so the times become null too instead of
 * being worked out as if there were no haste. The catalog and its index of names are built on
 * first use and only read afterwards.
 */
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

// The ability parts add up: the ultimate gets ordinary + ultimate, the other abilities ordinary +
// basic. Spell haste stays apart and never shortens an ability.
struct Haste {
    double ordinary = 0;             // of all abilities
    double ultimate = 0, basic = 0;  // besides, of the ultimate and of the others
    double spell = 0;                // of summoner spells

    // False for an item that isn't known.
    bool add_item(const LiveItem& item) {
        // A kind of haste that a known item doesn't list counts as 0. Only an item without an
        // entry makes the sum unusable.
        const Json& given = item_ability_haste(item.id);
        if (!given.is_object()) return false;
        ordinary += given["all"].as_f64().value_or(0);
        ultimate += given["ult"].as_f64().value_or(0);
        basic += given["normal"].as_f64().value_or(0);
        spell += given["spell"].as_f64().value_or(0);
        return true;
    }

    void add_runes(const OwnState& own, std::uint64_t level) {
        constexpr std::uint64_t cosmic_insight = 8347, haste_shard = 5007, transcendence = 8210;
        if (own.has_rune(cosmic_insight)) spell += 18;
        if (own.has_rune(haste_shard)) ordinary += 8;
        // Each comparison counts as 0 or 1, so this gives 0 below level 5, 5 from level 5 and 10
        // from level 8. An unknown level is passed in as 0 and gives nothing.
        if (own.has_rune(transcendence)) ordinary += 5 * ((level >= 5) + (level >= 8));
    }
};

// Null when an item isn't known, since then nothing is.
Json haste_summary(const LivePlayer& player, const LiveMatch& match, const OwnState& own) {
    constexpr double most = 2000;
    Haste haste;
    // The check also does the summing: add_item changes haste while all_of goes through the items.
    // It stops at the first unknown item, and the half-made sum is dropped with the return.
    if (!player.items || !std::ranges::all_of(*player.items, [&](auto& item) { return haste.add_item(item); }))
        return {};
    haste.add_runes(own, player.level.value_or(0));
    if (match.map == GameMap::abyss || match.mode == GameMode::aram) haste.spell += abyss_spell_haste;
    const auto told = own.ability_haste;
    // Without a told value both comparisons are false, so the sum of items and runes stays.
    const bool is_observed = told >= 0.0 && told <= most;
    // The told haste replaces the ordinary sum rather than adding to it, or items and runes would
    // count twice. The extra haste of basic abilities, ultimate and spells still comes from the
    // sums.
    if (is_observed) haste.ordinary = *told;
    return Json::object({{"skill", haste.ordinary + haste.basic},
                         {"ult", haste.ordinary + haste.ultimate},
                         {"ordinary", haste.ordinary},
                         {"basicBonus", haste.basic},
                         {"ultimateBonus", haste.ultimate},
                         {"spell", haste.spell},
                         {"observedAbilityHaste", is_observed},
                         {"itemSourceVersion", item_haste_catalog_version()},
                         {"runesObserved", own.rune_ids.has_value()},
                         {"coverage", "partial_known_modifiers"}});
}

// [shortest, longest] of a known rank or of all; null without haste.
Json after_use_range(const Json& cooldowns, std::optional<std::uint64_t> rank, std::optional<double> haste) {
    std::vector<double> values;
    // Without haste the loop doesn't run at all, which leads to the null below.
    for (std::size_t i = 0; haste && i < cooldowns.size(); ++i) {
        const double base = cooldowns[i].as_f64().value_or(0);
        // Ranks start at 1 and the list at 0, so rank 3 picks cooldowns[2]. Rank 0, an ability not
        // yet learned, matches no entry and gives null.
        if (base <= 0 || (rank && i + 1 != *rank)) continue;
        // This equals base * 100 / (100 + haste): 10 seconds with 25 haste become 10 * (1 - 25 /
        // 125) = 8. Results that round to less than a second are left out.
        const double value = std::round(base * (1 - *haste / (*haste + 100)));
        if (value >= 1) values.push_back(value);
    }
    if (values.empty()) return {};
    // With a known rank there is one value, so both ends of the range are the same.
    const auto [least, largest] = std::ranges::minmax(values);
    return Json::array({least, largest});
}

Json skill_entry(std::string_view slot, const Json& champion, const OwnState& own, const Json& haste,
                 bool is_verified) {
    static const Json none;
    const auto spells = champion["spells"].items();
    const auto found = std::ranges::find(spells, slot, [](const Json& spell) { return text_of(spell["slot"]); });
    const Json& spell = found == spells.end() ? none : *found;
    const Json& cooldowns = spell["baseCooldown"];
    auto rank = own.rank(slot);
    // A rank beyond the listed cooldowns is treated as unknown, so the range then spans all ranks
    // instead of being empty.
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

std::string_view skill_catalog_version() { return text_of(skill_catalog()["version"]); }

// The catalog's version is brought into the form of a patch before the comparison, so the patch
// given must already have that form. Without a patch the answer is false.
bool are_skills_of(std::optional<std::string_view> patch) {
    return patch && game_patch_version({}, skill_catalog_version()) == *patch;
}

const Json& skills_of_champion(std::string_view champion) {
    static const Json none;
    // Built once, with pointers into the catalog, which stays in place because it is static too.
    // Where two champions share a normalized name, emplace keeps the first.
    static const auto champions = [] {
        std::map<std::string, const Json*, std::less<>> known;
        for (const auto& [id, each] : skill_catalog()["champions"].members())
            for (const char* field : {"key", "name"})
                known.emplace(normalize_champion_key(text_of(each[field])), &each);
        return known;
    }();
    // The name is looked up as it is given, while the index holds normalized ones, so callers have
    // to pass a normalized name.
    const auto found = champions.find(champion);
    return found == champions.end() ? none : *found->second;
}

Json estimate_skill_cooldowns(const LivePlayer& player, const LiveMatch& match, bool knows_haste) {
    static const OwnState untold;
    // For everybody but the local player an empty state stands in, so ranks are unknown and the
    // ranges cover all ranks. Their haste comes from items and the map alone.
    const OwnState& own = player.place == match.own_place ? match.own : untold;
    const Json& champion = skills_of_champion(player.champion);
    // Cooldowns and item haste must come from the same version of the game, or the estimate would
    // mix two balances. Otherwise haste, times and images are null, while names and observed ranks
    // remain.
    const bool is_verified = knows_haste && item_haste_catalog_version() == skill_catalog_version();
    const Json haste = is_verified ? haste_summary(player, match, own) : Json();
    Json entries = Json::array();
    for (const char* slot : {"Q", "W", "E", "R"}) entries.push(skill_entry(slot, champion, own, haste, is_verified));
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

}
