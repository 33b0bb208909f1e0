/*
 * Checks when prepared lineup cues are told, what holds them back, and the short summary of who is
 * ahead. cue() lays a few changes over a basic enemy cue, and at() runs all the cues against a
 * snapshot and returns the id of the one told. The state remembers earlier looks, and a cue
 * answers to a change between them, so the tests look at a quiet match first and then let
 * something happen. A cue whose moment passes is marked as done and not kept for later.
 */
#include "coach/notices/lineup_cues.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

struct LineupCues : testing::Test {
    LineupCueState state;
    std::vector<Json> cues;
    Json items = Json::array(), events = Json::array(), objectives;
    int level = 1;
    VoiceInterrupts interrupts;

    static Json item(int id) { return Json::object({{"itemID", id}, {"count", 1}}); }
    void cue(std::string_view id, std::string_view changes) {
        // An empty "to" doesn't limit who hears the cue, so the tests set it only where the role
        // matters.
        Json made = parsed(R"({"to": [], "side": "enemy", "say": "中文", "sayEn": "English."})");
        made.set("id", id);
        cues.push_back(changed(std::move(made), changes));
    }
    Json snapshot(double time) const {
        const Json players = Json::array(
            {Json::object({{"riotId", "Me#1"},
                           {"team", "ORDER"},
                           {"championName", "Ahri"},
                           {"level", level},
                           {"isDead", false}}),
             Json::object({{"riotId", "She#1"}, {"team", "CHAOS"}, {"championName", "Syndra"}, {"items", items}})});
        return Json::object(
            {{"activePlayer", Json::object({{"riotId", "Me#1"}})},
             {"allPlayers", players},
             {"events", Json::object({{"Events", events}})},
             {"gameData", Json::object({{"gameMode", "CLASSIC"}, {"mapNumber", 11}, {"gameTime", time}})}});
    }
    // The cue that is told
    std::string at(double time) {
        const Json now = snapshot(time), context;
        const auto told =
            run_lineup_cues(state, {read_live_match(now), context, MatchRole::mid, time, now_ms(time), "7"}, cues,
                            objectives, true, interrupts);
        // When nothing is told last is emptied too, so its deadline never comes from an earlier
        // cue.
        last = told.empty() ? SpokenLineupCue() : told.front();
        return last.cue_id;
    }
    static std::uint64_t now_ms(double time) { return 1'000'000 + static_cast<std::uint64_t>(time * 1000); }
    // Looks every five seconds, without the end itself, and expects silence: from 890 to 900 that
    // is 890 and 895. This gives the state a quiet past to compare the next look with.
    void look_until(double from, double to) {
        for (double time = from; time < to; time += 5) EXPECT_EQ(at(time), "") << time;
    }
    SpokenLineupCue last;
};

TEST_F(LineupCues, TellWhatAnEnemyHasFinishedAfterTheNoticeAboutIt) {
    cue("syndra", R"({"when": "champion_items", "champion": "Syndra", "count": 2, "to": ["MID"]})");
    // Its condition comes true together with the other cue's, so only the role keeps it from being
    // told to a mid laner.
    cue("not for me", R"({"when": "champion_items", "champion": "Syndra", "count": 2, "to": ["TOP"]})");
    constexpr int part = 1052;
    for (const bool buys_more : {false, true}) {
        // The second round starts with no memory, or the cue would count as already told.
        state = {};
        items = Json::array({item(3157)});
        look_until(890, 900);
        // This is the second finished item, which meets the count of 2. The cue waits until 908,
        // leaving eight seconds for the notice about the item, and may start until 914. A part
        // bought at 905 puts it off again.
        items.push(item(3026));
        EXPECT_EQ(at(900), "");
        EXPECT_EQ(at(904), "");
        if (buys_more) items.push(item(part));
        EXPECT_EQ(at(905), "");
        EXPECT_EQ(at(908), buys_more ? "" : "syndra");
        EXPECT_EQ(last.deadline_ms, buys_more ? std::nullopt : std::optional(now_ms(914)));
        // It isn't told twice, although the items still meet the condition.
        EXPECT_EQ(at(909), "");
    }
}

TEST_F(LineupCues, ComeAtTheirMomentOrNever) {
    cue("mid game", R"({"when": "game_stage", "stage": "mid"})");
    cue("dragon", R"({"when": "objective_soon", "objective": "dragon"})");
    cue("six", R"({"when": "champion_level", "champion": "Ahri", "side": "ally", "level": 6})");
    cue("turret", R"({"when": "enemy_outer_turret_down", "lane": "MID"})");
    // The dragon comes at 300, so its cue is due at 245 and not yet at 240.
    look_until(235, 245);
    EXPECT_EQ(at(245), "dragon");
    level = 6;
    // Five seconds after the dragon cue is long enough for another. The turret that falls at 255
    // isn't told at once but at 259.
    EXPECT_EQ(at(250), "six");
    events.push(parsed(
        R"({"EventID": 1, "EventName": "TurretKilled", "EventTime": 255, "TurretKilled": "Turret_TChaos_L1_P3_2254202041"})"));
    EXPECT_EQ(at(255), "");
    EXPECT_EQ(at(259), "turret");
    // The match jumps from 259 to 900, so nobody was looking when the middle stage began. The cue
    // is put among the done ones without having been told.
    EXPECT_EQ(at(900), "") << "the moment has passed unseen";
    EXPECT_TRUE(state.done_cues.contains("mid game"));
}

TEST_F(LineupCues, GiveWayToWhatWasJustSaid) {
    cue("dragon", R"({"when": "objective_soon", "objective": "dragon"})");
    at(240);
    // A notice decided at 244 holds the dragon cue back at 246, two seconds later. At 252 it may
    // be told, since its own moment isn't over yet.
    lineup_cues_observe_decisions(state, parsed(R"({"advisorNoticeDecision": {}})"), "7", now_ms(244));
    EXPECT_EQ(at(246), "");
    EXPECT_EQ(at(252), "dragon");
    const Json notice = parsed(R"({"gameId": "7", "eventKey": "k", "lineupCueId": "dragon"})");
    // The notice names the cue, but its event key isn't known to the state yet, so the receipt is
    // refused. Registering the key links the two.
    EXPECT_FALSE(lineup_cue_receipt(state, notice, now_ms(253), false));
    register_lineup_cue_event_key(state, "dragon", notice);
    EXPECT_TRUE(lineup_cue_receipt(state, notice, now_ms(253), false));
    // Four seconds after the look at 252 the receipt no longer holds, while one second after it
    // did.
    EXPECT_FALSE(lineup_cue_receipt(state, notice, now_ms(256), false)) << "nobody has looked since";
}

TEST_F(LineupCues, SayWhoIsAhead) {
    auto fell = [&](const char* name) {
        // The size is read before the event is added, so each fallen turret gets an id of its own.
        // The two dragons below need this too, as they are otherwise alike.
        events.push(Json::object(
            {{"EventID", events.size()}, {"EventName", "TurretKilled"}, {"EventTime", 800}, {"TurretKilled", name}}));
    };
    EXPECT_EQ(lineup_game_summary(live_match(snapshot(900)), true), "");
    // A T2 turret belongs to CHAOS, so its fall counts for the player's side. The English text
    // starts with a space, ready to follow another sentence.
    fell("Turret_T2_C_05_A");
    EXPECT_EQ(lineup_game_summary(live_match(snapshot(900)), true), " We are ahead by 1 tower.");
    for (int i = 0; i < 2; ++i)
        events.push(Json::object(
            {{"EventID", events.size()}, {"EventName", "DragonKill"}, {"EventTime", 850}, {"KillerName", "Me"}}));
    EXPECT_EQ(lineup_game_summary(live_match(snapshot(900)), true), " We are ahead by 2 dragons and 1 tower.");
    // The same events seen by the other player: the lead is now the opponents', told in Chinese
    // because the last argument is false.
    EXPECT_EQ(
        lineup_game_summary(live_match(changed(snapshot(900), R"({"activePlayer": {"riotId": "She#1"}})")), false),
        "现在对面多两条龙、一座塔。");
    fell("Turret_T1_C_05_A");
    // The turrets now stand at one to two against the player's side, while the dragons are still
    // two to none for it.
    fell("Turret_T1_L_03_A");
    EXPECT_EQ(lineup_game_summary(live_match(snapshot(900)), true), "") << "each side leads in one";
}

}
}
