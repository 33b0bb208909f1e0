#include "services/match_history/player_requests.hpp"
#include <gmock/gmock.h>

namespace tarnivel::match_history {
namespace {

TEST(PlayerRequests, KnowWhatIsFresh) {
    EXPECT_FALSE(is_within_freshness_window(0, 0, 60'000, true));
    EXPECT_FALSE(is_within_freshness_window(5'000, 1'000, 60'000, true)) << "the clock was set back";
    EXPECT_TRUE(is_within_freshness_window(1, 60'000, 60'000, true));
    EXPECT_FALSE(is_within_freshness_window(1, 60'001, 60'000, true));
    EXPECT_FALSE(is_within_freshness_window(1, 2, 60'000, false));
}

TEST(PlayerRequests, KnowWhoIsAskedFor) {
    using enum RequestedPlayer;
    EXPECT_EQ(classify_requested_player("me", "me", true, true), local_connected);
    EXPECT_EQ(classify_requested_player("me", "me", false, true), local_offline);
    EXPECT_EQ(classify_requested_player("me", "", true, true), local_offline);
    EXPECT_EQ(classify_requested_player("you", "me", true, true), other);
    EXPECT_EQ(classify_requested_player("me", "me", true, false), other);
}

}
}
