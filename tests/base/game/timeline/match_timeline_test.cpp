/*
 * Covers the reading of raw timelines that the analyses build on: event types, ids, times, frames,
 * players and kills. Sources differ in spelling, in units and in how they key players, and each
 * reader turns that into one form, with 0, an empty value or null for what can't be read. Later
 * tests chain the steps: the match detail gives the player in focus and the map of teams, which
 * then decide the lane's opponent and the teams of each kill.
 */
#include "base/game/timeline/match_timeline.hpp"
#include <gmock/gmock.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(MatchTimeline, ReadsEventsOfEverySource) {
    struct Case {
        const char *event, *type;
        std::int64_t killer;
        std::vector<std::int64_t> assists;
    };
    // The first name that is present decides even when its value is null, so eventType and
    // killer_id go unread in the second case. Assist ids that are zero, negative or fractional are
    // dropped, but the repeated 4 stays, so a caller that counts them must expect duplicates.
    // WARD_PLACED comes out without its underscore while the kill types keep theirs.
    const Case cases[] = {
        {R"({"eventType":"champion_kill","killerID":" 3.0 ","assistIds":[2,"4",0,-1,2.5,4]})",
         "CHAMPION_KILL",
         3,
         {2, 4, 4}},
        {R"({"type":null,"eventType":"CHAMPION_KILL","killerId":null,"killer_id":3})", "", 0, {}},
        {R"({"name":" elite-Monster kill ","assistingParticipantIds":5})", "ELITE_MONSTER_KILL", 0, {}},
        {R"({"type":"WARD_PLACED"})", "WARDPLACED", 0, {}},
        {R"({"type":4.5})", "", 0, {}},
    };
    for (const Case& c : cases) {
        const Json event = parsed(c.event);
        EXPECT_EQ(timeline_event_type(event), c.type) << c.event;
        EXPECT_EQ(timeline_int_by_keys(event, killer_keys), c.killer) << c.event;
        EXPECT_EQ(timeline_assist_ids(event), c.assists) << c.event;
    }
}

TEST(MatchTimeline, TimesAreSecondsOrMilliseconds) {
    // The size tells the unit: up to and including 10000 a number is seconds, above it
    // milliseconds. Negative and missing times become 0.
    const std::pair<Json, double> cases[] = {{10000, 10000}, {10001, 10.001}, {"60000", 60}, {-5, 0}, {Json(), 0}};
    for (const auto& [value, seconds] : cases) EXPECT_EQ(normalize_game_time(value), seconds) << value.to_text();

    const auto time_of = [](const char* frame, const char* event) {
        return timeline_event_time(parsed(frame), parsed(event));
    };
    // On its own 8069 would pass for seconds. Its frame's 60017 is plainly milliseconds, so the
    // event is read in the same unit.
    EXPECT_EQ(time_of(R"({"timestamp":60017})", R"({"timestamp":8069})"), 8.069) << "the first purchases";
    EXPECT_EQ(time_of(R"({"timestamp":60})", R"({"timestamp":42})"), 42);
    // An event without a time takes that of its frame.
    EXPECT_EQ(time_of(R"({"timestamp":60017})", "{}"), 60.017);
}

TEST(MatchTimeline, FindsTheFrameOfATime) {
    struct Case {
        const char *name, *times;
        int expected;  // the place in the list, or -1
    };
    // A frame slightly past the minute still belongs to it: 600.25 is chosen for 600, not 540.012
    // before it or 620 after it. With no such frame the distance decides: 660 is 60 away and beats
    // 0. In the milliseconds case 540 and 660 are equally far and the earlier is taken.
    const Case cases[] = {
        {"the one of its minute", "[0,540,600,660]", 2},
        {"which comes a little late", "[540012,600250,660300]", 1},
        {"and isn't the match's last one", "[540012,600250,620000]", 1},
        {"of equal ones the later", "[600,600,720]", 1},
        {"else the nearest", "[0,660,720]", 1},
        {"milliseconds", "[540000,660000]", 0},
        {"none has a time", "[0,null]", -1},
    };
    for (const Case& c : cases) {
        const Json times = parsed(c.times);
        Json::Items frames;
        for (const Json& time : times.items()) frames.push_back(Json::object({{"timestamp", time}}));
        const Json& found = timeline_frame_at(frames, 600);
        // The place is worked out from the address, which holds only while timeline_frame_at
        // returns a reference into the caller's list. A copy would make the subtraction
        // meaningless.
        EXPECT_EQ(found.is_null() ? -1 : &found - frames.data(), c.expected) << c.name;
    }
}

TEST(MatchTimeline, FindsAPlayersPartOfAFrame) {
    // The same players as a list, keyed by number, and keyed by "participant" and number. Player 3
    // stands before 30 in each, to catch a search that is satisfied with the beginning of an id.
    for (const char* players : {
             R"([{"participantId":3},{"participant_id":"30","xp":7}])",
             R"({"3":{},"30":{"xp":7}})",
             R"({"participant3":{},"participant30":{"xp":7}})",
         }) {
        const Json frame = Json::object({{"participantFrames", parsed(players)}});
        EXPECT_EQ(timeline_participant_frame(frame, 30)["xp"], Json(7)) << players;
        EXPECT_TRUE(timeline_participant_frame(frame, 0).is_null()) << players;
    }
    EXPECT_EQ(frame_total_cs(parsed(R"({"minionsKilled":40,"jungleMinionsKilled":4})")), 44);
    // With neither count present the result is nothing, not 0, so a gap isn't taken for a player
    // without minions.
    EXPECT_EQ(frame_total_cs(parsed(R"({"level":4})")), std::nullopt);
    EXPECT_EQ(frame_damage_taken(parsed(R"({"damageTaken":9})")), 9);
    // A value that can't be read doesn't end the search; the one in damageStats is used instead.
    EXPECT_EQ(frame_damage_taken(parsed(R"({"totalDamageTaken":"?","damageStats":{"totalDamageTaken":8}})")), 8);
}

// Player 7 has his team only in stats, one participant has the id 0, and the identity of "p-1" has
// no usable id. Each has to be handled for the tests below to find the right player.
const char* const ten_players = R"({"teamId":300,"participants":[
    {"participantId":1,"teamId":100,"teamPosition":"TOP","puuid":"p-1"},
    {"participantId":2,"teamId":100,"teamPosition":"JUNGLE"},
    {"participantId":6,"teamId":200,"teamPosition":"TOP"},
    {"participantId":7,"stats":{"teamId":200,"kills":4},"teamPosition":"JUNGLE"},
    {"participantId":0,"teamId":200}
  ],"participantIdentities":[{"participantId":2,"player":{"puuid":"P-2"}},{"participantId":0,"player":{"puuid":"p-1"}}]})";

// Gives 0 when nobody is found, which can't be confused with a player because ids start at 1.
std::int64_t focus_of(const Json& detail, TimelineFocus focus) {
    const auto found = resolve_focus_player(detail, parsed(R"({"frames":[]})"), focus, "sgp");
    return found ? found->id : 0;
}

TEST(MatchTimeline, KnowsThePlayerItIsAbout) {
    const Json detail = parsed(ten_players);
    // Blanks and case don't matter, and the identities are searched as well: participant 2 has no
    // puuid of his own.
    EXPECT_EQ(focus_of(detail, {.puuid = " p-2 "}), 2);
    EXPECT_EQ(focus_of(detail, {.puuid = "p-1"}), 1) << "an identity without an id leaves it to the participants";
    // A participant id outranks the puuid when both are given.
    EXPECT_EQ(focus_of(detail, {.puuid = "p-2", .participant_id = 7}), 7);
    EXPECT_EQ(focus_of(detail, {.puuid = "p-9"}), 0);
    // An unknown puuid is forgiven when the match lists a single participant, since there is
    // nobody to confuse him with.
    EXPECT_EQ(focus_of(parsed(R"({"participants":[{"participantId":4}]})"), {.puuid = "p-9"}), 4);

    // Player 11 isn't in the list, yet he is accepted by his id, with the team taken from the top
    // of the detail.
    const auto stranger = resolve_focus_player(detail, parsed(R"({"frames":[]})"), {.participant_id = 11}, "sgp");
    EXPECT_EQ(stranger->team, 300) << "of the match itself";
    EXPECT_EQ(resolve_lane_opponent(detail, *stranger), 0);
    EXPECT_EQ(stranger->players.at(7).kills, 4);
    // Five are listed, but the one with id 0 isn't entered in the map.
    EXPECT_EQ(stranger->players.size(), 4U);
}

TEST(MatchTimeline, TheLanesOpponentIsTheOnlyOneInThatPlace) {
    struct Case {
        const char *name, *roles;  // of player 1 in one team, then of 2, 3 … in the other
        std::int64_t expected;
    };
    // Two enemies in the same role leave the opponent undecided, and empty roles don't match each
    // other, so both give 0 rather than a guess.
    const Case cases[] = {
        {"the same role", R"(["TOP","JUNGLE","TOP"])", 3},
        {"two of them", R"(["TOP","TOP","TOP"])", 0},
        {"nobody", R"(["TOP","JUNGLE"])", 0},
        {"unknown roles", R"(["",""])", 0},
    };
    for (const Case& c : cases) {
        const Json roles = parsed(c.roles);
        Json detail;
        int id = 0;
        // Braced lists are evaluated from left to right, so teamId sees the id already raised: the
        // first player gets team 100 and the rest 200.
        for (const Json& role : roles.items())
            detail.member("participants")
                .push(Json::object({{"participantId", ++id}, {"teamId", id == 1 ? 100 : 200}, {"teamPosition", role}}));
        const auto focus = resolve_focus_player(detail, parsed(R"({"frames":[]})"), {.participant_id = 1}, "sgp");
        EXPECT_EQ(resolve_lane_opponent(detail, *focus), c.expected) << c.name;
    }
}

TEST(MatchTimeline, ListsKillsInTheOrderOfTheirTimes) {
    // The first frame holds the latest kill, so the order of frames isn't enough and the kills
    // must be sorted. A kill without a victim, another type of event and events that aren't a list
    // are left out. A killer of 0 is kept, with team 0, and the point 0, 0 counts as no position.
    const Json timeline = parsed(R"({"frames":[
        {"timestamp":0,"events":[{"type":"CHAMPION_KILL","killerId":1,"victimId":7,"timestamp":90000}]},
        {"timestamp":60000,"events":[
            {"type":"CHAMPION_KILL","killerId":0,"victimId":6,"timestamp":50000,"position":{"x":0,"y":0}},
            {"type":"CHAMPION_KILL","killerId":7,"victimId":1,"timestamp":60001,"position":{"x":5,"y":"6"}},
            {"type":"CHAMPION_KILL","killerId":7,"victimId":0},
            {"type":"BUILDING_KILL","killerId":7,"victimId":1}
        ]},
        {"events":7}
    ]})");
    const auto kills = timeline_champion_kills(timeline, timeline_participant_map(parsed(ten_players)));
    std::string told;
    for (const ChampionKill& kill : kills)
        told += fmt::format("{}: {} ({}) > {} ({}){}\n", kill.time, kill.killer, kill.killer_team, kill.victim,
                            kill.victim_team, kill.position ? " seen" : "");
    EXPECT_EQ(told,
              "50: 0 (0) > 6 (200)\n"
              "60.001: 7 (200) > 1 (100) seen\n"
              "90: 1 (100) > 7 (200)\n");
}

}
}
