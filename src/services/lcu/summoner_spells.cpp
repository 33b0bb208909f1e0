/*
 * Turns the summoner spells of a build plan into two spell ids and patches them into the player's
 * champion select selection. Each entry of the plan is resolved by number or, through a fixed
 * table, by name; entries that yield no id are dropped, and the first two left form the pair.
 * Their order is the plan's own unless Flash is among them. Reading and writing both go through
 * one PlanWriting, and its champion check must pass before the patch is sent.
 */
#include "services/lcu/summoner_spells.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "base/game/match_fields.hpp"
#include "services/lcu/build_plan.hpp"
#include "services/lcu/build_plan_check.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::int64_t flash = 4;
constexpr std::string_view selection_path = "/lol-champ-select/v1/session/my-selection";

// Keys stand here in lower case and without separators, the form that summoner_spell_id_from_key
// gives its input before it searches; one written otherwise would never be found.
constexpr std::pair<std::string_view, std::int64_t> spell_keys[] = {
    {"cleanse", 1},
    {"summonerboost", 1},
    {"summonercleanse", 1},
    {"exhaust", 3},
    {"summonerexhaust", 3},
    {"flash", flash},
    {"summonerflash", flash},
    {"ghost", 6},
    {"summonerhaste", 6},
    {"heal", 7},
    {"summonerheal", 7},
    {"smite", 11},
    {"summonersmite", 11},
    {"teleport", 12},
    {"summonerteleport", 12},
    {"clarity", 13},
    {"summonermana", 13},
    {"summonerclairvoyance", 13},
    {"ignite", 14},
    {"summonerdot", 14},
    {"barrier", 21},
    {"summonerbarrier", 21},
    {"summonerpororecall", 30},
    {"mark", 32},
    {"snowball", 32},
    {"summonersnowball", 32},
    {"summonerporothrow", 32},
    {"summonercherryhold", 2201},
    {"summonercherryflash", 2202},
};

// After an erase the search goes on at the same place, so a run of separators disappears as a
// whole. The last separator takes several bytes in UTF-8, which is why its own size is erased and
// not one character.
std::string strip_spell_key_separators(std::string text) {
    for (const std::string_view separator : {" ", "'", "-", "/", "_", "\u2019"})
        for (std::size_t at = 0; (at = text.find(separator, at)) != std::string::npos;)
            text.erase(at, separator.size());
    return text;
}

// "d" and "f" are the keys of the first and the second spell.
std::string spell_location(const Json& plan) {
    // Upper case is accepted, and whatever is neither letter counts as "auto".
    std::string location = to_lower(json_trimmed_string(first_present_key(plan, {"spellLocation", "spell_location"})));
    return location == "d" || location == "f" ? location : "auto";
}

// An entry without a usable id is left out and the later ones move up: if the first of three
// yields nothing, the second and third become the pair.
std::vector<std::int64_t> spell_ids(const Json& spells) {
    std::vector<std::int64_t> ids;
    // An "ids" array wins even when it is empty; "spells" isn't looked at then.
    const bool has_ids = spells["ids"].is_array();
    for (const Json& entry : spells[has_ids ? "ids" : "spells"].items())
        if (const auto id = has_ids ? positive(json_i64_or_text(entry)) : summoner_spell_entry_id(entry))
            ids.push_back(*id);
    return ids;
}

Result<Json> apply(ClientLink& link, const Scope& scope, const Json& plan) {
    const PlanWriting writing = TRY(PlanWriting::begin(link, scope, plan));
    // A plan that needs no selected champion must at least find a champion select session, or
    // nothing is written.
    if (!build_plan_requires_selected_champion(plan) && !writing.get(resource::champ_select_session))
        return fail("not_in_champ_select");
    // Without an answer Flash takes its usual place.
    const Json selection = spell_location(plan) == "auto" ? writing.get(selection_path).value_or(Json()) : Json();
    const Json body = TRY(build_summoner_spell_body(plan, selection));
    // Comes after all the reading, directly before the write, to leave little time for the
    // champion to change in between.
    TRY(writing.check_champion());
    const auto answer = writing.send("PATCH", selection_path, body);
    // A patch that fails still gives an object, with success false and the ids that were tried.
    // Failures of the steps above leave as errors instead.
    return Json::object({{"success", answer.has_value()},
                         {"action", "patch"},
                         {"spell1Id", body["spell1Id"]},
                         {"spell2Id", body["spell2Id"]},
                         {"error", answer ? Json() : Json(answer.error().text())}});
}

}

std::optional<std::int64_t> summoner_spell_id_from_key(std::string_view text) {
    // "Summoner_Dot" becomes "summonerdot" and gives 14. The whole key has to match, not a part of
    // it.
    const std::string key = strip_spell_key_separators(to_lower(trim(text)));
    const auto* const found = std::ranges::find(spell_keys, key, &std::pair<std::string_view, std::int64_t>::first);
    if (found == std::end(spell_keys)) return {};
    return found->second;
}

// A number comes first, then the asset key, then the name. An asset key that the table doesn't
// know doesn't end the search.
std::optional<std::int64_t> summoner_spell_entry_id(const Json& entry) {
    if (const auto id = positive(json_i64_or_text(entry["id"]))) return id;
    const Json& key = first_present_key(entry, {"asset_key", "assetKey"});
    if (const auto id = summoner_spell_id_from_key(json_trimmed_string(key))) return id;
    return summoner_spell_id_from_key(json_trimmed_string(entry["name"]));
}

Result<Json> build_summoner_spell_body(const Json& plan, const Json& current_selection) {
    const std::vector<std::int64_t> ids = spell_ids(setup_member(plan, "summoner_spells"));
    if (ids.size() < 2) return fail("summoner_spells_missing_ids");
    std::int64_t first = ids[0], second = ids[1];
    if (first == flash || second == flash) {
        const std::string location = spell_location(plan);
        // False for an empty selection and when both slots hold Flash, so "auto" then puts Flash
        // second.
        const bool has_it_first =
            lenient_i64(current_selection["spell1Id"]) == flash && lenient_i64(current_selection["spell2Id"]) != flash;
        const bool flash_first = location == "d" || (location == "auto" && has_it_first);
        // Swaps only when Flash isn't where it should be: 4 and 14 with "f" become 14 and 4, while
        // 14 and 4 stay as they are.
        if ((first == flash) != flash_first) std::swap(first, second);
    }
    return Json::object({{"spell1Id", first}, {"spell2Id", second}});
}

Json apply_summoner_spells(ClientLink& link, const Scope& scope, const Json& plan) {
    return answer_or_failure(apply(link, scope, plan));
}

}
