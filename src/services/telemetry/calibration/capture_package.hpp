#pragma once
#include "services/telemetry/calibration/capture_folder.hpp"

namespace tarnivel::telemetry {

// What the package says of itself: whatever is known of the capture, but not whose it is.
Json capture_manifest(const CaptureMeta& meta);

// A capture as one ZIP for others to look at, as a "status_calibration_attachment_v1". Fails with
// "calibration_capture_not_found" where there is too little to look at, "calibration_size_invalid" or
// "calibration_storage_failed".
Result<Json> package_capture(const CapturePlace& place, const CaptureMeta& meta);

}
