/*
 * Builds growth packages from a live record and an official match, both directly and by way of a
 * pending entry, and checks when none may come out. Before anything is measured, bind_growth_match
 * has to settle who is who between the two sources; the last test changes one side at a time and
 * looks at the audit it leaves. A doubt about the player himself refuses the whole match, while
 * some doubts about others are merely counted.
 */
#include "services/telemetry/growth/growth_package.hpp"
#include <gtest/gtest.h>
#include "support/measured_match.hpp"

namespace tarnivel::telemetry {
namespace {

using namespace measured;

TEST(GrowthPackage, TellsWhatWasMeasuredAlsoAfterTheProgramStartedAnew) {
    const LiveRecord record = live_record();
    EXPECT_EQ(growth_package_for_record(record, official_match(), official_timeline()).to_text(), official_package);
    // The entry has to hold enough to build the very same text without the live record, since that
    // record is gone after a restart.
    const Json entry = growth_pending_entry(record, official_match(), 1);
    EXPECT_EQ(growth_package_for_entry(entry, player, official_match(), official_timeline()).to_text(),
              official_package);

    // An entry whose role no longer agrees with the match gives nothing, and neither does one that
    // is asked for under another user's scope.
    Json other = entry;
    other.set("role", 4);
    EXPECT_TRUE(growth_package_for_entry(other, player, official_match(), official_timeline()).is_null());
    settings::AccountScope somebody = player;
    somebody.user = "tarnivel:2";
    EXPECT_TRUE(growth_package_for_entry(entry, somebody, official_match(), official_timeline()).is_null());
    Json unknown_version = official_match();
    unknown_version.set("gameVersion", "16");
    EXPECT_TRUE(growth_package_for_record(record, unknown_version, official_timeline()).is_null());
}

TEST(GrowthPackage, ChancesAtObjectivesCountOnlyWhereTheirTimesAreKnown) {
    LiveRecord record = live_record();
    record.opportunities.open({.kind = Chance::objective, .target = 1, .at_ms = 1}, 1);
    record.opportunities.open({.kind = Chance::trade, .target = 2, .at_ms = 1}, 1);
    Json match = official_match();
    // Reads match by reference, so the version set below counts at the second call. The timeline
    // is left null: chances come from the record and don't need it. The trade counts both times,
    // the objective only with 16.23.1, hence 1 and then 2.
    const auto chances = [&] { return growth_package_for_record(record, match, {})["e"].size(); };
    EXPECT_EQ(chances(), 1u);
    match.set("gameVersion", "16.23.1");
    EXPECT_EQ(chances(), 2u);
}

TEST(MatchBinding, SettlesAMatchCompletelyOrNotAtAll) {
    // The audit has five counts: players whose names agree, players whose names differ, roles that
    // only the match tells, roles that changed, and roles that nobody tells. A new name for one of
    // ten players thus gives "9 1 0 0 0", while capitals alone make no difference.
    struct Case {
        const char* name;
        std::function<void(LiveRecord&, Json&)> change;
        const char* audit;  // empty: no binding
    };
    const auto participant = [](Json& match, std::size_t place) -> Json& {
        return match.member("participants").item(place);
    };
    const auto identity = [](Json& match, std::size_t place) -> Json& {
        return match.member("participantIdentities").item(place).member("player");
    };
    // Place 2 is the player himself and place 7 somebody else. The same change of role is counted
    // at place 7 but ends the binding at place 2.
    const Case cases[] = {
        {"as it was", [](LiveRecord&, Json&) {}, "10 0 0 0 0"},
        {"another game", [](LiveRecord& record, Json&) { record.game_id = 7002; }, ""},
        {"another map", [](LiveRecord&, Json& match) { match.set("mapId", 12); }, ""},
        {"a changed name", [&](LiveRecord&, Json& match) { identity(match, 7).set("gameName", "New"); }, "9 1 0 0 0"},
        {"capitals", [&](LiveRecord&, Json& match) { identity(match, 2).set("gameName", "TESTER"); }, "10 0 0 0 0"},
        {"another champion", [&](LiveRecord&, Json& match) { participant(match, 7).set("championId", 1); }, ""},
        {"the player is missing", [&](LiveRecord&, Json& match) { identity(match, 2).set("puuid", "x"); }, ""},
        {"somebody else has his id", [&](LiveRecord&, Json& match) { identity(match, 3).set("puuid", "p-1"); }, ""},
        {"only the match tells a role", [](LiveRecord& record, Json&) { record.roster[7].role = MatchRole::unknown; },
         "10 0 1 0 0"},
        {"nobody tells it",
         [&](LiveRecord& record, Json& match) {
             record.roster[7].role = MatchRole::unknown;
             participant(match, 7).member("stats").erase("teamPosition");
         },
         "10 0 0 0 1"},
        {"it changed", [](LiveRecord& record, Json&) { record.roster[7].observe_role(MatchRole::top); }, "10 0 0 1 0"},
        {"the player's changed", [](LiveRecord& record, Json&) { record.roster[2].observe_role(MatchRole::top); }, ""},
        {"he was drafted for another",
         [](LiveRecord& record, Json&) {
             record.binding.roles_by_puuid = {{"p-1", MatchRole::top}};
         },
         ""},
    };
    for (const Case& c : cases) {
        // Fresh copies, because a case changes them in place and must not leak into the next.
        LiveRecord record = live_record();
        Json match = official_match();
        c.change(record, match);
        const auto binding = bind_growth_match(match, record);
        EXPECT_EQ(binding ? fmt::format("{}", fmt::join(*binding->audit, " ")) : "", c.audit) << c.name;
    }
}

}
}
