#include "services/evidence/visual_source_health.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"

namespace tarnivel::evidence {

Json visual_evidence_source_health(const VisualSourceHealth& health) {
    const std::string_view reason = trim(health.reason);
    return Json::object(
        {{"schemaVersion", "tarnivel_visual_evidence_source_health_v1"},
         {"source", trim(health.source)},
         {"sourceStatus", trim(health.source_status)},
         {"observedAtMs", health.observed_at_ms},
         {"generatedAtMs", health.generated_at_ms},
         {"ageMs", health.observed_at_ms ? Json(ms_since(*health.observed_at_ms, health.generated_at_ms)) : Json()},
         {"availability", Json::object({{"status", trim(health.status)},
                                        {"reason", reason.empty() ? Json() : Json(reason)},
                                        {"sourceAvailable", health.source_available},
                                        {"qualityAccepted", health.quality_accepted},
                                        {"usable", health.usable}})}});
}

}
