#include "coach/reminder_review/official_roster.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/player_lookup.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::size_t players_in_match = 10;

std::string_view name_of(const Json& player) {
    const std::string_view riot_id = text_of(player["riotId"]);
    return riot_id.empty() ? text_of(player["summonerName"]) : riot_id;
}

// What the record says of a participant alone
std::optional<OfficialPlayer> read_participant(const Json& participant) {
    const auto id = participant["participantId"].as_u64(), team = official_team_id(participant["teamId"]);
    const auto champion_id = participant["championId"].as_i64();
    const auto champion = champion_id ? champion_key_by_id(*champion_id) : std::nullopt;
    if (!id || *id < 1 || *id > players_in_match || !team || !champion) return {};
    return OfficialPlayer{
        .champion = champion_key_from_alias(*champion), .team = *team == 100 ? "ORDER" : "CHAOS", .id = *id};
}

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
    static const Json none;
    const Json* found = nullptr;
    for (const Json& identity : match_detail["participantIdentities"].items())
        if (identity["participantId"].as_u64() == id && std::exchange(found, &identity)) return none;
    return found ? (*found)["player"] : none;
}

bool is_account(const Json& identity, std::string_view puuid) { return identity["puuid"].as_text() == puuid; }

std::optional<OfficialRoster> roster_in_frame(const ReviewFrame& frame, std::string_view puuid,
                                              const Json& match_detail) {
    const auto players = snapshot_all_players(frame.snapshot);
    if (players.size() != players_in_match) return {};
    const Json& active = active_player_json(frame.snapshot);
    OfficialRoster roster;
    for (const Json& participant : match_detail["participants"].items()) {
        auto player = read_participant(participant);
        if (!player) return {};
        const auto is_his = [&](const Json& each) {
            return text_of(each["team"]) == player->team && player_champion_key(each) == player->champion;
        };
        const auto entry = std::ranges::find_if(players, is_his);
        if (std::ranges::count_if(players, is_his) != 1 || name_of(*entry).empty()) return {};
        player->name = name_of(*entry);
        player->is_self = &*entry == &active;
        if (player->is_self != is_account(identity_of(match_detail, player->id), puuid)) return {};
        roster.push_back(*std::move(player));
    }
    return is_whole(roster) ? std::optional(std::move(roster)) : std::nullopt;
}

std::optional<OfficialRoster> roster_of_record(std::string_view puuid, const Json& match_detail) {
    OfficialRoster roster;
    for (const Json& participant : match_detail["participants"].items()) {
        auto player = read_participant(participant);
        const Json& identity = player ? identity_of(match_detail, player->id) : Json();
        if (!player || identity.is_null()) return {};
        player->name = text_of(identity.contains("riotId") ? identity["riotId"] : identity["summonerName"]);
        player->is_self = is_account(identity, puuid);
        roster.push_back(*std::move(player));
    }
    return is_whole(roster) ? std::optional(std::move(roster)) : std::nullopt;
}

// When he is back by the game's own count; none where that isn't known
std::optional<double> counted_respawn(const Json& player, double game_time) {
    const auto timer = player["respawnTimer"].as_f64();
    const bool is_known = timer && *timer > 0 && player["observed"]["respawnTimer"].as_bool() != false;
    return is_known ? std::optional(game_time + *timer) : std::nullopt;
}

struct KnownLife {
    LifeState state = LifeState::unknown;
    Json evidence;
};

// What the last frame before the moment says, unless something has happened since
std::optional<KnownLife> recorded_life_at(const ReviewFrame& frame, const OfficialPlayer& player, double game_time,
                                          const TimelineLife& life) {
    const Json* record = recorded_player(frame, player);
    const LifeState state = record ? recorded_life(*record) : LifeState::unknown;
    const auto has_since = [&](auto time_of) {
        return std::ranges::any_of(life.deaths(), [&](const TimelineDeath& death) {
            const std::optional<double> time = time_of(death);
            return death.participant == player.id && time && *time > frame.game_time && *time <= game_time;
        });
    };
    if (state == LifeState::unknown || has_since([](const auto& death) { return std::optional(death.time); }))
        return {};

    const bool is_of_moment = game_time == frame.game_time;
    const auto known = [&](LifeState then, const char* source) {
        return KnownLife{then, Json::object({{"source", is_of_moment ? "official_recording" : source},
                                             {"sampleGameTime", frame.game_time}})};
    };
    if (state == LifeState::alive) return known(state, "recent_official_observation");
    if (const auto back = counted_respawn(*record, frame.game_time))
        return known(*back > game_time ? LifeState::dead : LifeState::alive, "official_countdown");
    if (has_since([](const auto& death) { return death.respawn; })) return {};
    return known(state, "recent_official_observation");
}

}

std::optional<OfficialRoster> official_roster(const ReviewedMatch& match, std::string_view account,
                                              const Json& match_detail) {
    const std::string_view puuid = settings::puuid_of_account(account);
    if (puuid.empty() || account == settings::unbound_account ||
        match_detail["participants"].size() != players_in_match ||
        match_detail["participantIdentities"].size() != players_in_match)
        return {};
    bool has_players = false;
    for (const ReviewFrame& frame : match.frames) {
        if (auto roster = roster_in_frame(frame, puuid, match_detail)) return roster;
        has_players |= snapshot_all_players(frame.snapshot).size() == players_in_match;
    }
    return has_players ? std::nullopt : roster_of_record(puuid, match_detail);
}

const Json* recorded_player(const ReviewFrame& frame, const OfficialPlayer& player) {
    const Json* found = nullptr;
    for (const Json& each : snapshot_all_players(frame.snapshot))
        if (text_of(each["team"]) == player.team && player_champion_key(each) == player.champion &&
            std::exchange(found, &each))
            return nullptr;
    return found && !name_of(*found).empty() && name_of(*found) == player.name ? found : nullptr;
}

LifeState recorded_life(const Json& player) {
    const auto dead = player["isDead"].as_bool();
    if (!dead || player["observed"]["isDead"].as_bool() == false) return LifeState::unknown;
    return *dead ? LifeState::dead : LifeState::alive;
}

Json alive_counts_at(const ReviewedMatch& match, const OfficialRoster& roster, std::string_view own_team,
                     double game_time, const TimelineLife& life) {
    constexpr double holds = 3;
    const auto after = std::ranges::upper_bound(match.frames, game_time, {}, &ReviewFrame::game_time);
    const ReviewFrame* frame = after == match.frames.begin() ? nullptr : &*std::prev(after);
    if (frame && game_time - frame->game_time > holds) frame = nullptr;

    int allies = 0, enemies = 0;
    bool is_known = true;
    Json players = Json::array();
    for (const OfficialPlayer& player : roster) {
        auto known = frame ? recorded_life_at(*frame, player, game_time, life) : std::nullopt;
        if (!known)
            known = KnownLife{life.state_of(player.id, game_time), Json::object({{"source", "calibrated_formula"}})};
        const LifeState state = known->state;
        if (state == LifeState::alive) ++(player.team == own_team ? allies : enemies);
        is_known &= state != LifeState::unknown;
        players.push(Json::object({{"participantId", player.id},
                                   {"isDead", state == LifeState::unknown ? Json() : Json(state == LifeState::dead)},
                                   {"evidence", std::move(known->evidence)}}));
    }
    const auto count = [&](int number) { return is_known ? Json(number) : Json(); };
    return Json::object({{"gameTime", game_time},
                         {"alliedAlive", count(allies)},
                         {"enemyAlive", count(enemies)},
                         {"advantage", count(allies - enemies)},
                         {"players", std::move(players)}});
}

}
