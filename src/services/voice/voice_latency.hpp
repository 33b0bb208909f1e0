#pragma once
#include <optional>
#include <string>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"

namespace tarnivel::voice {

// Tells the clock of this run from those of others: "native:" and a UUID
const std::string& voice_latency_trace_id();

// How long somebody has waited: since his speech was ready to be read, and since its reading began.
Json build_voice_latency(TimePoint now, std::optional<TimePoint> ready_at, std::optional<TimePoint> reading_since);

}
