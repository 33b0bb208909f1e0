/*
 * Checks the JSON cards built for tips, statuses and ended statuses, and the bookkeeping that
 * decides when a shown status must be withdrawn. The card tests feed a builder a small input and a
 * time of 7, then compare the result with a partial JSON object, so fields left out there are not
 * checked. The last test needs its calls in the order given, because one ShownGuidance object
 * carries its state from step to step.
 */
#include "coach/guidance/guidance_card.hpp"
#include <gtest/gtest.h>
#include "coach/guidance/decision_records.hpp"
#include "coach/guidance/shown_guidance.hpp"
#include "support/parsed.hpp"

namespace tarnivel::coach {
namespace {

// Walks the expected members, so extra keys in the card pass unnoticed. The separate contains
// check makes an expected null demand a key that is really there.
void expect_fields(const Json& card, const char* expected, std::string_view of) {
    const Json fields = parsed(expected);
    for (const auto& [key, value] : fields.members()) {
        EXPECT_TRUE(card.contains(key)) << of << key;
        EXPECT_EQ(card[key], value) << of << key;
    }
}

TEST(GuidanceCard, OfATipFillsInWhatIsMissing) {
    struct Case {
        const char* tip;
        const char* expected;
    };
    // The second tip shows that the key is made from text, not primaryTip: text is the number 5,
    // so the key ends after "own:". Its source is trimmed for the raw field and reduced to "ai"
    // for the other. In the third, a priority given as the string "3" falls back to 8 and a blank
    // trigger to "lane_tip".
    const Case cases[] = {
        {R"({"text": "back off", "voice_line": "Back."})",
         R"({"priority": 8, "displayDurationMs": 10000, "maxCards": 3, "priorityKey": "lane_tip:back off",
             "trigger": "lane_tip", "primaryTip": "back off", "coachVoice": "Back.", "locale": "zh-CN", "show": true,
             "shouldDisplay": true, "guidanceSource": "rule", "statusBubble": null, "title": "", "reminderDecision": null,
             "updatedAt": 7, "speech": null})"},
        {R"({"priority": 3, "text": 5, "primaryTip": "x", "locale": "fr-FR", "trigger": "own",
             "source": " AI_Mainline ", "game_time": 60})",
         R"({"priority": 3, "displayDurationMs": 8000, "priorityKey": "own:", "primaryTip": "x", "locale": "fr-FR",
             "guidanceSource": "ai", "guidanceSourceRaw": "AI_Mainline", "gameTime": 60, "game_time": 60})"},
        {R"({"priority": "3", "trigger": " "})", R"({"priority": 8, "trigger": "lane_tip"})"},
    };
    for (const Case& c : cases) expect_fields(build_tip_card(parsed(c.tip), "lane_tip", 7), c.expected, c.tip);
}

TEST(GuidanceCard, OfAStatusIsSilentAndAlone) {
    // Unlike a tip, a status keeps a priority that is no number: "x" comes through unchanged.
    expect_fields(
        build_status_card(parsed(R"({"status_bubble": {"tone": "go"}, "displayDurationMs": 5, "priority": "x"})"), 7),
        R"({"statusBubble": {"tone": "go"}, "bubbleVariant": "status_signal", "display_mode": "status_only",
                      "maxCards": 1, "priority": "x", "speech": {"enabled": false}, "tts": {"enabled": false},
                      "displayDurationMs": 5, "trigger": ""})",
        "status");
}

TEST(GuidanceCard, OfAnEndNamesRoleAndReason) {
    StatusClear clear{.role = "support",
                      .game_time = 12.3456,
                      .reason = "no_status_candidate",
                      .status_version = parsed(R"({"epoch": "e", "revision": 2, "more": 1})"),
                      .position_estimate = parsed(R"({"expiresAtMs": 8})")};
    expect_fields(
        build_status_clear_card(clear, 7),
        R"({"priorityKey": "status_clear:SUPPORT:no_status_candidate", "show": false, "displayMode": "status_only",
                      "positionEstimate": {"expiresAtMs": 8}, "displayDurationMs": 0})",
        "clear");
    // The estimate expires at 8, so it is kept at 7 and already gone at 8 itself.
    EXPECT_TRUE(build_status_clear_card(clear, 8)["positionEstimate"].is_null());
    // Seconds become rounded milliseconds: 12.3456 gives 12346. The version keeps its epoch and
    // revision but drops "more".
    expect_fields(build_status_clear_runtime_event(clear),
                  R"({"gameTime": 12346, "role": "SUPPORT", "statusVersion": {"epoch": "e", "revision": 2},
                      "eventKind": "status_cleared"})",
                  "event");
    // An empty role drops out together with its colon.
    clear.role = "";
    EXPECT_EQ(build_status_clear_card(clear, 7)["priorityKey"], Json("status_clear:no_status_candidate"));
}

TEST(ShownGuidance, IsTakenAwayOnceUnlessThatFailed) {
    ShownGuidance shown;
    EXPECT_TRUE(shown.needs_clear("e:1"));
    shown.record_clear("e:1", false);
    EXPECT_TRUE(shown.needs_clear("e:1")) << "nobody got it";
    shown.record_clear("e:1", true);
    EXPECT_FALSE(shown.needs_clear("e:1"));
    shown.status_since_clear = true;
    // A true answer already claims the clear, which is why the same question right after it gets
    // false. Recording a failed clear gives the claim back, so that it can be tried again.
    EXPECT_TRUE(shown.needs_clear("e:1"));
    EXPECT_FALSE(shown.needs_clear("e:1"));
    EXPECT_TRUE(shown.needs_clear("e:2"));
}

}
}
