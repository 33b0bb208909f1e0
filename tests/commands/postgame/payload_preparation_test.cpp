/*
 * Checks which stored match list may lend its challenge numbers to the payload of a reviewed
 * match. Each step stores one more record for match 7001, prepares the payload anew and reads back
 * a single flag, whether the challenge summary is available. The steps share one store and build
 * on each other, so their order is part of the test.
 */
#include "commands/postgame/payload/payload_preparation.hpp"
#include <gtest/gtest.h>
#include "base/game/match_context.hpp"
#include "commands/postgame/reviewing_player.hpp"
#include "support/client_matches.hpp"
#include "support/client_timeline.hpp"
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

struct PayloadPreparation : test::ReviewingPlayer {
    PayloadPreparation() { connect("p-1"); }

    Json has_challenges() const {
        const Json detail = test::client_match(7001);
        const Json answer = prepare_postgame_payload(
            context, {.game_id = 7001,
                      .account = "riot:p-1",
                      .detail = Json::object({{"success", true},
                                              {"source", "lcu"},
                                              {"data", detail},
                                              {"matchContext", build_match_context_from_detail(detail, "p-1", "lcu")}}),
                      .timeline = Json::object({{"success", true}, {"data", test::client_timeline(5)}}),
                      .wishes = {.official_only = true}});
        return answer["payload"]["postgame_authority"]["challenge_summary_v1"]["available"];
    }
    static void list(std::string_view account, int participant) {
        const Json record = Json::object(
            {{"gameId", 7001}, {"participantId", participant}, {"challengeStats", parsed(R"({"soloKills": 3})")}});
        match_store::store_match_summary(account, "sgp", record).value();
    }
};

TEST_F(PayloadPreparation, TakesChallengesFromAnyListThatHasThePlayersMatch) {
    EXPECT_EQ(has_challenges(), false);
    // Participant 1 is p-1's own place in the match, so a record from an unbound list counts when
    // it names that place.
    list("legacy:unbound", 1);
    EXPECT_EQ(has_challenges(), true) << "an earlier release didn't know whose list it was";
    // Nothing here removes the record stored before, yet the flag falls back to false until p-1's
    // own list has the match.
    list("riot:friend-3", 3);
    EXPECT_EQ(has_challenges(), false) << "those of a friend who plays here too";
    list("riot:p-1", 1);
    EXPECT_EQ(has_challenges(), true);
}

}
}
