#pragma once
#include <optional>
#include <string_view>
#include "base/core/result.hpp"
#include "platform/capture/region.hpp"

namespace tarnivel::mayhem {

// Why an offer couldn't be read: in which stage, and whether that passes by itself.
struct OcrCycleError {
    std::string_view stage, code;
    bool transient = false;
    std::optional<CaptureStatus> capture;  // why there is no picture
};
OcrCycleError classify_cycle_error(std::string_view reason);
OcrCycleError capture_failure_error(CaptureStatus status, std::string_view stage = "capture");

template <class T>
using Read = std::expected<T, OcrCycleError>;
inline std::unexpected<OcrCycleError> unread(std::string_view reason) {
    return std::unexpected(classify_cycle_error(reason));
}

}
