#include "services/recording/video/capture_capabilities.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Json capture_capability_report(std::optional<std::string_view>) {
    return missing<"recording: report of the capture", Json>();
}

}
