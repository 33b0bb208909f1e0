#pragma once
#include <cstdint>
#include <mutex>
#include <string_view>
#include "base/core/observers.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::settings {

// What one change of the visual settings means for the running parts.
struct VisualChange {
    Json config;              // the settings after it
    std::string_view source;  // "settings", or "shortcut"
    bool rift_companion_voice = false;
    bool mayhem_companion_voice = false;
    std::optional<bool> smooth_mode;  // its new state, when that changed
    bool mayhem_capture_engine = false;
};

// Grows with every change of the visual settings: who has worked for a while can tell whether they still hold.
std::uint64_t visual_settings_generation();

// Changes `activeVisualConfig`: one change after the other, each with all that follows from it.
class VisualSettings {
public:
    explicit VisualSettings(Settings& settings) : settings_(settings) {}

    // Merges the patch into the settings and returns them.
    Result<Json> apply_settings_update(Json payload);
    Result<> toggle_smooth_mode();

    // Called after the write and before the next change may begin. They must not change visual settings themselves.
    Observers<const VisualChange&> changed;

private:
    Result<Json> apply_visual_settings_patch(Json patch, std::string_view source);

    Settings& settings_;
    std::mutex updating_;
};

// Which way of capturing the screen the Mayhem recognition uses: the environment decides, else the settings.
enum class MayhemCaptureEngine { legacy, region };
MayhemCaptureEngine resolve_mayhem_ocr_engine(const Settings& settings);
bool mayhem_ocr_enabled(const Settings& settings);  // unless the user has switched it off

}
