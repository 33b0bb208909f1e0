/*
 * Works out who the player is, what he plays and in which lane, so that advice can be asked for.
 * During the draft the facts come from the session: local_player_selected_context finds a pick
 * already made, and build_first_pick_context needs it to find none. In a running match
 * build_selected_context reads both teams through seat_of and complete_team and writes them as
 * draft cells, while selected_player_context makes a key for match and player. Nothing is stored
 * here, and a missing or contradictory fact gives an empty result instead of a partial one.
 */
#include "services/draft/selected_player.hpp"
#include <algorithm>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_lookup.hpp"
#include "base/game/roles.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/draft/draft_champions.hpp"
#include "services/draft/draft_lineup.hpp"
#include "services/draft/draft_roles.hpp"
#include "services/draft/public_draft_view.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::draft {

namespace {

// Required of both the lane authority and the source of the match, and written into the result as
// its laneAuthority.
constexpr std::string_view official = "official_in_game";

std::string lowered(const Json& text) { return ascii_lower(trim(text_of(text))); }

// "name#tag", as the game or the League client tells it; empty when a half of it is missing
std::string riot_id_key(const Json& player) {
    // A combined id goes before the separate fields. Both ways end in lower case, so gameName
    // "Foo" with tagLine "EUW" gives "foo#euw" and compares regardless of ASCII case.
    if (const auto id = riot_id_parts(player)) return ascii_lower(*id);
    const std::string name = lowered(player["gameName"]), tag = lowered(player["tagLine"]);
    return name.empty() || tag.empty() ? "" : name + "#" + tag;
}

// If the focus has a puuid, that alone decides, and an equal name can't make up for a different
// puuid. Names count only without one, and two players who both lack a name don't match.
bool is_focus_player(const Json& focus, const Json& summoner) {
    if (const std::string puuid = lowered(focus["puuid"]); !puuid.empty()) return puuid == lowered(summoner["puuid"]);
    const std::string id = riot_id_key(focus);
    return !id.empty() && id == riot_id_key(summoner);
}

// Equality takes in both champion and lane; build_selected_context relies on it to find the player
// among his allies.
struct Seat {
    std::string champion;
    std::string_view role;
    bool operator==(const Seat&) const = default;
};

std::optional<Seat> seat_of(const Json& player) {
    const auto role = normalize_draft_role(text_of(player["role"]));
    auto champion = team_member_champion_text(player);
    return role && champion ? std::optional(Seat{*std::move(champion), *role}) : std::nullopt;
}

// Nothing unless all five are known, each with a lane and a champion of his own.
std::optional<std::vector<Seat>> complete_team(const Json& team) {
    std::vector<Seat> seats;
    std::set<std::string_view> roles;
    std::set<std::string> champions;
    for (const Json& player : team.items()) {
        auto seat = seat_of(player);
        // One unreadable player, or a lane or champion that occurs twice, rejects the whole team
        // and not just that entry.
        if (!seat || !roles.insert(seat->role).second || !champions.insert(seat->champion).second) return {};
        seats.push_back(*std::move(seat));
    }
    // The loop accepts a list of any length, so a team that is too short is caught only here.
    return seats.size() == team_size ? std::optional(std::move(seats)) : std::nullopt;
}

// Numbers the cells on from first_cell, as size() is read before the push: from 0 the five allies
// get 0 to 4, and from 5 the enemies get 5 to 9.
Json cells_of(const std::vector<Seat>& team, std::size_t first_cell) {
    Json cells = Json::array();
    for (const Seat& seat : team)
        cells.push(Json::object(
            {{"cellId", first_cell + cells.size()}, {"championKey", seat.champion}, {"assignedPosition", seat.role}}));
    return cells;
}

}

std::optional<std::string> selected_player_context(const bridge::ServiceContext& context) {
    const bridge::BridgeState& state = context.bridge;
    const GamePhase phase = bridge::current_raw_gameflow_phase(state);
    // The key exists only while the match is loading or being played, on this one map and outside
    // the mayhem mode.
    if (!is_loading_or_playing(phase) || bridge::is_current_session_mayhem(state) ||
        bridge::current_map_id(state) != summoners_rift)
        return {};
    const auto token = settings::runtime_auth_token(context.settings);
    const auto transport = bridge::lcu_transport_status(state);
    const auto game_id = positive(bridge::current_game_id(state));
    const Json summoner = bridge::current_summoner(state);
    const std::string_view puuid = trim(text_of(summoner["puuid"]));
    if (!token || !transport.available || !game_id || puuid.empty()) return {};
    // A new match, player, transport generation or token each changes the key, so advice stored
    // under the old one no longer fits. The JSON array keeps the parts apart: 12 and "3" don't
    // read like 1 and "23". Hashing keeps the token itself out of the key.
    return sha256_hex(Json::array({*game_id, puuid, transport.generation, *token}).to_text());
}

Json build_selected_context(const Json& client, const Json& summoner) {
    const Json& match = client["matchContext"];
    const Json& focus = match["focus"];
    // The two flags are read differently: identityBound must be true, so a missing one fails,
    // whereas roleUsable stops the work only when it is explicitly false.
    if (client["laneAuthority"].as_text() != official || match["match"]["source"].as_text() != official ||
        match["quality"]["identityBound"].as_bool() != true || focus["roleUsable"].as_bool() == false ||
        !is_focus_player(focus, summoner))
        return {};

    const auto own = seat_of(focus);
    const auto allies = complete_team(match["teams"]["ally"]), enemies = complete_team(match["teams"]["enemy"]);
    if (!own || !allies || !enemies) return {};
    // The focus must agree with one ally in champion and lane. The position found also serves as
    // localPlayerCellId, which is right only because the allies' cells start at 0: the third ally
    // has cell 2.
    const auto own_place = std::ranges::find(*allies, *own);
    if (own_place == allies->end()) return {};

    // The same cells go out under two names. The braces below are evaluated from left to right, so
    // the move has to stay with the later one.
    Json enemy_cells = cells_of(*enemies, team_size);
    return Json::object({{"gamePhase", "InProgress"},
                         {"selectedAssessmentOnly", true},
                         {"localPlayerCellId", own_place - allies->begin()},
                         {"myTeam", cells_of(*allies, 0)},
                         {"theirTeam", enemy_cells},
                         {"enemyTeam", std::move(enemy_cells)},
                         {"laneAuthority", official}});
}

std::optional<OwnPick> local_player_selected_context(const Json& session) {
    const auto own_cell = draft_cell(session["localPlayerCellId"]);
    if (!own_cell) return {};
    const auto team = ally_team(session).items();
    // The cells are searched by their id, as a player's place in the list need not equal it.
    const auto own = std::ranges::find(team, own_cell, [](const Json& each) { return each["cellId"].as_i64(); });
    if (own == team.end()) return {};

    const DraftLineupSummary summary = summarize_draft_lineup(session);
    std::optional<std::string> champion;
    // Once pick actions have been seen they alone count: a champion in the player's cell is
    // ignored if no pick is listed for that cell. Without such actions the cell is the only
    // source.
    if (!summary.pick_actions_seen)
        champion = team_member_champion_text(*own);
    else if (const auto picked = summary.ally_picks_by_cell.find(*own_cell); picked != summary.ally_picks_by_cell.end())
        champion = picked->second;
    if (!champion) return {};
    // The lane may be missing here, unlike the champion.
    return OwnPick{*std::move(champion), normalize_draft_role(text_of((*own)["assignedPosition"]))};
}

// A champion already picked, a spectator, or a turn that isn't the player's side's to pick gives
// null. The active count must be 1 to 10, the same range that asks_for_first_pick checks, and a
// missing one counts as 0.
Json build_first_pick_context(const Json& session, const std::optional<std::string>& chosen_role, const Json& view) {
    const std::int64_t active = view["active_action_count"].as_i64().value_or(0);
    const auto own_cell = draft_cell(session["localPlayerCellId"]);
    if (session["gamePhase"].as_text() != "ChampSelect" || view["action_type"].as_text() != "PICK" ||
        !one_of(view["next_side"], {"ALLY", "BOTH"}) || active < 1 || active > 10 ||
        session["isSpectating"].as_bool() == true || !own_cell || local_player_selected_context(session))
        return {};
    const auto team = ally_team(session).items();
    const auto is_own = [&](const Json& member) { return member["cellId"].as_i64() == own_cell; };
    // The cell must occur exactly once. This also guarantees that the search below finds a member
    // to dereference.
    if (std::ranges::count_if(team, is_own) != 1) return {};

    const auto assigned = normalize_draft_role(text_of((*std::ranges::find_if(team, is_own))["assignedPosition"]));
    // The player's own choice goes before the assigned lane, even if it then proves not to be a
    // valid label: there is no falling back to the assigned one. The view points into chosen_role
    // and is used only within this call.
    const std::string_view role = chosen_role ? std::string_view(*chosen_role) : assigned.value_or("");
    if (!is_match_role_label(role)) return {};
    // asks_for_first_pick compares these member names and texts literally, so a change here needs
    // the same change there.
    return Json::object({{"schemaVersion", "bp_first_pick_v1"},
                         {"role", role},
                         {"roleSource", chosen_role ? "user_selection" : "lcu_assigned_position"},
                         {"localPlayerCellId", *own_cell},
                         {"gamePhase", "ChampSelect"}});
}

}
