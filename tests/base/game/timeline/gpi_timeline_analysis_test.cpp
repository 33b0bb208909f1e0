/*
 * Checks how numbers derived from a timeline are merged into a player's match entry. One small
 * match and one eventful minute are shared by the tests, and the entry varies. A number the match
 * already has is kept, unless it is a zero left by an older derivation; gaps are filled and the
 * result is marked with its source and version.
 */
#include "base/game/timeline/gpi_timeline_analysis.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

const char* const two_players =
    R"({"participants":[{"participantId":1,"teamId":100,"puuid":"p-1"},{"participantId":2,"teamId":200}]})";

// The player dies twice before the first quarter of an hour is over, then takes a dragon.
const char* const eventful = R"({"frames":[{"timestamp":60000,
    "participantFrames":{"1":{"minionsKilled":5}},"events":[
        {"type":"CHAMPION_KILL","killerId":2,"victimId":1},{"type":"CHAMPION_KILL","killerId":2,"victimId":1},
        {"type":"ELITE_MONSTER_KILL","killerId":1,"monsterType":"DRAGON"}]}]})";

// "p-1" leads to participant 1, so the derived deathsBefore15 is 2 with the default timeline. The
// events carry no times of their own and take the 60 seconds of their frame.
Json analysed(std::string_view entry, std::string_view timeline = eventful) {
    return build_gpi_timeline_analysis(parsed(entry), parsed(two_players), parsed(timeline), "sgp", "p-1");
}

TEST(GpiTimelineAnalysis, KeepsWhatTheMatchSays) {
    struct Case {
        const char *name, *entry, *key;
        Json expected;
    };
    // A blank counts as missing, but a zero is ambiguous. It gives way to 2 only when the marker
    // says it was derived by another version; without a marker, or with the present version, 0
    // stands. The last case shows that the rule doesn't reach laneMinionsFirst10Minutes, even
    // under the marker's other spelling.
    const Case cases[] = {
        {"nothing known", "{}", "deathsBefore15", 2},
        {"a blank", R"({"deathsBefore15":" "})", "deathsBefore15", 2},
        {"another number", R"({"deathsBefore15":5})", "deathsBefore15", 5},
        {"a true zero", R"({"deathsBefore15":0})", "deathsBefore15", 0},
        {"a false one of an older analysis",
         R"({"deathsBefore15":"0","gpiTimelineDerived":{"derivedFromTimeline":true,"analysisVersion":"v1"}})",
         "deathsBefore15", 2},
        {"one of this analysis",
         R"({"deathsBefore15":0,"gpiTimelineDerived":{"derivedFromTimeline":true,
             "analysisVersion":"gpi_timeline_analysis_v2"}})",
         "deathsBefore15", 0},
        {"one that was never false",
         R"({"laneMinionsFirst10Minutes":0,"gpi_timeline_derived":{"derivedFromTimeline":true}})",
         "laneMinionsFirst10Minutes", 0},
    };
    for (const Case& c : cases) EXPECT_EQ(analysed(c.entry)[c.key], c.expected) << c.name;
}

TEST(GpiTimelineAnalysis, MarksItsWork) {
    const Json entry = analysed("{}");
    EXPECT_EQ(entry["participantId"], 1);
    // The filled numbers lie on the entry itself, so metrics stays empty here although
    // deathsBefore15 was derived.
    EXPECT_EQ(entry["gpiTimelineDerived"], parsed(R"({"available":true,"source":"sgp","participantId":1,
        "analysisVersion":"gpi_timeline_analysis_v2","timelineFrames":1,"derivedFromTimeline":true,"metrics":{}})"));
    EXPECT_EQ(entry["combatTimelineAvailable"], true);
    // Both deaths fall at the same second with the same two players, so they are two deaths but a
    // single lost duel.
    EXPECT_EQ(entry["combatBreakdown"]["duels"]["losses"], 1);

    // Without frames the entry keeps its own number and gets no marker, so a later run with a
    // timeline isn't misled into thinking the work was done.
    EXPECT_EQ(analysed(R"({"deathsBefore15":5})", "{}"),
              parsed(R"({"deathsBefore15":5,"combatTimelineAvailable":false,"combatTimelineSource":"sgp",
                  "combatBreakdown":{"available":false,"reason":"timeline_unavailable","source":"sgp"}})"));
    // An entry that isn't an object has no place for fields and comes back unchanged.
    EXPECT_EQ(analysed("[1]"), parsed("[1]"));
}

}
}
