#pragma once
#include <cstdint>
#include <vector>
#include "base/core/async.hpp"
#include "services/telemetry/calibration/capture_folder.hpp"

namespace tarnivel::telemetry {

// Counts what never reached a capture, so that it says itself that something is missing. Knows eight matches at most.
class LostRows {
public:
    struct OfCapture {
        CapturePlace place;
        std::uint64_t rows = 0;
    };

    void add(const CapturePlace& place, std::uint64_t rows);
    std::uint64_t take(const CapturePlace& place);
    std::vector<OfCapture> take_all_of(std::string_view user);

private:
    Guarded<std::vector<OfCapture>> lost_;
};

}
