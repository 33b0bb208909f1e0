#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "services/companion/record_change.hpp"

namespace tarnivel::companion {

// Who answers for the companion, and what can be sent there, as the service has chosen it: a part of its conversation.
struct ModelLane {
    std::string selected_model_id, provider, service_env;
    bool host_route_resolved = false;
    std::string host_source;
    bool supports_session_ws = false, supports_main_screen = false, supports_second_window = false;
    bool supports_voice = false;
    std::optional<std::uint32_t> max_context_tokens;
    std::uint32_t availability_model_count = 0;
    bool selected = false;
    LastChange last_change;

    bool apply(const Json& document, std::uint64_t now_ms);  // false when the document doesn't speak of it
    Json to_json() const;
};

}
