#pragma once
#include "services/bridge/service_context.hpp"
#include "services/telemetry/calibration/capture_recorder.hpp"
#include "services/telemetry/calibration/lost_rows.hpp"

namespace tarnivel::telemetry {

// What the main window asks of calibration: an object with `action`
bool is_calibration_request(const Json& request);

Json signed_out_calibration_state();

// Answers for who is signed in, on the recorder's thread, so that nothing is written meanwhile.
class CalibrationRequests {
public:
    CalibrationRequests(const bridge::ServiceContext& context, CaptureRecorder& recorder, LostRows& lost,
                        const TelemetrySession& player);

    Result<Json> answer(const Json& request);

private:
    Result<> hand_over_lost_rows();
    Result<> configure(const Json& request);
    Result<> note_result(const std::filesystem::path& root, const Json& request);
    Result<Json> prepare(const CapturePlace& place) const;
    Result<Json> state(const std::filesystem::path& root) const;

    const bridge::ServiceContext& context_;
    CaptureRecorder& recorder_;
    LostRows& lost_;
    const TelemetrySession& player_;
    const std::uint64_t now_ms_;
};

}
