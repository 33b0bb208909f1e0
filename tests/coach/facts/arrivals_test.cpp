/*
 * Checks the estimate of when each player can reach an objective and who counts for either side.
 * The fixture holds a snapshot and a memory of sightings; tests alter these and then ask, which
 * recomputes everything from scratch. Each row carries an arrival time, its source and the reasons
 * for doubt, and the model sorts players into sure and unsure groups. Careful and generous
 * estimates are compared on the same situation.
 */
#include "coach/facts/arrivals.hpp"
#include <gmock/gmock.h>
#include "support/live_match.hpp"

namespace tarnivel::coach {
namespace {

using testing::Contains;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Optional;

// Ahri plays with Vi in the jungle against Lee Sin and Syndra. It is 10:00, and the dragon is asked about.
struct ObjectiveArrivals : testing::Test {
    // Rows follow the order of allPlayers, so row 2 is Lee Sin. Times are in seconds, except the
    // last one handed over, which is the same 600 seconds in milliseconds.
    ArrivalModel ask(double spawns_in = 0, Arrivals which = Arrivals::careful) {
        const LiveMatch match = live_match(snapshot);
        const Whereabouts now = whereabouts_of({match, evidence, memory, 600, 600'000});
        return objective_arrivals(now, "dragon", spawns_in, which);
    }
    // Merges the given fields into the player's entry and leaves the others alone, so changes add
    // up within a test.
    void set(int player, const char* changes) {
        Json& entry = snapshot.member("allPlayers").item(static_cast<std::size_t>(player));
        entry = changed(entry, changes);
    }

    SightingsMemory memory{.game_key = "7"};
    Json evidence;
    Json snapshot = parsed(R"({
        "activePlayer": {"riotId": "Me#1"}, "events": {"Events": []}, "gameData": {"mapNumber": 11, "gameTime": 600.0},
        "allPlayers": [
            {"riotId": "Me#1", "team": "ORDER", "championName": "Ahri", "position": "MIDDLE", "isDead": false},
            {"riotId": "Vi#1", "team": "ORDER", "championName": "Vi", "position": "JUNGLE", "isDead": false},
            {"riotId": "Lee#1", "team": "CHAOS", "championName": "Lee Sin", "position": "JUNGLE", "isDead": false},
            {"riotId": "Syn#1", "team": "CHAOS", "championName": "Syndra", "position": "MIDDLE", "isDead": false}]})");
};

TEST_F(ObjectiveArrivals, OfTheDeadComeFromHome) {
    set(2, R"({"isDead": true, "respawnTimer": 10.0})");
    const ArrivalRow dead = ask().rows[2];
    // The respawn timer accounts for 10 seconds and the way from the base for the other 32.3. The
    // generous estimate below allows 28 for the same way.
    EXPECT_THAT(dead.arrival, Optional(DoubleNear(42.3, 0.1)));
    EXPECT_EQ(dead.source, "official_respawn");
    EXPECT_THAT(ask(0, Arrivals::generous).rows[2].arrival, Optional(38));

    set(2, R"({"respawnTimer": null})");
    // A dead player without a usable timer gets no arrival at all; a zero would read as being
    // there already.
    EXPECT_EQ(ask().rows[2].arrival, std::nullopt);
    EXPECT_THAT(ask().rows[2].unknowns, ElementsAre("respawn_timer_invalid_or_missing"));
}

TEST_F(ObjectiveArrivals, OfEnemiesStartWhereTheyWereSeen) {
    memory.enemies["leesin"] = {588, {9945, 6312}, "lower"};
    // Syndra was last seen 40 seconds ago, against 12 for Lee Sin. That is too long to tell where
    // she is, so she counts as a possible enemy but not as an expected one.
    memory.enemies["syndra"] = {560, {9945, 6312}, "lower"};
    const ArrivalModel model = ask(20);
    EXPECT_THAT(model.rows[2].arrival, Optional(0)) << "he has had the time to get there";
    EXPECT_EQ(model.rows[2].source, "enemy_last_sighting");
    EXPECT_EQ(model.rows[3].source, "enemy_missing");
    EXPECT_THAT(model.enemies, ElementsAre(2));
    EXPECT_THAT(model.possible_enemies, ElementsAre(2, 3));

    // The revival at 595 is newer than the sighting at 560, so the estimate starts from the
    // fountain instead. The age is counted from it as well: 600 - 595 = 5.
    memory.revived_enemies["syndra"] = 595;
    const ArrivalRow back = ask(20).rows[3];
    EXPECT_EQ(back.source, "enemy_respawn_fountain");
    EXPECT_FALSE(back.is_missing);
    EXPECT_THAT(back.sighting_age, Optional(5));
}

TEST_F(ObjectiveArrivals, OfAlliesAllowForDoubt) {
    // The offset is 24 x 345 / 1.15 = 7200 units. At speed 345, with the way taken as 1.15 times
    // the straight line, that is 24 seconds.
    memory.allies["vi"] = {.last = {596, {9945, 4312 + 24 * 345 / 1.15}}};
    ArrivalModel model = ask(20);
    EXPECT_THAT(model.rows[1].arrival, Optional(DoubleNear(24, 0.01)));
    EXPECT_EQ(model.rows[1].source, "ally_motion_estimate");
    // With this margin Vi arrives between 17.4 and 30.6 seconds. The spawn in 20 seconds falls
    // inside that span, so she is unsure and neither counted nor ruled out.
    EXPECT_THAT(model.rows[1].margin(), DoubleNear(6.6, 0.01));
    EXPECT_THAT(model.allies, IsEmpty());
    EXPECT_THAT(model.unsure_allies, ElementsAre(0, 1)) << "nobody knows where Ahri is";
    EXPECT_THAT(model.unknowns, Contains("ally_arrival_count_is_lower_bound"));

    model = ask(0);
    EXPECT_THAT(model.begins, DoubleNear(24, 0.01)) << "the jungler begins with what is there already";
    model = ask(20, Arrivals::generous);
    EXPECT_THAT(model.allies, ElementsAre(0, 1));
    EXPECT_EQ(model.lasts, 35) << "two need longer so early";
}

TEST_F(ObjectiveArrivals, AreToldWithoutATeam) {
    set(0, R"({"team": "SPECTATOR"})");
    EXPECT_THAT(ask().unknowns, ElementsAre("active_team_unavailable"));
    // The model must still convert to JSON when no team is known: the participants are an empty
    // list and the jungler's index is null, not some default number.
    const Json told = arrival_model_json(ask(), 600);
    EXPECT_EQ(told["participants"], Json::array());
    EXPECT_EQ(told["ownJunglerIndex"], Json());
}

}
}
