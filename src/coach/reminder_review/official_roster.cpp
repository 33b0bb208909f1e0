/*
 * Joins the ten participants of an official match record with the players a recording saw, and
 * yields a roster only if all of them fit. The account's puuid and the size of the record's two
 * lists are checked first, then each recorded frame is tried in turn until one gives a whole
 * roster. The record's own identities are used only when no frame listed ten players, so a
 * recording that disagrees with the record ends in nothing instead of falling back. Both ways read
 * a participant and check the finished roster with the same functions.
 */
#include "coach/reminder_review/official_roster.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminder_review/timeline_life.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

// What the record says of a participant alone
std::optional<OfficialPlayer> read_participant(const Json& participant) {
    const auto id = participant["participantId"].as_u64(), team = official_team_id(participant["teamId"]);
    const auto champion_id = participant["championId"].as_i64();
    const auto champion = champion_id ? champion_key_by_id(*champion_id) : std::nullopt;
    // The number must lie within 1 to 10, because RecordedLives uses id - 1 as an index into an
    // array of ten.
    if (!id || *id < 1 || *id > players_in_match || !team || !champion) return {};
    return OfficialPlayer{
        .champion = champion_key_from_alias(*champion), .team = *team == 100 ? "ORDER" : "CHAOS", .id = *id};
}

// Champions are counted together with their team: one champion may stand once on each side, but
// twice on the same side leaves fewer than ten pairs and the roster fails.
bool is_whole(const OfficialRoster& roster) {
    std::set<std::uint64_t> ids;
    std::set<std::pair<std::string_view, std::string_view>> champions;
    for (const OfficialPlayer& player : roster) {
        ids.insert(player.id);
        champions.emplace(player.team, player.champion);
    }
    return ids.size() == players_in_match && champions.size() == players_in_match &&
           std::ranges::count(roster, "ORDER", &OfficialPlayer::team) == team_size &&
           std::ranges::count(roster, true, &OfficialPlayer::is_self) == 1;
}

// The only identity with this number; null for none, and for several
const Json& identity_of(const Json& match_detail, std::uint64_t id) {
    // Static, so that the returned reference stays valid after the call.
    static const Json none;
    const Json* found = nullptr;
    // The exchange hands back the earlier find, so a second identity with the same number ends the
    // search with null.
    for (const Json& identity : match_detail["participantIdentities"].items())
        if (identity["participantId"].as_u64() == id && std::exchange(found, &identity)) return none;
    return found ? (*found)["player"] : none;
}

bool is_account(const Json& identity, std::string_view puuid) { return identity["puuid"].as_text() == puuid; }

std::optional<OfficialRoster> roster_of_match(const LiveMatch& match, std::string_view puuid,
                                              const Json& match_detail) {
    if (match.players.size() != players_in_match) return {};
    OfficialRoster roster;
    for (const Json& participant : match_detail["participants"].items()) {
        auto player = read_participant(participant);
        const LivePlayer* recorded = player ? match.player(team_named(player->team), player->champion) : nullptr;
        if (!recorded || recorded_name(*recorded).empty()) return {};
        player->name = recorded_name(*recorded);
        player->is_self = recorded == match.me();
        // The recording's own player and the account's puuid must point at the same participant; a
        // mismatch in either direction rejects this frame, and the caller goes on to the next.
        if (player->is_self != is_account(identity_of(match_detail, player->id), puuid)) return {};
        roster.push_back(*std::move(player));
    }
    return is_whole(roster) ? std::optional(std::move(roster)) : std::nullopt;
}

std::optional<OfficialRoster> roster_of_record(std::string_view puuid, const Json& match_detail) {
    OfficialRoster roster;
    for (const Json& participant : match_detail["participants"].items()) {
        auto player = read_participant(participant);
        // The Json() branch makes the whole expression a temporary copy, which the reference keeps
        // alive for this turn of the loop.
        const Json& identity = player ? identity_of(match_detail, player->id) : Json();
        if (!player || identity.is_null()) return {};
        player->name = text_of(identity.contains("riotId") ? identity["riotId"] : identity["summonerName"]);
        player->is_self = is_account(identity, puuid);
        roster.push_back(*std::move(player));
    }
    return is_whole(roster) ? std::optional(std::move(roster)) : std::nullopt;
}

}

// The result is only a view; roster_of_match copies it into the OfficialPlayer, since its
// LiveMatch is gone after the frame has been tried.
std::string_view recorded_name(const LivePlayer& player) {
    return player.riot_id.empty() ? player.summoner_name : player.riot_id;
}

std::optional<OfficialRoster> official_roster(const ReviewedMatch& match, std::string_view account,
                                              const Json& match_detail) {
    const std::string_view puuid = settings::puuid_of_account(account);
    if (puuid.empty() || account == settings::unbound_account ||
        match_detail["participants"].size() != players_in_match ||
        match_detail["participantIdentities"].size() != players_in_match)
        return {};
    // Tells a recording that contradicts the record from one that never listed ten players. Only
    // the latter may use the record alone.
    bool has_players = false;
    for (const ReviewFrame& frame : match.frames) {
        const LiveMatch seen = read_live_match(frame.snapshot);
        if (auto roster = roster_of_match(seen, puuid, match_detail)) return roster;
        has_players |= seen.players.size() == players_in_match;
    }
    return has_players ? std::nullopt : roster_of_record(puuid, match_detail);
}

}
