/*
 * Turns an answer text, a trigger name and a time into the payload for display, or into nothing.
 * Whole JSON texts are compared, so an extra key fails a case as much as a wrong value.
 */
#include "coach/advice/tip_payload.hpp"
#include <gmock/gmock.h>

namespace tarnivel::coach {
namespace {

TEST(TipPayload, FindsWhatCanBeShown) {
    struct Case {
        const char* name;
        const char* answer;
        const char* expected;
    };
    // An object under tip or data is unwrapped, while a plain sentence is trimmed and becomes the
    // text. A suppressing liveDecision beats the outer shouldDisplay of true, and its trigger d
    // replaces t. A status_only payload needs no text.
    const Case cases[] = {
        {"inside prose", R"(Sure: {"tip":{"text":"go"}} good luck)", R"({"text":"go","trigger":"t","updatedAt":5})"},
        {"a sentence", " Ward the river. ", R"({"text":"Ward the river.","trigger":"t","updatedAt":5})"},
        {"nothing", " ", "none"},
        {"a number", "7", "none"},
        {"suppressed without a reason", R"({"suppressed":true})",
         R"({"shouldDisplay":false,"suppressed":true,"suppressedReason":"no_actionable_decision","trigger":"t","updatedAt":5})"},
        {"the decision suppresses",
         R"({"text":"x","shouldDisplay":true,"liveDecision":{"should_display":false,"trigger":"d"}})",
         R"({"liveDecision":{"should_display":false,"trigger":"d"},"shouldDisplay":false,"suppressed":true,"suppressedReason":"no_actionable_decision","text":"x","trigger":"d","updatedAt":5})"},
        {"a light alone", R"({"data":{"displayMode":"status_only"}})",
         R"({"displayMode":"status_only","trigger":"t","updatedAt":5})"},
    };
    for (const Case& c : cases) {
        const auto payload = build_realtime_tip_payload(c.answer, "t", 5);
        EXPECT_EQ(payload ? payload->to_text() : "none", c.expected) << c.name;
    }
}

}
}
