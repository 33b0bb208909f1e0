/*
 * Applies patches to the stored visual settings and tells observers what each patch changed. An
 * update from the settings or from the shortcut takes the same path under one mutex: validate,
 * merge, write, raise the generation, compare old with new, notify. A failed validation or write
 * leaves that path early, so neither the generation nor the observers hear of it. The free
 * functions at the end read the stored settings and the environment to answer whether and how
 * Mayhem recognition runs.
 */
#include "services/settings/visual_settings.hpp"
#include <algorithm>
#include <atomic>
#include "base/core/env_flags.hpp"
#include "base/core/text.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::string_view surfaces_key = "overlaySurfaceVisuals";

bool is_on(const Json& config, std::string_view key) { return config[key].as_bool().value_or(false); }

// Each surface keeps what the patch doesn't name.
void merge_surface_visuals(Json& config, const Json& patch) {
    // A patch that is not an object changes nothing, and the same goes for a single surface below.
    // A stored value of the wrong type, in contrast, is replaced by an empty object so that
    // members can be set on it.
    if (!patch.is_object()) return;
    Json& surfaces = config.member(surfaces_key);
    if (!surfaces.is_object()) surfaces = Json::object();
    for (const auto& [name, values] : patch.members()) {
        if (!values.is_object()) continue;
        Json& surface = surfaces.member(name);
        if (!surface.is_object()) surface = Json::object();
        for (const auto& [key, value] : values.members()) surface.set(key, value);
    }
}

// The merge is shallow except for the surfaces: any other member of the patch replaces the stored
// one whole, even when both are objects.
Json merge_visuals(Json config, const Json& patch) {
    for (const auto& [key, value] : patch.members())
        if (key == surfaces_key)
            merge_surface_visuals(config, value);
        else
            config.set(key, value);
    return config;
}

std::atomic<std::uint64_t>& change_count() {
    static std::atomic<std::uint64_t> count = 0;
    return count;
}

// Ignores case and surrounding blanks, so " GDI " means region. Unknown or empty text gives
// nothing, which lets the caller go on to its next source.
std::optional<MayhemCaptureEngine> parse_mayhem_ocr_engine(std::string_view text) {
    static constexpr std::string_view legacy[] = {"d3d", "legacy", "legacy_d3d"};
    static constexpr std::string_view region[] = {"gdi", "roi_gdi", "mnn_cpu", "rust_gdi"};
    const std::string name = to_lower(trim(text));
    if (std::ranges::find(legacy, name) != std::end(legacy)) return MayhemCaptureEngine::legacy;
    if (std::ranges::find(region, name) != std::end(region)) return MayhemCaptureEngine::region;
    return {};
}

}

std::uint64_t visual_settings_generation() { return change_count(); }

Result<Json> VisualSettings::apply_settings_update(Json payload) {
    // Held until the observers have returned. The mutex is not recursive, so an observer that
    // starts another update on this thread would lock it twice.
    const std::lock_guard updating(updating_);
    return apply_visual_settings_patch(TRY(payload_object(std::move(payload))), "settings");
}

Result<> VisualSettings::toggle_smooth_mode() {
    // Taken before the current mode is read, so that two toggles in a row cannot both start from
    // the same state.
    const std::lock_guard updating(updating_);
    TRY(apply_visual_settings_patch(Json::object({{"smoothModeEnabled", !smooth_mode_enabled(settings_)}}),
                                    "shortcut"));
    return {};
}

// Expects the caller to hold `updating_`.
Result<Json> VisualSettings::apply_visual_settings_patch(Json patch, std::string_view source) {
    patch.erase("mayhemCompanionVoiceAvailable");  // computed, never stored
    // These pointers lead into the patch, which must stay unchanged while they are in use; the
    // erase therefore comes first.
    const Json* mayhem_voice = std::as_const(patch).find("mayhemCompanionVoiceEnabled");
    const Json* rift_voice = std::as_const(patch).find("riftCompanionVoiceEnabled");
    if (mayhem_voice && !mayhem_voice->as_bool()) return fail("invalid Mayhem companion voice preference");
    if (rift_voice && !rift_voice->as_bool()) return fail("invalid Rift companion voice preference");
    const bool has_voice = mayhem_voice || rift_voice || patch.contains("coachVoiceEnabled");

    // Mode and engine are read before the write, because afterwards the settings give the new
    // values.
    const bool was_smooth = smooth_mode_enabled(settings_);
    const MayhemCaptureEngine engine = resolve_mayhem_ocr_engine(settings_);
    const Json before =
        has_voice ? stored_visual_config(settings_) : read_object_setting(settings_, "activeVisualConfig");
    Json config = merge_visuals(before, patch);

    // What people hear, and how the program runs, must never differ from what the next start finds.
    if (has_voice || is_on(config, "smoothModeEnabled") != was_smooth)
        TRY(settings_.commit_setting_value("activeVisualConfig", config));
    else
        TRY(settings_.store_setting_value("activeVisualConfig", config));
    // Raised after the write, so whoever sees the new number can already read the new settings.
    ++change_count();

    // Compares effective values, with an absent one counting as off. A patch that sets a voice to
    // true where it was already true reports no change.
    const auto turned = [&](std::string_view key) { return is_on(before, key) != is_on(config, key); };
    // Read again from the written settings rather than taken from the patch. Where an environment
    // variable fixes the engine, for instance, a patched engine name leaves the result as it was
    // and no change is reported.
    const bool mayhem_available = mayhem_companion_voice_available(settings_);
    const bool is_smooth = smooth_mode_enabled(settings_);
    VisualChange change{
        .source = source,
        .rift_companion_voice = rift_voice && turned("riftCompanionVoiceEnabled"),
        .mayhem_companion_voice = mayhem_voice && mayhem_available && turned("mayhemCompanionVoiceEnabled"),
        .smooth_mode = is_smooth != was_smooth ? std::optional(is_smooth) : std::nullopt,
        .mayhem_capture_engine = resolve_mayhem_ocr_engine(settings_) != engine};
    // Added after the write, so observers and the caller get it but the stored settings do not.
    config.set("mayhemCompanionVoiceAvailable", mayhem_available);
    change.config = std::move(config);
    changed.notify(change);
    return std::move(change.config);
}

// `visuals` is read just when `activeVisualConfig` has no value; the two are not merged.
static SettingValue stored_visuals(const Settings& settings) {
    auto visuals = settings.read_setting_value("activeVisualConfig");
    return visuals ? visuals : settings.read_setting_value("visuals");
}

bool mayhem_ocr_enabled(const Settings& settings) {
    const auto visuals = stored_visuals(settings);
    // An absent or non-boolean value compares unequal to false and so counts as on; an explicit
    // false switches recognition off, and so does smooth mode.
    return !smooth_mode_enabled(settings) && visuals["mayhemOcrEnabled"].as_bool() != false &&
           visuals["mayhemOcrUserOptIn"].as_bool() != false;
}

MayhemCaptureEngine resolve_mayhem_ocr_engine(const Settings& settings) {
    auto wanted = env("TARNIVEL_MAYHEM_OCR_ENGINE");
    if (!wanted) wanted = env("DOVRANE_MAYHEM_OCR_ENGINE");
    // A first variable that is set to an unknown name still keeps the second from being asked; the
    // stored engine decides then, and legacy is the last resort.
    if (const auto engine = parse_mayhem_ocr_engine(wanted.value_or(""))) return *engine;
    const auto visuals = stored_visuals(settings);
    return parse_mayhem_ocr_engine(visuals["mayhemOcrEngine"].as_text().value_or(""))
        .value_or(MayhemCaptureEngine::legacy);
}

}
