/*
 * Defines the call for calibration pictures; its three parameters are unnamed and go unread.
 */
#include "services/sidecar/auto_calibration.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::sidecar {

void run_auto_calibration_capture(const bridge::ServiceContext&, const Json&, const Json&) {
    missing<"sidecar: pictures for calibration">();
}

}
