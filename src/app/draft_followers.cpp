/*
 * Supplies the draft code with callbacks into the coach and into the pool window, so that it can
 * drive both through plain functions. The callbacks share their window objects through pointers,
 * which keeps those alive as long as a callback exists.
 */
#include "app/draft_followers.hpp"
#include "coach/quests/training_challenge/prompt.hpp"
#include "coach/voice/draft_summary_voice.hpp"
#include "services/overlays/draft/pool_queue_window.hpp"

namespace tarnivel {

draft::DraftFollowers draft_followers(const bridge::ServiceContext& context) {
    // Found once and shared, so that the summary is stopped in the same windows in which it was
    // begun. The context is held by reference and must outlive the followers.
    const auto windows = std::make_shared<const coach::VoiceWindows>(coach::VoiceWindows::of(context.application));
    return {.draft_analysed =
                [&context, windows](const draft::DraftOutlook& draft) {
                    coach::refresh_draft_summary_brief(context, *windows, draft);
                },
            .draft_over = [windows] { coach::stop_draft_summary_voice(*windows); },
            .challenge_prompt =
                [&context](std::string_view session_key, std::string_view role) {
                    return coach::build_training_challenge_bp_prompt(context, session_key, role);
                }};
}

// Both callbacks act on one window object, so hide reaches the window that place has put up.
draft::PoolPanel pool_panel(const bridge::ServiceContext& context) {
    const auto window = std::make_shared<overlays::PoolQueueWindow>(context);
    return {.place = [window](const Json& snapshot,
                              std::uint32_t height) { window->place_pool_queue_window(snapshot, height); },
            .hide = [window] { window->hide_pool_queue_window(); }};
}

}
