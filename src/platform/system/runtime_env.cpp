#include "platform/system/runtime_env.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/runtime_privilege.hpp"

namespace tarnivel {

namespace {
constexpr log::Target target{"tarnivel_app_lib::runtime_env"};
}

Result<std::filesystem::path> app_data_dir() {
    if (auto roaming = roaming_folder()) return *roaming / app_identifier;
    return fail("could not resolve app data dir");
}

std::optional<std::string_view> perf_safe_mode_env_source() {
    return first_switched_on({"TARNIVEL_PERF_SAFE_MODE", "TARNIVEL_GAME_SAFE_MODE", "DOVRANE_PERF_SAFE_MODE"});
}

std::optional<std::string_view> find_component_disable_switch(const RuntimeComponent& component) {
    if (auto safe_mode = perf_safe_mode_env_source()) return safe_mode;
    for (const char* name : component.switches)
        if (name && env_switch(name)) return name;
    return {};
}

std::optional<std::string_view> component_disabled_by_env(const RuntimeComponent& component) {
    const auto source = find_component_disable_switch(component);
    if (source)
        log::warn(target, "runtime component disabled by environment",
                  {{"component", component.name}, {"disable_source", *source}});
    return source;
}

void write_runtime_environment_info(JsonWriter& object, const RuntimeEnvironment& environment) {
    const auto safe_mode = perf_safe_mode_env_source();
    object.member("environment", "production")
        .member("isDevelopment", false)
        .member("isProduction", true)
        .member("isPackaged", environment.packaged)
        .member("buildChannel", environment.build_channel)
        .member("appDirName", app_identifier)
        .member("apiBaseOverride", environment.api_base_override)
        .member("rendererApiBase", environment.renderer_api_base)
        .member("localDevRuntimeAuthBypass", false);
    process_privilege_status().write(object.key("processPrivilege"));
    object.member("perfSafeMode", safe_mode.has_value()).member("perfSafeModeSource", safe_mode.value_or(""));
}

bool is_local_dev_origin(std::string_view url) {
    const std::string text = to_lower(trim(url));
    for (const char* origin : {"http://127.0.0.1:", "https://127.0.0.1:", "http://localhost:", "https://localhost:"})
        if (text.starts_with(origin)) return true;
    return false;
}

}
