/*
 * Builds the match context for a match that isn't over, from the session of the draft or of the
 * running game. Either way the members of both teams become entries with slot and role, the
 * coached player is looked for, and match_context::assemble() does the rest. The draft goes by the
 * local player's cell. The running game goes by puuid, and builds the teams the other way round
 * when the player is in the second one.
 */
#include "base/game/match_context.hpp"
#include <algorithm>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/match_context_blocks.hpp"

namespace tarnivel {

namespace {

using match_context::Side;

constexpr std::string_view in_game = "official_in_game";
constexpr std::string_view in_draft = "draft_assigned";
constexpr std::string_view nobody = "00000000-0000-0000-0000-000000000000";  // hidden players and bots

// Lower case on both sides of a comparison, so that the spelling of a puuid doesn't matter.
std::string puuid_of(const Json& member) { return to_lower(lenient_text(member["puuid"])); }
// Many players can share the nobody puuid, so a match by it would identify no one.
bool names_somebody(std::string_view puuid) { return !puuid.empty() && puuid != nobody; }

Json live_participant_entry(const Json& member, Side side, std::size_t index, std::string_view source,
                            std::string_view authority) {
    Json entry = match_context::participant_entry(member, side, index, source, authority);
    const std::int64_t champion = lenient_i64(member["championId"]);
    const Json* key = first_member(member, {"championKey", "championName"});
    entry.set("participantId", {});
    // Follows the side and not the map: in the draft allies get 100. game_team() replaces it by
    // the list that the member came from.
    entry.set("teamId", side == Side::ally ? 100 : 200);
    for (const char* name : {"puuid", "riotId", "summonerName", "cellId"}) entry.set(name, member[name]);
    // A number below 1 is no champion and becomes null, so readers needn't know about such
    // numbers.
    entry.set("championId", champion >= 1 ? Json(champion) : Json());
    entry.set("championKey", key ? match_context::champion_key_or_null(*key) : Json());
    return entry;
}

Json draft_team(const Json& members, Side side) {
    Json team = Json::array();
    // The size before the push is the member's index, so slots begin at A1 or E1.
    for (const Json& member : members.items())
        team.push(live_participant_entry(member, side, team.size(), "champ_select", in_draft));
    return team;
}

// Arena games keep players of other rounds in the teams: there only those with a selected champion take part.
std::set<std::string> arena_roster(const Json& game) {
    std::set<std::string> roster;
    // An empty roster means no filter, which is the answer for the other modes. The mode may stand
    // in either of two places.
    if (!ascii_equal(game["gameMode"].as_text().value_or(""), "CHERRY") &&
        !ascii_equal(game.at_pointer("/queue/gameMode").as_text().value_or(""), "CHERRY"))
        return roster;
    for (const Json& selection : game["playerChampionSelections"].items()) roster.insert(puuid_of(selection));
    // Otherwise members without a puuid would pass the filter by way of selections that have none.
    // If nothing else is left, game_team() filters nobody.
    roster.erase("");
    return roster;
}

// The champion that the selections name for a player whose own record has none yet.
Json selected_champion(const Json& game, const std::string& puuid) {
    // As a set it counts a repeated champion once: 22 and 22 give 22, while 22 and 51 contradict
    // each other and give null.
    std::set<std::int64_t> champions;
    if (names_somebody(puuid))
        for (const Json& selection : game["playerChampionSelections"].items())
            if (const auto id = lenient_i64(selection["championId"]); id >= 1 && puuid_of(selection) == puuid)
                champions.insert(id);
    return champions.size() == 1 ? Json(*champions.begin()) : Json();
}

// The list's name settles teamId and the side settles the slot, so the first ally out of "teamTwo"
// is A1 with team 200. Members outside the roster are skipped before they are numbered, which
// keeps the slots free of gaps.
Json game_team(const Json& game, const char* name, const std::set<std::string>& roster, Side side) {
    Json team = Json::array();
    for (const Json& member : game[name].items()) {
        const std::string puuid = puuid_of(member);
        if (!roster.empty() && !roster.contains(puuid)) continue;
        Json entry = live_participant_entry(member, side, team.size(), "gameflow", in_game);
        entry.set("teamId", name == std::string_view("teamOne") ? 100 : 200);
        if (lenient_i64(member["championId"]) < 1) entry.set("championId", selected_champion(game, puuid));
        team.push(std::move(entry));
    }
    return team;
}

std::vector<std::size_t> indices_of(const Json& team, const std::string& puuid) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < team.size(); ++i)
        if (puuid_of(team[i]) == puuid) found.push_back(i);
    return found;
}

Json match_facts(std::int64_t game_id, std::int64_t queue_id, std::string_view source) {
    return Json::object({{"gameId", game_id}, {"queueId", queue_id}, {"source", source}});
}

}

Json build_draft_match_context(const Json& session) {
    Json ally = draft_team(session["myTeam"], Side::ally);
    const Json* others = first_member(session, {"theirTeam", "enemyTeam"});
    Json enemy = draft_team(others ? *others : Json(), Side::enemy);

    const std::int64_t local_cell = lenient_i64(session["localPlayerCellId"]);
    const auto local = std::ranges::find_if(
        std::as_const(ally).items(), [&](const Json& entry) { return lenient_i64(entry["cellId"]) == local_cell; });
    const auto found = static_cast<std::size_t>(local - std::as_const(ally).items().begin());
    // If no cell fits, the first ally becomes the focus. In an empty team index 0 is out of range,
    // and assemble() then leaves the focus null.
    const std::size_t focus = found < ally.size() ? found : 0;
    return match_context::assemble(
        match_facts(lenient_i64(session["gameId"]), lenient_i64(session["queueId"]), in_draft), std::move(ally),
        std::move(enemy), focus, in_draft, "local_slot");
}

Json build_live_match_context(const Json& session, std::string_view current_puuid) {
    const Json* data = session.find("gameData");
    // The game's data may be wrapped in "gameData" or be the document itself.
    const Json& game = data ? *data : session;
    const std::set<std::string> roster = arena_roster(game);
    Json ally = game_team(game, "teamOne", roster, Side::ally);
    Json enemy = game_team(game, "teamTwo", roster, Side::enemy);

    // Stays empty when the puuid can't be bound. The first team then counts as the allies, without
    // a focus.
    std::optional<std::size_t> focus;
    const std::string puuid = to_lower(trim(current_puuid));
    if (names_somebody(puuid)) {
        const auto in_first = indices_of(ally, puuid), in_second = indices_of(enemy, puuid);
        // Only a single hit over both teams binds. A puuid found twice says nothing about which
        // entry is the player.
        if (in_first.size() + in_second.size() == 1) focus = in_first.empty() ? in_second.front() : in_first.front();
        if (focus && in_first.empty()) {
            // Built anew instead of swapped, since side and slot are written into each entry. The
            // order of members stays the same, so the index found before is still right.
            ally = game_team(game, "teamTwo", roster, Side::ally);
            enemy = game_team(game, "teamOne", roster, Side::enemy);
        }
    }
    return match_context::assemble(
        match_facts(lenient_i64(game["gameId"]), lenient_i64(game.at_pointer("/queue/id")), in_game), std::move(ally),
        std::move(enemy), focus, in_game, "local_slot");
}

}
