/*
 * Checks when the companion speaks and which line it picks. Each at() builds a snapshot from the
 * events so far, evaluates it against the memory kept in the fixture, and leaves the first line in
 * last. Because the memory carries over, a line depends on what was said before, on how long ago
 * that was and on the death count. Match time and wall clock are kept apart through began_ms, so
 * one can jump without the other.
 */
#include "coach/notices/companion_voice.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

struct Companion : testing::Test {
    CompanionVoiceMemory memory;
    CompanionFlavour flavour{.rift_voice = true};
    Json events = Json::array(), last;
    bool is_dead = false;

    void happens(std::string_view name, double time, Json more) {
        more.set("EventID", events.size());
        more.set("EventName", name);
        more.set("EventTime", time);
        events.push(std::move(more));
    }
    void kills(double time, std::string_view killer, std::string_view victim) {
        // Vi is named as assisting in each kill, and the player never is, so he is only ever the
        // killer, the victim or not involved.
        happens("ChampionKill", time,
                Json::object({{"KillerName", killer}, {"VictimName", victim}, {"Assisters", Json::array({"Vi"})}}));
    }
    static Json player(const char* name, const char* team) {
        return Json::object(
            {{"riotId", std::string(name) + "#1"}, {"riotIdGameName", name}, {"team", team}, {"isDead", false}});
    }
    Json snapshot(double time) const {
        Json players = Json::array({player("Me", "ORDER"), player("Vi", "ORDER"), player("Zed", "CHAOS")});
        // Whether the player is dead comes from is_dead and not from the events, which lets a test
        // make the two disagree.
        players.item(0).set("isDead", is_dead);
        return Json::object({{"activePlayer", Json::object({{"riotId", "Me#1"}})},
                             {"allPlayers", std::move(players)},
                             {"events", Json::object({{"Events", events}})},
                             {"gameData", Json::object({{"mapNumber", 11}, {"gameTime", time}})}});
    }
    // What it says, if anything
    std::string at(double time) {
        // Returns the kind of line, or an empty string when nothing is said. The events aren't
        // cleared, so the memory has to know which ones it has dealt with.
        const Json now = snapshot(time), context;
        const auto said = evaluate_companion_voice(
            memory, {read_live_match(now), context, MatchRole::mid, time, now_ms(time), "7"}, flavour);
        last = said.empty() ? Json() : said.front();
        return std::string(text_of(last["kind"]));
    }
    std::uint64_t now_ms(double time) const { return began_ms + static_cast<std::uint64_t>(time * 1000); }
    std::uint64_t began_ms = 10'000'000;  // the match, on the wall clock
};

TEST_F(Companion, CheersForTheGreatestThing) {
    kills(300, "Me", "Zed");
    EXPECT_EQ(at(600), "") << "long ago";
    kills(601, "Me", "Zed");
    // The kill and the double kill arrive in the same look, and only the greater of them is
    // spoken.
    happens("Multikill", 601, Json::object({{"KillerName", "Me"}, {"KillStreak", 2}}));
    EXPECT_EQ(at(602), "double");
    // The event's EventID and its KillStreak are both 2, so this key doesn't show which of them it
    // ends with.
    EXPECT_EQ(last["eventKey"], Json("companion-event:double:Multikill:2"));
    // A line stays valid for a while after the last look, at 602: two seconds are accepted and
    // three are not.
    EXPECT_TRUE(companion_voice_event_still_valid(memory, last, now_ms(604)));
    EXPECT_FALSE(companion_voice_event_still_valid(memory, last, now_ms(605))) << "no tick since";
    kills(612, "Me", "Zed");
    EXPECT_EQ(at(612), "") << "ten seconds after the last line";
    // The pause since the last line is long over, so it is the age of 3.1 seconds that silences
    // this kill.
    kills(640, "Me", "Zed");
    EXPECT_EQ(at(643.1), "") << "late";
    kills(650, "Vi", "Zed");
    EXPECT_EQ(at(650), "") << "not his";
}

TEST_F(Companion, IsNotSilencedByAClockThatIsSetBack) {
    EXPECT_EQ(at(10), "start");
    // The wall clock falls back an hour, so the second look comes before the first by that clock.
    // The pause between lines mustn't be reckoned from a time that now lies ahead. The start of
    // 10,000,000 is large enough to take this off without wrapping round.
    began_ms -= 3'600'000;
    kills(60, "Me", "Zed");
    EXPECT_EQ(at(60), "kill");
}

TEST_F(Companion, ComfortsAndWelcomesBack) {
    EXPECT_EQ(at(10), "start");
    kills(50, "Zed", "Me");
    EXPECT_EQ(at(50), "") << "alive, as far as the scoreboard knows";
    // His own kill stands between the death at 50 and the series below.
    kills(55, "Me", "Zed");
    at(55);
    double time = 100;
    // The third death in the series is answered as a streak, and the fourth is an ordinary one
    // again. The 25 seconds until each respawn and the 75 until the next death leave room for both
    // lines.
    for (const char* expected : {"death", "death", "death_streak", "death"}) {
        is_dead = true;
        kills(time, "Zed", "Me");
        EXPECT_EQ(at(time), expected);
        is_dead = false;
        EXPECT_EQ(at(time + 25), "respawn");
        time += 100;
    }
}

TEST_F(Companion, InAMayhemMatchSaysLessOfDeaths) {
    flavour = {.is_mayhem = true, .mayhem_voice = true, .mayhem_generation = 3};
    at(100);
    kills(110, "Me", "Zed");
    happens("Multikill", 110, Json::object({{"KillerName", "Me"}, {"KillStreak", 3}}));
    // Three kills are a "multi" here, and again the single kill of the same moment isn't told
    // separately.
    EXPECT_EQ(at(110), "multi");
    // The generation from the flavour goes into the line, so it can be told which identity it was
    // made for.
    EXPECT_EQ(last["mayhemIdentityGeneration"], Json(3));
    is_dead = true;
    kills(200, "Zed", "Me");
    EXPECT_EQ(at(200), "death");
    is_dead = false;
    at(210);
    is_dead = true;
    // Only 100 seconds have passed since the last death line.
    kills(300, "Zed", "Me");
    EXPECT_EQ(at(300), "") << "three minutes between two such lines";
    // By 401 the three minutes are over, as the last such line came at 200. It is Vi's death a
    // second before his own that keeps this one silent.
    kills(400, "Zed", "Vi");
    kills(401, "Zed", "Me");
    EXPECT_EQ(at(401), "") << "two at once";
    // After rearming, the next look says nothing, not even of a match that has just ended.
    rearm_companion_voice(memory);
    happens("GameEnd", 410, Json::object({{"Result", "Win"}}));
    EXPECT_EQ(at(410), "") << "the voice was just switched on";
}

// Asks about the snapshot alone, without any memory. The killer's bare name is matched to the
// player with the full riot id. A minion's kill still counts as a death but leaves no killer.
TEST_F(Companion, KnowsWhoKilledThePlayer) {
    EXPECT_FALSE(companion_recent_killer(live_match(snapshot(100))).has_died);
    kills(90, "Zed", "Me");
    const LiveMatch now = live_match(snapshot(100));
    const RecentKiller killer = companion_recent_killer(now);
    ASSERT_TRUE(killer.killer);
    EXPECT_EQ(killer.killer->riot_id, "Zed#1");
    kills(95, "Minion_T200", "Me");
    EXPECT_TRUE(companion_recent_killer(live_match(snapshot(100))).has_died);
    EXPECT_FALSE(companion_recent_killer(live_match(snapshot(100))).killer);
    // The latest death, at 95, is 60.1 seconds old and no longer recent.
    EXPECT_FALSE(companion_recent_killer(live_match(snapshot(155.1))).has_died);
}

}
}
