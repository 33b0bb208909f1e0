/*
 * Turns a match's detail and timeline into a row for each player and one for the game, telling
 * where junglers ganked and who died to it. build_match_gank_profile checks the timeline, reads
 * the ten players and hands them to GankCount, whose calls must come in order: find_junglers,
 * read, then rows and game_row. GankCount works on the caller's list of players, and each team
 * points at its jungler in it, so the list must not grow or move meanwhile. A failed check ends
 * the build with a reason and no profile.
 */
#include "base/game/ganks/match_gank_profile.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/game/ganks/gank_positions.hpp"
#include "base/game/map_geometry.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

// 14 and 4 minutes. Kills at exactly 14 minutes still count, while a gank at exactly 4 minutes is
// no longer early.
constexpr std::int64_t analysed_ms = 840'000, early_ms = 240'000;
constexpr std::size_t team_size = 5;

struct Player {
    // Refers into the match, which must outlive the players. It also rules out assigning one
    // player to another, so a list of them can't be sorted in place.
    const Json& record;
    std::int64_t id = 0;
    std::int64_t team = 0;
    std::string frame_key;
    bool is_jungler = false;
    std::string_view position;
    LaneCounts seen{}, ganks{}, deaths{}, presence{};
    std::int64_t early_ganks = 0, counter_ganks = 0, frames_seen = 0;
};

// What one team's jungler achieved. The jungler is borrowed from the list of players and is null
// until find_junglers has run.
struct Team {
    std::int64_t id;
    Player* jungler = nullptr;
    LaneCounts ganks{};
    PerLane<std::optional<std::int64_t>> first_gank{};
};

void keep_earliest(std::optional<std::int64_t>& earliest, std::int64_t time) {
    // Without an earlier time, the new one is compared with itself and kept.
    earliest = std::min(earliest.value_or(time), time);
}

std::optional<MapPoint> map_point(const Json& position) {
    const auto x = position["x"].as_f64(), y = position["y"].as_f64();
    return x && y ? std::optional(MapPoint{*x, *y}) : std::nullopt;
}

// The count that belongs to a lane; null outside of all lanes
template <class T>
T* at_lane(PerLane<T>& values, std::optional<std::string_view> lane) {
    // A missing lane and an unknown name both end up at the end of the list, and so at null.
    const auto found = lane ? std::ranges::find(gank_lanes, *lane) : gank_lanes.end();
    return found == gank_lanes.end() ? nullptr : &values[static_cast<std::size_t>(found - gank_lanes.begin())];
}

template <class T>
Json lanes_json(const PerLane<T>& values) {
    return Json::object({{gank_lanes[0], values[0]}, {gank_lanes[1], values[1]}, {gank_lanes[2], values[2]}});
}

// A match that ended early need only be known up to its last minute.
std::int64_t required_ms(const Json& match) {
    constexpr std::int64_t longest_in_seconds = 100'000, slack_ms = 60'000;
    const std::int64_t duration = json_i64_untrimmed(match["gameDuration"]).value_or(0);
    // Durations up to 100,000 are taken for seconds and larger ones for milliseconds: 1,800
    // becomes 1,800,000, and 1,800,000 stays as it is.
    const std::int64_t ms = duration <= longest_in_seconds ? duration * 1000 : duration;
    // A match of 600 seconds needs frames up to 540,000 ms. An unknown duration, or one of 14
    // minutes and more, needs the full 840,000.
    return duration <= 0 || ms >= analysed_ms ? analysed_ms : ms - slack_ms;
}

Result<> check_timeline(const Json& match, const Json& frames) {
    if (frames.empty()) return fail("timeline frames unavailable");
    std::optional<std::int64_t> last;
    // Takes the greatest time, so the frames needn't be in order, and a frame without a time does
    // no harm as long as another has one.
    for (const Json& frame : frames.items())
        if (const auto time = json_i64_untrimmed(frame["timestamp"])) last = std::max(last.value_or(*time), *time);
    if (!last) return fail("timeline timestamps unavailable");
    if (*last < required_ms(match)) return fail("timeline does not cover the required game interval");
    // An empty list of events is fine, but a missing one isn't: its kills would silently be
    // lacking from the counts.
    if (!std::ranges::all_of(frames.items(), [](const Json& frame) { return frame["events"].is_array(); }))
        return fail("timeline event coverage unavailable");
    return {};
}

Result<std::vector<Player>> read_players(const Json& participants) {
    std::vector<Player> players;
    for (const Json& record : participants.items()) {
        const auto id = json_i64_untrimmed(record["participantId"]), team = json_i64_untrimmed(record["teamId"]);
        // A missing id becomes 0 and fails like any other below 1.
        if (id.value_or(0) < 1) return fail("participant id unavailable");
        // A missing team differs from both numbers and fails too. Later steps count on these two
        // values, as in 300 - team for the opponents.
        if (team != 100 && team != 200) return fail("participant team unavailable");
        // Kills and frames name players by id alone, so two with the same id couldn't be told
        // apart.
        if (std::ranges::find(players, *id, &Player::id) != players.end()) return fail("duplicate participant id");
        players.push_back({.record = record, .id = *id, .team = *team, .frame_key = std::to_string(*id)});
    }
    return players;
}

bool has_smite(const Player& player) {
    constexpr std::int64_t smite = 11;
    // The spells stand under different names in different forms of the match, so both pairs are
    // tried.
    return std::ranges::any_of(std::initializer_list<const char*>{"spell1Id", "spell2Id", "summoner1Id", "summoner2Id"},
                               [&](const char* key) { return json_i64_untrimmed(player.record[key]) == smite; });
}

class GankCount {
public:
    explicit GankCount(std::vector<Player>& players) : players_(players) {}

    Result<> find_junglers() {
        for (Team& team : teams_) {
            std::vector<Player*> own, junglers;
            for (Player& player : players_)
                if (player.team == team.id) own.push_back(&player);
            // Checked for each team, since ten players could also be split six to four.
            if (own.size() != team_size) return fail("team does not contain five participants");
            std::ranges::copy_if(own, std::back_inserter(junglers), [](const Player* player) {
                return participant_stat(player->record, "teamPosition") == "JUNGLE";
            });
            // Smite is asked about only when no position names a jungler. Two named junglers
            // aren't settled by it; they fail below.
            if (junglers.empty())
                std::ranges::copy_if(own, std::back_inserter(junglers),
                                     [](const Player* player) { return has_smite(*player); });
            if (junglers.size() != 1) return fail(fmt::format("team {} jungler is unavailable or ambiguous", team.id));
            // Points into the caller's list, so marking the jungler here also changes the player
            // that the rows are made from.
            team.jungler = junglers.front();
            team.jungler->is_jungler = true;
        }
        // Waits until both junglers are marked, because laner_position knows only the other
        // positions.
        for (Player& player : players_) player.position = player.is_jungler ? "JUNGLE" : laner_position(player.record);
        return {};
    }

    // Needs find_junglers to have succeeded: read_kill follows each team's jungler without
    // checking for null.
    void read(const Json& frames) {
        for (const Json& frame : frames.items()) {
            read_places(frame);
            for (const Json& event : frame["events"].items()) read_event(event);
        }
        // Frames may come out of order. Those with the same time keep the order they were read in.
        std::ranges::stable_sort(gold_, {}, &GoldLead::time);
    }

    Json rows(const Json& match, const std::string& version) const {
        Json::Items rows;
        for (const Player& player : players_) rows.push_back(row(player, match, version));
        // The finished rows are sorted by id, which leaves the players, and the teams' pointers to
        // them, where they are.
        std::ranges::sort(rows, {}, [](const Json& each) { return each["participantId"].as_i64(); });
        return rows;
    }

    Json game_row(const Json& match, const std::string& version) const {
        Json teams = Json::array(), matchups = Json::array();
        for (const Team& team : teams_) teams.push(team_entry(team, match["teams"]));
        // Junglers aren't paired here; each team's entry names its jungler's champion.
        for (const char* position : {"TOP", "MIDDLE", "BOTTOM", "UTILITY"})
            matchups.push(Json::object({{"position", position},
                                        {"blueChampionId", champion_at(100, position)},
                                        {"redChampionId", champion_at(200, position)}}));
        return Json::object({{"schemaVersion", "gank_game_row_v1"},
                             {"version", version},
                             {"queueId", match["queueId"]},
                             {"teams", std::move(teams)},
                             {"matchups", std::move(matchups)},
                             {"firstDragonTimeMs", first_dragon_},
                             {"firstGrubTimeMs", first_grub_}});
    }

private:
    struct GoldLead {
        std::int64_t time, lead;  // of the first team
    };

    void read_places(const Json& frame) {
        // Minutes 2 to 5, both ends included. These sightings are the `seen` from which
        // assigned_lane may estimate a lane.
        constexpr std::int64_t laning_from_ms = 120'000, laning_until_ms = 300'000;
        const auto time = json_i64_untrimmed(frame["timestamp"]);
        // Frames after 14 minutes add neither places nor gold, so a long match is measured over
        // the same span as others.
        if (!time || *time < 0 || *time > analysed_ms) return;
        const Json& places = frame["participantFrames"];
        for (Player& player : players_) {
            const auto point = map_point(places[player.frame_key]["position"]);
            // Skips just this player; the others and the gold of the frame are still read.
            if (!point) continue;
            // Early sightings are taken for everyone, with the river in the reckoning. A jungler's
            // presence below uses the plain lanes instead, over all 14 minutes.
            if (*time >= laning_from_ms && *time <= laning_until_ms)
                if (auto* seen = at_lane(player.seen, classify_lane_with_river(*point))) ++*seen;
            if (!player.is_jungler) continue;
            // Counted before the lane is known, so frames spent outside all lanes are part of the
            // total that presence can be measured against.
            ++player.frames_seen;
            if (auto* presence = at_lane(player.presence, classify_map_lane(*point))) ++*presence;
        }
        if (const auto lead = gold_lead(places)) gold_.push_back({*time, *lead});
    }

    // None unless everybody's gold is known
    std::optional<std::int64_t> gold_lead(const Json& places) const {
        std::int64_t lead = 0;
        for (const Player& player : players_) {
            const auto gold = json_i64_untrimmed(places[player.frame_key]["totalGold"]);
            if (!gold || *gold < 0) return {};
            // The first team's gold is added and the second's taken away: 25,000 against 24,200
            // gives 800. Gold is at least 0 here, so negating it can't overflow, and a sum that
            // does overflow drops the frame's lead.
            if (__builtin_add_overflow(lead, player.team == 100 ? *gold : -*gold, &lead)) return {};
        }
        return lead;
    }

    void read_event(const Json& event) {
        const auto time = json_i64_untrimmed(event["timestamp"]);
        if (!time || *time < 0) return;
        // First dragon and grub times are taken from the whole timeline; only champion kills have
        // to fall within the 14 minutes.
        if (event["type"] == "ELITE_MONSTER_KILL") {
            if (event["monsterType"] == "DRAGON") keep_earliest(first_dragon_, *time);
            if (one_of(event["monsterType"], {"HORDE", "VOID_GRUB"})) keep_earliest(first_grub_, *time);
        } else if (event["type"] == "CHAMPION_KILL" && *time <= analysed_ms) {
            read_kill(event, *time);
        }
    }

    void read_kill(const Json& kill, std::int64_t time) {
        const auto victim_id = json_i64_untrimmed(kill["victimId"]);
        const auto victim = std::ranges::find(players_, victim_id, &Player::id);
        // The victim must be one of the ten players, as his team decides who gets the gank.
        if (!victim_id || victim == players_.end()) return;
        // The gank belongs to the other side: a victim of team 100 leads to index 1, team 200.
        Team& team = teams_[victim->team == 100 ? 1 : 0];
        Player& ganker = *team.jungler;
        const auto is_ganker = [&](const Json& id) { return json_i64_untrimmed(id) == ganker.id; };
        // A kill counts only if the enemy jungler dealt it or assisted; fights among laners alone
        // are left out.
        if (!is_ganker(kill["killerId"]) && std::ranges::none_of(kill["assistingParticipantIds"].items(), is_ganker))
            return;
        const auto point = map_point(kill["position"]);
        const auto lane = point ? classify_map_lane(*point) : std::nullopt;
        // Without a place, or away from the lanes, a kill can't be credited to any lane and is
        // dropped, even if the victim is a jungler.
        if (!lane) return;
        // Killing the other jungler in a lane is kept apart: it adds no gank, no death by gank and
        // no early gank.
        if (victim->is_jungler) {
            ++ganker.counter_ganks;
            return;
        }
        // The counts for jungler, victim and team rise together, so a team's ganks in a lane equal
        // the deaths there among its opponents' rows. The lane must be one of gank_lanes, as the
        // pointers are used unchecked.
        ++*at_lane(ganker.ganks, lane);
        ++*at_lane(victim->deaths, lane);
        ++*at_lane(team.ganks, lane);
        keep_earliest(*at_lane(team.first_gank, lane), time);
        if (time < early_ms) ++ganker.early_ganks;
    }

    // Null unless there is exactly one such player
    Json champion_at(std::int64_t team, std::string_view position) const {
        const auto is_there = [&](const Player& player) { return player.team == team && player.position == position; };
        const auto found = std::ranges::find_if(players_, is_there);
        // `found` is followed only when the count is 1, so it can't be the end of the list.
        return std::ranges::count_if(players_, is_there) == 1 ? found->record["championId"] : Json();
    }

    Json row(const Player& player, const Json& match, const std::string& version) const {
        const auto [lane, source] = assigned_lane(player.record, player.is_jungler, player.seen);
        // "UNKNOWN" is no place on the map: without this test, a lone unknown player of the other
        // team would pass for the opponent.
        const bool knows_opponent = player.position != "UNKNOWN";
        // Presence is null for laners and for a jungler whose place no frame told. Zeros mean that
        // he was seen, but in no lane.
        return Json::object(
            {{"schemaVersion", "gank_participant_row_v1"},
             {"participantId", player.id},
             {"teamId", player.team},
             {"side", player.team == 100 ? "blue" : "red"},
             {"championId", player.record["championId"]},
             {"championName", player.record["championName"]},
             {"position", player.position},
             {"assignedLane", lane.empty() ? Json() : Json(lane)},
             {"assignedLaneSource", source.empty() ? Json() : Json(source)},
             {"version", version},
             {"queueId", match["queueId"]},
             {"opponentChampionId", knows_opponent ? champion_at(300 - player.team, player.position) : Json()},
             {"ganksSucceededByLane", lanes_json(player.ganks)},
             {"gankedDeathsByLane", lanes_json(player.deaths)},
             {"earlyGanksSucceeded", player.early_ganks},
             {"counterGanksSucceeded", player.counter_ganks},
             {"jungleLanePresenceByLane",
              player.is_jungler && player.frames_seen ? lanes_json(player.presence) : Json()},
             {"junglePositionFramesObserved", player.is_jungler ? Json(player.frames_seen) : Json()}});
    }

    // Null where the team and its players contradict each other
    Json has_won(const Team& team, const Json& told) const {
        std::vector<bool> flags;
        for (const Player& player : players_)
            if (player.team == team.id)
                if (const auto own = participant_stat(player.record, "win").as_bool()) flags.push_back(*own);
        const auto is_team = [&](const Json& entry) { return json_i64_untrimmed(entry["teamId"]) == team.id; };
        const auto entry = std::ranges::find_if(told.items(), is_team);
        // Two entries for the same team are as useless as none, and only a single one is read.
        const bool is_only_one = std::ranges::count_if(told.items(), is_team) == 1;
        auto won = is_only_one ? (*entry)["win"].as_bool() : std::nullopt;
        // With no answer from the team, the players may give it, but only when all five tell.
        // Which of them is taken doesn't matter, since the next step compares them all.
        if (!won && flags.size() == team_size) won = flags.front();
        // Four wins and a loss among the players make 4 against 5 and give null. If the team tells
        // and no player does, 0 equals 0 and the team's word stands.
        const bool all_agree = won && std::ranges::count(flags, *won) == std::ssize(flags);
        return all_agree ? Json(*won) : Json();
    }

    Json team_entry(const Team& team, const Json& told) const {
        Json leads = Json::array();
        // Leads are stored from team 100's side, so team 200 gets them mirrored: 800 becomes -800.
        for (const auto& [time, lead] : gold_)
            leads.push(Json::object({{"timeMs", time}, {"goldDiff", team.id == 100 ? lead : -lead}}));
        return Json::object({{"teamId", team.id},
                             {"junglerParticipantId", team.jungler->id},
                             {"junglerChampionId", team.jungler->record["championId"]},
                             {"ganksSucceededByLane", lanes_json(team.ganks)},
                             {"win", has_won(team, told)},
                             {"firstGankSucceededTimeMsByLane", lanes_json(team.first_gank)},
                             {"goldDiffFrames", std::move(leads)}});
    }

    std::vector<Player>& players_;
    // The order matters: read_kill picks a team by index, with 100 at 0 and 200 at 1.
    Team teams_[2] = {{.id = 100}, {.id = 200}};
    std::vector<GoldLead> gold_;
    std::optional<std::int64_t> first_dragon_, first_grub_;
};

// "14.23" of "14.23.636.1234"
std::string patch_text(std::string_view version) {
    const auto parts = split(version, '.');
    // A version without a dot is kept whole, and the parts aren't checked for being numbers.
    return parts.size() < 2 ? std::string(version) : fmt::format("{}.{}", parts[0], parts[1]);
}

}

// Peels off the wrappers "data" and "info", each of which may be absent, so a bare match comes
// back as it is. The result refers into the document and lives no longer than it.
const Json& unwrapped_match(const Json& document) {
    const Json* data = document.find("data");
    const Json& inner = data ? *data : document;
    const Json* info = inner.find("info");
    return info ? *info : inner;
}

Result<Json> build_match_gank_profile(const Json& detail, const Json& timeline) {
    const Json &match = unwrapped_match(detail), &participants = match["participants"];
    // Together with the check of five players in each team, this makes sure that everyone belongs
    // to one of two full teams.
    if (!participants.is_array() || participants.size() != 2 * team_size)
        return fail("detail must contain ten participants");
    const Json& frames = unwrapped_match(timeline)["frames"];
    TRY(check_timeline(match, frames));
    std::vector<Player> players = TRY(read_players(participants));
    // Keeps a reference to `players`, which must therefore stay unchanged in size until both kinds
    // of rows are built.
    GankCount count(players);
    TRY(count.find_junglers());
    count.read(frames);
    const std::string version = patch_text(text_of(match["gameVersion"]));
    return Json::object({{"schemaVersion", gank_profile_schema},
                         {"participantRows", count.rows(match, version)},
                         {"gameRow", count.game_row(match, version)}});
}

std::string gank_profile_cache_key(std::string_view detail, std::string_view timeline) {
    // The leading text stands for the rules of the profile. It has to change when they do, or
    // profiles stored under the old rules would still be found for the same two documents.
    return to_hex(Hasher(Digest::sha256).add("gank_profile_v1.1").add(detail).add(timeline).finish());
}

}
