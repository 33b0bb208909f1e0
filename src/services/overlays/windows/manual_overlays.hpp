#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "services/bridge/service_context.hpp"

// Windows that testers show and hide by hand.
namespace tarnivel::overlays {

inline constexpr std::string_view minimap_overlay = "overlay-minimap";

// Answers how the window is shown. Fails with "manual_overlay_forbidden: …" for those that the overlays show
// themselves.
Result<Json> show_manual_overlay(const bridge::ServiceContext& context, std::string_view label);
Result<> hide_manual_overlay(const bridge::ServiceContext& context, std::string_view label);

}
