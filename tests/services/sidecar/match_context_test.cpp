/*
 * Follows a game snapshot until it becomes the document that a sidecar is told. A snapshot is
 * first made into a candidate, or into null if it isn't a usable match. The candidate then updates
 * the shared state, which gives the match its id, and the state yields the next document according
 * to the abilities the sidecar has named. The fixture moves its own clock by hand, so the waits
 * and ages in the tests are exact to the millisecond. A sidecar has to be connected before the
 * tests ask what it is told.
 */
#include "services/sidecar/match_context.hpp"
#include <gtest/gtest.h>
#include "services/sidecar/recording_token.hpp"
#include "support/net/match_story.hpp"
#include "support/parsed.hpp"

namespace tarnivel::sidecar {
namespace {

using test::story_at;

constexpr std::uint64_t start_ms = 1'000'000;

Json candidate_of(const Json& snapshot, std::uint64_t taken_at_ms = start_ms) {
    return build_match_context_candidate({snapshot, taken_at_ms, 7001});
}

TEST(MatchCandidate, TellsTenPlayersAsTwoTeams) {
    const Json told = candidate_of(story_at(412));  // Thresh has just died.
    EXPECT_EQ(told["contextId"], Json("pending"));
    EXPECT_EQ(told["gameId"], Json("7001"));
    EXPECT_EQ(told["selfChampionKey"], Json("ahri"));
    EXPECT_EQ(told["selfHealthRatio"], Json(0.8));
    // to_text() gives JSON text, so every key keeps its quotes and two neighbours meet as "". The
    // allies come first and then the enemies, each team in alphabetical order. The level roster
    // below begins with garen, not with ahri, whom the player plays.
    std::string order;
    for (const Json& entry : told["champions"].items()) order += entry["championKey"].to_text();
    EXPECT_EQ(order, R"("ahri""garen""jinx""thresh""vi""caitlyn""darius""leesin""nautilus""syndra")");
    EXPECT_EQ(told["levelRoster"][0], parsed(R"({"championKey":"garen","team":"ally","level":6,"isDead":false})"));
    EXPECT_EQ(told["deadAllyChampionKeys"], parsed(R"(["thresh"])"));
}

TEST(MatchCandidate, IsNothingForAnyOtherGame) {
    struct Case {
        const char *place, *value;
        bool is_match = false;
    };
    // Each case changes one value of a good snapshot. Health may exceed its maximum a little: 1051
    // of 1000 still passes and 1052 doesn't, while a maximum of 0 gives no ratio at all. A game
    // time below zero or past a day (86,400 s) is refused.
    const Case cases[] = {
        {"/gameData/gameMode", R"("ARAM")"},
        {"/gameData/gameTime", "86400.5"},
        {"/gameData/gameTime", "-0.5"},
        {"/allPlayers", "[]"},
        {"/allPlayers/9/team", R"("ORDER")"},
        {"/allPlayers/9/team", R"("NEUTRAL")"},
        {"/activePlayer/championStats", R"({"currentHealth": 1051, "maxHealth": 1000})", true},
        {"/activePlayer/championStats", R"({"currentHealth": 1052, "maxHealth": 1000})"},
        {"/activePlayer/championStats", R"({"currentHealth": 0, "maxHealth": 0})"},
    };
    for (const Case& c : cases)
        EXPECT_EQ(!candidate_of(changed_at(story_at(300), c.place, parsed(c.value))).is_null(), c.is_match)
            << c.place << c.value;
}

TEST(MatchCandidate, TwoOfOneChampionCantBeToldApart) {
    Json match = story_at(412);
    // Both name fields are changed on both players, so that neither field still tells the old
    // champion. The candidate is still built, but its list of the dead is empty, as the key
    // "thresh" would fit two allies.
    for (int i : {0, 4}) {
        Json& player = match.member("allPlayers").item(static_cast<std::size_t>(i));
        for (const char* key : {"championName", "rawChampionName"}) player.set(key, "Thresh");
    }
    EXPECT_EQ(candidate_of(match)["deadAllyChampionKeys"], Json::array());
}

// A match that is read once a second, and the sidecar that is told of it
struct MatchContext : testing::Test {
    // The real clock moves on by a second before the candidate is stamped with it, whatever the
    // game time is. Reading the same game time again therefore plays a paused game.
    void read(double game_time, const std::function<Json(Json)>& change = {}) {
        Json snapshot = story_at(game_time);
        now_ms += 1000;
        update_sidecar_match_context(state, candidate_of(change ? change(std::move(snapshot)) : snapshot, now_ms),
                                     now_ms);
    }
    // Raising the generation makes this a new sidecar. The question has to come before the answer,
    // because an answer is taken only for the generation that was last asked.
    void connect(const char* protocol = R"({"matchContextVersion": 1, "partialMatchRosterVersion": 1})") {
        ASSERT_TRUE(should_refresh_sidecar_protocol(state, ++generation, now_ms));
        record_sidecar_capabilities(state, generation, parsed(protocol));
    }
    Json told(bool candidates = false) { return next_match_context_document(state, candidates, now_ms); }
    bool is_active() { return !sidecar_match_context_active(state, now_ms).is_null(); }
    std::string id() { return state.current["contextId"].to_text(); }

    std::uint64_t now_ms = start_ms, generation = 0;
    // The 55 comes back in the context ids: the first match is hp-match-55-1, and the last number
    // goes up when a new id is needed.
    SidecarMatchContextState state{55};
};

TEST_F(MatchContext, KeepsItsIdWhileTheClockGoesOn) {
    EXPECT_FALSE(is_active());
    read(300);
    EXPECT_EQ(id(), R"("hp-match-55-1")");
    read(301);
    EXPECT_EQ(id(), R"("hp-match-55-1")");
    // From 301 back to 20 the game's clock has run backwards, which one match can't do. The next
    // reading goes on properly from 20 to 21, so there it is the changed champion alone that asks
    // for a new id.
    read(20);
    EXPECT_EQ(id(), R"("hp-match-55-2")") << "another match";
    read(21, [](Json match) { return changed_at(std::move(match), "/allPlayers/0/championName", "Teemo"); });
    EXPECT_EQ(id(), R"("hp-match-55-3")") << "other champions";
}

TEST_F(MatchContext, ANewerReadingOfTheSameMatchTakesItsPlace) {
    read(411);
    // A snapshot replaces the current reading if it was taken later and its game time hasn't gone
    // back. Otherwise the current document is returned as it was: 410 is behind 411, and a reading
    // taken at now_ms is no newer. Other champions give null instead, since the current document
    // would then tell of the wrong match.
    const auto refreshed = [&](const Json& snapshot, std::uint64_t taken_at_ms) {
        return refresh_match_context_for_coach(state.current, {snapshot, taken_at_ms, 7001});
    };
    const Json newer = refreshed(story_at(412), now_ms + 900);
    EXPECT_EQ(newer["observedAtMs"], Json(now_ms + 900));
    EXPECT_EQ(newer["deadAllyChampionKeys"], parsed(R"(["thresh"])"));
    EXPECT_EQ(newer["contextId"], state.current["contextId"]);
    EXPECT_EQ(refreshed(story_at(410), now_ms + 900), state.current);
    EXPECT_EQ(refreshed(story_at(412), now_ms), state.current);
    const Json other = changed_at(story_at(412), "/allPlayers/0/championName", "Teemo");
    EXPECT_TRUE(refreshed(other, now_ms + 900).is_null());
}

TEST_F(MatchContext, RestsWhileTheClockStandsStill) {
    read(300);
    const std::uint64_t first_ms = now_ms;
    // These repeats end 5000 ms after the clock last moved, which is still active. The sixth one,
    // at 6000 ms, isn't.
    for (int second = 1; second <= 5; ++second) read(300);
    EXPECT_EQ(now_ms, first_ms + 5000);
    EXPECT_TRUE(is_active());
    read(300);
    EXPECT_FALSE(is_active());
    deactivate_sidecar_match_context(state, now_ms);
    // Once deactivated, the match isn't revived by another reading of the same game time. It takes
    // a clock that moves, here to 301, and then the match gets a new id, although it is the same
    // game.
    read(300);
    EXPECT_EQ(state.current["active"], Json(false));
    EXPECT_EQ(id(), R"("hp-match-55-1")");
    read(301);
    EXPECT_TRUE(is_active());
    EXPECT_EQ(id(), R"("hp-match-55-2")");

    // A reading may lie up to 250 ms ahead of the time asked about. At 251 ms it no longer counts
    // as active.
    now_ms -= 250;
    EXPECT_TRUE(is_active());
    now_ms -= 1;
    EXPECT_FALSE(is_active()) << "from the future";
}

TEST_F(MatchContext, IsToldAtMostEvery900Milliseconds) {
    read(300);
    connect();
    const Json first = told();
    EXPECT_EQ(first["contextId"], Json("hp-match-55-1"));
    EXPECT_EQ(first["allowPartialRoster"], Json(true));
    for (const char* key : {"levelRoster", "deadAllyChampionKeys", "minimapCandidatesEnabled"})
        EXPECT_FALSE(first.contains(key)) << key;
    // The wait runs from the last document that was given out: nothing comes after 899 ms, and the
    // next one after 900 ms.
    now_ms += 899;
    EXPECT_TRUE(told().is_null());
    now_ms += 1;
    EXPECT_FALSE(told().is_null()) << "an active one is never acknowledged";

    now_ms += 1;
    read(412);
    // Takes back the second that read() added, so that just 1 ms has passed since the last
    // document. The news comes all the same, without the wait of 900 ms.
    now_ms -= 1000;
    EXPECT_FALSE(told(true).is_null()) << "an ally has died";
    // The clock stands still from here, so a new connection lifts the wait as well. This sidecar
    // knows of ally deaths, and so the dead are now listed for it.
    connect(R"({"matchContextVersion": 1, "minimapAllyDeathsVersion": 1})");
    const Json again = told(true);
    EXPECT_EQ(again["deadAllyChampionKeys"], parsed(R"(["thresh"])"));
    EXPECT_EQ(again["minimapCandidatesEnabled"], Json(true));
}

TEST_F(MatchContext, ItsEndIsToldUntilTheSidecarHasHeard) {
    read(300);
    connect();
    told();
    now_ms += 1;
    // An empty candidate ends the match. The end is told 1 ms after the last document, with the
    // time 1,000,000 + 1000 from read() + 1 = 1,001,001.
    update_sidecar_match_context(state, {}, now_ms);
    const Json over = told();
    EXPECT_EQ(over, parsed(R"({"schemaVersion": "hp_match_context_v1", "active": false, "gameId": "7001",
                               "contextId": "hp-match-55-1", "observedAtMs": 1001001})"));
    now_ms += 900;
    EXPECT_EQ(told()["observedAtMs"], Json(now_ms));
    // What is acknowledged is the first notice, though a later one with a newer time has gone out
    // since. That is enough to stop the repeats.
    acknowledge_match_context(state, over);
    now_ms += 900;
    EXPECT_TRUE(told().is_null());
    connect();
    EXPECT_TRUE(told().is_null()) << "a new sidecar knows of no match";
}

TEST_F(MatchContext, AnUnknownChampionNeedsASidecarThatAllowsIt) {
    // The raw name has to go too, or the champion could still be known by it.
    const auto unknown = [](Json match) {
        match = changed_at(std::move(match), "/allPlayers/0/championName", "7up");
        return changed_at(std::move(match), "/allPlayers/0/rawChampionName", {});
    };
    read(300, unknown);
    connect();
    Json sent = told(true);
    EXPECT_EQ(sent["active"], Json(true));
    EXPECT_FALSE(sent.contains("minimapCandidatesEnabled"));
    // Without partialMatchRosterVersion the sidecar hears that the match is inactive, in the same
    // five fields that tell of an end, rather than getting a roster with a gap.
    connect(R"({"matchContextVersion": 1})");
    sent = told(true);
    EXPECT_EQ(sent["active"], Json(false));
    EXPECT_EQ(sent["contextId"], Json("hp-match-55-1"));
    EXPECT_EQ(sent.size(), 5u);
}

// Asking isn't a mere look at the state: it starts the wait of 5000 ms, and a new generation
// clears the abilities of the one before. An empty answer leaves the question open, while a good
// one settles it for that generation. A version counts as a number only, so "1" in quotes doesn't
// switch on partial rosters.
TEST_F(MatchContext, TheSidecarIsAskedOnceWhatItCan) {
    EXPECT_TRUE(should_refresh_sidecar_protocol(state, 1, now_ms));
    record_sidecar_capabilities(state, 1, {});
    EXPECT_FALSE(should_refresh_sidecar_protocol(state, 1, now_ms + 4999));
    EXPECT_TRUE(should_refresh_sidecar_protocol(state, 1, now_ms + 5000)) << "it hasn't answered";
    record_sidecar_capabilities(state, 0, parsed(R"({"matchContextVersion": 1})"));
    EXPECT_FALSE(state.capabilities.match_context) << "the answer of one that has ended";
    record_sidecar_capabilities(state, 1, parsed(R"({"matchContextVersion": 1, "partialMatchRosterVersion": "1"})"));
    EXPECT_TRUE(state.capabilities.match_context);
    EXPECT_FALSE(state.capabilities.partial_roster);
    EXPECT_FALSE(should_refresh_sidecar_protocol(state, 1, now_ms + 50'000));
    EXPECT_TRUE(should_refresh_sidecar_protocol(state, 2, now_ms));
    EXPECT_FALSE(state.capabilities.match_context);
}

TEST_F(MatchContext, PicturesOfTheMinimapNeedAToken) {
    read(300);
    connect(R"({"matchContextVersion": 1, "minimapRecordingVersion": 1})");
    state.match.on_rift = true;
    // This first document starts the 900 ms wait. The clock doesn't move afterwards, so the token
    // below is seen to go out in spite of it.
    told();
    set_minimap_recording_token(state, 7001);
    const std::string token = state.recording_token;
    EXPECT_EQ(token.size(), 32u);
    EXPECT_EQ(told()["minimapRecordingToken"], Json(token)) << "at once";
    // The token belongs to a game: the same id keeps it, another id draws a new one, and no id
    // clears it.
    set_minimap_recording_token(state, 7001);
    EXPECT_EQ(state.recording_token, token);
    set_minimap_recording_token(state, 7002);
    EXPECT_NE(state.recording_token, token);
    EXPECT_FALSE(told().contains("minimapRecordingToken")) << "of another game";
    set_minimap_recording_token(state, {});
    EXPECT_EQ(state.recording_token, "");
}

}
}
