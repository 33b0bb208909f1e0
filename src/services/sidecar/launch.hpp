#pragma once
#include <filesystem>
#include <string>
#include <vector>
#include "services/sidecar/sidecar_core.hpp"

// Where the sidecar's program is and how it is started
namespace tarnivel::sidecar {

// The sidecar names it when it confirms what it looks at.
inline constexpr std::string_view capture_authority = "tarnivel";

struct Installation {
    std::filesystem::path executable, config;  // empty where there is none
};
Installation find_sidecar(const SidecarPorts& ports);
std::filesystem::path shipped_sidecar();  // the executable that comes with this program; it needn't be there

std::vector<std::string> launch_arguments(const Installation& installation, std::uint16_t port, double fps,
                                          const Json& capture_target, const std::filesystem::path& ready_file);

std::filesystem::path ready_file_of(std::uint16_t port);

Result<ProcessHandle> spawn_sidecar_process(const Installation& installation, std::vector<std::string> arguments,
                                            bool reports_minimap);

}
