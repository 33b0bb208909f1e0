#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "coach/context/tick_view.hpp"

// For developers who replay strategic tips and have switched that on: each request as it was made, and what became of
// it.
namespace tarnivel::coach {

struct StrategicTipReference {
    std::string game_id, capture_id, trigger;
};
// None while it is switched off.
std::optional<StrategicTipReference> capture_strategic_tip_payload(const CoachServices& services, const Json& payload,
                                                                   std::string_view trigger);

struct StrategicTipResponse {
    std::optional<int> http_status;
    std::string_view error;
    const Json* response = nullptr;  // the tip
};
// Returns at once; without a captured request there is nothing to keep.
void record_strategic_tip_response(const CoachServices& services, const std::optional<StrategicTipReference>& capture,
                                   std::string_view outcome, const StrategicTipResponse& response = {});

}
