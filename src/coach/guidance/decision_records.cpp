#include "coach/guidance/decision_records.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

Json build_status_bubble_runtime_event(const Json&, std::string_view, double, std::string_view) {
    return missing<"recording: events of status decisions", Json>();
}

void record_runtime_decision_event(const bridge::ServiceContext&, Json) { missing<"recording: events of decisions">(); }

void publish_coach_note(const bridge::ServiceContext&, const Json&, std::string_view) {
    missing<"guidance: coach notes">();
}

void record_native_jungle_call(const bridge::ServiceContext&, std::int64_t, double, const Json&) {
    missing<"telemetry: chances of growth">();
}

}
