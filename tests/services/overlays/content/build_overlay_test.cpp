/*
 * Feeds a build view with gold observations, key presses and changes of match at made-up times in
 * seconds, and asks whether it would be visible then. What it answers depends on the whole
 * sequence before, so the order of the calls is part of each test.
 */
#include "services/overlays/content/build_overlay.hpp"
#include <gmock/gmock.h>

namespace tarnivel::overlays {
namespace {

using Gold = draft::BuildPlanRuntime::Gold;

Gold gold(bool affordable, std::int64_t item = 3071) { return {draft::GoldObservation{1, item, affordable}, false}; }
// No observation at all, only the mark that the plan is being looked at again.
const Gold refreshing{{}, true};

struct ShownBuild : testing::Test {
    ShownBuild() { view.set_context("match"); }
    bool shows(double now) const { return view.is_visible(false, now); }
    BuildView view;
};

TEST_F(ShownBuild, ComesUpWhenTheItemCanBePaid) {
    view.observe_gold(gold(false), 100, 8);
    view.observe_gold(refreshing, 101, 8);
    view.observe_gold(gold(true), 102, 8);
    // Shown from 102 for 8 seconds, so until 110; the refresh at 103 neither ends that nor moves
    // it to 111.
    EXPECT_TRUE(shows(109.9));
    view.observe_gold(refreshing, 103, 8);
    EXPECT_TRUE(shows(103)) << "a plan that is looked at again doesn't end it";
    EXPECT_FALSE(shows(110));

    view.observe_gold(gold(false), 104, 8);
    view.observe_gold(gold(true), 105, 8);
    // Had the change at 105 counted, the view would be up until 113.
    EXPECT_FALSE(shows(111)) << "not twice in half a minute";
}

TEST_F(ShownBuild, IsntShownForWhatCouldBePaidBefore) {
    view.observe_gold(gold(true), 100, 8);
    // Another item comes between, so 3071 was payable when last seen and hasn't just become so.
    view.observe_gold(gold(false, 1001), 101, 8);
    view.observe_gold(gold(true), 102, 8);
    EXPECT_FALSE(shows(102));
}

TEST_F(ShownBuild, FollowsTheKeys) {
    view.press(BuildKey::pin, 100);
    EXPECT_TRUE(shows(200));
    view.press(BuildKey::pin, 201);
    EXPECT_FALSE(shows(201));

    // The recall would keep it up until 308, so the key at 301 finds it visible and sends it away.
    view.show_for_recall(300, 8);
    view.press(BuildKey::pin, 301);
    EXPECT_FALSE(shows(301)) << "hides what is there, and pins nothing";
    view.observe_gold(gold(false), 301, 8);
    view.observe_gold(gold(true), 303, 8);
    EXPECT_FALSE(shows(303)) << "the player has just sent it away";

    view.press(BuildKey::pin, 400);
    view.set_context("another match");
    EXPECT_FALSE(shows(401));
    // Without a match even the first argument of is_visible can't bring it up.
    view.set_context({});
    EXPECT_FALSE(view.is_visible(true, 401));
}

}
}
