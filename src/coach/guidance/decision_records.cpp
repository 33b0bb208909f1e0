#include "coach/guidance/decision_records.hpp"
#include <algorithm>
#include "base/core/missing.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/web_view/application.hpp"
#include "services/recording/recording.hpp"

namespace tarnivel::coach {

namespace {

// Which status was taken away; documents inside it would only be a copy of the match.
Json status_version_summary(const Json& version) {
    Json summary = Json::object();
    for (const char* key : {"epoch", "revision", "issuedAtMs"})
        if (const Json* value = version.find(key); value && !value->is_object() && !value->is_array())
            summary.set(key, *value);
    return summary;
}

}

Json build_status_bubble_runtime_event(const Json&, std::string_view, double, std::string_view) {
    return missing<"recording: events of status decisions", Json>();
}

Json build_live_guidance_runtime_event(const Json&, std::string_view) {
    return missing<"recording: events of tips", Json>();
}

Json build_quest_runtime_state_event(const Json&) { return missing<"recording: events of tasks", Json>(); }

Json build_teamfight_runtime_event(const Json&) { return missing<"recording: events of fights", Json>(); }

Json build_status_clear_runtime_event(const StatusClear& clear) {
    return Json::object({
        {"schemaVersion", "runtime_decision_event_v1"},
        {"eventKind", "status_cleared"},
        {"category", "runtime_delivery"},
        {"logicalPath", "runtime/status/frontend_event"},
        {"deliveryStatus", "cleared"},
        {"sourceSchema", "live_guidance_update_v1"},
        {"authorityTier", "display_transport"},
        {"epistemicScope", "frontend_event"},
        {"gameTime", game_time_ms(clear.game_time)},
        {"timeQuality",
         Json::object({{"clockSource", "live_client_game_time"}, {"sourceCadenceMs", 1000}, {"uncertaintyMs", 1000}})},
        {"degradation", Json::object({{"higherPriorityMissing", Json::array()}, {"reason", nullptr}, {"used", false}})},
        {"role", ascii_upper(trim(clear.role))},
        {"reason", trim(clear.reason)},
        {"statusVersion", status_version_summary(clear.status_version)},
        {"claimPolicy",
         Json::object(
             {{"provesFrontendClearEventEmitted", true}, {"provesRendered", false}, {"provesUserAttention", false}})},
    });
}

void record_runtime_decision_event(const bridge::ServiceContext& context, Json event) {
    missing<"telemetry: calibration by what the status says">();
    auto* recording = context.application.managed().find<recording::RecordingRuntime>();
    if (recording && !event.is_null()) recording->append_runtime_decision_event(std::move(event));
}

std::uint64_t game_time_ms(double game_time) {
    return static_cast<std::uint64_t>(std::max<std::int64_t>(rounded_i64(game_time * 1000), 0));
}

void record_native_jungle_call(const bridge::ServiceContext&, std::int64_t, double, const Json&) {
    missing<"telemetry: chances of growth">();
}

}
