/*
 * Checks when the timeline of recognition counts as failed, with the present fixed at 100,000 ms.
 * Each case is one last failure, the moment of the last successful observation and whether a match
 * is on, and all of them go through the same loop.
 */
#include "services/mayhem/recognition_status.hpp"
#include <gtest/gtest.h>

namespace tarnivel::mayhem {
namespace {

TEST(RecognitionStatus, HasFailedAfterAFreshFinalFailure) {
    struct Case {
        const char* name;
        const char* failure;
        std::int64_t read_at;
        bool in_match;
        bool failed;
    };
    const char* no_model =
        R"({"stage":"recognizer","code":"model_load_failed","transient":false,"lastOccurredAtUnixMs":96000})";
    // A failure 4 seconds old counts if it is marked as not transient and nothing was read after
    // it; a missing mark is not enough. A model that can't be loaded counts outside a match too,
    // other failures only within one. 89999 is 10,001 ms ago and too old, and 100001 lies 1 ms
    // ahead.
    const Case cases[] = {
        {"no model", no_model, 0, false, true},
        {"read since", no_model, 97'000, false, false},
        {"passes by itself",
         R"({"stage":"recognizer","code":"model_load_failed","transient":true,"lastOccurredAtUnixMs":96000})", 0, true,
         false},
        {"nobody knows whether it passes", R"({"stage":"capture","lastOccurredAtUnixMs":96000})", 0, true, false},
        {"something else in a match", R"({"stage":"capture","transient":false,"lastOccurredAtUnixMs":96000})", 0, true,
         true},
        {"something else without one", R"({"stage":"capture","transient":false,"lastOccurredAtUnixMs":96000})", 0,
         false, false},
        {"long ago", R"({"stage":"capture","transient":false,"lastOccurredAtUnixMs":89999})", 0, true, false},
        {"not yet", R"({"stage":"capture","transient":false,"lastOccurredAtUnixMs":100001})", 0, true, false},
    };
    for (const Case& c : cases) {
        const Json timeline = Json::object({{"lastFailure", parse_json(c.failure).value()},
                                            {"lastObservation", Json::object({{"lastOccurredAtUnixMs", c.read_at}})}});
        EXPECT_EQ(recognition_has_failed(timeline, c.in_match, 100'000), c.failed) << c.name;
    }
    // A timeline that is null holds no failure, so it must not count as one.
    EXPECT_FALSE(recognition_has_failed(Json(), true, 100'000));
}

}
}
