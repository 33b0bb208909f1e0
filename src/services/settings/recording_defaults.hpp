#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "services/settings/settings.hpp"

// Matches are recorded unless the user switches it off. These are the settings behind that: the switch, what the user
// still has to be told about it, and the writes that change it.
namespace tarnivel::settings {

enum class RecordingNotice { upgrade, first_recording, low_disk, low_disk_stopped, folder_missing, recorder_failed };
std::string_view recording_notice_name(RecordingNotice notice);
std::optional<RecordingNotice> parse_recording_notice(const Json& value);  // a name, or an object {name: null}

// Kept under `recordingDefaultOn`.
struct NoticeState {
    bool upgrade_pending = false;
    bool legacy_silent_audio_default = false;
    bool first_recording_pending = false;
    bool first_recording_acknowledged = false;
    std::optional<RecordingNotice> disk_notice;

    Json to_json() const;
    bool operator==(const NoticeState&) const = default;
};
std::optional<NoticeState> recording_default_on_setting(const SettingsDocument& document);  // nothing when unreadable

// Whether there is news for the user. A notice stays even when it can't be written, as on a full disk; who has switched
// recording off needs none about what wasn't recorded.
Result<bool> raise_recording_notice(Settings& settings, RecordingNotice notice);
Result<bool> withdraw_recording_notice(Settings& settings, RecordingNotice notice);  // it's no longer true
// Whether that changed anything. Acknowledging the upgrade may switch recording off.
Result<bool> acknowledge_recording_notice(Settings& settings, RecordingNotice notice, bool disable);

// The value of `autoTriggerConfig`. On unless `recordingEnabled` is false there.
bool recording_enabled_setting(const Json& auto_trigger_config);

// The user switches recording on or off.
void set_recording_enabled(SettingsDocument& document, bool enabled);

// Introduces the above, once for each settings document; nothing when it has been done.
std::optional<SettingsDocument> apply_recording_defaults(const SettingsDocument& document, bool existing_install);

// Merges the patch's members into `autoTriggerConfig` and returns the whole of it.
Result<Json> update_auto_trigger_config(Settings& settings, Json patch);

struct RecordingSetup {
    Json preferences;                     // replaces `recordingPreferences`
    std::optional<bool> enabled;          // nothing leaves the switch alone
    std::optional<Json> shortcuts_patch;  // action ids and their combinations
};
// All of it or nothing. Returns the new `activeShortcuts`, null where there was no patch for them.
Result<Json> commit_recording_setup(Settings& settings, const RecordingSetup& setup);

bool is_recording_setup_shortcut(std::string_view action);  // whether the set-up may change it

// The bindings with the patch merged in. Fails with "recording_shortcut_patch_invalid", or with
// "shortcut_registry_invalid:" and the report when actions would collide.
Result<Json> shortcut_conflict_report(const Json& bindings, const Json& patch);

}
