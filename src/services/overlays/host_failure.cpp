/*
 * Passes its three calls to missing under one feature name; neither label nor phase is read or
 * recorded here.
 */
#include "services/overlays/host_failure.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

void record_overlay_host_failure(std::string_view) { missing<"overlays: host failures">(); }
bool overlay_host_failed(std::string_view) { return missing<"overlays: host failures", bool>(); }
void offer_overlay_restart(const bridge::ServiceContext&, std::string_view) { missing<"overlays: host failures">(); }

}
