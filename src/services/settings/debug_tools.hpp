#pragma once
#include "services/settings/settings.hpp"

// Tools for finding faults, for users whom the backend has confirmed as testers. For all others every tool is off,
// whatever is stored.
namespace tarnivel::settings {

bool debug_tools_authorized(const Settings& settings);

struct DebugTools {
    bool debug_mode = false;  // without it no other tool works
    bool minimap_overlay = false;
    bool client_probe = false;
    bool raw_capture = false;  // of what the game client and the match history services send

    bool operator==(const DebugTools&) const = default;
};
DebugTools read_debug_tools(const Settings& settings);  // what works now

// Stores the switches; what this version doesn't know of stays.
Result<> store_debug_tools(Settings& settings, const DebugTools& tools);
// Debug mode and the minimap's overlay together; the other switches stay as they are.
Result<> store_minimap_overlay(Settings& settings, bool enabled);

}
