/*
 * Works out one player's laning and objective figures from the frames and events of a timeline.
 * analyze_timeline_growth_metrics resolves the player and the lane's opponent, compares their
 * frames at set minutes through Lane, and counts over the lists of kills and objectives. A lane
 * figure that can't be read on both sides stays empty through each step and ends as null, which
 * keeps "unknown" apart from an even lane. The objective list has to be in order of time before it
 * is counted, because the first tower is taken from it.
 */
#include "base/game/timeline/growth_metrics.hpp"
#include <algorithm>
#include "base/game/match_fields.hpp"

namespace tarnivel {

namespace {

constexpr double early_game_end = 900;  // seconds, as all times here
// 400 experience weigh as much as 100 gold.
constexpr double experience_weight = 0.25;

using Number = std::optional<double>;
using FrameReader = Number (*)(const Json& participant_frame);

// With the key as a template argument each field becomes a plain function that fits FrameReader,
// just like frame_total_cs.
template <const char* key>
Number field(const Json& participant_frame) {
    return json_finite_f64(participant_frame[key]);
}
// Named arrays, because a string literal can't be a template argument.
constexpr char total_gold[] = "totalGold", experience[] = "xp", level[] = "level";

// Empty as soon as either side is missing; taking the missing one as 0 would turn the whole amount
// into a lead.
Number lead(Number own, Number other) { return own && other ? Number(*own - *other) : Number(); }

// The player's frame beside that of the lane's opponent; null frames when there is none.
struct LaneFrames {
    // References to frames held elsewhere, so the timeline must outlive this object.
    const Json& own;
    const Json& opponent;

    Number lead_in(FrameReader read) const { return lead(read(own), read(opponent)); }

    // 1 or 0, by gold with some weight for experience
    Json advantage() const {
        // 300 gold behind but 1,600 experience ahead gives -300 + 400 = 100, hence 1. If one of
        // the two leads is unknown it weighs nothing; if both are, the result is null. An exact
        // tie gives 0.
        const Number gold = lead_in(field<total_gold>), xp = lead_in(field<experience>);
        if (!gold && !xp) return {};
        return gold.value_or(0) + experience_weight * xp.value_or(0) > 0 ? 1 : 0;
    }
};

// Ties the two players' ids to the frames, so that callers name only a time or a figure.
class Lane {
public:
    Lane(std::span<const Json> frames, std::int64_t focus, std::int64_t opponent)
        : frames_(frames), focus_(focus), opponent_(opponent) {}

    LaneFrames at(double game_time) const { return in(timeline_frame_at(frames_, game_time)); }

    // Negative when the player was behind throughout: leads of -200 and -50 give -50. An empty
    // optional compares below any number, so the first known lead replaces it; with no frame that
    // has both figures it stays empty.
    Number largest_lead(FrameReader read) const {
        Number largest;
        for (const Json& frame : frames_)
            if (const Number now = in(frame).lead_in(read)) largest = std::max(largest, now);
        return largest;
    }

private:
    LaneFrames in(const Json& frame) const {
        return {timeline_participant_frame(frame, focus_), timeline_participant_frame(frame, opponent_)};
    }

    // A view and not a copy: the timeline has to stay alive while the lane is in use.
    std::span<const Json> frames_;
    std::int64_t focus_, opponent_;
};

struct ObjectiveEvent {
    double time = 0;
    bool is_monster = false;  // else a building
    bool taken_part = false;
    std::int64_t killer_team = 0;
    std::int64_t destroyed_team = 0;  // the side that lost the building
    std::string kind;                 // in capitals
};

// Keeps elite monsters and buildings of both teams, whether or not the player had a part in them;
// count_objectives does the sorting out.
std::vector<ObjectiveEvent> objective_events(const Json& timeline, const ParticipantMap& players, std::int64_t focus) {
    std::vector<ObjectiveEvent> events;
    for (const Json& frame : timeline["frames"].items()) {
        for (const Json& event : frame["events"].items()) {
            const std::string type = timeline_event_type(event);
            const bool is_monster = type == "ELITE_MONSTER_KILL";
            if (!is_monster && type != "BUILDING_KILL") continue;
            // The killer need not be one of the players; the event is kept then, with 0 as the
            // killer's team.
            const std::int64_t killer = timeline_int_by_keys(event, killer_keys);
            const auto player = players.find(killer);
            const Json& kind =
                is_monster ? first_present_key(event, {"monsterType", "monsterSubType"}) : event["buildingType"];
            events.push_back({
                .time = timeline_event_time(frame, event),
                .is_monster = is_monster,
                .taken_part = killer == focus || std::ranges::count(timeline_assist_ids(event), focus) > 0,
                .killer_team = player == players.end() ? 0 : player->second.team_id,
                .destroyed_team = timeline_int_by_keys(event, team_keys),
                .kind = ascii_upper(json_id_text(kind)),
            });
        }
    }
    // Stable, so that events with the same time keep the timeline's order and the first tower
    // doesn't change between runs.
    std::ranges::stable_sort(events, {}, &ObjectiveEvent::time);
    return events;
}

// The counters are the player's own part, while of_team counts what the whole team took and serves
// as the divisor.
struct Objectives {
    int dragons = 0, barons = 0, heralds = 0, void_monsters = 0, towers = 0;  // that the player took part in
    int of_team = 0;
    Json first_tower;  // 1 or 0 by whether the player took part

    // Void monsters count for the team alone.
    Json participation() const {
        // Null when the team took nothing. Two dragons and one tower out of 6 team objectives give
        // 0.5.
        if (of_team == 0) return {};
        return static_cast<double>(dragons + barons + heralds + towers) / of_team;
    }
};

Objectives count_objectives(const std::vector<ObjectiveEvent>& events, std::int64_t own_team) {
    Objectives count;
    int other_monsters = 0;
    // Returns a reference for the caller to increment. Monsters of no listed kind go to a counter
    // that is thrown away, though they still count for the team.
    const auto counter_of = [&](std::string_view monster) -> int& {
        if (monster.contains("DRAGON")) return count.dragons;
        if (monster.contains("BARON")) return count.barons;
        if (monster.contains("RIFTHERALD")) return count.heralds;
        return monster.contains("HORDE") ? count.void_monsters : other_monsters;
    };
    for (const ObjectiveEvent& event : events) {
        if (event.is_monster) {
            // Without the check on own_team, an unknown team of 0 would match each event whose
            // killer's team is 0 as well.
            count.of_team += own_team > 0 && event.killer_team == own_team;
            if (event.taken_part) ++counter_of(event.kind);
        } else if (event.kind.contains("TOWER")) {
            // A tower is credited by the side that lost it and not by its killer, so one that fell
            // without a player's last hit still counts. Buildings other than towers are passed
            // over.
            count.of_team += own_team > 0 && event.destroyed_team > 0 && event.destroyed_team != own_team;
            count.towers += event.taken_part;
            // The earliest tower of either side settles this. Once it is 1 or 0 it is no longer
            // null, so later towers leave it alone.
            if (count.first_tower.is_null()) count.first_tower = event.taken_part ? 1 : 0;
        }
    }
    return count;
}

// Deaths without a player as killer don't count as first blood. The kills must be in order of
// time, and null means that there was none.
Json first_blood_participation(const std::vector<ChampionKill>& kills, std::int64_t focus) {
    const auto first = std::ranges::find_if(kills, [](const ChampionKill& kill) { return kill.killer > 0; });
    return first == kills.end() ? Json() : Json(first->is_taken_by(focus));
}

}

Json analyze_timeline_growth_metrics(const Json& detail, const Json& timeline, TimelineFocus about,
                                     std::string_view source) {
    const auto focus = resolve_focus_player(detail, timeline, about, source);
    if (!focus) return focus.error();
    const auto& [id, team, players] = *focus;
    // May come back as no valid id; the lane figures are then null, and so is the opponent's id in
    // the result.
    const std::int64_t opponent = resolve_lane_opponent(detail, *focus);
    const std::span<const Json> frames = timeline["frames"].items();
    const Lane lane(frames, id, opponent);
    // Minutes 10, 15 and 20, in seconds.
    const LaneFrames at10 = lane.at(600), at15 = lane.at(900), at20 = lane.at(1200);

    const std::vector<ChampionKill> kills = timeline_champion_kills(timeline, players);
    const auto count = [&](auto counts) { return std::ranges::count_if(kills, counts); };
    // The limit itself is included: a kill at exactly 900 seconds is early.
    const auto is_early = [](const ChampionKill& kill) { return kill.time <= early_game_end; };
    const Objectives objectives = count_objectives(objective_events(timeline, players, id), team);
    // Written under two names: build_gpi_timeline_analysis backfills "earlyGoldDiff15" into the
    // entry and puts "goldDiffAt15" into the derived record.
    const Json gold_lead = at15.lead_in(field<total_gold>);

    // The keys are looked up by name in build_gpi_timeline_analysis, where a renamed one would be
    // skipped without an error.
    return Json::object({
        {"available", true},
        {"source", source},
        {"participantId", id},
        {"timelineFrames", frames.size()},
        {"derivedFromTimeline", true},
        {"deathsBefore15", count([&](const ChampionKill& kill) { return kill.victim == id && is_early(kill); })},
        {"deathsByEnemyChamps", count([&](const ChampionKill& kill) {
             // While the player's own team is unknown, a death to any player counts as one by an
             // enemy.
             return kill.victim == id && kill.killer > 0 && (team < 1 || kill.killer_team != team);
         })},
        {"takedownsFirstXMinutes",
         count([&](const ChampionKill& kill) { return is_early(kill) && kill.is_taken_by(id); })},
        {"firstBloodParticipation", first_blood_participation(kills, id)},
        {"earlyGoldDiff15", gold_lead},
        {"goldDiffAt15", gold_lead},
        {"xpDiffAt15", at15.lead_in(field<experience>)},
        {"csDiffAt15", at15.lead_in(frame_total_cs)},
        {"levelDiffAt15", at15.lead_in(field<level>)},
        {"damageTakenDiffAt15", at15.lead_in(frame_damage_taken)},
        {"laneOpponentParticipantId", positive(opponent)},
        {"earlyLaningPhaseGoldExpAdvantage", at15.advantage()},
        {"laningPhaseGoldExpAdvantage", at20.advantage()},
        {"laneMinionsFirst10Minutes", json_finite_f64(at10.own["minionsKilled"])},
        {"jungleCsBefore10Minutes", json_finite_f64(at10.own["jungleMinionsKilled"])},
        {"maxCsAdvantageOnLaneOpponent", lane.largest_lead(frame_total_cs)},
        {"maxLevelLeadLaneOpponent", lane.largest_lead(field<level>)},
        {"dragonsParticipated", objectives.dragons},
        {"baronsParticipated", objectives.barons},
        {"heraldsParticipated", objectives.heralds},
        {"voidMonsterKills", objectives.void_monsters},
        {"towersParticipated", objectives.towers},
        {"teamObjectives", positive(objectives.of_team)},
        {"objectiveParticipation", objectives.participation()},
        {"takedownOnFirstTurret", objectives.first_tower},
    });
}

}
