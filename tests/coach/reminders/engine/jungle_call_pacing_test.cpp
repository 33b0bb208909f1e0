/*
 * Checks how far apart jungle calls must be spoken and how a follow-up waits its turn. The gate
 * answers with a reason to hold a call back; recording a spoken call changes the pacing, which
 * later answers depend on. A follow-up can be queued in the same pacing, and polling hands it out
 * as due or as stale.
 */
#include "coach/reminders/engine/jungle_call_pacing.hpp"
#include <gtest/gtest.h>

namespace tarnivel::coach {
namespace {

constexpr std::uint64_t moment = 1'000'000;

struct JungleCalls : testing::Test {
    JungleCallPacing pacing;
    int made = 0;

    Json call(std::string_view kind, std::string_view instance = "a") {
        // A new eventId comes with each call, even for the same kind and instance. To ask about
        // the same event again, a test must keep the object.
        return Json::object({{"eventId", fmt::format("e{}", ++made)},
                             {"call", kind},
                             {"lane", "mid"},
                             {"instance", instance},
                             {"expiresAtMs", moment + 60'000}});
    }
    std::string_view gate(const Json& call, std::uint64_t after) const {
        // An empty answer means that the call may be spoken.
        return jungle_call_gate(pacing, call, moment + after, 300).value_or("");
    }
};

TEST_F(JungleCalls, KeepTheirDistance) {
    struct Case {
        const char *last, *next;
        std::uint64_t gap;
    };
    for (const Case& c : {Case{"gank", "self_state", 8000},
                          {"gank", "rescue", 8000},
                          {"self_state", "gank", 3000},
                          {"gank", "gank_skip", 3000}}) {
        // Without a fresh pacing, the call recorded in the case before would hold back the first
        // one here.
        pacing = {};
        EXPECT_EQ(gate(call(c.last), 0), "") << "the first one may come at once";
        record_spoken_jungle_call(pacing, call(c.last), moment);
        EXPECT_EQ(gate(call(c.next), c.gap - 1), "jungle_call_spacing") << c.last << c.next;
        EXPECT_EQ(gate(call(c.next), c.gap), "") << c.last << c.next;
    }
}

TEST_F(JungleCalls, AreSaidOnce) {
    const Json gank = call("gank");
    record_spoken_jungle_call(pacing, gank, moment);
    // A minute is well past the longest gap of 8 s, so it isn't the spacing that refuses it.
    EXPECT_EQ(gate(gank, 60'000), "jungle_call_lower_priority");
}

TEST_F(JungleCalls, AFollowUpNeedsWhatItFollows) {
    EXPECT_EQ(gate(call("gank_skip"), 0), "jungle_call_follow_up_unsaid");
    record_spoken_jungle_call(pacing, call("gank"), moment);
    EXPECT_EQ(gate(call("gank_skip", "b"), 5000), "jungle_call_follow_up_unsaid");
    // A follow-up can be said up to and including 20 s after its call, and one millisecond later
    // no more.
    EXPECT_EQ(gate(call("gank_skip"), 20'000), "");
    EXPECT_EQ(gate(call("gank_skip"), 20'001), "jungle_call_follow_up_unsaid");
}

TEST_F(JungleCalls, OnlyAFollowUpWaits) {
    const Json skip = call("gank_skip");
    EXPECT_FALSE(queue_jungle_follow_up(pacing, skip, "r")) << "nothing was said yet";
    record_spoken_jungle_call(pacing, call("gank"), moment);
    EXPECT_FALSE(queue_jungle_follow_up(pacing, call("gank"), "r"));
    EXPECT_TRUE(queue_jungle_follow_up(pacing, skip, "r"));
    EXPECT_FALSE(queue_jungle_follow_up(pacing, skip, "r"));
    EXPECT_FALSE(poll_jungle_follow_up(pacing, skip, moment + 2999));
    const auto due = poll_jungle_follow_up(pacing, skip, moment + 3000);
    ASSERT_TRUE(due);
    EXPECT_FALSE(due->is_stale);
    EXPECT_EQ(due->follow_up.rule_id, "r");
    EXPECT_FALSE(poll_jungle_follow_up(pacing, skip, moment + 3000)) << "it was taken";

    ASSERT_TRUE(queue_jungle_follow_up(pacing, skip, "r"));
    // The call now current belongs to another instance, so the waiting one comes out as stale at
    // once, without the 3 s that a due one needs.
    const auto stale = poll_jungle_follow_up(pacing, call("gank_skip", "other"), moment + 1);
    EXPECT_TRUE(stale && stale->is_stale);
}

}
}
