/*
 * Checks how a failed postgame result, given as JSON, is turned into a code, a text for the player
 * and a delay before the next try. Each test runs a table through one function and prints the
 * offending JSON when a case fails. The fields overlap, so many cases are about which of them
 * wins.
 */
#include "commands/postgame/failures.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::commands {
namespace {

TEST(PostgameFailures, HaveACode) {
    // Codes are trimmed and set in capitals, and a general error gives way to a more exact reason
    // beside it. Of a failed validation the roster is looked at before the duration: 9 players are
    // incomplete, and only with 10 does a duration of 0 become the cause.
    constexpr std::pair<const char*, const char*> cases[] = {
        {R"({"error_code": " lcu_not_connected "})", "MATCH_DETAIL_UNAVAILABLE"},
        {R"({"error": "Postgame_Payload_Build_Failed", "reason": "focus_identity_unresolved"})",
         "FOCUS_IDENTITY_UNRESOLVED"},
        {R"({"error": "postgame_payload_build_failed"})", "POSTGAME_PAYLOAD_BUILD_FAILED"},
        {R"({"success": false})", "POSTGAME_PAYLOAD_FAILED"},
        {R"({"validation": {"ok": false}})", "POSTGAME_VALIDATION_FAILED"},
        {R"({"validation": {"ok": false, "roster": 9}})", "MATCH_CONTEXT_ROSTER_INCOMPLETE"},
        {R"({"validation": {"ok": false, "roster": 10, "duration_s": 0}})", "MATCH_DURATION_INVALID"},
    };
    for (const auto& [result, code] : cases) EXPECT_EQ(payload_failure_code(parsed(result)), code) << result;
    EXPECT_EQ(code_or_default(" A_CODE-1 ", "X"), "A_CODE-1");
    // A sentence with spaces and a colon is no code, so the default is used.
    EXPECT_EQ(code_or_default("status 502: bad", "X"), "X");
}

TEST(PostgameFailures, HaveATextForThePlayer) {
    // The status 429 outranks the error code next to it. A code is also found inside detail, and
    // an unknown error gets the general title.
    constexpr std::pair<const char*, const char*> cases[] = {
        {R"({"status": 429, "error_code": "POSTGAME_SUMMARY_TIMEOUT"})", "Please wait before generating again"},
        {R"({"error_code": "postgame_summary_timeout"})", "Match summary timed out"},
        {R"({"detail": {"code": "POSTGAME_PAYLOAD_TOO_LARGE"}})", "Match details are still syncing"},
        {R"({"error": "something broke"})", "Postgame recap unavailable"},
    };
    for (const auto& [result, title] : cases) {
        EXPECT_EQ(postgame_failure_texts(parsed(result), "en-US").title, title) << result;
        EXPECT_NE(postgame_failure_texts(parsed(result), "zh-CN").title, title);
    }
}

TEST(PostgameFailures, SayWhetherToTryAgain) {
    // Each row has the result, the tries already made and the seconds expected, where 0 stands for
    // no further try. A 504 waits 60 seconds, or the 15 it asks for, but never 600. A third try
    // made or a retryable of false ends it, and a capacity limit is tried again only if it names a
    // delay.
    constexpr std::tuple<const char*, int, std::int64_t> cases[] = {
        {R"({"status": 504})", 0, 60},
        {R"({"status": 504, "retry_after_seconds": 15})", 2, 15},
        {R"({"status": 504, "retry_after_seconds": 600})", 0, 60},
        {R"({"status": 504, "retryable": false})", 0, 0},
        {R"({"status": 504})", 3, 0},
        {R"({"status": 503})", 0, 0},
        {R"({"error_code": "POSTGAME_CAPACITY_LIMIT"})", 0, 0},
        {R"({"error_code": "POSTGAME_CAPACITY_LIMIT", "detail": {"retry_after": 30}})", 0, 30},
        {R"({"detail": {"code": "POSTGAME_DRAINING"}})", 0, 60},
    };
    for (const auto& [result, made, seconds] : cases)
        EXPECT_EQ(queue_retry_delay(parsed(result), made).value_or(0), seconds) << result;
    // The first key is present but holds text, which gives no delay at all; the second key is not
    // tried in its place.
    EXPECT_FALSE(retry_after_seconds(parsed(R"({"retry_after_seconds": "30", "retry_after": 30})")));
}

}
}
