#pragma once
#include <functional>
#include <memory>
#include <mutex>
#include "services/sidecar/sidecar_manager.hpp"
#include "services/telemetry/calibration/calibration_session.hpp"
#include "services/telemetry/calibration/capture_recorder.hpp"
#include "services/telemetry/calibration/lost_rows.hpp"
#include "services/telemetry/calibration/minimap_watch.hpp"

namespace tarnivel::telemetry {

// Keeps what the coach saw and decided in a player's matches, as long as he allows it, so that its judgement can be
// checked against the game's own data. One managed object. Who tells it something never waits for a file: one thread
// writes, and what it can't keep up with is counted as lost.
class StatusCalibration {
public:
    StatusCalibration(const bridge::ServiceContext& context, sidecar::SidecarManager& sidecar);

    // Each second of a match: who is recorded is decided before the game is asked, and what it says belongs to him.
    std::optional<CalibrationSession> session_of_tick() const;
    void observe_frame(const CalibrationSession& session, std::shared_ptr<const Json> snapshot, std::string_view role);

    void observe_decision(const Json& event);  // every one that the coach records

    bool reads_minimap() const;  // a match is recorded, so that the sidecar may show its minimap

    // For the main window. The errors are codes, such as "calibration_unavailable".
    Result<Json> answer(const Scope& scope, const Json& request);

private:
    using Job = std::function<void(CaptureRecorder&)>;

    bool offer(Job job);  // false when there is too much to do already
    void write(const CalibrationSession& session, std::string_view what,
               std::function<Result<>(CaptureRecorder&)> record);
    Json fresh_frame(const CalibrationSession& session, std::uint64_t now_ms) const;
    void take_picture(const CalibrationSession& session, const AwaitedPicture& awaited);
    bool is_wanted(const CalibrationSession& session, const SidecarSource& source) const;
    std::uint64_t now_ms() const { return context_.tasks.clock().unix_ms_u64(); }

    const bridge::ServiceContext context_;
    sidecar::SidecarManager& sidecar_;
    Guarded<std::optional<CalibrationSession>> recorded_;  // the running match, while it is one to record
    Guarded<MinimapWatch> minimap_;
    LostRows lost_;
    Queue<Job> jobs_{64};
    std::once_flag started_;
    TaskPool tasks_;
};

// A usual match of ten people, with a player whose role is known
bool is_match_to_calibrate(const Json& snapshot, std::string_view role);

// What the player was shown of the jungler's status, or that one ended; with the time when it was decided
std::optional<std::uint64_t> time_of_calibrated_decision(const Json& event);

}
