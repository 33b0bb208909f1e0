#pragma once
#include <string_view>
#include "services/settings/settings_document.hpp"

// A run that can't read the player's settings writes its own into another file. Those remember what they began with, so
// that only what the player changed in them joins his own once these can be read again.
namespace tarnivel::settings {

inline constexpr std::string_view stand_in_began = "standInBeganWith";  // where they remember it
SettingsDocument stand_in_from(SettingsDocument began);
bool stands_in(const SettingsDocument& document);

// What stands under the key now was put there by the program, not by the player.
void take_as_given(SettingsDocument& stand_in, std::string_view key);

inline constexpr std::string_view newest_reminders = "coachReminderLibraryV4";
bool has_reminders(const SettingsDocument& settings);  // of whatever release

SettingsDocument with_changes_of(SettingsDocument settings, const SettingsDocument& stand_in);
// An earlier release's don't tell what they began with: nothing but the reminders that every new user got.
SettingsDocument with_changes_of_earlier_release(SettingsDocument settings, SettingsDocument written);

}
