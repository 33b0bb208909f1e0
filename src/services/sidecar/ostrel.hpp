#pragma once
#include <memory>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"

namespace tarnivel::sidecar {

// Supervises the outside program that reads health bars from the screen. One managed object; it decides by itself
// whether that program runs.
class SidecarManager {
public:
    explicit SidecarManager(const bridge::ServiceContext& context);

    void pause_for_smooth_mode();
    void refresh(std::string_view reason);  // looks again whether it should run; never waits

    // For the end of the program: marks it as stopping for this reason, and ends it.
    void shut_down(const Scope& scope, std::string_view reason);
};

}
