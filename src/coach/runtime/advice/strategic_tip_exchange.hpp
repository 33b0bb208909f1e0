#pragma once
#include <optional>
#include <string>
#include "coach/advice/strategic_tip_capture.hpp"
#include "coach/runtime/advice_display.hpp"

namespace tarnivel::coach {

struct StrategicRequest {
    std::string trigger, key;
    Json payload;
    RequestHandle handle;
    std::optional<StrategicTipReference> capture;
};
struct StrategicReply {
    std::optional<bool> provider_attempted;  // whether the backend had any work with it; nothing when it doesn't say
    std::optional<StrategicTip> tip;         // none when the player isn't to see one
};

// Sends one request and judges the answer. Fails when there is none, and when the match has moved on before it was
// sent.
Result<StrategicReply> send_strategic_tip_request(CoachRuntime& coach, const Scope& scope,
                                                  const StrategicRequest& request);

}
