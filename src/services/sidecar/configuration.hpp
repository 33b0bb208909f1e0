#pragma once
#include <cstdint>
#include <string>
#include "services/settings/settings.hpp"

// What the environment and the user say about the sidecar
namespace tarnivel::sidecar {

struct SidecarConfig {
    bool enabled = true, debug = false;
    double fps = 4;
};
SidecarConfig effective_sidecar_config(const settings::Settings& settings);

bool sidecar_disabled_by_env();
std::uint16_t sidecar_env_port();  // the first one that is tried

// Whatever isn't "0", "no", "off" or "false" is yes; without the variable the fallback counts.
bool sidecar_env_flag(const char* name, bool fallback);

}
