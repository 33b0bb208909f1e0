#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The last step of a guidance card towards the overlays, the phones and the local clients. The coach makes cards ahead,
// so by now the match may be another one.
namespace tarnivel::coach {

struct LiveGuidanceGate {
    std::function<std::optional<std::string>(const Json& card)> refusal;  // why the card can't be shown any more
    std::function<void(const Json& card, std::string_view reason)> record_skipped;
};

// The one way of every card. False when the windows didn't get it: then nothing is recorded as shown.
bool show_live_guidance(const bridge::ServiceContext& context, const Json& card);

// Takes the text of one reminder away, if the player can still read it.
void withdraw_text(const bridge::ServiceContext& context, const std::string& reminder_id, std::uint64_t observed_at_ms);

// Shows the card or records why not.
void publish_live_guidance(const bridge::ServiceContext& context, const LiveGuidanceGate& gate, const Json& card);

// The same for cards about returning to the lane, which the player can switch off.
void publish_live_guidance_gated(const bridge::ServiceContext& context, const LiveGuidanceGate& gate, const Json& card);

}
