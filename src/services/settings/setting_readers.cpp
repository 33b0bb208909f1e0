/*
 * Turns raw stored values into what the rest of the program can use, filling in defaults on the
 * way. Each reader asks the settings afresh and works on its own copy, so nothing it fills in gets
 * back into the store. Composite readers are built from the small ones, so that a page and a
 * single check follow the same rules.
 */
#include "services/settings/setting_readers.hpp"
#include <algorithm>
#include <array>
#include "services/settings/beta_coach_features.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::array<std::string_view, 6> system_reminders = {"resources", "returns",   "flash",
                                                              "opening",   "opponents", "supply"};
// The first one is the default for a missing or unknown density.
constexpr std::string_view densities[] = {"standard", "detailed", "quiet"};
constexpr std::string_view moved_switches[] = {"tabWin",      "tabPlan",   "tabRisk",
                                               "togglePlanB", "playAudio", "expandCard"};

// Meant for what is neither null nor an object, as its caller has ruled both out: whatever is left
// at the end is called an array. The first test asks whether there is a bool at all, so false is a
// "bool" too.
std::string_view kind_of(const Json& value) {
    if (value.as_bool()) return "bool";
    if (value.is_number()) return "number";
    return value.is_text() ? "string" : "array";
}

// Only a stored false switches off; a key that was never set counts as on.
bool is_not_switched_off(const Settings& settings, std::string_view key) {
    return (*settings.read_setting_value(key)).as_bool().value_or(true);
}

}

Result<Json> payload_object(Json payload) {
    if (payload.is_null()) return Json::object();
    if (!payload.is_object()) return fail(fmt::format("expected object payload, got {}", kind_of(payload)));
    return payload;
}

Json read_object_setting(const Settings& settings, std::string_view key) {
    // The variable is needed: `->` is deleted for a temporary SettingValue, whose content could
    // end with it.
    const auto value = settings.read_setting_value(key);
    return value->is_object() ? *value : Json::object();
}

Json stored_visual_config(const Settings& settings) {
    Json config = read_object_setting(settings, "activeVisualConfig");
    // One object or the other, never a mix: a single key in `activeVisualConfig` is enough to hide
    // all of `visuals`.
    if (config.empty()) config = read_object_setting(settings, "visuals");
    if (!config.contains("coachVoiceEnabled")) config.set("coachVoiceEnabled", true);
    if (!config.contains("volume")) config.set("volume", 50);
    return config;
}

Json resolve_visual_config(const Settings& settings) {
    Json config = stored_visual_config(settings);
    // Set last, so a value stored under this key doesn't count.
    config.set("mayhemCompanionVoiceAvailable", mayhem_companion_voice_available(settings));
    return config;
}

bool coach_voice_enabled(const Settings& settings) {
    return stored_visual_config(settings)["coachVoiceEnabled"].as_bool() == true;
}

bool mayhem_companion_voice_available(const Settings& settings) {
    const auto policy = settings.read_setting_value("aiFeaturePolicy");
    // The defaults differ on purpose of the check: a policy that doesn't mention `enabled` is on,
    // but the feature itself must be granted. No policy at all therefore gives false.
    return policy["enabled"].as_bool().value_or(true) && policy["mayhemCompanionV2"].as_bool().value_or(false);
}

Json read_reminder_preferences(const Settings& settings) {
    const auto stored = settings.read_setting_value("reminderDensity");
    const auto density = std::ranges::find(densities, stored->as_text().value_or(""));
    return Json::object({{"reminderDensity", density == std::end(densities) ? densities[0] : *density},
                         {"reminderLightEnabled", is_not_switched_off(settings, "reminderLightEnabled")},
                         {"laneRecallLightEnabled", is_not_switched_off(settings, "laneRecallLightEnabled")},
                         {"reminderMultiEnabled", reminder_multi_enabled(settings)},
                         {"disabledSystemReminders", read_disabled_system_reminders(settings)}});
}

bool reminder_multi_enabled(const Settings& settings) { return is_not_switched_off(settings, "reminderMultiEnabled"); }

std::vector<std::string_view> read_disabled_system_reminders(const Settings& settings) {
    const auto stored = settings.read_setting_value("disabledSystemReminders");
    std::vector<std::string_view> disabled;
    // Walks the known ids and not the stored ones, which drops unknown names and duplicates and
    // fixes the order: ["flash", "x", "returns", "flash"] gives "returns", "flash". The views
    // point into the constant array, so they outlive `stored`.
    for (const std::string_view id : system_reminders)
        if (std::ranges::any_of(stored->items(), [&](const Json& each) { return each.as_text() == id; }))
            disabled.push_back(id);
    return disabled;
}

// An id that isn't among the known ones counts as enabled, since it can't get into the disabled
// list.
bool system_reminder_enabled(const Settings& settings, std::string_view id) {
    const auto disabled = read_disabled_system_reminders(settings);
    return std::ranges::find(disabled, id) == disabled.end();
}

std::span<const std::string_view> system_reminder_ids() { return system_reminders; }

std::span<const std::string_view> auto_config_keys() { return moved_switches; }

Json without_auto_config_keys(Json shortcuts) {
    if (shortcuts.is_object())
        for (const std::string_view key : moved_switches) shortcuts.erase(key);
    return shortcuts;
}

Json read_shortcut_settings(const Settings& settings) {
    // The moved switches go first, so the defaults are filled into bindings alone.
    return fill_late_shortcut_defaults(without_auto_config_keys(read_object_setting(settings, "activeShortcuts")));
}

Json read_auto_trigger_config(const Settings& settings) { return read_object_setting(settings, "autoTriggerConfig"); }

Json read_coach_mode_config() { return Json::object({{"mode", "smart"}}); }

Json read_beta_coach_features(const Settings& settings) {
    // One snapshot for both values: with two separate reads a change could fall between them, and
    // the features would be judged by a migration mark of another moment.
    const SettingsDocument document = settings.document();
    return normalize_beta_coach_features(document["betaCoachFeatures"],
                                         status_lights_migrated(document["betaCoachFeaturesMigrations"]));
}

}
