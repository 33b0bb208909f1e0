#include "coach/reminders/engine/roam_windows.hpp"
#include <gtest/gtest.h>
#include "coach/reminders/conditions/watched_match.hpp"

namespace tarnivel::coach {
namespace {

TEST(RoamWindows, AreAskedForByRules) {
    WatchedMatch match;
    EXPECT_TRUE(match.ask(roam_windows).is_null());
    match.rules = parsed(R"([{"enabled": true, "conditions": [
        {"kind": "enemy_role_unseen", "mode": "roam", "team": "enemy", "position": "TOP"}]}])");
    EXPECT_EQ(match.ask(roam_windows), parsed(R"({"TOP": null})")) << "nobody has seen him leave, or stay";
    match.player(5).set("isDead", true);
    EXPECT_EQ(match.ask(roam_windows), parsed(R"({"TOP": false})"));
    match.player(2).set("isDead", true);
    EXPECT_EQ(match.ask(roam_windows), parsed(R"({"TOP": null})")) << "a dead player isn't threatened";
}

}
}
