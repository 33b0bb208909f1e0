/*
 * Describes memory, processor cores, graphics adapters, displays and two graphics settings of
 * Windows as JSON. The parts that stay the same are gathered once, and system_resources() adds the
 * current ones to a copy. All of it then passes through the compact functions, which build new
 * objects from a fixed set of members, so that a member nobody names there falls away. A new value
 * therefore has to be added both where it is gathered and where it is compacted.
 */
#include "services/diagnostics/system_resources.hpp"
#include <ranges>
#include <thread>
#include "platform/system/machine.hpp"
#include "platform/system/registry.hpp"
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/processor_use.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::string_view schema = "system_resources_v1";
// Written by graphics_settings() and the one word that compact_graphics_settings() accepts as
// source, so both have to use this constant.
constexpr std::string_view settings_source = "windows_registry_config";
constexpr std::size_t most_adapters = 16, most_displays = 16;
// 65,536 TiB, the upper limit passed along for each size of memory.
constexpr std::uint64_t most_bytes = std::uint64_t{1} << 56;

// Tells three cases apart: a number, a value that is surely not there, and one that nothing
// certain is known about. In the last case the number is empty and is_missing stays false.
struct MachineSetting {
    std::optional<std::uint32_t> number;
    bool is_missing = false;  // rather than of another kind, or unreadable
};
// Reads one value below the local machine's root of the registry.
MachineSetting machine_setting(std::string_view path, std::string_view name) {
    const RegistryKey key{RegistryRoot::local_machine, path};
    const auto number = read_registry_number(key, name);
    // The outer optional state is whether reading worked, the inner one whether there was a
    // number. A failure ends here without counting as missing.
    if (!number || *number) return {.number = number.value_or(std::nullopt)};
    // No number may also mean that the value holds text. It counts as missing when both kinds of
    // text could be read for and neither was found; a failed read leaves that open.
    const auto plain = read_registry_text(key, name),
               expandable = read_registry_text(key, name, RegistryText::expandable);
    return {.is_missing = plain && !*plain && expandable && !*expandable};
}

// Null for a number that means neither
Json chosen(const std::optional<std::uint32_t>& number, std::uint32_t on, std::uint32_t off) {
    // An empty number equals neither side and so gives null. For the scheduling mode 2 gives true,
    // 1 gives false, and 3 or no number gives null.
    if (number == on) return true;
    return number == off ? Json(false) : Json();
}

Json graphics_settings() {
    const MachineSetting planes = machine_setting(R"(SOFTWARE\Microsoft\Windows\Dwm)", "OverlayTestMode");
    const MachineSetting scheduling =
        machine_setting(R"(SYSTEM\CurrentControlSet\Control\GraphicsDrivers)", "HwSchMode");
    // The raw numbers go along with their readings, so a number that chosen() does not know can
    // still be seen. A missing overlay value means that nothing was switched off there, hence
    // false; a missing scheduling value leaves the reading null.
    return Json::object({{"source", settings_source},
                         {"overlayTestMode", planes.number},
                         {"mpoDisabledInRegistry", planes.is_missing ? Json(false) : chosen(planes.number, 5, 0)},
                         {"hwSchMode", scheduling.number},
                         {"hagsEnabledInRegistry", chosen(scheduling.number, 2, 1)}});
}

// Several that are alike are one entry with their count.
Json adapter_list(const std::vector<GraphicsAdapter>& adapters) {
    Json list = Json::array();
    for (const GraphicsAdapter& adapter : adapters) {
        // Each adapter starts as an entry of its own with a count of 1. Nothing here supplies a
        // driver version, so it is null.
        Json entry = Json::object({{"name", adapter.name},
                                   {"dedicatedVideoMemoryBytes", adapter.dedicated_bytes},
                                   {"isIntegrated", adapter.unified_memory},
                                   {"driverVersion", nullptr},
                                   {"dxgiEntries", 1}});
        // Name, memory and kind have to agree. Three identical adapters end as one entry with
        // "dxgiEntries" 3, while the same name with other memory stays apart.
        const auto same = std::ranges::find_if(list.items(), [&](const Json& other) {
            return other["name"] == std::as_const(entry)["name"] &&
                   other["dedicatedVideoMemoryBytes"].as_u64() == adapter.dedicated_bytes &&
                   other["isIntegrated"].as_bool() == adapter.unified_memory;
        });
        // The iterator points into the list itself, so the count is raised in place and the first
        // entry keeps its position.
        if (same == list.items().end())
            list.push(std::move(entry));
        else
            same->set("dxgiEntries", std::as_const(*same)["dxgiEntries"].as_u64().value_or(0) + 1);
    }
    return list;
}

// "31.0.15.4601"
Json kept_driver_version(const Json& value) {
    // Four parts of one to five digits are kept. "31.0.15" has too few parts, and a value that is
    // no text is read as an empty one; both become null.
    const auto parts = split(value.as_text().value_or(""), '.');
    const bool is_version = parts.size() == 4 && std::ranges::all_of(parts, [](std::string_view part) {
                                return !part.empty() && part.size() <= 5 && std::ranges::all_of(part, is_ascii_digit);
                            });
    return is_version ? value : Json();
}

template <class Keep>
Json kept_list(const Json& list, std::size_t most, Keep keep) {
    // Null says that there was no list, which differs from an empty list.
    if (!list.is_array()) return {};
    Json kept = Json::array();
    // The first entries are the ones that survive, so whoever builds a list has to put the
    // important ones in front.
    for (const Json& entry : list.items() | std::views::take(most)) kept.push(keep(entry));
    return kept;
}

// Every member is checked on its own, so one bad value does not cost the rest of the adapter.
Json compact_adapter(const Json& adapter) {
    return Json::object({{"name", kept_device_name(adapter["name"])},
                         {"dedicatedVideoMemoryBytes", kept_count(adapter["dedicatedVideoMemoryBytes"], most_bytes)},
                         {"isIntegrated", kept_flag(adapter["isIntegrated"])},
                         {"driverVersion", kept_driver_version(adapter["driverVersion"])},
                         {"dxgiEntries", kept_count_between(adapter["dxgiEntries"], 1, 64)}});
}

Json compact_graphics_settings(const Json& settings) {
    if (!settings.is_object()) return {};
    // The registry numbers have 32 bits, so the full range is let through, including numbers whose
    // meaning chosen() does not know.
    constexpr std::uint64_t most = std::numeric_limits<std::uint32_t>::max();
    return Json::object({{"source", kept_word(settings["source"], {settings_source})},
                         {"overlayTestMode", kept_count(settings["overlayTestMode"], most)},
                         {"mpoDisabledInRegistry", kept_flag(settings["mpoDisabledInRegistry"])},
                         {"hwSchMode", kept_count(settings["hwSchMode"], most)},
                         {"hagsEnabledInRegistry", kept_flag(settings["hagsEnabledInRegistry"])}});
}

}

// Takes a copy because it sorts in place. The order has to be set before compact_displays() cuts
// the list.
Json display_list(std::vector<Monitor> monitors) {
    // Greater comes first in each field, and true is greater than false. Of two secondary displays
    // one with 144 Hz and 1920 pixels of width goes before one with 60 Hz and 3840; equal ones
    // keep their order.
    std::ranges::stable_sort(monitors, std::greater(), [](const Monitor& monitor) {
        return std::tuple(monitor.primary, monitor.refresh_hz, monitor.bounds.width, monitor.bounds.height);
    });
    Json list = Json::array();
    for (const Monitor& monitor : monitors)
        list.push(Json::object({{"primary", monitor.primary},
                                {"width", monitor.bounds.width},
                                {"height", monitor.bounds.height},
                                {"refreshHz", monitor.refresh_hz}}));
    return compact_displays(list);
}

Json machine_resources(const std::vector<GraphicsAdapter>& adapters) {
    // Zero stands for an unknown size here and becomes null rather than a machine without memory.
    const std::uint64_t memory = physical_memory_bytes();
    return Json::object({{"totalMemoryBytes", memory ? Json(memory) : Json()},
                         {"logicalCores", std::thread::hardware_concurrency()},
                         {"gpus", adapter_list(adapters)},
                         {"graphicsSettings", graphics_settings()}});
}

// The machine comes as a copy, so the caller can use the same stable part again for the next
// measurement. Everything has to be set before the last step, which checks the additions too.
Json system_resources(Json machine, Json displays, Json web_view_processes) {
    machine.set("availableMemoryBytes", available_memory_bytes());
    machine.set("displays", std::move(displays));
    machine.set("webviewProcesses", std::move(web_view_processes));
    return compact_system_resources(machine);
}

// Runs twice on displays from display_list(): there and again within compact_system_resources().
// What it returns therefore has to pass its own limits unchanged.
Json compact_displays(const Json& value) {
    return kept_list(value, most_displays, [](const Json& display) {
        return Json::object({{"primary", kept_flag(display["primary"])},
                             {"width", kept_count_between(display["width"], 1, 65'535)},
                             {"height", kept_count_between(display["height"], 1, 65'535)},
                             {"refreshHz", kept_count_between(display["refreshHz"], 2, 1000)}});
    });
}

// Gives null for anything but an object. The schema name is set here and not taken from the input,
// so the result names the form that this code has just built.
Json compact_system_resources(const Json& value) {
    if (!value.is_object()) return {};
    return Json::object({{"schemaVersion", schema},
                         {"totalMemoryBytes", kept_count(value["totalMemoryBytes"], most_bytes)},
                         {"availableMemoryBytes", kept_count(value["availableMemoryBytes"], most_bytes)},
                         {"logicalCores", kept_count_between(value["logicalCores"], 1, 4096)},
                         {"gpus", kept_list(value["gpus"], most_adapters, compact_adapter)},
                         {"displays", compact_displays(value["displays"])},
                         {"graphicsSettings", compact_graphics_settings(value["graphicsSettings"])},
                         {"gpuTotalPercent", nullptr},  // nobody measures these two
                         {"gpuOwnedPercent", nullptr},
                         {"webviewProcesses", compact_webview_cpu_sample(value["webviewProcesses"])}});
}

}
