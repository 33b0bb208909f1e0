/*
 * Ties the sidecar to the component updater and to telemetry through four callbacks. The two
 * updater callbacks look up the component places on every call, so an installation finished after
 * the ports were built is still found. The other two keep references to the managed objects and
 * the settings, which must therefore outlive the ports.
 */
#include "app/sidecar_ports.hpp"
#include "platform/web_view/application.hpp"
#include "services/telemetry/calibration/status_calibration.hpp"
#include "services/updates/component_updater/installation.hpp"
#include "services/updates/component_updater/lookup.hpp"

namespace tarnivel {

sidecar::SidecarPorts sidecar_ports(const bridge::ServiceContext& context) {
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
                    // Without known component places this gives false and rolls nothing back.
                    return places &&
                           updates::roll_back_failed_component(places->root, executable, trial, system_clock());
                },
            .calibrates_minimap =
                [&managed = context.application.managed()] {
                    // Looked up at each call, as the calibration may not be there: then the answer
                    // is false.
                    const auto* calibration = managed.find<telemetry::StatusCalibration>();
                    return calibration && calibration->reads_minimap();
                },
            .reports_minimap = [&settings =
                                    context.settings] { return telemetry::game_telemetry_capture_allowed(settings); }};
}

}
