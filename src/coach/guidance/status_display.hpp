#pragma once
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// The last step of a status towards the overlays. Both run as jobs after the tick.
namespace tarnivel::coach {

void display_status_lights(const bridge::ServiceContext& context, const Json& status);

// Takes away what the overlays still show.
struct StatusClear {
    std::string role;
    double game_time = 0;
    std::string_view reason;
    Json status_version;     // from the status authority
    Json position_estimate;  // of a player whose icon is hidden; else null
};
void publish_status_clear(const bridge::ServiceContext& context, const StatusClear& clear);

// Lights of reminders and jungle calls, to every window and local client
void publish_reminder_lights(const bridge::ServiceContext& context, const std::vector<Json>& lights);

}
