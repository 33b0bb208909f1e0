#include "services/companion/display_catalog.hpp"
#include <tuple>
#include "base/core/text.hpp"

namespace tarnivel::companion {

namespace {

// FNV-1a
std::uint64_t hash_of(std::string_view text) {
    std::uint64_t hash = 0xcbf29ce484222325;
    for (const char c : text) hash = (hash ^ static_cast<unsigned char>(c)) * 0x100000001b3;
    return hash;
}

}

std::string display_device_key(std::string_view identity) {
    return fmt::format("monitor-{:016x}", hash_of(ascii_lower(trim(identity))));
}

std::string native_display_source_id(std::string_view key) {
    const std::string known = ascii_lower(trim(key));
    return "native-display:" + (known.starts_with("monitor-") ? known : display_device_key(known));
}

std::vector<CompanionDisplay> displays_of(std::vector<Monitor> monitors) {
    std::erase_if(monitors,
                  [](const Monitor& monitor) { return monitor.bounds.width < 1 || monitor.bounds.height < 1; });
    std::ranges::stable_sort(monitors, {}, [](const Monitor& monitor) {
        return std::tuple(!monitor.primary, monitor.bounds.x, monitor.bounds.y, std::string_view(monitor.name));
    });
    std::vector<CompanionDisplay> displays;
    int others = 0;
    for (const Monitor& monitor : monitors) {
        std::string key = display_device_key(monitor.name);
        displays.push_back({.source_id = monitor.primary ? "screen:0:0" : native_display_source_id(key),
                            .device_key = std::move(key),
                            .title = monitor.primary ? "主屏幕" : fmt::format("副屏 {}", ++others),
                            .is_primary = monitor.primary,
                            .bounds = monitor.bounds});
    }
    return displays;
}

Result<std::vector<CompanionDisplay>> list_displays() {
    auto monitors = list_monitors();
    if (!monitors) return fail("display_catalog_enumeration_failed");
    auto displays = displays_of(std::move(*monitors));
    if (displays.empty()) return fail("display_catalog_empty");
    return displays;
}

const CompanionDisplay* display_named(const std::vector<CompanionDisplay>& displays, std::string_view name) {
    const std::string wanted = ascii_lower(trim(name));
    const bool wants_primary = one_of(wanted, {"", "screen:0:0", "primary_display", "primary-display"});
    for (const CompanionDisplay& display : displays)
        if (wants_primary
                ? display.is_primary
                : one_of(wanted, {display.source_id, display.device_key, native_display_source_id(display.device_key)}))
            return &display;
    return nullptr;
}

std::optional<CompanionDisplay> find_display(std::string_view name) {
    const auto displays = list_displays();
    const CompanionDisplay* const found = displays ? display_named(*displays, name) : nullptr;
    return found ? std::optional(*found) : std::nullopt;
}

Json display_catalog_json(const std::vector<CompanionDisplay>& displays, std::uint64_t observed_at_ms) {
    Json list = Json::array();
    for (const CompanionDisplay& display : displays)
        list.push(Json::object({{"sourceId", display.source_id},
                                {"deviceKey", display.device_key},
                                {"title", display.title},
                                {"displayIndex", list.size()},
                                {"isPrimary", display.is_primary},
                                {"x", display.bounds.x},
                                {"y", display.bounds.y},
                                {"width", display.bounds.width},
                                {"height", display.bounds.height}}));
    return Json::object({{"schemaVersion", "tarnivel_companion_display_catalog_v1"},
                         {"observedAtMs", observed_at_ms},
                         {"displays", std::move(list)}});
}

}
