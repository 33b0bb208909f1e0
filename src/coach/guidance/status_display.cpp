#include "coach/guidance/status_display.hpp"
#include "base/core/missing.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

void display_status_lights(const bridge::ServiceContext&, const Json&) { missing<"guidance: status lights">(); }

void publish_status_clear(const bridge::ServiceContext&, const StatusClear&) {
    missing<"guidance: taking a status away">();
}

void publish_reminder_lights(const bridge::ServiceContext& context, const std::vector<Json>& lights) {
    for (const Json& light : lights) {
        bridge::emit_to_all(context.application, "reminder-light-update", light);
        bridge::broadcast(context.bridge, {"REMINDER_LIGHT_UPDATE", light});
    }
}

}
