/*
 * Derives from a champion select session whose turn it is, what the player is about to pick, and
 * which bans and picks are complete. The three functions go through the same list of actions, each
 * with the index of its group, and leave type and side to the same `lcu` helpers, so they agree on
 * both. Nothing is kept between calls. The revision hash stands apart: it works on the text of a
 * request key.
 */
#include "services/draft/public_draft_view.hpp"
#include <algorithm>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/draft/draft_lineup.hpp"
#include "services/lcu/champ_select.hpp"

namespace tarnivel::draft {

namespace {

constexpr std::size_t most_active = 10, last_turn = 20, most_told = 20;
constexpr std::size_t most_slots = 5, revision_digits = 16;
constexpr std::int64_t last_cell = 9, last_champion_id = 99'999;

// Both ends belong to the range.
std::optional<std::int64_t> within(const Json& value, std::int64_t first, std::int64_t last) {
    const auto number = value.as_i64();
    return number && *number >= first && *number <= last ? number : std::nullopt;
}

std::string_view resting_phase(const Json& session) {
    return ascii_upper(text_of(session["timer"]["phase"])).contains("FINAL") ? "FINALIZATION" : "UNKNOWN";
}

}

// Zero is a valid cell but not a champion, so the two ranges start differently.
std::optional<std::int64_t> draft_cell(const Json& value) { return within(value, 0, last_cell); }
std::optional<std::int64_t> draft_champion_id(const Json& value) { return within(value, 1, last_champion_id); }

// Two allied picks in progress in the group with index 6 give phase PICK, side ALLY, count 2 and
// turn 7. Actions of different types at once give UNKNOWN, and both sides at once give BOTH.
Json build_public_draft_view(const Json& session) {
    const lcu::DraftCells cells = lcu::draft_cells(session);
    std::set<std::string_view> types, sides;
    std::size_t active = 0, turn = last_turn;
    for (const auto& [action, group] : lcu::draft_actions(session)) {
        const std::string_view type = lcu::draft_action_type(action);
        if (type.empty() || action["isInProgress"].as_bool() != true) continue;
        types.insert(type);
        sides.insert(lcu::draft_action_side(action, cells));
        // The earliest active group counts, from 1. As `turn` starts at 20, a later group cannot
        // exceed that.
        turn = std::min(turn, group + 1);
        ++active;
    }

    const std::string_view phase = active == 0         ? resting_phase(session)
                                   : types.size() == 1 ? *types.begin()
                                                       : "UNKNOWN";
    const std::string_view side = active == 0 ? "UNKNOWN" : sides.size() == 1 ? *sides.begin() : "BOTH";
    Json view = Json::object({{"phase", phase},
                              {"next_side", side},
                              {"action_type", phase},
                              {"active_action_count", std::min(active, most_active)}});
    // Without an active action `turn` still holds its starting value, which would look like a real
    // turn.
    if (active > 0) view.set("turn_index", turn);
    return view;
}

PendingPick draft_local_player_pick(const Json& session) {
    const auto own_cell = draft_cell(session["localPlayerCellId"]);
    if (!own_cell) return {};
    const lcu::DraftCells cells = lcu::draft_cells(session);
    std::set<std::int64_t> picking;
    PendingPick pick;
    bool is_done = false;
    for (const auto& [action, group] : lcu::draft_actions(session)) {
        const auto cell = draft_cell(action["actorCellId"]);
        if (!cell || lcu::draft_action_type(action) != "PICK" || lcu::draft_action_side(action, cells) != "ALLY")
            continue;
        // Counts the different allied cells in the order of their pick actions. For cells 3, 1, 3,
        // 4 the player in cell 4 gets slot 3, as the second action of cell 3 adds nothing.
        const bool is_new = picking.insert(*cell).second;
        if (*cell != *own_cell) continue;
        // The slot is set at the player's first pick action; later ones can still change the
        // champion.
        if (is_new && picking.size() <= most_slots) pick.slot = static_cast<std::int64_t>(picking.size());
        is_done = is_done || action["completed"].as_bool() == true;
        pick.champion = draft_champion_id(action["championId"]);
    }
    // A completed pick clears the champion but leaves the slot.
    if (is_done || !pick.slot) {
        pick.champion.reset();
    } else if (!pick.champion) {
        // The action names no champion yet, so the intent in the player's own team row is used.
        // `own_cell` has a value here, so a row without a cell cannot match.
        const auto team = ally_team(session).items();
        const auto own = std::ranges::find(team, own_cell, [](const Json& each) { return each["cellId"].as_i64(); });
        if (own != team.end()) pick.champion = draft_champion_id((*own)["championPickIntent"]);
    }
    return pick;
}

Json public_draft_actions(const Json& session) {
    const lcu::DraftCells cells = lcu::draft_cells(session);
    Json told = Json::array();
    for (const auto& [action, turn] : lcu::draft_actions(session)) {
        const std::string_view type = lcu::draft_action_type(action);
        const auto champion = lcu::pick_champion_reference(action, lcu::action_champion_ids);
        // At 20 entries the rest is left out, so the earliest actions are the ones kept.
        if (told.size() == most_told || type.empty() || !champion || action["completed"].as_bool() != true) continue;
        // A reference that is not a positive number is passed on as the text it is.
        const auto id = positive(parse_i64(*champion));
        told.push(Json::object({{"step", std::min(turn + 1, last_turn)},
                                {"type", type},
                                {"side", lcu::draft_action_side(action, cells)},
                                {"champion", id ? Json(*id) : Json(*champion)}}));
    }
    return told;
}

std::optional<std::string> public_draft_revision_hash(std::string_view request_key) {
    // Without the marker `find` returns npos and the whole key is used, so "a|b" and
    // "a|b|preview:1" get the same hash.
    const std::string_view request = trim(request_key.substr(0, request_key.find("|preview:")));
    if (request.empty()) return {};
    // The prefix is part of what is hashed, so changing it would rename every revision. The result
    // has 19 characters: "r1-" and 16 hex digits.
    return "r1-" + sha1_hex(fmt::format("bp-public-revision-v1|{}", request)).substr(0, revision_digits);
}

}
