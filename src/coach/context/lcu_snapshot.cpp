/*
 * Completes the client context with line-ups, lanes and the user's role. If the context already
 * holds an official match context, the missing fields are derived from its teams. If that doesn't
 * give it lane authority, build_lcu_live_snapshot() builds a snapshot from the positions of the
 * running game, and attach_match_context() merges it in. A snapshot is either complete, partial
 * with open roles, or null, and this decides whether it may replace what the context has.
 */
#include "coach/context/lcu_snapshot.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/context/lane_authority.hpp"
#include "coach/context/user_role.hpp"

namespace tarnivel::coach {

namespace {

constexpr const char* position_source = "liveclientdata.allgamedata.allPlayers.position";

enum class Merge { fill, overwrite };

// With fill, a field is written only where the context has none, null or a blank value that isn't
// a text. An empty text counts as present and stays.
void merge_context_fields(Json& context, const Json& fields, Merge merge) {
    for (const auto& [key, value] : fields.members()) {
        const Json* there = std::as_const(context).find(key);
        const bool is_empty = !there || there->is_null() || (!there->is_text() && json_is_blank(*there));
        if (merge == Merge::overwrite || is_empty) context.set(key, value);
    }
}

// Asks nothing about the lane maps, since fields_from_official_teams() can derive them from the
// teams.
bool has_official_teams(const Json& context) {
    const Json& match_context = context["matchContext"];
    const Json* focus = match_context.find("focus");
    return is_official_in_game_payload(context) &&
           json_first_string(match_context, {"schemaVersion", "schema_version"}) == "match_context_v1" &&
           match_context["quality"]["identityBound"].as_bool() != false && !(focus && focus->is_null());
}

bool has_both_teams(const Json& context) {
    const Json& teams = context["matchContext"]["teams"];
    return teams["ally"].size() >= team_size && teams["enemy"].size() >= team_size;
}

// The client's session knows champions by their numbers alone, while line-ups are compared and asked about by key. A
// champion that is newer than this program has his in the team that the client's catalogue has completed.
std::string_view champion_key_of(std::int64_t id, const Json& team) {
    if (const auto key = champion_key_by_id(id)) return *key;
    const auto same = std::ranges::find(
        team.items(), id, [](const Json& member) { return champion_id_of_field(member["championId"]).value_or(0); });
    return same == team.items().end() ? std::string_view() : text_of((*same)["championKey"]);
}

// Replaces only champions given by number. A number that neither the program nor the completed
// team can name stays a number, and a null from an incomplete team is passed on as null.
Json lanes_by_key(const Json& official_team, const Json& completed_team) {
    Json lanes = lane_assignments_from_team(official_team);
    for (const std::string_view role : CANONICAL_ROLES)
        if (const auto id = std::as_const(lanes)[role].as_i64())
            if (const std::string_view key = champion_key_of(*id, completed_team); !key.empty()) lanes.set(role, key);
    return lanes;
}

// What an official match context says about the line-ups; nothing when a lane is open.
Json fields_from_official_teams(const Json& context) {
    const Json& match_context = context["matchContext"];
    const Json &ally = match_context["teams"]["ally"], &enemy = match_context["teams"]["enemy"];
    Json own_lanes = lanes_by_key(ally, context["myTeam"]), enemy_lanes = lanes_by_key(enemy, context["enemyTeam"]);
    // One open lane on either side is enough to give up both; the merge then has no members to
    // copy.
    if (own_lanes.is_null() || enemy_lanes.is_null()) return {};

    Json fields = Json::object({{"myTeam", ally}, {"enemyTeam", enemy}, {"theirTeam", enemy}});
    // Without a readable focus role the line-ups are still given, just without the user's role and
    // the two heroes.
    if (auto role = normalize_role(match_context["focus"]["role"].as_text().value_or(""))) {
        fields.set("userRole", *role);
        fields.set("detectedUserRole", *role);
        // The heroes have to be read before the lane maps are moved into the fields below.
        fields.set("myHero", std::as_const(own_lanes)[*role]);
        fields.set("enemyHero", std::as_const(enemy_lanes)[*role]);
    }
    fields.set("myLaneAssignments", std::move(own_lanes));
    fields.set("enemyLaneAssignments", std::move(enemy_lanes));
    return fields;
}

// A name of any kind goes before an id; null when the player has neither in usable form.
const Json* champion_of(const Json& player) {
    for (const char* key : {"championKey", "championName", "name"})
        if (is_truthy_text(player[key].as_text().value_or(""))) return &player[key];
    for (const char* key : {"championId", "champion_id"})
        if (champion_value_usable(player[key])) return &player[key];
    return nullptr;
}

// One team while its line-up is being built. add_players() extends players and lanes together, so
// each lane has just one player and their sizes agree.
struct Side {
    Team team;
    char slot;
    const char* name;
    Json players = Json::array();
    Json lanes = Json::object();
};

Json lineup_entry(const LivePlayer& player, std::string_view role, std::string_view champion, const Side& side) {
    const std::string_view name = player.champion_name;
    const Json& told = *player.record;
    // The entry is built before it is pushed, so its number is one more than the current size: the
    // first ally is A1, the second A2. Players who were left out leave no gap in the numbers.
    Json entry = Json::object({{"slot", side.slot + std::to_string(side.players.size() + 1)},
                               {"side", side.name},
                               {"team", team_label(player.team)},
                               {"participantId", {}},
                               {"teamId", {}},
                               {"role", role},
                               {"roleRaw", told["position"]},
                               {"roleField", "position"},
                               {"roleSource", "liveclientdata.allPlayers.position"},
                               {"roleAuthority", official_in_game},
                               {"roleConfidence", 0.98},
                               {"championKey", champion},
                               {"championName", name.empty() ? champion : name},
                               {"championAlias", champion}});
    append_nonempty(entry, "championDisplayName", name);
    append_nonempty(entry, "localizedChampionName", name);
    for (const char* key : {"rawChampionName", "summonerName", "riotId", "riotIdGameName", "riotIdTagLine"})
        append_nonempty(entry, key, text_of(told[key]));
    if (told["isBot"].as_bool()) entry.set("isBot", told["isBot"]);
    return entry;
}

// As line-ups name him; none for a champion that the catalogue lacks
std::string_view catalogue_key(const LivePlayer& player) {
    return player.champion_id ? champion_key_by_id(*player.champion_id).value_or("") : "";
}

// False when two players of the team have the same role: then the positions can't be trusted.
bool add_players(Side& side, const LiveMatch& match) {
    for (const LivePlayer& player : match.of(side.team)) {
        const MatchRole position = position_in_game(player);
        const std::string_view role = match_role_label(position), champion = catalogue_key(player);
        // A player without a position or a catalogue key is left out and his role stays open,
        // which makes the snapshot partial. A role held twice, in contrast, ends the whole
        // snapshot.
        if (position == MatchRole::unknown || champion.empty()) continue;
        if (side.lanes.contains(role)) return false;
        side.players.push(lineup_entry(player, role, champion, side));
        side.lanes.set(role, champion);
    }
    return true;
}

const Json* player_in_role(const Json& players, std::string_view role) {
    const auto found =
        std::ranges::find_if(players.items(), [&](const Json& one) { return one["role"].as_text() == role; });
    return found == players.items().end() ? nullptr : &*found;
}

template <class Test>
Json roles_where(Test test) {
    Json found = Json::array();
    for (std::string_view role : CANONICAL_ROLES)
        if (test(role)) found.push(role);
    return found;
}

// Focus and opponent point into the players of the two sides; null means that nobody was found in
// the role, and it shows as null beside a false "bound" flag.
Json match_context_of(const Json& game, const Side& own, const Side& enemy, const Json* focus, const Json* opponent,
                      std::string_view authority) {
    auto open_ally = [&](auto role) { return !own.lanes.contains(role); };
    auto open_enemy = [&](auto role) { return !enemy.lanes.contains(role); };
    // The duplicate lists can be empty because add_players() has already refused a team with a
    // doubled role. If only the ally TOP is open, roleBoundCount is 4 + 5 = 9, and TOP stands in
    // missingRoles and missingAllyRoles but not in missingEnemyRoles.
    return Json::object(
        {{"schemaVersion", "match_context_v1"},
         {"laneAuthority", authority},
         {"match", Json::object({{"source", official_in_game},
                                 {"sourceDetail", position_source},
                                 {"gameId", game["gameId"]},
                                 {"gameMode", game["gameMode"]},
                                 {"mapName", game["mapName"]},
                                 {"mapNumber", game["mapNumber"]}})},
         {"teams", Json::object({{"ally", own.players}, {"enemy", enemy.players}})},
         {"focus", focus ? *focus : Json()},
         {"laneOpponent", opponent ? *opponent : Json()},
         {"quality",
          Json::object({{"identityBound", focus != nullptr},
                        {"roleBoundCount", own.lanes.size() + enemy.lanes.size()},
                        {"laneOpponentBound", opponent != nullptr},
                        {"missingRoles", roles_where([&](auto role) { return open_ally(role) || open_enemy(role); })},
                        {"missingAllyRoles", roles_where(open_ally)},
                        {"missingEnemyRoles", roles_where(open_enemy)},
                        {"duplicateAllyRoles", Json::array()},
                        {"duplicateEnemyRoles", Json::array()},
                        {"warnings", Json::array()},
                        {"source", position_source}})}});
}

}

// All or nothing: an unreadable role, a role held twice, a player without a champion or an open
// lane gives null. The champions are taken as found, so a value may be a key, a name or an id.
Json lane_assignments_from_team(const Json& team) {
    Json lanes = Json::object();
    for (const Json& player : team.items()) {
        const auto role = normalize_role(player["role"].as_text().value_or(""));
        if (!role || lanes.contains(*role)) return {};
        const Json* champion = champion_of(player);
        if (!champion) return {};
        lanes.set(*role, *champion);
    }
    return lane_assignments_complete(lanes) ? lanes : Json();
}

Json build_lcu_live_snapshot(const LiveMatch& match) {
    const LivePlayer* me = match.me();
    // Needs enough players for two teams and a user whose position and team are known. Otherwise
    // the result is null, which adds nothing to a context.
    if (match.players.size() < 2 * team_size || !me || position_in_game(*me) == MatchRole::unknown ||
        match.own_team == Team::unknown)
        return {};
    const std::string_view role = match_role_label(position_in_game(*me)), champion = catalogue_key(*me);
    Side own{.team = match.own_team, .slot = 'A', .name = "ALLY"};
    Side enemy{.team = other_team(match.own_team), .slot = 'E', .name = "ENEMY"};
    // Both sides are filled in this condition, so nothing may read their players or lanes before
    // it.
    if (champion.empty() || !add_players(own, match) || !add_players(enemy, match)) return {};

    // Counts the filled lanes of both sides: 5 + 5 is complete, while 5 + 4 is partial and never
    // carries the full official label.
    const bool is_complete = own.lanes.size() + enemy.lanes.size() == 2 * CANONICAL_ROLES.size();
    const std::string_view authority = is_complete ? official_in_game : "official_in_game_partial";
    // Null when the enemy of the user's role was left out; the snapshot is still built, without a
    // lane opponent.
    const Json* opponent = player_in_role(enemy.players, role);
    Json live = Json::object({{"laneAuthority", authority},
                              {"laneAuthorityReason", "liveclientdata_allplayers_position"},
                              {"myTeam", own.players},
                              {"enemyTeam", enemy.players},
                              {"theirTeam", enemy.players},
                              {"myLaneAssignments", own.lanes},
                              {"enemyLaneAssignments", enemy.lanes},
                              {"userRole", role},
                              {"detectedUserRole", role},
                              {"mapSide", match.own_team == Team::order ? "blue" : "red"},
                              {"myHero", champion},
                              {"enemyHero", std::as_const(enemy.lanes)[role]}});
    live.set("matchContext", match_context_of(match.told()["gameData"], own, enemy, player_in_role(own.players, role),
                                              opponent, authority));
    // A partial snapshot repeats its line-ups under further names. The moves empty the sides, so
    // they must come after the snapshot and its match context have taken their values.
    if (!is_complete) {
        live.set("allyTeam", std::move(own.players));
        live.set("allyLaneAssignments", std::move(own.lanes));
        live.set("theirLaneAssignments", std::move(enemy.lanes));
    }
    return live;
}

Json attach_match_context(Json context, const LiveMatch& match, std::optional<std::int64_t> game_id) {
    if (!context.is_object()) context = Json::object();
    // Comes before the authority check, because a context with official teams but no lane maps can
    // pass it once they are filled in.
    if (has_official_teams(context)) merge_context_fields(context, fields_from_official_teams(context), Merge::fill);
    // From here on the running game isn't asked, and the given game id isn't written either.
    if (has_lane_authority(context)) return context;

    Json live = build_lcu_live_snapshot(match);
    // The caller's id replaces the one from the game's data, but only if it is above 0 and there
    // is a snapshot to hold it.
    if (live.is_object() && game_id.value_or(0) > 0)
        live.member("matchContext").member("match").set("gameId", *game_id);
    // A null snapshot counts as partial too, which is harmless as it has no fields to merge.
    const bool is_part = std::as_const(live)["laneAuthority"] != Json(official_in_game);
    // A complete snapshot replaces the fields it shares with the context. A partial one does so
    // only while the context lacks a full team; with both teams there it just fills gaps, so nine
    // known lanes can't push out a line-up of two full teams.
    merge_context_fields(context, live, is_part && has_both_teams(context) ? Merge::fill : Merge::overwrite);
    return context;
}

}
