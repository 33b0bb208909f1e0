/*
 * Checks the summary made from a player's challenge figures: which source is chosen, and what is
 * said about each figure. The first test compares sources by the path, the reason and the
 * availability they lead to. The second follows a few fields into groups, metrics and context
 * flags, and checks how values of the wrong type are read.
 */
#include "base/game/challenge_statistics.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel {
namespace {

TEST(ChallengeSummary, TrustsOurOwnFiguresFirst) {
    struct Case {
        const char *name, *participant, *known;
        const char *path, *reason;
        bool available;
    };
    // Known figures win over those in the participant, but an empty object counts as absent and
    // the next source is tried. Figures directly under "challenges" aren't accepted, though the
    // same name under "stats" is. The last case has a source but no figure that is used, so a
    // payload is present and yet nothing is available.
    const Case cases[] = {
        {"stored with the match", R"({"challengeStats":{"soloKills":1}})", R"({"goldPerMinute":412.5})",
         R"("match_history.challengeStats")", "tarnivel_match_history_challenge_stats_present", true},
        {"nothing stored", R"({"challengeStats":{"soloKills":1}})", "{}", R"("participant.challengeStats")",
         "tarnivel_participant_challenge_stats_present", true},
        {"the game's own", R"({"challengeStats":{},"stats":{"challenges":{"hadAfkTeammate":1}}})", "null",
         R"("participant.stats.challenges")", "raw_participant_stats_challenges_present", true},
        {"beside the name they aren't trusted", R"({"challenges":{"soloKills":1}})", "null", "null",
         "trusted_challenge_stats_missing", false},
        {"nothing that we use", R"({"stats":{"challengeStats":{"soloTurretsLategame":1}}})", "null",
         R"("participant.stats.challengeStats")", "tarnivel_participant_stats_challenge_stats_present", false},
    };
    for (const Case& c : cases) {
        const Json summary = challenge_summary(7, {}, parsed(c.participant), parsed(c.known));
        // The path is compared as JSON text, so that null and a quoted path fit in one column.
        EXPECT_EQ(summary["sourcePathRoot"].to_text(), c.path) << c.name;
        EXPECT_EQ(summary["missingPolicy"]["reason"], c.reason) << c.name;
        EXPECT_EQ(summary["missingPolicy"]["challengePayloadPresent"], summary["sourcePathRoot"].is_text()) << c.name;
        EXPECT_EQ(summary["available"], c.available) << c.name;
    }
}

TEST(ChallengeSummary, SaysWhatAFigureMayBeUsedFor) {
    const Json summary = challenge_summary(
        7, parsed(R"({"role":null,"championName":"Ahri"})"),
        parsed(R"({"teamPosition":"MIDDLE","stats":{"championId":103}})"),
        parsed(
            R"({"goldPerMinute":" 12 ","skillshotsHit":"yes","completeSupportQuestInTime":"Yes","hadOpenNexus":0})"));
    // Details are gathered from both objects. The role is null in the first, so teamPosition of
    // the second is taken; the name comes from the first and the id from the stats of the second.
    EXPECT_EQ(summary["focus"], parsed(R"({"game":7,"participantId":null,"championId":103,"championKey":"Ahri",
        "role":"MIDDLE"})"));
    // Four fields went in, but hadOpenNexus is listed under contextFlags and not counted as a
    // metric.
    EXPECT_EQ(summary["metricCount"], 3);
    EXPECT_EQ(summary["rawFieldAllowlistCount"], 127);
    // The raw value keeps its blanks, while the numeric one is read from the text as 12.0. The
    // group and its metric have separate role lists: jungle is in the second alone.
    EXPECT_EQ(summary["groups"][0], parsed(R"({"groupId":"laning_economy","label":"Laning and economy",
        "roleFit":["top","mid","adc","support"],"metrics":[{"rawField":"goldPerMinute",
            "growthMetricIds":["lead_conversion","adc_laning_farm"],"valueKind":"per_minute","unit":"gold_per_minute",
            "sourcePath":"match_history.challengeStats.goldPerMinute","rawValue":" 12 ","numericValue":12.0,
            "claimPolicy":"aggregate_stat_only","uses":["postgame_growth","profile_signal"],
            "roleFit":["top","jungle","mid","adc","support"],"primary":true}]})"));
    EXPECT_FALSE(summary["groups"][1]["metrics"][0].contains("flagValue")) << "no flag, whatever it says";
    // "Yes" is read as true here, because this field is a flag.
    EXPECT_EQ(summary["groups"][2]["metrics"][0]["flagValue"], true);
    // A flag may also come as a number: 0 gives false, and the raw value is kept beside it.
    EXPECT_EQ(summary["contextFlags"], parsed(R"([{"rawField":"hadOpenNexus","rawValue":0,"numericValue":0.0,
        "flagValue":false,"sourcePath":"match_history.challengeStats.hadOpenNexus","claimPolicy":"context_only",
        "effect":"flag_unstable_late_game_context"}])"));
}

}
}
