#include "app/sidecar_ports.hpp"
#include "base/core/missing.hpp"
#include "services/telemetry/consent/gates.hpp"
#include "services/updates/component_updater/installation.hpp"
#include "services/updates/component_updater/lookup.hpp"

namespace tarnivel {

sidecar::SidecarPorts sidecar_ports(const settings::Settings& settings) {
    using sidecar::SidecarPorts;
    return {.installed_file = [](std::string_view name) -> std::optional<std::filesystem::path> {
                const auto places = updates::component_places();
                return places ? updates::installed_component_file(*places, name) : std::nullopt;
            },
            .roll_back =
                [](const std::filesystem::path& executable, SidecarPorts::RollBack when) {
                    const auto places = updates::component_places();
                    const auto trial = when == SidecarPorts::RollBack::always ? updates::RollBack::always
                                                                              : updates::RollBack::during_trial;
                    return places &&
                           updates::roll_back_failed_component(places->root, executable, trial, system_clock());
                },
            .calibrates_minimap = [] { return missing<"calibration: reading the minimap", bool>(); },
            .reports_minimap = [&settings] { return telemetry::game_telemetry_capture_allowed(settings); }};
}

}
