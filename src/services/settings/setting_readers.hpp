#pragma once
#include <span>
#include <string_view>
#include "base/core/json.hpp"
#include "services/settings/settings.hpp"

// What the user has set, complete and well typed whatever the document holds: what is missing or of another kind gets
// its default. Nothing is cached, so a change counts for the very next call.
namespace tarnivel::settings {

// The patches that pages and local clients send: null counts as an empty object, anything but an object is refused.
Result<Json> payload_object(Json payload);

Json read_object_setting(const Settings& settings, std::string_view key);  // empty when it is no object

// `activeVisualConfig`, or the older `visuals` while that is empty.
Json resolve_visual_config(const Settings& settings);
bool coach_voice_enabled(const Settings& settings);
Json stored_visual_config(const Settings& settings);  // without what is only computed
bool mayhem_companion_voice_available(const Settings& settings);

// Density, lights and the system reminders that are switched off, in one object.
Json read_reminder_preferences(const Settings& settings);
bool reminder_multi_enabled(const Settings& settings);
std::vector<std::string_view> read_disabled_system_reminders(const Settings& settings);
bool system_reminder_enabled(const Settings& settings, std::string_view id);
std::span<const std::string_view> system_reminder_ids();  // in their canonical order

// The bindings as the settings page shows them.
Json read_shortcut_settings(const Settings& settings);
std::span<const std::string_view> auto_config_keys();  // switches that older versions kept among the shortcuts
Json without_auto_config_keys(Json shortcuts);

Json read_auto_trigger_config(const Settings& settings);
Json read_coach_mode_config();  // there is one mode
Json read_beta_coach_features(const Settings& settings);

}
