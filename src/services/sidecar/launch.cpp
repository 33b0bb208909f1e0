/*
 * Finds the sidecar's executable and config, builds its command line and starts it as a detached
 * process. The paths from find_sidecar go into launch_arguments together with a port, a frame rate
 * and a capture target, and spawn_sidecar_process then takes the same installation and those
 * arguments. No state is kept between the calls, so the caller must hand the same installation to
 * both steps.
 */
#include "services/sidecar/launch.hpp"
#include <cmath>
#include <limits>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "platform/system/child_process.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/process_load.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/release_channel.hpp"

namespace tarnivel::sidecar {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view executable_name = "ostrel.exe", config_name = "ostrel_config.json";

// The overload with an error code doesn't throw, so a path that can't be looked up counts as
// absent, like an empty one.
bool exists(const fs::path& path) {
    std::error_code ignored;
    return !path.empty() && fs::exists(path, ignored);
}

// The order of the candidates is their priority. When none exists the result is an empty path,
// which callers test for.
fs::path first_existing(std::initializer_list<fs::path> candidates) {
    const auto found = std::ranges::find_if(candidates, exists);
    return found == candidates.end() ? fs::path() : *found;
}

// Both files of the component, or none: they belong together.
Installation installed_component(const SidecarPorts& ports) {
    if (!ports.installed_file) return {};
    // Two files from different folders could come from different versions, so the folders must be
    // equal, compared as written.
    const auto executable = ports.installed_file(executable_name), config = ports.installed_file(config_name);
    if (!executable || !config || executable->parent_path() != config->parent_path()) return {};
    return {*executable, *config};
}

std::string fps_argument_text(double fps) {
    const double whole = std::round(fps);
    return std::abs(fps - whole) < std::numeric_limits<double>::epsilon() ? fmt::format("{:.0f}", whole)
                                                                          : fmt::format("{:.2f}", fps);
}

// Window handle and bounds are independent of each other: either may be added alone, or neither.
void append_capture_target(std::vector<std::string>& arguments, const Json& capture_target) {
    if (auto window = capture_target["hwnd"].as_text())
        arguments.insert(arguments.end(), {"--target-hwnd", std::string(*window)});
    const Json& bounds = capture_target["bounds"];
    const std::pair<const char*, std::string_view> sides[] = {
        {"--target-left", "left"}, {"--target-top", "top"}, {"--target-width", "width"}, {"--target-height", "height"}};
    // A rectangle with a missing or fractional side is left out whole, so the sidecar doesn't get
    // half of one.
    if (std::ranges::all_of(sides, [&](const auto& side) { return bounds[side.second].is_integer(); }))
        for (const auto& [flag, side] : sides) arguments.insert(arguments.end(), {flag, bounds[side].to_text()});
}

}

// When the program's own path can't be told, this is a relative path and depends on the current
// folder.
fs::path shipped_sidecar() {
    const auto program = executable_path();
    return (program ? program->parent_path() : fs::path()) / "resources" / "ostrel" / executable_name;
}

// Each file is sought on its own: first the one named in the environment, then the installed one,
// then the shipped one. A named file that doesn't exist is passed over, and an executable from the
// environment may go with an installed config.
Installation find_sidecar(const SidecarPorts& ports) {
    const Installation installed = installed_component(ports);
    const fs::path shipped = shipped_sidecar();
    auto named = [](const char* variable) { return fs::path(std::string(trim(env_or(variable, "")))); };
    return {.executable = first_existing({named("TARNIVEL_OSTREL_EXE"), installed.executable, shipped}),
            .config = first_existing(
                {named("TARNIVEL_OSTREL_CONFIG"), installed.config, shipped.parent_path() / config_name})};
}

std::vector<std::string> launch_arguments(const Installation& installation, std::uint16_t port, double fps,
                                          const Json& capture_target, const fs::path& ready_file) {
    std::vector<std::string> arguments;
    if (!installation.config.empty()) arguments = {"--config", installation.config.string()};
    arguments.insert(arguments.end(), {"--host", "127.0.0.1", "--port", std::to_string(port), "--fps",
                                       fps_argument_text(fps), "--capture-authority", std::string(capture_authority)});
    append_capture_target(arguments, capture_target);
    arguments.insert(arguments.end(), {"--ready-file", ready_file.string()});
    return arguments;
}

// The port in the name keeps sidecars on different ports apart. This only builds the path; the
// caller creates the folder.
fs::path ready_file_of(std::uint16_t port) {
    std::error_code ignored;
    return app_data_dir().value_or(fs::current_path(ignored)) / "ostrel" / fmt::format("ready-{}.json", port);
}

Result<ProcessHandle> spawn_sidecar_process(const Installation& installation, std::vector<std::string> arguments,
                                            bool reports_minimap) {
    const bool reports = settings::ReleaseBuild::current().channel == "beta" || reports_minimap;
    // A failed start returns here, so the priority is only lowered for a process that exists. If
    // lowering it fails, the start still counts.
    ProcessHandle process =
        TRY(start_detached({.path = installation.executable,
                            .arguments = std::move(arguments),
                            .folder = installation.executable.parent_path(),
                            .environment = {{"TARNIVEL_MINIMAP_P16_CANDIDATE_TRANSPORT", reports ? "1" : "0"}}}));
    static_cast<void>(lower_priority(process));  // what came of it is read back
    return process;
}

}
