/*
 * Groups a match's champion kills into fights by closeness in time and place, then sums up those
 * that one player had a hand in. analyze_timeline_team_kills resolves the player, hands the
 * cleaned kill list to fights_of, and files each fight under the kind that kind_of reads from the
 * size of its sides. Picks are counted in the same pass, kill by kill. New kills are compared with
 * the latest fight alone, so the grouping relies on the kills coming in order of time.
 */
#include "base/game/timeline/fights.hpp"
#include <algorithm>
#include <map>
#include <numeric>
#include <set>
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

// Of 158 kills near an earlier one, 94 came within 9.6 s and only 11 more within 14.4. Of those that followed each
// other so soon, only one lay 2,500 to 3,000 from the last.
constexpr double longest_pause = 12;       // seconds between two kills of one fight
constexpr double largest_distance = 2800;  // from the fight's centre

// A new one must get its first kill through add before takes is asked, since takes reads the last
// kill.
struct Fight {
    std::vector<ChampionKill> kills;  // by time, never empty
    std::optional<MapPoint> centre;   // of the kills whose position is known

    // The pause is measured from the last kill, so a chain of kills can last far longer than 12
    // seconds. Where the kill's place or the centre is unknown, time alone decides.
    bool takes(const ChampionKill& kill) const {
        if (kill.time - kills.back().time > longest_pause) return false;
        return !kill.position || !centre || distance(*kill.position, *centre) <= largest_distance;
    }

    // The centre is worked out anew as the mean of the known positions: kills at (1000, 1000) and
    // (3000, 2000) put it at (2000, 1500). It can therefore drift as the fight moves.
    void add(ChampionKill kill) {
        kills.push_back(std::move(kill));
        MapPoint sum;
        int known = 0;
        for (const ChampionKill& each : kills) {
            if (!each.position) continue;
            sum.x += each.position->x;
            sum.y += each.position->y;
            ++known;
        }
        // With no known position the centre stays empty, which also keeps the division from
        // meeting a zero.
        if (known) centre = {sum.x / known, sum.y / known};
    }

    auto count(auto counts) const { return std::ranges::count_if(kills, counts); }
    bool any(auto holds) const { return std::ranges::any_of(kills, holds); }
};

// Kills at 100, 110 and 125 seconds in one place make two fights: 110 joins 100, but 125 comes 15
// seconds after 110. An earlier fight is never reopened, even if a later kill lies nearer to it.
std::vector<Fight> fights_of(std::vector<ChampionKill> kills) {
    std::vector<Fight> fights;
    for (ChampionKill& kill : kills) {
        if (fights.empty() || !fights.back().takes(kill)) fights.emplace_back();
        fights.back().add(std::move(kill));
    }
    return fights;
}

// A set, so a killer who is also listed among the assists counts once.
std::set<std::int64_t> attackers(const ChampionKill& kill) {
    std::set<std::int64_t> ids(kill.assists.begin(), kill.assists.end());
    ids.insert(kill.killer);
    return ids;
}

// The order matters: the values index the records in analyze_timeline_team_kills, which are then
// unpacked by position.
enum class FightKind { duel, skirmish, teamfight, none };

// By the two largest sides.
FightKind kind_of(const Fight& fight, const ParticipantMap& players) {
    // Team id to the players seen on that side. Somebody who appears in several kills of the fight
    // still counts once.
    std::map<std::int64_t, std::set<std::int64_t>> sides;
    for (const ChampionKill& kill : fight.kills) {
        std::set<std::int64_t> present = attackers(kill);
        present.insert(kill.victim);
        for (const std::int64_t id : present)
            if (const auto player = players.find(id); player != players.end() && player->second.team_id > 0)
                sides[player->second.team_id].insert(id);
    }
    // The two zeros make sure that the two reads below have something to find, even when no player
    // could be placed; real sizes sort before them.
    std::vector<std::size_t> sizes(2);
    for (const auto& [team, side] : sides) sizes.push_back(side.size());
    std::ranges::sort(sizes, std::greater());
    const std::size_t larger = sizes[0], smaller = sizes[1];
    // The smaller side decides: 5 against 3 is a teamfight, 4 against 2 a skirmish. A duel needs
    // exactly 1 against 1, so 2 against 1 is none of the three.
    if (smaller >= 3) return FightKind::teamfight;
    if (smaller == 2) return FightKind::skirmish;
    return smaller == 1 && larger == 1 ? FightKind::duel : FightKind::none;
}

// A lone victim of several attackers whose team took nobody in return
bool is_pick(const Fight& fight, const ChampionKill& kill) {
    // Any other victim in the same fight, on either side, rules the pick out.
    return attackers(kill).size() > 1 && !fight.any([&](const ChampionKill& other) {
        return other.victim != kill.victim || other.killer_team == kill.victim_team;
    });
}

// Null when there is no whole to divide by, so that "no fights" can be told from a rate of 0.
Json ratio(auto part, auto whole) {
    return whole > 0 ? Json(static_cast<double>(part) / static_cast<double>(whole)) : Json();
}

// What isn't a win is reported as a loss, even trades included: 5 fights with 3 wins give 2 losses
// and a rate of 0.6.
struct Record {
    int count = 0, wins = 0, deaths = 0;

    Json to_json(int all_fights) const {
        return Json::object({
            {"count", count},
            {"wins", wins},
            {"losses", count - wins},
            {"winRate", ratio(wins, count)},
            {"fightShare", ratio(count, all_fights)},
        });
    }
};

// The timeline's own count comes first; the detail's figure is used only when the timeline credits
// the team with no kill.
double team_kills(const Json& detail, const std::vector<ChampionKill>& kills, std::int64_t team) {
    const auto taken = std::ranges::count(kills, team, &ChampionKill::killer_team);
    if (taken > 0) return static_cast<double>(taken);
    return json_finite_f64(first_present_key(detail, {"teamKills", "team_kills"})).value_or(0);
}

}

Json analyze_timeline_team_kills(const Json& detail, const Json& timeline, TimelineFocus about,
                                 std::string_view source) {
    const auto focus = resolve_focus_player(detail, timeline, about, source);
    if (!focus) return focus.error();
    const auto& [id, team, players] = *focus;
    // Keeps the player's id beside the reason, because build_gpi_timeline_analysis reads it even
    // from an unavailable record.
    const auto unavailable = [&](std::string_view reason) {
        Json record = unavailable_timeline(reason, source);
        record.set("participantId", id);
        return record;
    };
    if (team < 1 || players.size() < 2) return unavailable("participant_mapping_unavailable");

    std::vector<ChampionKill> kills = timeline_champion_kills(timeline, players);
    // Deaths without a player as killer go before the grouping; left in, they could join separate
    // fights or shift a centre.
    std::erase_if(kills, [](const ChampionKill& kill) { return kill.killer < 1; });
    // Tells a match without kills from a timeline that lacks them: if the players' statistics hold
    // kills but the list is empty, the analysis stops.
    const double known_kills = std::transform_reduce(players.begin(), players.end(), 0.0, std::plus(),
                                                     [](const auto& player) { return player.second.kills; });
    if (kills.empty() && known_kills > 0) return unavailable("timeline_kills_unavailable");

    // This and the team's kills must be read before the list is moved into fights_of.
    const std::size_t all_kills = kills.size();
    const double kills_of_team = team_kills(detail, kills, team);
    Record records[4];
    int picks_made = 0, picked_off = 0;
    for (const Fight& fight : fights_of(std::move(kills))) {
        for (const ChampionKill& kill : fight.kills) {
            if (!is_pick(fight, kill)) continue;
            picks_made += kill.is_taken_by(id);
            picked_off += kill.victim == id;
        }
        const bool died = fight.any([&](const ChampionKill& kill) { return kill.victim == id; });
        // Being on the map nearby isn't enough: the player must have died or had a part in a kill
        // for the fight to count.
        if (!died && !fight.any([&](const ChampionKill& kill) { return kill.is_taken_by(id); })) continue;
        Record& record = records[static_cast<std::size_t>(kind_of(fight, players))];
        record.count += 1;
        record.deaths += died;
        // Adds 1 when the team took more kills than it lost: 3 for 2 is a win, 2 for 2 isn't.
        record.wins += fight.count([&](const ChampionKill& kill) { return kill.killer_team == team; }) >
                       fight.count([&](const ChampionKill& kill) { return kill.victim_team == team; });
    }

    // Fights of no kind land in the last record and stay out of the total, so the three shares add
    // up to 1 whenever there is a fight to count.
    const auto& [duels, skirmishes, teamfights, others] = records;
    const int all_fights = duels.count + skirmishes.count + teamfights.count;
    Json teamfight_record = teamfights.to_json(all_fights);
    teamfight_record.set("deaths", teamfights.deaths);
    return Json::object({
        {"available", true},
        {"source", source},
        {"participantId", id},
        {"timelineFrames", timeline["frames"].size()},
        {"timelineKills", all_kills},
        {"teamKills", kills_of_team},
        {"fightsTotal", all_fights},
        {"picks", Json::object({
                      {"made", picks_made},
                      {"pickedOff", picked_off},
                      {"events", picks_made + picked_off},
                      {"killShare", ratio(picks_made, kills_of_team)},
                  })},
        {"duels", duels.to_json(all_fights)},
        {"skirmishes", skirmishes.to_json(all_fights)},
        {"teamfights", std::move(teamfight_record)},
    });
}

}
