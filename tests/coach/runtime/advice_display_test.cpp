/*
 * Checks that advice which isn't shown leaves nothing behind, and that shown advice leaves its
 * marks in several places: a card for the websocket clients, a note in the bridge's match
 * documents and, in the coach's live state, a remembered note and the time of the last request.
 * The fixture registers a client with the bridge that counts the guidance cards it is sent. Tips
 * enter through show_realtime_tip, or through display_advice with a callback that gathers the
 * response statuses.
 */
#include "coach/runtime/advice_display.hpp"
#include <gmock/gmock.h>
#include "coach/runtime/running_coach.hpp"
#include "services/bridge/match_documents.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::SizeIs;

struct AdviceDisplay : testing::Test {
    AdviceDisplay() {
        bridge::register_ws_client(running.bridge, {.send = [this](const auto& text) {
                                       cards += text->contains("LIVE_GUIDANCE_UPDATE");
                                       return true;
                                   }});
    }
    // Tasks end before the members go: `coach` is destroyed ahead of `running`, and a task still
    // at work could otherwise reach it.
    ~AdviceDisplay() override { running.services.tasks.stop_all(); }

    std::size_t kept_notes() { return running.bridge.area<bridge::MatchDocuments>().lock()->coach_notes.size(); }
    std::vector<std::string> responses(std::string_view tip) {
        std::vector<std::string> statuses;
        display_advice(
            coach, {.tip = parsed(tip),
                    .trigger = "strategy",
                    .voice_opportunity_key = "dragon:300",
                    .record_response = [&](std::string_view status, const Json&) { statuses.emplace_back(status); }});
        return statuses;
    }

    int cards = 0;  // that local clients were given
    RunningCoach running;
    // Declared after `running`, since it is built from that member's services.
    CoachRuntime coach{running.services, running.services.sidecar, running.services.live_client,
                       running.services.backend};
};

TEST_F(AdviceDisplay, WhatIsNotShownLeavesNoTrace) {
    for (const char* refused :
         {R"({"text": "x", "suppressed": true})", R"({"text": "x", "shouldDisplay": false})",
          R"({"text": "x", "liveDecision": {"should_display": false}})", R"({"text": "x", "show": false})",
          R"({"text": "x", "reminderDecision": {"reminderId": "r"}})",
          R"({"text": "x", "statusBubble": {"evidence": {"actionDecision": {"epoch": "old"}}}})"})
        show_realtime_tip(coach, parsed(refused), "lane_tip");
    // No flag refuses this one; it differs from the tip shown below in its text and its trigger.
    show_realtime_tip(coach, parsed(R"({"text": "x"})"), "dragon_reminder");
    EXPECT_EQ(cards, 0);
    EXPECT_EQ(kept_notes(), 0u);
    EXPECT_THAT(coach.live.lock()->shown.notes, IsEmpty());
    EXPECT_EQ(coach.live.lock()->tick.tips.last_request_ms, 0u);
    EXPECT_THAT(responses(R"({"text": "x", "suppressed": true})"), ElementsAre("not_emitted"));

    show_realtime_tip(coach, parsed(R"({"text": "Ward."})"), "lane_tip");
    EXPECT_EQ(cards, 1);
    EXPECT_EQ(kept_notes(), 1u);
    EXPECT_NE(coach.live.lock()->tick.tips.last_request_ms, 0u) << "the next one is asked for a minute later";
}

TEST_F(AdviceDisplay, AStrategyIsRememberedWithItsAction) {
    EXPECT_THAT(
        responses(R"({"primaryTip": "Go top.", "statusBubble": {"tone": "go"}, "supportDecisionPilot": {"id": 1}})"),
        ElementsAre("displayed"));
    const auto state = coach.live.lock();
    ASSERT_THAT(state->shown.notes, SizeIs(1));
    // With no action given, the text of the primary tip serves as the action.
    EXPECT_EQ(state->shown.notes[0]["deliveredStrategy"]["action"], Json("Go top."));
    EXPECT_FALSE(state->shown.status_since_clear) << "a status that nobody has chosen isn't shown";
    EXPECT_THAT(state->support_pilot.shown_at_ms, SizeIs(1));
}

}
}
