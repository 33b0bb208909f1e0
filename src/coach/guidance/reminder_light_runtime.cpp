/*
 * Sends out reminders and lights one by one, in the order of the given vectors. A reminder is
 * first handed to keep_reminder_delivery, and only then does its sound, if it has one, go to the
 * windows. Lights go to the windows and to the bridge's clients alike.
 */
#include "coach/guidance/reminder_light_runtime.hpp"
#include "coach/context/match_record.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"

namespace tarnivel::coach {

void emit_reminder_sounds(const bridge::ServiceContext& context, const std::vector<Json>& reminders) {
    // Read once before the loop, so that all reminders of one call carry the same game id.
    const std::string game_key = bridge::current_game_id_text(context.bridge);
    for (const Json& reminder : reminders) {
        // Must come before the check for a sound, or silent reminders would not be noted. The
        // result travels with the sound as "capture".
        const bool is_kept = keep_reminder_delivery(context, game_key, reminder);
        if (!reminder["sound"].is_text()) continue;
        bridge::emit_to_all(context.application, "coach-reminder-sound",
                            Json::object({{"gameId", game_key},
                                          {"sound", reminder["sound"]},
                                          {"capture", is_kept},
                                          {"fireId", reminder["fireId"]},
                                          {"ruleId", reminder["ruleId"]},
                                          {"observedAtMs", context.bridge.clock().unix_ms_u64()}}));
    }
}

void publish_reminder_lights(const bridge::ServiceContext& context, const std::vector<Json>& lights) {
    for (const Json& light : lights) {
        bridge::emit_to_all(context.application, "reminder-light-update", light);
        bridge::broadcast(context.bridge, {"REMINDER_LIGHT_UPDATE", light});
    }
}

}
