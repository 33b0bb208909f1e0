#include "services/diagnostics/renderer_diagnostic.hpp"
#include <gtest/gtest.h>
#include "support/parsed.hpp"

namespace tarnivel::diagnostics {
namespace {

TEST(RendererDiagnostic, KeepsWhatIsKnownWithinBounds) {
    struct Case {
        const char *payload, *kept;
    };
    const Case cases[] = {
        {R"({"kind": "window_error", "message": "TypeError: x", "filename": "app.js?v=3#x", "route": "/review#top",
             "line": 3, "column": -1, "durationMs": 400000, "secret": 1})",
         R"({"kind": "window_error", "message": "TypeError: x", "filename": "app.js", "route": "/review", "line": 3,
             "column": null, "durationMs": 300000, "occurredAtUnixMs": 77, "secret": null})"},
        {R"({"kind": 4})", R"({"kind": "", "message": "", "stack": ""})"},
        {R"({"kind": "media_playback_error", "mediaStage": "element_error", "mediaErrorCode": 9, "playbackOnly": 1})",
         R"({"message": "media_playback_element_error_code_0", "mediaErrorCode": 0, "mediaSourceKind": "unknown",
             "playbackOnly": null})"},
        {R"({"kind": "postgame_review_cache", "reason": "timeout", "tier": "deep", "status": 99})",
         R"({"message": "timeout", "tier": "deep", "status": null})"},
        {R"({"kind": "postgame_generation_error", "postgameStage": "summary", "postgameErrorCode": "RATE_LIMITED",
             "postgameRequestId": "a b", "durationMs": 500000, "postgameAttemptCount": 9, "stack": "Ann died",
             "line": 4})",
         R"({"message": "postgame_generation_summary_rate_limited", "postgameRequestId": null, "durationMs": 500000,
             "postgameAttemptCount": 0, "stack": "", "line": null, "postgameTier": "unknown"})"},
        {R"({"kind": "postgame_generation_error", "postgameErrorCode": "unknown", "postgameRequestId": "a-b:1"})",
         R"({"message": "postgame_generation_unknown_unknown", "postgameErrorCode": "UNKNOWN",
             "postgameRequestId": "a-b:1"})"},
    };
    for (const auto& [payload, kept] : cases) {
        const Json record = normalize_renderer_diagnostic(parsed(payload), "main", 77);
        const Json expected = parsed(kept);
        for (const auto& [key, value] : expected.members()) EXPECT_EQ(record[key], value) << key << " of " << payload;
    }
    const Json long_one = normalize_renderer_diagnostic(Json::object({{"message", std::string(1001, 'x')}}), "main", 0);
    EXPECT_EQ(long_one["message"], std::string(1000, 'x') + "…");
}

TEST(RendererDiagnostic, KnowsTheSameFaultAgain) {
    const auto fingerprint = [](const char* payload) {
        return renderer_fingerprint(normalize_renderer_diagnostic(parsed(payload), "main", 0));
    };
    const std::string first =
        fingerprint(R"({"kind": "window_error", "stack": "at a\r\nat b", "occurredAtUnixMs": 1})");
    EXPECT_EQ(first.size(), 16u);
    EXPECT_EQ(first, fingerprint(R"({"kind": "window_error", "stack": "at a\nat c"})"));
    EXPECT_NE(first, fingerprint(R"({"kind": "window_error", "stack": "at a\nat c", "line": 1})"));
    EXPECT_NE(fingerprint(R"({"kind": "postgame_review_cache", "tier": "deep"})"),
              fingerprint(R"({"kind": "postgame_review_cache", "tier": "basic"})"));
}

}
}
