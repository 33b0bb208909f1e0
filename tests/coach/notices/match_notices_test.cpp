/*
 * Plays a match forward one snapshot at a time and checks which notices come of bought items and
 * used control wards. A test changes the inventories, then calls at(), which builds a snapshot of
 * them, passes it to the equipment and then to the ward evaluation, and returns the event keys.
 * Both keep what they have seen in the fixture's state, so a notice comes of the difference
 * between two calls, and the first call of a match merely sets the starting point.
 */
#include "coach/notices/match_notices.hpp"
#include <gmock/gmock.h>
#include "base/core/json_fields.hpp"
#include "coach/context/lane_assignment.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The player is in the middle, against Syndra; Darius is on the other side of the map.
struct MatchNotices : testing::Test {
    NoticesState state;
    std::string role = "MID", mode = "CLASSIC";
    Json syndra = Json::array(), darius = Json::array(), events = Json::array();

    static Json item(int id, int count = 1) { return Json::object({{"itemID", id}, {"count", count}}); }
    static Json player(const char* champion, const char* team, const char* position, Json items = Json::array()) {
        return Json::object({{"riotId", std::string(champion) + "#1"},
                             {"championName", champion},
                             {"team", team},
                             {"position", position},
                             {"items", std::move(items)}});
    }
    std::vector<std::string> at(double time, std::string_view game = "7") {
        const Json snapshot = Json::object(
            {{"activePlayer", Json::object({{"riotId", "Ahri#1"}})},
             {"allPlayers", Json::array({player("Ahri", "ORDER", "MIDDLE"), player("Syndra", "CHAOS", "MIDDLE", syndra),
                                         player("Darius", "CHAOS", "TOP", darius)})},
             {"events", Json::object({{"Events", events}})},
             {"gameData", Json::object({{"gameMode", mode}, {"mapNumber", 11}, {"gameTime", time}})}});
        const Json context;
        const TickView tick{
            read_match_with_lanes(snapshot, context), context, match_role_named(role), time, now(time), game};
        std::vector<std::string> keys;
        for (const Json& notice : evaluate_equipment_notice(state.equipment, tick)) add(keys, notice);
        for (const Json& notice : evaluate_ward_notice(state.wards, tick)) add(keys, notice);
        return keys;
    }
    // Keeps the whole notice in last. A tick without notices leaves last as it was, so a test can
    // ask later whether that older notice is still current.
    void add(std::vector<std::string>& keys, const Json& notice) {
        keys.emplace_back(text_of(notice["eventKey"]));
        last = notice;
    }
    // Turns seconds of the match into milliseconds of the wall clock: with began_ms at 10,000,000,
    // second 601 is 10,601,000.
    std::uint64_t now(double time) const { return began_ms + static_cast<std::uint64_t>(time * 1000); }
    std::uint64_t began_ms = 10'000'000;  // the match, on the wall clock
    Json last;
};

TEST_F(MatchNotices, TellOfGreatItemsOnceEach) {
    syndra.push(item(3157));
    EXPECT_THAT(at(600), IsEmpty()) << "he may have had it for long";
    darius.push(item(3157));
    EXPECT_THAT(at(601), ElementsAre("item-purchase:darius:3157")) << "whoever has it";
    EXPECT_EQ(last["kind"], Json("key_item"));
    EXPECT_EQ(last["targetRole"], Json("TOP"));
    EXPECT_EQ(last["itemName"], Json("中娅沙漏"));
    // Noticed at 601, it holds for less than 15 seconds: 615.9 is still inside, 616 is just out.
    EXPECT_TRUE(equipment_notice_is_current(state.equipment, last, now(615.9)));
    EXPECT_FALSE(equipment_notice_is_current(state.equipment, last, now(616)));

    constexpr int rabadon = 3089, amplifying_tome = 1052;
    darius.push(item(rabadon));
    syndra.push(item(amplifying_tome));
    EXPECT_THAT(at(602), IsEmpty()) << "not of his lane, and a mere part";
    syndra.push(item(rabadon));
    EXPECT_THAT(at(603), ElementsAre("item-purchase:syndra:3089"));
    EXPECT_EQ(last["kind"], Json("completed_item"));
    constexpr int muramana = 3042;
    syndra.push(item(muramana));
    EXPECT_THAT(at(604), IsEmpty()) << "nobody buys it: it grows out of another";

    darius = Json::array();
    at(604);
    darius.push(item(3157));
    EXPECT_THAT(at(605), IsEmpty()) << "sold and bought again";
    EXPECT_THAT(at(606, "8"), IsEmpty()) << "another match begins anew";
}

TEST_F(MatchNotices, AnInventoryThatCannotBeReadIsForgotten) {
    at(600);
    // An id that is text makes the inventory unreadable. What was seen at 600 is dropped with it,
    // so the 3026 found at 602 counts as a starting point and not as bought.
    darius.push(Json::object({{"itemID", "many"}}));
    at(601);
    darius = Json::array({item(3026)});
    EXPECT_THAT(at(602), IsEmpty());
    darius.push(item(3157));
    EXPECT_THAT(at(603), ElementsAre("item-purchase:darius:3157"));
    mode = "ARAM";
    EXPECT_THAT(at(604), IsEmpty());
    // One second after the notice, well within its 15, the change of mode has ended it.
    EXPECT_FALSE(equipment_notice_is_current(state.equipment, last, now(604)));
}

TEST_F(MatchNotices, TellOfControlWardsInTheOwnLane) {
    syndra = darius = Json::array({item(control_ward, 2)});
    at(600);
    syndra = darius = Json::array({item(control_ward)});
    // Both went from two to one, but Darius stands in another lane. The number at the end of the
    // key counts the uses told, not the wards left: the last key of this test ends in 2 when none
    // is left.
    EXPECT_THAT(at(601), ElementsAre("ward-use:syndra:1"));
    EXPECT_EQ(last["beforeCount"], Json(2));
    EXPECT_TRUE(ward_notice_is_current(state.wards, last, now(603)));
    EXPECT_FALSE(ward_notice_is_current(state.wards, last, now(605))) << "nobody has looked since";

    syndra = Json::array();
    EXPECT_THAT(at(608.9), IsEmpty()) << "too soon after the last";
    EXPECT_FALSE(ward_notice_is_current(state.wards, last, now(608.9))) << "yet that one is over";
    syndra = Json::array({item(control_ward)});
    // The use passed over at 608.9 isn't made up for here, nor is it counted: the next one told is
    // number 2.
    EXPECT_THAT(at(900), IsEmpty()) << "a ward bought";
    syndra = Json::array();
    EXPECT_THAT(at(902), ElementsAre("ward-use:syndra:2"));
}

TEST_F(MatchNotices, TellOfControlWardsAfterTheClockWasSetBack) {
    syndra = Json::array({item(control_ward, 2)});
    at(600);
    syndra = Json::array({item(control_ward)});
    EXPECT_THAT(at(601), ElementsAre("ward-use:syndra:1"));
    // Sets the wall clock back an hour, so second 640 falls on 7,040,000, long before the first
    // notice at 10,601,000. A wait measured on that clock alone would hold the second use back.
    began_ms -= 3'600'000;
    syndra = Json::array();
    EXPECT_THAT(at(640), ElementsAre("ward-use:syndra:2"));
}

TEST_F(MatchNotices, AFallenTurretOpensTheLane) {
    for (const char* turret : {"Turret_TChaos_L1_P3_2254202041", "Turret_T1_C_05_A"}) {
        events = Json::array();
        // Without a fresh state and an empty event list, the second turret would start with the
        // first one already fallen, and the match would run backwards from 620 to 600.
        state = {};
        syndra = Json::array({item(control_ward, 2)});
        at(600);
        syndra = Json::array({item(control_ward)});
        EXPECT_THAT(at(601), testing::SizeIs(1)) << turret;
        events.push(Json::object(
            {{"EventID", 1}, {"EventName", "TurretKilled"}, {"EventTime", 610}, {"TurretKilled", turret}}));
        at(610);
        EXPECT_THAT(state.wards.active, IsEmpty()) << turret;
        syndra = Json::array();
        EXPECT_THAT(at(620), IsEmpty()) << turret;
    }
}

}
}
