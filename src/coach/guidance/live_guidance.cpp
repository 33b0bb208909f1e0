/*
 * Sends cards to the application's windows and to the bridge's clients. Every path ends in
 * show_live_guidance; the two publish functions put checks before it, first the player's setting
 * and then the gate's refusal, and hand a stopped card to record_skipped with the reason.
 */
#include "coach/guidance/live_guidance.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

bool show_live_guidance(const bridge::ServiceContext& context, const Json& card) {
    const bool is_sent = bridge::emit_to_all(context.application, "live-guidance-update", card);
    // The broadcast goes out whether or not the windows got the card, and the result speaks of the
    // windows alone.
    bridge::broadcast(context.bridge, {"LIVE_GUIDANCE_UPDATE", card});
    return is_sent;
}

void withdraw_text(const bridge::ServiceContext& context, const std::string& reminder_id,
                   std::uint64_t observed_at_ms) {
    // Goes out without asking a gate, since it only takes text away and carries none.
    show_live_guidance(context, Json::object({{"show", false},
                                              {"clearReminderId", reminder_id},
                                              {"clearReminderObservedAtMs", observed_at_ms},
                                              {"updatedAt", context.bridge.clock().unix_ms_u64()}}));
}

void publish_live_guidance(const bridge::ServiceContext& context, const LiveGuidanceGate& gate, const Json& card) {
    // Both functions of the gate must be set, as calling an empty std::function throws.
    if (const auto reason = gate.refusal(card)) return gate.record_skipped(card, *reason);
    show_live_guidance(context, card);
}

void publish_live_guidance_gated(const bridge::ServiceContext& context, const LiveGuidanceGate& gate,
                                 const Json& card) {
    if (!settings::system_reminder_enabled(context.settings, "returns"))
        return gate.record_skipped(card, "system_reminder_disabled");
    publish_live_guidance(context, gate, card);
}

}
