#include "coach/speech/narration_receipts.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

TEST(NarrationReceipts, OnlyWhatWasHeardInTheMatchCounts) {
    const Json entries =
        parsed(R"([{"replayedMs": 500, "playedMs": 1.5}, {"replayedMs": 700, "review": true, "playedMs": 2},
                                    {"replayedMs": "9"}])");
    EXPECT_EQ(narration_replayed_ms_total(entries), 500);
    EXPECT_EQ(narration_played_ms_total(entries), 3.5);
    EXPECT_EQ(narration_played_ms_total(Json()), 0);
}

}
}
