/*
 * Builds the match context from a match's details, in which participants and their identities are
 * separate lists joined by participantId. bind_focus() turns the puuid into one participant's id,
 * and split_teams() makes that participant's team the allies. Only then is the focus's index
 * known, so it is looked up by id among the allies before the teams are moved into assemble(). How
 * the binding went is added as "focusIdentity", even when it failed.
 */
#include <algorithm>
#include <set>
#include <string>
#include "base/core/json_conversions.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/match_context.hpp"
#include "base/game/match_context_blocks.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/match_queues.hpp"

namespace tarnivel {

namespace {

using match_context::Side;

std::int64_t id_of(const Json& record) { return lenient_i64(record["participantId"]); }
std::int64_t team_of(const Json& participant) { return lenient_i64(participant_stat(participant, "teamId")); }
std::string puuid_of(const Json& participant) { return lenient_text(participant_stat(participant, "puuid")); }

// The result points into the records and is null if none has the id. Of several with the same id
// the first is taken.
const Json* with_id(const Json& records, std::int64_t id) {
    const auto items = records.items();
    const auto found = std::ranges::find(items, id, id_of);
    return found == items.end() ? nullptr : &*found;
}

// --- Which participant the account is ---

struct Binding {
    // 0 stands for nobody, as bind_focus() accepts only ids from 1 on.
    std::int64_t participant = 0;
    std::string_view reason;
};

Binding bind_focus(const Json& detail, std::string_view expected_puuid) {
    constexpr std::string_view account_prefix = "riot:";
    expected_puuid = trim(expected_puuid);
    // Trimmed again, as blanks may follow the prefix: " riot: ABC " ends up as "abc".
    if (expected_puuid.starts_with(account_prefix)) expected_puuid = trim(expected_puuid.substr(account_prefix.size()));
    const std::string puuid = to_lower(expected_puuid);
    // An empty puuid would otherwise equal that of each participant who has none.
    if (puuid.empty()) return {0, "missing_expected_puuid"};

    // A participant may be found through both lists, and the set counts it once. Two different ids
    // with the same puuid leave the focus unbound.
    std::set<std::int64_t> matches;
    const auto add = [&](std::string_view its_puuid, std::int64_t id) {
        if (id >= 1 && to_lower(its_puuid) == puuid) matches.insert(id);
    };
    for (const Json& identity : detail["participantIdentities"].items())
        if (with_id(detail["participants"], id_of(identity)))
            add(lenient_text(identity["player"]["puuid"]), id_of(identity));
    for (const Json& participant : detail["participants"].items()) add(puuid_of(participant), id_of(participant));

    if (matches.empty()) return {0, "puuid_not_found"};
    if (matches.size() > 1) return {0, "duplicate_puuid_match"};
    return {*matches.begin(), "puuid_exact"};
}

// --- The teams ---

struct Identity {
    std::string puuid, riot_id, summoner_name;
};

// Prefers the identity's record and falls back to the participant's own. Within an identity the
// names are read from "player", or from the identity itself if it has no such member. Without any
// record all three names stay empty.
Identity identity_of(const Json& detail, std::int64_t participant) {
    const Json* identity = with_id(detail["participantIdentities"], participant);
    const Json* record = identity ? identity : with_id(detail["participants"], participant);
    if (!record) return {};
    const Json* player = identity ? identity->find("player") : nullptr;
    const Json& who = player ? *player : *record;
    Identity found{
        .puuid = identity ? lenient_text(who["puuid"]) : puuid_of(who),
        .riot_id = lenient_text(who["riotId"]),
        .summoner_name = lenient_text(first_present_key(who, {"summonerName", "gameName"})),
    };
    const std::string name = lenient_text(who["gameName"]), tag = lenient_text(who["tagLine"]);
    // Name and tag replace a riotId given as a whole, but only if both are there: "Name" and "TAG"
    // give "Name#TAG".
    if (identity && !name.empty() && !tag.empty()) found.riot_id = name + "#" + tag;
    return found;
}

Json detail_participant_entry(const Json& detail, const Json& participant, Side side, std::size_t index,
                              std::string_view authority) {
    const Identity identity = identity_of(detail, id_of(participant));
    const std::int64_t champion = lenient_i64(participant_stat(participant, "championId"));
    const Json* name = first_member(participant, {"championKey", "championName"});
    // The participant's own key or name comes first, then the name in its stats. Only when neither
    // has the form of a key does the number decide.
    Json key = match_context::champion_key_or_null(name ? *name : participant["stats"]["championName"]);
    if (key.is_null()) key = champion_key_by_id(champion);  // the League client names champions by number alone
    // Where there are no lanes, the client names some all the same.
    static const Json no_position;
    const Json& position = has_lanes(detail) ? participant : no_position;
    Json entry = match_context::participant_entry(position, side, index, authority, authority);
    // build_match_context_from_detail() finds the focus among the finished entries by this member.
    entry.set("participantId", positive(id_of(participant)));
    entry.set("teamId", team_of(participant));
    entry.set("puuid", text_or_null(identity.puuid));
    entry.set("riotId", text_or_null(identity.riot_id));
    entry.set("summonerName", text_or_null(identity.summoner_name));
    entry.set("championId", positive(champion));
    entry.set("championKey", std::move(key));
    return entry;
}

struct Teams {
    Json ally = Json::array(), enemy = Json::array();
};

// Divides by team number if the allies' number is known, and then leaves out participants without
// one. Otherwise the place in the list decides. Slots follow the order of the details within each
// side.
Teams split_teams(const Json& detail, std::int64_t ally_team, std::string_view authority) {
    constexpr std::size_t team_size = 5;
    Teams teams;
    const auto add = [&](const Json& participant, Side side) {
        Json& team = side == Side::ally ? teams.ally : teams.enemy;
        team.push(detail_participant_entry(detail, participant, side, team.size(), authority));
    };
    const auto participants = detail["participants"].items();
    if (ally_team > 0)
        for (const Json& participant : participants)
            if (const std::int64_t team = team_of(participant); team > 0)
                add(participant, team == ally_team ? Side::ally : Side::enemy);
    if (!teams.ally.empty()) return teams;

    // Nobody knows the teams: details list one after the other.
    teams = {};
    // The first five become allies and the rest enemies, so of ten participants the sixth is E1.
    for (const Json& participant : participants)
        add(participant, teams.ally.size() < team_size ? Side::ally : Side::enemy);
    return teams;
}

}

Json build_match_context_from_detail(const Json& detail, std::string_view expected_puuid, std::string_view source) {
    // Only "official_in_game" passes through as authority; any other source counts as
    // "postgame_detail". The source itself is still recorded unchanged under "match".
    const std::string_view authority = source == "official_in_game" ? source : "postgame_detail";
    const Binding focus = bind_focus(detail, expected_puuid);
    const Json* player = focus.participant > 0 ? with_id(detail["participants"], focus.participant) : nullptr;
    // Without a focus, or if its team is unknown, 0 asks for the division by place in the list.
    Teams teams = split_teams(detail, player ? team_of(*player) : 0, authority);

    std::optional<std::size_t> focus_index;
    // The check for a positive id keeps an unbound focus from matching an entry that has no id.
    // The index stays empty if the participant ended up among the enemies, which can happen when
    // the list's order made the teams.
    for (std::size_t i = 0; i < teams.ally.size() && !focus_index; ++i)
        if (focus.participant > 0 && id_of(teams.ally[i]) == focus.participant) focus_index = i;
    const Json match = Json::object({
        {"duration", lenient_i64(first_present_key(detail, {"gameDuration", "duration"}))},
        {"gameCreation", lenient_i64(detail["gameCreation"])},
        {"gameId", lenient_i64(detail["gameId"])},
        {"queueId", lenient_i64(detail["queueId"])},
        {"source", source},
    });
    Json context = match_context::assemble(match, std::move(teams.ally), std::move(teams.enemy), focus_index, authority,
                                           focus.reason);
    // Says that the account was found among the participants. It can be true while "focus" is
    // null, if that participant isn't among the allies.
    const bool bound = focus.participant > 0;
    context.set("focusIdentity", Json::object({{"bindingReason", focus.reason},
                                               {"bound", bound},
                                               {"confidence", bound ? 1.0 : 0.0},
                                               {"participantId", positive(focus.participant)}}));
    return context;
}

}
