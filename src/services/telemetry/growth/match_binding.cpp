/*
 * Links the ten players of a finished match to the ten seen live and settles their roles, so that
 * the measures can find the player and his opponent. live_binding_roster makes the live list, and
 * a player's place in it is his key from then on. bind_growth_match later checks that the match is
 * the recorded one, reads its players and lets Binder link them by name, then by champion. Doubt
 * about the match or the own player gives an empty result instead of a guess.
 */
#include "services/telemetry/growth/match_binding.hpp"
#include <algorithm>
#include "base/game/ganks/match_gank_profile.hpp"
#include "base/game/live_snapshot.hpp"
#include "base/game/match_fields.hpp"
#include "base/game/player_champion.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::size_t players_in_match = 10;

struct FinishedPlayer {
    std::int64_t id = 0, team = 0, champion = 0;
    MatchRole role = MatchRole::unknown;
    std::string puuid;
    std::set<std::string> names;
    std::optional<std::size_t> live_place;
};

// The names can stand in a list of their own or with the participant himself, who is what is left
// when no entry fits.
const Json& identity_of(const Json& match, const Json& participant, std::int64_t id) {
    for (const Json& entry : match["participantIdentities"].items())
        if (json_integer(entry["participantId"]) == id && entry["player"].is_object()) return entry["player"];
    return participant;
}

std::optional<std::vector<FinishedPlayer>> finished_players(const Json& match) {
    std::vector<FinishedPlayer> players;
    std::set<std::int64_t> ids;
    for (const Json& told : match["participants"].items()) {
        const std::int64_t id = json_integer(told["participantId"]).value_or(0);
        const std::int64_t team = json_integer(told["teamId"]).value_or(0);
        if (id < 1 || id > std::int64_t(players_in_match) || (team != 100 && team != 200)) return {};
        const Json& identity = identity_of(match, told, id);
        const auto puuid = json_trimmed_string(identity["puuid"]);
        ids.insert(id);
        players.push_back({.id = id,
                           .team = team,
                           .champion = std::max<std::int64_t>(json_integer(told["championId"]).value_or(0), 0),
                           .role = match_role_named(text_of(participant_stat(told, "teamPosition"))),
                           .puuid = std::string(puuid.empty() ? json_trimmed_string(told["puuid"]) : puuid),
                           .names = player_name_keys(identity)});
    }
    // Ids are from 1 to 10 here, so ten entries with ten different ids mean that each id is there
    // once. A doubled or absent player makes the match unusable.
    return ids.size() == players_in_match && players.size() == players_in_match ? std::optional(std::move(players))
                                                                                : std::nullopt;
}

bool shares_name(const std::set<std::string>& a, const std::set<std::string>& b) {
    return std::ranges::any_of(a, [&](const std::string& name) { return b.contains(name); });
}

class Binder {
public:
    Binder(std::vector<FinishedPlayer> players, const LiveRecord& record)
        : players_(std::move(players)), record_(record), is_taken_(record.roster.size()) {}

    // Works once for each Binder: is_taken_ stays set, so a second call would find linked places
    // taken and fail. Names go before champions, because a champion is asked only for players whom
    // the names leave open.
    std::optional<MatchBinding> bind(std::string_view own_puuid) {
        if (!match_names()) return {};
        match_champions();
        MatchBinding binding;
        for (const FinishedPlayer& player : players_) {
            const MatchRole role = settled_role(player);
            if (player.puuid == own_puuid) {
                // The own player has to be found at the recorded place, be there once and have a
                // settled role. Others may stay without a role or a live place. Ids begin at 1, so
                // an own_id of 0 means that he wasn't found yet.
                if (player.live_place != record_.own_place || binding.own_id || role == MatchRole::unknown) return {};
                binding.own_id = player.id;
                binding.own_role = role;
            }
            binding.roster.push_back({player.id, player.team, role});
            if (player.live_place) binding.live_places.emplace(player.id, *player.live_place);
        }
        if (!binding.own_id) return {};
        binding.audit = {by_name_, by_champion_, roles_from_match_, conflicts_, unknown_};
        return binding;
    }

private:
    // False when the match can't be the one that was played.
    bool match_names() {
        for (FinishedPlayer& player : players_) {
            const auto place = live_player_by_name(record_.roster, player.names, player.team);
            if (!place) continue;
            const std::int64_t champion = record_.roster[*place].champion;
            // A champion of 0 isn't known and can't contradict. Two finished players who fit the
            // same live one, or one name with two known champions, mean that this is another
            // match.
            if ((player.champion && champion && player.champion != champion) || is_taken_[*place]) return false;
            take(player, *place, by_name_);
        }
        return true;
    }

    // Who has changed his name meanwhile, or hides it
    void match_champions() {
        for (FinishedPlayer& player : players_) {
            if (!player.champion || player.live_place) continue;
            const auto is_like = [&](const auto& other) {
                return other.team == player.team && other.champion == player.champion;
            };
            // A champion decides only if it is there once in the team on both sides and no live
            // player of that team shares the name. When a name is there but match_names() gave no
            // place, more than one player fits it, and the champion isn't asked.
            const bool name_is_there = std::ranges::any_of(record_.roster, [&](const LivePlayer& live) {
                return live.team == player.team && shares_name(live.names, player.names);
            });
            if (name_is_there || std::ranges::count_if(players_, is_like) != 1 ||
                std::ranges::count_if(record_.roster, is_like) != 1)
                continue;
            const auto place =
                static_cast<std::size_t>(std::ranges::find_if(record_.roster, is_like) - record_.roster.begin());
            if (!is_taken_[place]) take(player, place, by_champion_);
        }
    }

    void take(FinishedPlayer& player, std::size_t place, int& count) {
        player.live_place = place;
        is_taken_[place] = true;
        ++count;
    }

    // One wrong role would falsify every measurement, so sources that disagree give none.
    MatchRole settled_role(const FinishedPlayer& player) {
        // A role seen live comes first, then the one of the finished match. The drafted role is
        // never the result by itself, it can only contradict: drafted as top but seen as mid gives
        // unknown. An empty puuid counts as not drafted.
        const auto drafted = record_.binding.roles_by_puuid.find(player.puuid);
        const bool was_drafted = !player.puuid.empty() && drafted != record_.binding.roles_by_puuid.end();
        const MatchRole assigned = was_drafted ? drafted->second : MatchRole::unknown;
        if (player.live_place) {
            const LivePlayer& live = record_.roster[*player.live_place];
            if (live.contradicts(assigned)) return ++conflicts_, MatchRole::unknown;
            if (live.role != MatchRole::unknown) return live.role;
        }
        if (player.role == MatchRole::unknown) return ++unknown_, MatchRole::unknown;
        if (assigned != MatchRole::unknown && assigned != player.role) return ++conflicts_, MatchRole::unknown;
        return ++roles_from_match_, player.role;
    }

    std::vector<FinishedPlayer> players_;
    const LiveRecord& record_;
    std::vector<bool> is_taken_;
    int by_name_ = 0, by_champion_ = 0, roles_from_match_ = 0, conflicts_ = 0, unknown_ = 0;
};

}

void LivePlayer::observe_role(MatchRole seen) {
    if (seen == MatchRole::unknown) return;
    // The first role told stays, and so does a conflict once there was one: top, then mid, then
    // top again leaves top with role_conflict set.
    if (role == MatchRole::unknown) role = seen;
    role_conflict |= role != seen;
}

bool LivePlayer::contradicts(MatchRole assigned) const {
    return role_conflict || (role != MatchRole::unknown && assigned != MatchRole::unknown && role != assigned);
}

std::optional<std::int64_t> MatchBinding::team_of(std::int64_t participant) const {
    const auto found = std::ranges::find(roster, participant, &Participant::id);
    return found == roster.end() ? std::nullopt : std::optional(found->team);
}

// Gives none also when two players hold the role, since picking one could compare with the wrong
// player.
std::optional<std::int64_t> MatchBinding::participant_with(std::int64_t team, MatchRole role) const {
    std::optional<std::int64_t> found;
    for (const Participant& each : roster) {
        if (each.team != team || each.role != role) continue;
        if (found) return {};
        found = each.id;
    }
    return found;
}

std::optional<std::int64_t> MatchBinding::opponent() const {
    const auto team = team_of(own_id);
    // The teams are 100 and 200, so 300 less the one is the other.
    return team ? participant_with(300 - *team, own_role) : std::nullopt;
}

std::optional<MatchBinding> bind_growth_match(const Json& detail, const LiveRecord& record) {
    const std::string_view puuid = settings::puuid_of_account(record.binding.scope.account);
    const Json& match = unwrapped_match(detail);
    // An empty puuid has to stop here, because a finished player without one would compare equal
    // to it in bind().
    if (puuid.empty() || json_integer(match["gameId"]) != record.game_id ||
        json_integer(match["queueId"]) != record.queue_id || json_integer(match["mapId"]) != summoners_rift)
        return {};
    auto players = finished_players(match);
    return players ? Binder(*std::move(players), record).bind(puuid) : std::nullopt;
}

std::int64_t live_team_id(const Json& player) {
    if (player["team"] == "ORDER") return 100;
    return player["team"] == "CHAOS" ? 200 : 0;
}

std::optional<std::vector<LivePlayer>> live_binding_roster(const Json& snapshot) {
    std::vector<LivePlayer> roster;
    for (const Json& player : snapshot["allPlayers"].items()) {
        const std::int64_t team = live_team_id(player);
        // One player without a team spoils the whole roster, just as a count other than ten does
        // below.
        if (!team) return {};
        const auto champion = resolve_champion_id(player, {"rawChampionName", "championName"});
        roster.push_back({.names = player_name_keys(player),
                          .team = team,
                          .champion = champion.id.value_or(0),
                          .role = match_role_named(text_of(player["position"]))});
    }
    return roster.size() == players_in_match ? std::optional(std::move(roster)) : std::nullopt;
}

std::set<std::string> player_name_keys(const Json& player) {
    std::set<std::string> names;
    const auto add = [&](std::string_view name) {
        if (!name.empty()) names.insert(to_lower(name));
    };
    for (const char* key : {"riotId", "summonerName"}) add(json_trimmed_string(player[key]));
    // Joined to name#tag, so Fox and EU1 give fox#eu1 and fit a riotId that is written in one
    // piece. A name without its tag isn't added from these fields.
    const auto name = first_nonempty_text(player, {"riotIdGameName", "gameName"});
    const auto tag = first_nonempty_text(player, {"riotIdTagLine", "tagLine"});
    if (!name.empty() && !tag.empty()) add(fmt::format("{}#{}", name, tag));
    return names;
}

// A team of 0 searches both teams. Two players who fit give none, as a place picked from them
// could mix up their data.
std::optional<std::size_t> live_player_by_name(const std::vector<LivePlayer>& roster,
                                               const std::set<std::string>& names, std::int64_t team) {
    std::optional<std::size_t> found;
    for (std::size_t place = 0; place < roster.size(); ++place) {
        if ((team && roster[place].team != team) || !shares_name(roster[place].names, names)) continue;
        if (found) return {};
        found = place;
    }
    return found;
}

}
