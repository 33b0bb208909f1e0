/*
 * Reduces the various ways in which draft documents name a champion to one text, and looks that
 * text up in the champion catalogue. The readers for team members, actions and bans share
 * is_usable_champion_text, so they agree on what counts as no champion.
 */
#include "services/draft/draft_champions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/sorted_lists.hpp"
#include "base/core/text.hpp"
#include "services/bridge/champion_catalog.hpp"
#include "services/lcu/champ_select.hpp"

namespace tarnivel::draft {

namespace {

// Keys win over ids: championKey "Garen" with championId 86 gives "Garen", and without a usable
// key the result is "86". Ids of zero or below count as absent.
std::optional<std::string> draft_champion_text(const Json& record, Keys ids) {
    for (const char* key : {"championKey", "key"})
        if (const auto text = record[key].as_text(); text && is_usable_champion_text(*text)) return std::string(*text);
    for (const std::string_view key : ids)
        if (const auto id = positive(json_i64_or_text(record[key]))) return std::to_string(*id);
    return {};
}

}

// A number must be positive, so "0" and "-1" are refused. Other texts may hold only ASCII letters
// and digits, which refuses a display name such as "Kai'Sa".
bool is_usable_champion_text(std::string_view text) {
    if (!is_truthy_text(text)) return false;
    if (const auto id = parse_i64(text)) return *id > 0;
    return std::ranges::all_of(text, [](char c) { return is_ascii_letter(c) || is_ascii_digit(c); });
}

std::optional<std::string> team_member_champion_text(const Json& member) {
    return draft_champion_text(member, {"championId", "champion_id", "id"});
}

// Takes a bare value, either text or number; text is trimmed first, and a number must be positive.
std::optional<std::string> ban_champion_text(const Json& value) {
    if (const std::string_view text = trim(text_of(value)); is_usable_champion_text(text)) return std::string(text);
    const auto id = positive(value.as_i64());
    return id ? std::optional(std::to_string(*id)) : std::nullopt;
}

std::vector<std::string> draft_bans(const Json& session) {
    std::vector<std::string> bans;
    const auto add = [&](std::optional<std::string> champion) {
        if (champion) bans.push_back(*std::move(champion));
    };
    // Until a ban is completed its action may name a champion that is merely being considered.
    for (const auto& [action, turn] : lcu::draft_actions(session))
        if (lcu::draft_action_type(action) == "BAN" && action["completed"].as_bool() == true)
            add(draft_champion_text(action, lcu::action_champion_ids));

    // Bans are read both as a plain list and as lists by side.
    const Json& listed = session["bans"];
    for (const Json& ban : listed.items()) add(ban_champion_text(ban));
    for (const char* side : {"myTeamBans", "theirTeamBans", "enemyTeamBans"})
        for (const Json& ban : listed[side].items()) add(ban_champion_text(ban));

    // One ban may stand in an action and in a list as well. Sorting also makes the outcome
    // independent of where it was found.
    sort_and_unite(bans);
    return bans;
}

// "86" and "Garen" both lead to the same entry. If the catalogue lacks id 86, the id is kept, the
// key is "86" and the name is empty.
Json champion_reference(const bridge::BridgeState& state, std::string_view text) {
    std::optional<std::int64_t> id = positive(parse_i64(text));
    if (!id)
        if (const auto known = bridge::champion_id_for_key(state, text)) id = static_cast<std::int64_t>(*known);
    const auto champion = id ? bridge::champion_entry_for_id(state, *id) : std::nullopt;
    return Json::object({{"id", id},
                         {"championId", id},
                         {"key", champion ? std::string_view(champion->key) : text},
                         {"name_cn", champion ? std::string_view(champion->name) : ""}});
}

std::string champion_key_of(const bridge::BridgeState& state, std::string_view text) {
    return std::string(text_of(champion_reference(state, text)["key"]));
}

}
