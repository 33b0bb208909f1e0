/*
 * Checks the two analyses made from a timeline for one player: the fights he was in and the
 * numbers of his growth. Matches are built from ten fixed players and short lists of kills, either
 * in one frame without a time or spread over minutes as the client does it. Kills close in time
 * and place are gathered into fights, which are then sorted by how many took part on each side.
 * Growth is read from frames at set minutes and from events by their own times.
 */
#include <gtest/gtest.h>
#include "base/game/timeline/fights.hpp"
#include "base/game/timeline/growth_metrics.hpp"
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

constexpr std::array roles = {"TOP", "JUNGLE", "MIDDLE", "BOTTOM", "UTILITY"};

// Players 1 to 5 in team 100, 6 to 10 in team 200, each in the place of its number
Json ten_players() {
    // Each player claims one kill. That lets a timeline without kills be recognised as incomplete
    // rather than peaceful.
    Json detail;
    // The roles repeat after five, so 1 and 6 both play TOP and are each other's lane opponent: (6
    // - 1) % 5 is 0.
    for (int id = 1; id <= 10; ++id)
        detail.member("participants")
            .push(Json::object({{"participantId", id},
                                {"teamId", id <= 5 ? 100 : 200},
                                {"teamPosition", roles[static_cast<std::size_t>(id - 1) % 5]},
                                {"kills", 1}}));
    return detail;
}

// Times are in seconds. The last two members have defaults so that most kills can be written as
// three numbers; without x the event has no position at all.
struct Kill {
    double time;
    int killer, victim;
    std::vector<int> assists = {};
    std::optional<double> x = {};
};

Json event(const Kill& kill) {
    // Times are written in milliseconds as in a real timeline, so 100 becomes 100000.
    Json event = Json::object({{"type", "CHAMPION_KILL"},
                               {"timestamp", kill.time * 1000},
                               {"killerId", kill.killer},
                               {"victimId", kill.victim},
                               {"assistingParticipantIds", kill.assists}});
    // y is fixed, so the distance between two kills is just the difference of their x.
    if (kill.x) event.set("position", Json::object({{"x", *kill.x}, {"y", 100}}));
    return event;
}

// The single frame has no time, so each event has to be placed by its own.
Json timeline_of(const std::vector<Kill>& kills) {
    Json events = Json::array();
    for (const Kill& kill : kills) events.push(event(kill));
    return Json::object({{"frames", Json::array({Json::object({{"events", std::move(events)}})})}});
}

// As the client writes it: a frame comes at the end of its minute, or a little later, with what happened in it.
Json minutes_of(const std::vector<Kill>& kills) {
    // The extra 0.012 adds up: frame 15 comes at 900.18, after the quarter of an hour it stands
    // for.
    constexpr double minute = 60.012;
    Json frames = Json::array();
    for (int number = 0; number <= 16; ++number) {
        const double end = number * minute;
        Json events = Json::array();
        // The start is excluded and the end included, so a kill on a border lands in one frame
        // only. The last frame ends at 960.192, and later kills would be silently lost.
        for (const Kill& kill : kills)
            if (kill.time > end - minute && kill.time <= end) events.push(event(kill));
        frames.push(Json::object({{"timestamp", end * 1000}, {"events", std::move(events)}}));
    }
    return Json::object({{"frames", std::move(frames)}});
}

TEST(TimelineFights, KnowsTheKindOfAFight) {
    struct Case {
        const char* name;
        std::vector<Kill> kills;
        // Each pair is wins/count, so "0/1" is one fight that wasn't won.
        const char* expected;  // duels, skirmishes, teamfights, then picks made and suffered
    };
    // A kill up to 12 seconds after the last one joins its fight: at 112 the pick becomes a
    // skirmish of one kill each, which is no win, while at 112.5 it stays a pick followed by a
    // lost duel. The gap runs from the previous kill, so four kills ten seconds apart are one
    // fight of 30 seconds. Positions 3000 apart split a fight, but only if both are known. A
    // teamfight needs three on each side; three against two is still a skirmish.
    const Case cases[] = {
        {"alone against one", {{100, 1, 6}}, "1/1 0/0 0/0 0 0"},
        {"caught by two", {{100, 6, 1, {7}}}, "0/0 0/0 0/0 0 1"},
        {"catching one", {{100, 2, 6, {1}}}, "0/0 0/0 0/0 1 0"},
        {"who is avenged", {{100, 2, 6, {1}}, {112, 7, 1}}, "0/0 0/1 0/0 0 0"},
        {"too late", {{100, 2, 6, {1}}, {112.5, 7, 1}}, "0/1 0/0 0/0 1 0"},
        {"three against three", {{100, 1, 6, {2, 3}}, {101, 7, 2, {8}}, {102, 3, 7}}, "0/0 0/0 1/1 0 0"},
        {"three against two", {{100, 1, 6, {2, 3}}, {101, 7, 2}}, "0/0 0/1 0/0 0 0"},
        {"somebody else's", {{100, 2, 7}}, "0/0 0/0 0/0 0 0"},
        {"elsewhere", {{100, 1, 6, {}, 100}, {105, 7, 1, {}, 3100}}, "1/2 0/0 0/0 0 0"},
        {"perhaps not elsewhere", {{100, 1, 6, {}, 100}, {105, 7, 2}}, "0/0 0/1 0/0 0 0"},
        {"as long as it goes on", {{100, 1, 6}, {110, 7, 2}, {120, 2, 7}, {130, 1, 8}}, "0/0 1/1 0/0 0 0"},
    };
    for (const Case& c : cases) {
        // Everything is seen from player 1, so a fight he had no part in leaves all the counts at
        // zero.
        const Json record = analyze_timeline_team_kills(ten_players(), minutes_of(c.kills), {.participant_id = 1}, "s");
        const auto told = [&](const char* kind) {
            return fmt::format("{}/{}", record[kind]["wins"].to_text(), record[kind]["count"].to_text());
        };
        EXPECT_EQ(fmt::format("{} {} {} {} {}", told("duels"), told("skirmishes"), told("teamfights"),
                              record["picks"]["made"].to_text(), record["picks"]["pickedOff"].to_text()),
                  c.expected)
            << c.name;
    }
}

TEST(TimelineFights, TellsSharesAndRates) {
    // The first two kills are a won and a lost duel, the third is a pick with his assist, and the
    // last has no killer and isn't among the 3 timelineKills. Picks stay out of fightsTotal, so
    // the duels' share is 2 of 2, and killShare is one pick over two kills of the team. A rate
    // over no fights is null, whereas a share of the existing fights is 0.
    const Json record = analyze_timeline_team_kills(
        ten_players(), timeline_of({{100, 1, 6}, {200, 6, 1}, {300, 2, 6, {1}}, {400, 0, 1}}), {.participant_id = 1},
        "lcu");
    EXPECT_EQ(record, parsed(R"({"available":true,"source":"lcu","participantId":1,"timelineFrames":1,"timelineKills":3,
        "teamKills":2.0,"fightsTotal":2,"picks":{"made":1,"pickedOff":0,"events":1,"killShare":0.5},
        "duels":{"count":2,"wins":1,"losses":1,"winRate":0.5,"fightShare":1.0},
        "skirmishes":{"count":0,"wins":0,"losses":0,"winRate":null,"fightShare":0.0},
        "teamfights":{"count":0,"wins":0,"losses":0,"winRate":null,"fightShare":0.0,"deaths":0}})"));
}

TEST(TimelineAnalysis, SaysWhatIsMissing) {
    struct Case {
        const char* name;
        Json detail, timeline;
        int participant;
        const char *fights, *metrics;  // null when that one is there
    };
    const Json players = ten_players(), no_kills = timeline_of({});
    // The two analyses need different things. Fights must know the player's team and refuse a
    // timeline without kills when the players claim some; growth does without both, hence the two
    // null entries. A missing timeline is reported before a missing player, and a player id of 0
    // is told as null.
    const Case cases[] = {
        {"no frames", players, parsed(R"({"frames":{}})"), 1,
         R"({"available":false,"reason":"timeline_unavailable","source":"s"})",
         R"({"available":false,"reason":"timeline_unavailable","source":"s"})"},
        {"nobody to tell about", players, no_kills, 0,
         R"({"available":false,"reason":"participant_mapping_unavailable","source":"s","participantId":null})",
         R"({"available":false,"reason":"participant_mapping_unavailable","source":"s","participantId":null})"},
        {"a player of no team", players, no_kills, 11,
         R"({"available":false,"reason":"participant_mapping_unavailable","source":"s","participantId":11})", nullptr},
        {"kills that it lacks", players, no_kills, 1,
         R"({"available":false,"reason":"timeline_kills_unavailable","source":"s","participantId":1})", nullptr},
    };
    for (const Case& c : cases) {
        // The puuid fits nobody, so the participant id alone decides who is meant.
        const TimelineFocus focus{.puuid = "?", .participant_id = c.participant};
        const Json fights = analyze_timeline_team_kills(c.detail, c.timeline, focus, "s");
        const Json metrics = analyze_timeline_growth_metrics(c.detail, c.timeline, focus, "s");
        EXPECT_EQ(fights, parsed(c.fights)) << c.name;
        // A null pointer isn't text that could be parsed, so it has to be tested first.
        if (c.metrics)
            EXPECT_EQ(metrics, parsed(c.metrics)) << c.name;
        else
            EXPECT_EQ(metrics["available"], Json(true)) << c.name;
    }
}

TEST(TimelineMetrics, ComparesTheLaneMinuteByMinute) {
    // At 900 seconds gold is 5300 - 5000 = 300 and xp 6000 - 7000 = -1000; damage is 700 - 900 =
    // -200, although the opponent's lies in damageStats. The best leads come from minute ten: 70 +
    // 4 - 60 = 14 minions, with those of the jungle counted, and 9 - 7 = 2 levels.
    // laneMinionsFirst10Minutes leaves the jungle out and is 70.
    const Json timeline = parsed(R"({"frames":[
        {"timestamp":0,"participantFrames":{"1":{"level":1,"minionsKilled":0},"6":{"level":1,"minionsKilled":0}}},
        {"timestamp":600000,"participantFrames":{
            "1":{"level":9,"minionsKilled":70,"jungleMinionsKilled":4},"6":{"level":7,"minionsKilled":60}}},
        {"timestamp":900000,"participantFrames":{
            "1":{"totalGold":5300,"xp":6000,"level":10,"minionsKilled":90,"totalDamageTaken":700},
            "6":{"totalGold":5000,"xp":7000,"level":11,"minionsKilled":100,"damageStats":{"totalDamageTaken":900}}}},
        {"timestamp":1200000,"participantFrames":{"1":{"totalGold":7000},"6":{"totalGold":7000,"xp":1}}}
    ]})");
    const Json record = analyze_timeline_growth_metrics(ten_players(), timeline, {.participant_id = 1}, "sgp");
    // Counts of events that didn't happen are 0, but first blood, the first turret and the team's
    // objectives are null, because without such events there is nothing to have had a part in.
    EXPECT_EQ(record, parsed(R"({"available":true,"source":"sgp","participantId":1,"timelineFrames":4,
        "derivedFromTimeline":true,"deathsBefore15":0,"deathsByEnemyChamps":0,"takedownsFirstXMinutes":0,
        "firstBloodParticipation":null,"earlyGoldDiff15":300.0,"goldDiffAt15":300.0,"xpDiffAt15":-1000.0,
        "csDiffAt15":-10.0,"levelDiffAt15":-1.0,"damageTakenDiffAt15":-200.0,"laneOpponentParticipantId":6,
        "earlyLaningPhaseGoldExpAdvantage":1,"laningPhaseGoldExpAdvantage":0,"laneMinionsFirst10Minutes":70.0,
        "jungleCsBefore10Minutes":4.0,"maxCsAdvantageOnLaneOpponent":14.0,"maxLevelLeadLaneOpponent":2.0,
        "dragonsParticipated":0,"baronsParticipated":0,"heraldsParticipated":0,"voidMonsterKills":0,
        "towersParticipated":0,"teamObjectives":null,"objectiveParticipation":null,"takedownOnFirstTurret":null})"));
}

TEST(TimelineMetrics, CountsKillsByTheirTimes) {
    // The kill at 60 has no killer and doesn't take first blood, so the assist at 90 does. Exactly
    // 900 still counts as before 15, while 900.02 is too late for the takedown. Of the later
    // deaths only those by 6 and 7 are by enemies; the one without a killer and the one by
    // teammate 2 are not.
    const Json record = analyze_timeline_growth_metrics(
        ten_players(),
        timeline_of({{60, 0, 6}, {90, 2, 7, {1}}, {900, 6, 1}, {900.02, 1, 6}, {901, 0, 1}, {902, 2, 1}, {903, 7, 1}}),
        {.participant_id = 1}, "sgp");
    const std::pair<const char*, Json> expected[] = {{"deathsBefore15", 1},
                                                     {"deathsByEnemyChamps", 2},
                                                     {"takedownsFirstXMinutes", 1},
                                                     {"firstBloodParticipation", true}};
    for (const auto& [key, value] : expected) EXPECT_EQ(record[key], value) << key;
}

TEST(TimelineMetrics, TheFifteenthMinuteCountsThoughItsFrameComesLate) {
    // All four kills lie in the frame stamped 900.18. Judging by the frame would drop the two
    // before 900 or admit the two after it, so each must be judged by its own time.
    const Json record = analyze_timeline_growth_metrics(
        ten_players(), minutes_of({{850, 6, 1}, {880, 1, 6}, {900.1, 7, 1}, {900.15, 1, 7}}), {.participant_id = 1},
        "s");
    EXPECT_EQ(record["deathsBefore15"], 1);
    EXPECT_EQ(record["takedownsFirstXMinutes"], 1);
}

TEST(TimelineMetrics, CountsObjectivesOfTheTeamAndThePlayer) {
    // Each event tries one rule: an assist is enough for the dragon, which is known by its subtype
    // alone; HORDE counts as a void monster; the teammate's baron and the enemy's herald aren't
    // the player's. The events aren't in order of time: the enemy's tower at 800 comes before his
    // at 900, so the first turret wasn't his. The inhibitor adds nothing to towersParticipated.
    const Json timeline = parsed(R"({"frames":[{"timestamp":1,"events":[
        {"type":"BUILDING_KILL","timestamp":900,"killerId":1,"teamId":200,"buildingType":"TOWER_BUILDING"},
        {"type":"BUILDING_KILL","timestamp":800,"killerId":6,"teamId":100,"buildingType":"TOWER_BUILDING"},
        {"type":"BUILDING_KILL","timestamp":950,"killerId":1,"teamId":200,"buildingType":"INHIBITOR_BUILDING"},
        {"type":"ELITE_MONSTER_KILL","timestamp":300,"killerId":2,"assistingParticipantIds":[1],"monsterSubType":"fire_dragon"},
        {"type":"ELITE_MONSTER_KILL","timestamp":310,"killerId":1,"monsterType":"HORDE"},
        {"type":"ELITE_MONSTER_KILL","timestamp":320,"killerId":2,"monsterType":"BARON_NASHOR"},
        {"type":"ELITE_MONSTER_KILL","timestamp":330,"killerId":7,"monsterType":"RIFTHERALD"}
    ]}]})");
    const Json record = analyze_timeline_growth_metrics(ten_players(), timeline, {.participant_id = 1}, "sgp");
    const std::pair<const char*, Json> expected[] = {
        {"dragonsParticipated", 1},      {"baronsParticipated", 0},    {"heraldsParticipated", 0},
        {"voidMonsterKills", 1},         {"towersParticipated", 1},    {"teamObjectives", 4},
        {"objectiveParticipation", 0.5}, {"takedownOnFirstTurret", 0},
    };
    for (const auto& [key, value] : expected) EXPECT_EQ(record[key], value) << key;
}

}
}
