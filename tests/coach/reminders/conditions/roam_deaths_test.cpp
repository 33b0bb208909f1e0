/*
 * Checks when an ally's death is told by a rule that also waits for a roaming enemy. Each pass
 * writes Zed's approach and window into the shared memory and then evaluates the death condition
 * alone. A death is noticed as a change from alive to dead, so a test has to make a pass with the
 * ally alive before he can die again.
 */
#include "coach/reminders/conditions/roam_deaths.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/condition_evaluation.hpp"
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

// "An ally died and their mid laner comes for you", held against a match in which the ally at the top dies
struct RoamDeaths : testing::Test {
    WatchedMatch match;
    ConditionMemory memory;
    Json rule = parsed(R"({"id": "r", "op": "and", "conditions": [
        {"kind": "death", "team": "my", "position": "any", "compare": "gte"},
        {"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "MID"}]})");

    RoamDeaths() {
        // Zed already counts as a likely roamer, seen in the middle of the map. The pass at the
        // end records everybody alive, so that the first death is a change.
        RoamTracker& zed = memory.roams["MID"];
        zed.champion = "zed";
        zed.last = RoamTracker::Spot{600, {7000, 7000}};
        zed.decision = {true, 7};
        pass(0);
    }
    // One pass in which the enemy's approach has begun then, and his window is open or not
    Truth pass(double approach_since, std::optional<double> opened_at = {}) {
        RoamTracker& zed = memory.roams["MID"];
        // The sighting is moved to the current game time, so Zed's last spot never grows old
        // between passes.
        zed.last->at = *(zed.frame_time = match.game_time);
        zed.approach_since = approach_since;
        // Without a new time the tracker keeps the old opening, but the readings report the window
        // as closed.
        if (opened_at) zed.opened_at = opened_at;
        match.readings = Json::object({{"roamWindows", Json::object({{"MID", opened_at.has_value()}})}});
        return match.ask([&](const ConditionContext& context) {
            return ConditionEvaluation(memory, context, rule).run(rule["conditions"][0], 0).truth;
        });
    }
    void top_dies(bool dead = true) { match.player(0).set("isDead", dead); }
};

TEST_F(RoamDeaths, AreToldOnceForEachRoam) {
    top_dies();
    EXPECT_EQ(pass(599, 600), Truth::yes);
    EXPECT_EQ(pass(599, 600), Truth::no);
    top_dies(false);
    pass(599, 600);
    top_dies();
    // He died a second time, but the approach is still the one from 599, which has had its
    // announcement. The approach from 640 is a new roam.
    EXPECT_EQ(pass(599, 600), Truth::no) << "it was said of this roam";
    top_dies(false);
    pass(599, 600);
    top_dies();
    EXPECT_EQ(pass(640, 641), Truth::yes);
}

TEST_F(RoamDeaths, WaitForARoamThatIsJustBeginning) {
    top_dies();
    EXPECT_EQ(pass(599), Truth::no) << "he may still turn back";
    // The death seen a pass earlier was held back, and it is told now that the window of the same
    // approach has opened.
    match.game_time = 601;
    EXPECT_EQ(pass(599, 601), Truth::yes);

    top_dies(false);
    pass(599);
    top_dies();
    match.game_time = 700;
    // The death is noticed during the approach from 699. The window at 703 belongs to one from
    // 702, so the waiting death isn't told.
    pass(699);
    match.game_time = 703;
    EXPECT_EQ(pass(702, 703), Truth::no) << "another walk has nothing to do with that death";
}

TEST_F(RoamDeaths, LeaveOtherRulesAlone) {
    // The rule now waits for the top laner, so Zed's open window from the middle doesn't help.
    rule.member("conditions").item(1).set("position", "TOP");
    top_dies();
    EXPECT_EQ(pass(599, 600), Truth::no) << "nobody comes from there";
    top_dies(false);
    pass(599);
    // Joined by "or", the death stands for itself and needs no open window.
    rule.set("op", "or");
    top_dies();
    EXPECT_EQ(pass(599), Truth::yes);
}

}
}
