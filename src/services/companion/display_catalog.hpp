#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "platform/system/monitors.hpp"

// The user's monitors, as the companion can be told to look at one of them.
namespace tarnivel::companion {

struct CompanionDisplay {
    std::string source_id;   // "screen:0:0" for the primary one
    std::string device_key;  // stays with the monitor on this machine
    std::string title;
    bool is_primary = false;
    Bounds bounds;
};

std::vector<CompanionDisplay> displays_of(std::vector<Monitor> monitors);

// These look at the machine. The list is never empty.
Result<std::vector<CompanionDisplay>> list_displays();
std::optional<CompanionDisplay> find_display(std::string_view name);  // an id, a key, or a word for the primary one
const CompanionDisplay* display_named(const std::vector<CompanionDisplay>& displays, std::string_view name);

Json display_catalog_json(const std::vector<CompanionDisplay>& displays, std::uint64_t observed_at_ms);

std::string display_device_key(std::string_view identity);
std::string native_display_source_id(std::string_view key);

}
