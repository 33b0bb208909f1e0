/*
 * Turns stored points in time into waiting times in milliseconds, under an id that stays the same
 * for the whole run.
 */
#include "services/voice/voice_latency.hpp"
#include "base/core/hashing.hpp"

namespace tarnivel::voice {

namespace {

// Who waits for an hour has closed his machine meanwhile.
Json waited_ms(TimePoint now, std::optional<TimePoint> since) {
    // A missing start gives an empty value, not 0, as does a wait of over an hour; exactly one
    // hour still counts, as 3600000.
    if (!since || now - *since > 1h) return {};
    return std::chrono::duration_cast<std::chrono::milliseconds>(now - *since).count();
}

}

const std::string& voice_latency_trace_id() {
    // Made at the first call and kept from then on.
    static const std::string id = "native:" + random_uuid();
    return id;
}

Json build_voice_latency(TimePoint now, std::optional<TimePoint> ready_at, std::optional<TimePoint> reading_since) {
    return Json::object({{"clockDomain", voice_latency_trace_id()},
                         {"segmentReadyToClaimMs", waited_ms(now, ready_at)},
                         {"asrMs", waited_ms(now, reading_since)},
                         {"speechEndToVadEndpointMs", Json()}});
}

}
