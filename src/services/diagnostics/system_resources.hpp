#pragma once
#include <optional>
#include <string>
#include <vector>
#include "base/core/json.hpp"
#include "platform/system/graphics_adapters.hpp"
#include "platform/system/monitors.hpp"

// What the machine is like that the program runs on
namespace tarnivel::diagnostics {

Json display_list(std::vector<Monitor> monitors);  // the main one first, then the fastest and the largest

// What stays the same while the program runs
Json machine_resources(const std::vector<GraphicsAdapter>& adapters);
// The same as it is now, reduced to what may be kept
Json system_resources(Json machine, Json displays, Json web_view_processes);

// What may be kept of "systemResources". What was reduced once stays as it is.
Json compact_system_resources(const Json& value);
Json compact_displays(const Json& value);

}
