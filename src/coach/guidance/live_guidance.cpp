#include "coach/guidance/live_guidance.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

void show_live_guidance(const bridge::ServiceContext& context, const Json& card) {
    bridge::emit_to_all(context.application, "live-guidance-update", card);
    bridge::broadcast(context.bridge, {"LIVE_GUIDANCE_UPDATE", card});
}

void publish_live_guidance(const bridge::ServiceContext& context, const LiveGuidanceGate& gate, const Json& card) {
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
