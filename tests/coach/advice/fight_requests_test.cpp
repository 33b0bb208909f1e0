/*
 * Drives two kinds of teamfight request through explicit times: an admit call says whether a
 * request may go out, and a settle call takes its answer and says whether it still applies.
 * Successive calls change one state object, so the order of lines within a test matters. Times are
 * offsets from a fixed `now`, often a millisecond to either side of a limit. For the taskbar a
 * further step follows, in which an accepted answer is taken to show and offered again while the
 * fight lasts.
 */
#include "coach/advice/fight_requests.hpp"
#include <gtest/gtest.h>
#include "support/captured.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t now = 1'000'000;

TEST(TeamfightProfile, IsAskedForUntilThereIsOne) {
    const std::string key = teamfight_profile_key(parsed(R"({"game_id": "7001", "role": "MID", "userChampion": "Ahri",
        "assignments": {"ally": {"MID": "Ahri"}}})"));
    EXPECT_EQ(key, R"({"gameId":"7001","role":"MID","champion":"Ahri","myLaneAssignments":{"MID":"Ahri"},)"
                   R"("enemyLaneAssignments":null})");

    TeamfightProfileRequests requests;
    const Json usable = parsed(R"({"schema_version": "teamfight_role_profile_v1", "state": "available"})");
    ASSERT_TRUE(admit_profile_request(requests, key, {}, now));
    EXPECT_FALSE(admit_profile_request(requests, "another", {}, now + 15'000)) << "one at a time";
    // A null inside the optional means the request was the current one but brought nothing usable.
    // An empty optional, as for the old key further down, means the answer belongs to no current
    // request.
    EXPECT_TRUE(settle_profile_request(requests, key, fail("backend_unavailable"))->is_null());
    EXPECT_FALSE(admit_profile_request(requests, key, {}, now + 14'999));
    // The 15 seconds run from the admission at `now`, since settling a profile is told no time.
    // Another key need not wait them out.
    EXPECT_TRUE(admit_profile_request(requests, key, {}, now + 15'000));
    EXPECT_TRUE(settle_profile_request(requests, key, parsed(R"({"schemaVersion": "v2"})"))->is_null());
    EXPECT_TRUE(admit_profile_request(requests, "another", {}, now + 15'001)) << "the lanes have changed";
    EXPECT_FALSE(settle_profile_request(requests, key, usable)) << "for the lanes as they were";
    EXPECT_EQ(settle_profile_request(requests, "another", usable), usable);
    EXPECT_FALSE(admit_profile_request(requests, "another", usable, now + 900'000));
}

FightTaskbar fighting() {
    FightTaskbar taskbar;
    taskbar.fights.episode =
        TeamfightEpisode{.episode_id = "f1", .trigger_type = "fight_started", .area = "baron", .observed_at_ms = now};
    taskbar.fights.updated_at_ms = now;
    return taskbar;
}

const Json answer = parsed(R"({"schemaVersion": "teamfight_taskbar_v1", "state": "available", "tasksById": {"t": 1}})");

TEST(FightTaskbar, IsAskedForOncePerFight) {
    FightTaskbar taskbar = fighting();
    ASSERT_TRUE(admit_taskbar_request(taskbar, "f1", now));
    EXPECT_FALSE(admit_taskbar_request(taskbar, "f1", now + 60'000)) << "it still runs";
    EXPECT_TRUE(admit_taskbar_request(taskbar, "f2", now));
    EXPECT_FALSE(settle_taskbar_request(taskbar, "f1", fail("backend_unavailable"), {}, now));
    EXPECT_FALSE(admit_taskbar_request(taskbar, "f1", now + 14'999));
    EXPECT_TRUE(admit_taskbar_request(taskbar, "f1", now + 15'000));
    // The fight was last seen at `now`, and an answer is taken up to 1'500 ms after that, so this
    // time has to lie before the admission above.
    EXPECT_TRUE(settle_taskbar_request(taskbar, "f1", answer, {}, now + 1'500));
    EXPECT_FALSE(admit_taskbar_request(taskbar, "f1", now + 90'000));
}

TEST(FightTaskbar, TakesOnlyWhatBelongsToTheFight) {
    // Each call starts from a new taskbar and admits nothing first, so key, age and schema alone
    // decide.
    const auto takes = [](const std::string& key, const Json& record, std::uint64_t at) {
        FightTaskbar taskbar = fighting();
        return settle_taskbar_request(taskbar, key, record, {}, at).has_value();
    };
    EXPECT_TRUE(takes("f1", answer, now + 1'500));
    const test::CapturedLog log;
    EXPECT_FALSE(takes("f1", answer, now + 1'501)) << "nobody has seen the fight since";
    EXPECT_FALSE(takes("f2", answer, now));
    EXPECT_EQ(log.count("schema mismatch"), 0) << "it only came late";
    EXPECT_FALSE(takes("f1", changed(answer, R"({"schemaVersion": "teamfight_taskbar_v2"})"), now));
}

TEST(FightTaskbar, IsShownAgainWhileTheFightLasts) {
    FightTaskbar taskbar = fighting();
    const Json shown = settle_taskbar_request(taskbar, "f1", answer, {}, now).value();
    EXPECT_EQ(shown["episodeId"], Json("f1"));
    EXPECT_EQ(shown["trigger"]["fightReadiness"]["status"], Json("unknown"));
    EXPECT_TRUE(taskbar_of_current_fight(taskbar, {}, now).is_null());

    EXPECT_TRUE(take_taskbar_to_show(taskbar, shown, now));
    const Json again = taskbar_of_current_fight(taskbar, {}, now + 1'000);
    // The same content is held back for 2'500 ms after it was last taken, whereas changed content
    // passes 1 ms later.
    EXPECT_FALSE(take_taskbar_to_show(taskbar, again, now + 2'499));
    EXPECT_TRUE(take_taskbar_to_show(taskbar, again, now + 2'500));
    EXPECT_TRUE(take_taskbar_to_show(taskbar, changed(again, R"({"activeTaskIds": ["t"]})"), now + 2'501));

    const Json nothing;
    const TickView tick{{}, nothing, MatchRole::mid, 1300, now, "7001"};
    ASSERT_TRUE(take_taskbar_to_show(taskbar, ended_fight_taskbar(tick, "7001"), now + 2'502));
    EXPECT_TRUE(taskbar_of_current_fight(taskbar, {}, now + 2'502).is_null());
}

}
}
