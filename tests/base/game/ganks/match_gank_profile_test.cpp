/*
 * Builds a gank profile of one match from its detail and its timeline, and checks the counts, the
 * positions and the refusals. Made-up kills at chosen times and places feed the first test, which
 * then reads rows for players and for teams. The other two tests alter a sound match in one
 * respect at a time, so that each result can be traced to that change.
 */
#include "base/game/ganks/match_gank_profile.hpp"
#include <gtest/gtest.h>
#include "base/core/json_fields.hpp"
#include "support/ganked_match.hpp"
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

using test::ganked_match, test::ganked_timeline, test::MadeUpKill;

// For matches that must be accepted; a refusal has no value to take, so the refusal test calls the
// builder itself.
Json profile(const Json& detail, std::initializer_list<MadeUpKill> kills = {}) {
    return build_match_gank_profile(detail, ganked_timeline(kills)).value();
}
// Ids start at 1 and rows at 0, so this relies on rows standing in the order of the ids. The
// result refers into the given profile and must not outlive it.
const Json& row(const Json& profile, int id) { return profile["participantRows"][id - 1]; }

TEST(MatchGankProfile, CountsWhatTheJunglersDidInTheLanes) {
    // Each kill gives the time in milliseconds, the killer, the victim and the place, then any who
    // assisted. The times sit on both sides of two limits, four minutes and fourteen minutes.
    const Json told = profile(ganked_match(), {
                                                  {239'999, 7, 1, 1000, 8000},  // in the top lane, early
                                                  {240'000, 6, 1, 1000, 8000, Json::array({7})},
                                                  {300'000, 7, 3, 7410, 7410},  // in the river
                                                  {400'000, 8, 3, 5000, 4500},  // without the jungler
                                                  {500'000, 7, 2, 5000, 4500},  // the other jungler
                                                  {600'000, 2, 9, 13000, 2000},
                                                  {840'000, 2, 10, 13000, 2000},
                                                  {840'001, 2, 10, 13000, 2000},
                                              });
    // The kill by jungler 7 and the kill that he assisted both count as ganks.
    EXPECT_EQ(row(told, 1)["gankedDeathsByLane"].to_text(), R"({"bot":0,"mid":0,"top":2})");
    // Player 3 died twice, but once at a place that does not count and once without the enemy
    // jungler.
    EXPECT_EQ(row(told, 3)["gankedDeathsByLane"].to_text(), R"({"bot":0,"mid":0,"top":0})");
    EXPECT_EQ(row(told, 7)["ganksSucceededByLane"].to_text(), R"({"bot":0,"mid":0,"top":2})");
    // Only the kill at 239'999 is early; 240'000, exactly four minutes, is already too late.
    EXPECT_EQ(row(told, 7)["earlyGanksSucceeded"], 1);
    // This is the kill on the other jungler, which is not among the two ganks in the lanes.
    EXPECT_EQ(row(told, 7)["counterGanksSucceeded"], 1);
    // One frame a minute from 0:00 to 14:00, both ends included, makes 15.
    EXPECT_EQ(row(told, 7)["junglePositionFramesObserved"], 15);
    EXPECT_EQ(row(told, 7)["jungleLanePresenceByLane"]["top"], 15);
    EXPECT_EQ(row(told, 1)["opponentChampionId"], 106);
    const Json& blue = told["gameRow"]["teams"][0];
    // The kill at 840'000 still counts and the one at 840'001 does not, so fourteen minutes is an
    // inclusive end.
    EXPECT_EQ(blue["ganksSucceededByLane"]["bot"], 2);
    // A lane without a gank has null, since 0 would read as a gank at the very start.
    EXPECT_EQ(blue["firstGankSucceededTimeMsByLane"].to_text(), R"({"bot":600000,"mid":null,"top":null})");
    EXPECT_EQ(blue["win"], true);
    EXPECT_EQ(blue["goldDiffFrames"].size(), 15u);
    EXPECT_EQ(blue["goldDiffFrames"][14].to_text(), R"({"goldDiff":7000,"timeMs":840000})");
    // The second team sees the same difference with the opposite sign.
    EXPECT_EQ(told["gameRow"]["teams"][1]["goldDiffFrames"][14]["goldDiff"], -7000);
    EXPECT_EQ(told["gameRow"]["version"], "16.24");
}

TEST(MatchGankProfile, FindsPositionsWhereEachSourceHasThem) {
    struct Case {
        const char* name;
        const char* member;  // in the place of the position
        const char* value;
        const char* position;
        const char* lane;
        const char* source;
    };
    const char* seen = "minute_position_estimate_2_to_5";
    // A team position, at either place, also settles the lane. Weaker sources settle the position
    // only, and the lane is then estimated from where the player stood, so BOTTOM can go with top.
    // In the old form the lane BOTTOM needs a role that tells carry from support; DUO alone leaves
    // it UNKNOWN.
    const Case cases[] = {
        {"official", "teamPosition", R"("UTILITY")", "UTILITY", "bot", "official_team_position"},
        {"among the figures", "stats", R"({"teamPosition":"MIDDLE"})", "MIDDLE", "mid", "official_team_position"},
        {"his own", "stats", R"({"teamPosition":"","individualPosition":"BOTTOM"})", "BOTTOM", "top", seen},
        {"old", "timeline", R"({"lane":"BOTTOM","role":"DUO_SUPPORT"})", "UTILITY", "top", seen},
        {"old carry", "timeline", R"({"lane":"BOT","role":"DUO_CARRY"})", "BOTTOM", "top", seen},
        {"old and unclear", "timeline", R"({"lane":"BOTTOM","role":"DUO"})", "UNKNOWN", "top", seen},
    };
    for (const Case& c : cases) {
        Json match = ganked_match();
        Json& player = match.member("participants").item(0);
        // This must come before the set below, because the first case puts teamPosition back.
        player.erase("teamPosition");
        player.set(c.member, parsed(c.value));
        // The row is copied here, because the profile it refers into is gone at the end of this
        // statement.
        const Json own = row(profile(match), 1);
        EXPECT_EQ(own["position"], c.position) << c.name;
        EXPECT_EQ(own["assignedLane"], c.lane) << c.name;
        EXPECT_EQ(own["assignedLaneSource"], c.source) << c.name;
    }
}

TEST(MatchGankProfile, SaysWhatIsMissing) {
    const auto refusal = [](const Json& detail, const Json& timeline) {
        const auto built = build_match_gank_profile(detail, timeline);
        return built ? "built" : built.error().text();
    };
    // The document is taken by value, so the shared match stays intact for the other cases.
    const auto with = [](Json document, const char* pointer, Json value) {
        document.set(pointer, std::move(value));
        return document;
    };
    // The index is the place in the list, so 0 is participant 1.
    const auto with_player = [](int index, const char* key, Json value) {
        Json match = ganked_match();
        match.member("participants").item(static_cast<std::size_t>(index)).set(key, std::move(value));
        return match;
    };
    const Json match = ganked_match(), timeline = ganked_timeline({});
    Json short_one = timeline, without_events = timeline;
    Json::Items frames = short_one.member("frames").take_items();
    frames.resize(14);  // up to 13:00
    short_one.set("frames", std::move(frames));
    // A frame without an event list is not a quiet minute: kills could be missing from it, so the
    // timeline is refused.
    without_events.member("frames").item(3).erase("events");
    const std::string unclear = "team 100 jungler is unavailable or ambiguous";
    // The frames that end at 13:00 are enough for a game of 830 seconds, which never reached
    // 14:00, but not for one of 841. An id may be text, though not with a space in it. Moving one
    // player to team 200 leaves four against six. Two junglers and none give the same message.
    const std::pair<std::string, std::string> cases[] = {
        {refusal(Json::object({{"data", Json::object({{"info", match}})}}), Json::object({{"info", timeline}})),
         "built"},
        {refusal(Json(), timeline), "detail must contain ten participants"},
        {refusal(match, Json()), "timeline frames unavailable"},
        {refusal(match, parsed(R"({"frames":[{"events":[]}]})")), "timeline timestamps unavailable"},
        {refusal(match, short_one), "timeline does not cover the required game interval"},
        {refusal(with(match, "gameDuration", 830), short_one), "built"},
        {refusal(with(match, "gameDuration", 841), short_one), "timeline does not cover the required game interval"},
        {refusal(match, without_events), "timeline event coverage unavailable"},
        {refusal(with_player(0, "participantId", " 1"), timeline), "participant id unavailable"},
        {refusal(with_player(0, "participantId", "1"), timeline), "built"},
        {refusal(with_player(0, "participantId", 2), timeline), "duplicate participant id"},
        {refusal(with_player(0, "teamId", 300), timeline), "participant team unavailable"},
        {refusal(with_player(0, "teamId", 200), timeline), "team does not contain five participants"},
        {refusal(with_player(0, "teamPosition", "JUNGLE"), timeline), unclear},
        {refusal(with_player(1, "teamPosition", ""), timeline), unclear},
    };
    for (const auto& [told, expected] : cases) EXPECT_EQ(told, expected);

    // The same empty position was refused above; the spell now singles out the jungler.
    Json by_spell = with_player(1, "teamPosition", "");
    by_spell.member("participants").item(1).set("spell2Id", 11);
    EXPECT_EQ(refusal(by_spell, timeline), "built");
}

}
}
