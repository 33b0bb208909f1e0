#pragma once
#include <array>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// Names the data folder, the single-instance guard and the build in logs.
inline constexpr std::string_view app_identifier = "com.tarnivel.desktop.beta";
inline constexpr std::string_view program_version = "2.4.7-beta.20261220.1";

// Where this program keeps its files. Created by whoever writes there first.
Result<std::filesystem::path> app_data_dir();  // fails with "could not resolve app data dir"

// A part of the program that can be switched off by environment variables, tested in this order.
struct RuntimeComponent {
    std::string_view name;
    std::array<const char*, 3> switches;
};
namespace components {
inline constexpr RuntimeComponent overlay_tracker{
    "overlay_tracker", {"TARNIVEL_DISABLE_OVERLAY_TRACKER", "TARNIVEL_DISABLE_TRACKER", "DOVRANE_DISABLE_TRACKER"}};
inline constexpr RuntimeComponent input_hook{
    "input_hook", {"TARNIVEL_DISABLE_INPUT_HOOK", "TARNIVEL_DISABLE_SHORTCUT_HOOK", "DOVRANE_DISABLE_INPUT_HOOK"}};
inline constexpr RuntimeComponent bp_algo{
    "bp_algo", {"TARNIVEL_DISABLE_BP_ALGO", "TARNIVEL_DISABLE_ALGO_RUNTIME", "DOVRANE_DISABLE_BP_ALGO"}};
inline constexpr RuntimeComponent realtime_coach{
    "realtime_coach",
    {"TARNIVEL_DISABLE_REALTIME_COACH", "TARNIVEL_DISABLE_LIVE_COACH", "DOVRANE_DISABLE_REALTIME_COACH"}};
inline constexpr RuntimeComponent mayhem_runtime{
    "mayhem_runtime", {"TARNIVEL_DISABLE_MAYHEM_RUNTIME", "TARNIVEL_DISABLE_MAYHEM", "DOVRANE_DISABLE_MAYHEM_RUNTIME"}};
inline constexpr RuntimeComponent mayhem_ocr{
    "mayhem_ocr", {"TARNIVEL_DISABLE_MAYHEM_OCR", "TARNIVEL_DISABLE_OCR_RUNTIME", "DOVRANE_DISABLE_MAYHEM_OCR"}};
inline constexpr RuntimeComponent overlay_windows{
    "overlay_windows", {"TARNIVEL_DISABLE_OVERLAY_WINDOWS", "TARNIVEL_DISABLE_OVERLAYS", "DOVRANE_DISABLE_OVERLAYS"}};
inline constexpr RuntimeComponent recording{
    "recording", {"TARNIVEL_DISABLE_RECORDING", "TARNIVEL_DISABLE_RECORDER", "DOVRANE_DISABLE_RECORDING"}};
inline constexpr RuntimeComponent ostrel{"ostrel", {"TARNIVEL_DISABLE_OSTREL", "DOVRANE_DISABLE_OSTREL", nullptr}};
}

// The variable that switches every component off at once, if one is on.
std::optional<std::string_view> perf_safe_mode_env_source();

// The variable that switches the component off; nothing when it runs.
std::optional<std::string_view> find_component_disable_switch(const RuntimeComponent& component);
std::optional<std::string_view> component_disabled_by_env(const RuntimeComponent& component);  // and logs it

// What pages are told about this run.
struct RuntimeEnvironment {
    bool packaged = true;
    std::string api_base_override;
    std::string renderer_api_base;
    std::string_view build_channel = "beta";
};
void write_runtime_environment_info(JsonWriter& object, const RuntimeEnvironment& environment);  // into an open object

// "http://localhost:3000" and the like: this machine, with a port.
bool is_local_dev_origin(std::string_view url);

}
