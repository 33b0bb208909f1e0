#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include "base/core/async.hpp"
#include "coach/context/realtime_coach_trace.hpp"

// What developers keep of a match that they want to replay: only what is new since the last tick.
namespace tarnivel::coach {

struct QuestCaptureState {
    std::set<std::string, std::less<>> event_ids;
    std::string last_frame_id;
    std::uint64_t last_snapshot_at_ms = 0, last_trace_at_ms = 0;  // 0: never
    std::optional<double> last_snapshot_time;

    // Each kind of failure is told once in a match.
    using ReportedFailures = std::shared_ptr<Guarded<std::set<std::string>>>;
    std::string game_key;
    ReportedFailures reported;
};

// Nothing when nothing is new.
std::optional<RawRuntimeInputs> take_new_inputs(QuestCaptureState& capture, const Json& snapshot, const Json& frame,
                                                std::uint64_t now_ms);
QuestCaptureState::ReportedFailures reported_failures(QuestCaptureState& capture, const std::string& game_key);
bool is_trace_due(QuestCaptureState& capture, std::uint64_t now_ms);

}
