/*
 * Works out how the sidecar runs from the stored visual settings and the environment. The
 * environment can disable it whatever the settings say, while a stored frame rate wins over the
 * one in the environment.
 */
#include "services/sidecar/configuration.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::sidecar {

namespace {

constexpr std::uint16_t usual_port = 8787;
constexpr double usual_fps = 4, least_fps = 1, most_fps = 10;

std::string trimmed_env(const char* name) { return std::string(trim(env_or(name, ""))); }

}

SidecarConfig effective_sidecar_config(const settings::Settings& settings) {
    const auto visuals = settings.read_setting_value("activeVisualConfig");
    const Json* chosen = first_member(*visuals, {"ostrelFps", "ostrel_fps"});
    auto fps = chosen ? chosen->as_f64() : std::nullopt;
    // Reached too when the stored rate is present but not a number.
    if (!fps) fps = parse_f64(trimmed_env("TARNIVEL_OSTREL_FPS")).value_or(usual_fps);
    return {
        .enabled = !sidecar_disabled_by_env() && visuals["ostrelEnabled"].as_bool() != false,
        .debug = sidecar_env_flag("TARNIVEL_OSTREL_DEBUG", false) || visuals["ostrelDebugEnabled"].as_bool() == true,
        .fps = std::isnan(*fps) ? least_fps : std::clamp(*fps, least_fps, most_fps)};
}

bool sidecar_disabled_by_env() {
    return sidecar_env_flag("TARNIVEL_OSTREL_DISABLED", false) || sidecar_env_flag("DOVRANE_OSTREL_DISABLED", false) ||
           find_component_disable_switch(components::ostrel);
}

std::uint16_t sidecar_env_port() {
    const auto port = parse_u64(trimmed_env("TARNIVEL_OSTREL_PORT"));
    // 70000 exceeds 65535 and gives 8787, as does text that isn't a number.
    return port && *port <= UINT16_MAX ? static_cast<std::uint16_t>(*port) : usual_port;
}

bool sidecar_env_flag(const char* name, bool fallback) {
    const std::string value = to_lower(trimmed_env(name));
    return value.empty() ? fallback : !one_of(value, {"0", "no", "off", "false"});
}

}
