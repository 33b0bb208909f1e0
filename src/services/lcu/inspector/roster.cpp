/*
 * Lists the players of a champion select or a running game and decides which of them may be looked
 * up. The two builders read their own session layout and give each member a visibility reason;
 * add_player derives the rest from it, and lets the puuid through only for "self" and "visible".
 * It also appends each player to the roster's key, so the key changes with the players, champions
 * and positions. Puuids are to be read with normalize_puuid and compared with same_puuid, which
 * treat placeholders as absent.
 */
#include "services/lcu/inspector/roster.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/match_queues.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"

namespace tarnivel::lcu {

namespace {

using Puuid = std::optional<std::string>;

std::string_view trimmed_text(const Json& value) { return trim(value.as_text().value_or("")); }

// --- Who may be looked up ---

// A missing visibility hides a player in champion select, but not in a match.
bool is_visible(const Json& member, bool when_untold) {
    // The default applies only when there is no text at all. Any word other than VISIBLE, even an
    // empty one, hides the player.
    const auto visibility = member["nameVisibilityType"].as_text();
    return visibility ? ascii_equal(trim(*visibility), "VISIBLE") : when_untold;
}

// The first rule that applies gives the reason, so the order matters. Self is tested before the
// hiding rules, which keeps the local player available whatever the client says of their name.
std::string_view champ_select_visibility(const Json& member, std::string_view side, std::int64_t queue_id,
                                         const Puuid& local_puuid) {
    if (!normalize_puuid(member["puuid"])) return "anonymous";
    // In the ranked solo queue this comes before the member's own visibility, so an enemy marked
    // VISIBLE is still withheld.
    if (local_puuid && same_puuid(member["puuid"], *local_puuid)) return "self";
    // The client shows enemies there that players shouldn't know.
    if (queue_id == ranked_solo_queue && side == "enemy") return "queue_hidden";
    if (!is_visible(member, false)) return "not_visible";
    if (normalize_puuid(member["obfuscatedPuuid"])) return "obfuscated";
    return "visible";
}

// Differs from champion select in having no rule for queue or side. Here too a missing puuid is
// reported first, which add_player depends on.
std::string_view live_game_visibility(const Json& member, const Puuid& local_puuid) {
    if (!normalize_puuid(member["puuid"])) return "anonymous";
    if (local_puuid && same_puuid(member["puuid"], *local_puuid)) return "self";
    if (normalize_puuid(member["obfuscatedPuuid"])) return "obfuscated";
    if (!is_visible(member, true)) return "not_visible";
    return "visible";
}

// --- What they play ---

std::int64_t drafted_champion(const Json& member) {
    if (const auto id = json_i64_or_text(member["championId"])) return *id;
    return lenient_i64(member["championPickIntent"]);
}

// The game tells selections by player as well; they count when they agree.
std::int64_t playing_champion(const Json& member, const Json& selections) {
    // A positive id on the member itself settles it. Otherwise the puuid is needed to find the
    // player's selections, and without one the answer is 0.
    if (const std::int64_t id = lenient_i64(member["championId"]); id > 0) return id;
    const auto puuid = normalize_puuid(member["puuid"]);
    if (!puuid) return 0;
    std::int64_t found = 0;
    for (const Json& selection : selections.items()) {
        const std::int64_t id = lenient_i64(selection["championId"]);
        if (id <= 0 || !same_puuid(selection["puuid"], *puuid)) continue;
        // Two selections of champion 64 give 64, but 64 and 11 give 0, as neither can be
        // preferred.
        if (found != 0 && found != id) return 0;
        found = id;
    }
    return found;
}

// --- Rosters ---

bool has_ignoring_case(const std::vector<std::string>& puuids, std::string_view puuid) {
    // Ignores case as same_puuid does. The list holds normalized puuids, so no trimming is needed.
    return std::ranges::any_of(puuids, [&](const std::string& known) { return ascii_equal(known, puuid); });
}

// Expects side, index, reason, champion and position to be set, and fills in slot, isSelf and
// puuid.
void add_player(InspectorRoster& roster, RosterPlayer player, const Json& member) {
    player.slot = fmt::format("{}-{}", player.side, player.index);
    player.isSelf = player.visibilityReason == "self";
    if (player.isSelf || player.visibilityReason == "visible") {
        // Dereferenced below without a test. That holds because both visibility functions answer
        // "anonymous" before anything else when the puuid can't be normalized; a new reason that
        // lets players through must keep to this.
        player.puuid = normalize_puuid(member["puuid"]);
        // A puuid that occurs twice is queried once, though both players stay in the roster.
        if (!has_ignoring_case(roster.queryable_puuids, *player.puuid))
            roster.queryable_puuids.push_back(*player.puuid);
    }
    // Adds for example "|ally-0:hidden:103:MIDDLE". The puuid of a withheld player stays out of
    // the key too. Must run before player is moved away.
    roster.key += fmt::format("|{}:{}:{}:{}", player.slot, player.puuid.value_or("hidden"), player.championId,
                              player.assignedPosition);
    roster.players.push_back(std::move(player));
}

bool team_has_puuid(const Json& team, const Puuid& puuid) {
    return puuid && std::ranges::any_of(team.items(), [&](const Json& m) { return same_puuid(m["puuid"], *puuid); });
}

// The first place with a readable number decides, and a negative one becomes 0 without trying the
// next.
std::int64_t live_queue_id(const Json& session, const Json& game) {
    for (const Json* value : {&game.at_pointer("/queue/id"), &game["queueId"], &session["queueId"]})
        if (const auto id = json_i64_or_text(*value)) return std::max<std::int64_t>(*id, 0);
    return 0;
}

}

// Gives nothing for an empty text or one made up of zeros and dashes, such as 0000-0000, which
// stands for no player. Case is kept, so comparisons have to ignore it.
std::optional<std::string> normalize_puuid(const Json& value) {
    const std::string_view text = trimmed_text(value);
    if (text.find_first_not_of("0-") == text.npos) return {};
    return std::string(text);
}

// A missing or placeholder value matches nothing, not even another placeholder, so two unknown
// players are never taken for the same one.
bool same_puuid(const Json& value, std::string_view puuid) {
    const auto other = normalize_puuid(value);
    return other && ascii_equal(*other, trim(puuid));
}

std::optional<std::string> current_summoner_puuid(const bridge::BridgeState& state) {
    return normalize_puuid(bridge::current_summoner(state)["puuid"]);
}

// The session's own phase comes first; the bridge state is asked only when the session names none.
GamePhase session_phase_or_current(const Json& session, const bridge::BridgeState& state) {
    const std::string_view word = trimmed_text(session["phase"]);
    return word.empty() ? bridge::current_raw_gameflow_phase(state) : game_phase_named(word);
}

// The first readable id ends the search. If it is 0 or less, the other places are not tried and
// the queue comes from the current game facts.
std::int64_t champ_select_queue_id(const Json& session, const bridge::BridgeState& state) {
    for (const char* pointer : {"/queueId", "/gameData/queue/id", "/gameData/queueId", "/queue/id"})
        if (const auto id = json_i64_or_text(session.at_pointer(pointer))) {
            if (*id > 0) return *id;
            break;
        }
    return bridge::current_game_facts(state).queue;
}

// The index counts hidden players as well, so a slot follows the member's place in the team: the
// third ally is "ally-2" even if the first two are withheld.
InspectorRoster build_champ_select_roster(const Json& session, std::int64_t queue_id, const Puuid& local_puuid) {
    InspectorRoster roster{.key = std::to_string(queue_id), .stage = "champ-select", .queueId = queue_id};
    for (const auto& [team, side] : {std::pair("myTeam", "ally"), std::pair("theirTeam", "enemy")}) {
        std::size_t index = 0;
        for (const Json& member : session[team].items())
            add_player(roster,
                       {.side = side,
                        .index = index++,
                        .visibilityReason = champ_select_visibility(member, side, queue_id, local_puuid),
                        .championId = drafted_champion(member),
                        .assignedPosition = std::string(trimmed_text(member["assignedPosition"]))},
                       member);
    }
    return roster;
}

InspectorRoster build_live_game_roster(const Json& session, const Puuid& local_puuid) {
    // Accepts a session that wraps the game in gameData as well as the game itself.
    const Json& game = session["gameData"].is_object() ? session["gameData"] : session;
    const std::int64_t queue_id = live_queue_id(session, game);
    InspectorRoster roster{.key = fmt::format("live|{}", queue_id), .stage = "in-game", .queueId = queue_id};

    const Json &one = game["teamOne"], &two = game["teamTwo"];
    const bool in_one = team_has_puuid(one, local_puuid), in_two = team_has_puuid(two, local_puuid);
    // With both teams filled, the local player must be in exactly one of them to tell allies from
    // enemies. Otherwise the roster stays without players, under a key such as "live|420|unbound".
    if (!one.items().empty() && !two.items().empty() && in_one == in_two) {
        roster.key += "|unbound";
        return roster;
    }
    // If one team is empty and the local player wasn't found, teamOne counts as the allies.
    const bool ally_is_two = in_two && !in_one;
    for (const auto& [team, side] :
         {std::pair(ally_is_two ? &two : &one, "ally"), std::pair(ally_is_two ? &one : &two, "enemy")}) {
        std::size_t index = 0;
        for (const Json& member : team->items()) {
            const std::string_view position = trimmed_text(member["selectedPosition"]);
            add_player(
                roster,
                {.side = side,
                 .index = index++,
                 .visibilityReason = live_game_visibility(member, local_puuid),
                 .championId = playing_champion(member, game["playerChampionSelections"]),
                 .assignedPosition = std::string(position.empty() ? trimmed_text(member["selectedRole"]) : position)},
                member);
        }
    }
    return roster;
}

}
