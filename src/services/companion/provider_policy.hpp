#pragma once
#include <cstdint>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// What the service takes of all that the companion could send it, and how its answers arrive: a part of its
// conversation.
struct ProviderPolicy {
    struct Replies {
        std::string mode = "text_downlink_receipt", owner = "coach_persona_policy",
                    delivery = "session_downlink_outbox";
        bool requires_playback_drain = false, audio_enabled = false;
    };

    std::string version = "tarnivel_companion_model_lane_policy_v0_intake_only";
    std::vector<std::string> selected_rails, dropped_rails, drop_reasons;
    Replies replies;
    std::string uncertainty = "limited", correction = "none";
    LastChange last_change;

    bool apply(const Json& document, std::uint64_t now_ms);  // false when the document doesn't speak of it
    Json to_json() const;

private:
    std::string_view uncertainty_under(const Json& authority) const;
};

}
