/*
 * Checks and saves the recording set-up a page asks for, and works out what a recording about to
 * begin is made with. A payload becomes a typed request, which is laid over the readable
 * preferences, given a prepared folder if matches are recorded, committed together with the
 * shortcuts and only then put in force. Saving, resolving and the look after the folders take the
 * same lock, so none of them sees another's half-done change. Memory follows the disk: a failed
 * commit leaves the preferences in force as they were.
 */
#include "services/recording/setup/recording_setup.hpp"
#include <algorithm>
#include <mutex>
#include "base/core/data_folder.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/video/video_quality.hpp"
#include "services/settings/recording_defaults.hpp"

namespace tarnivel::recording {

namespace {

constexpr log::Target target{"tarnivel_app_lib::recording::setup"};

// Held from reading the preferences until the new ones are in force, so that a recording never begins with half of
// them.
std::mutex& setup_lock() {
    // Not recursive, so no function that holds it may call another that takes it.
    static std::mutex lock;
    return lock;
}

bool has_only(const Json& object, Words keys) {
    return std::ranges::all_of(object.members(), [&](const Json::Member& member) { return one_of(member.key, keys); });
}

// as_bool() gives an optional, so this asks whether there is a flag, not whether it is set: false
// passes. Null counts as absent.
bool is_flag_or_absent(const Json& object, const char* key) { return object[key].is_null() || object[key].as_bool(); }

Result<> prepare_folder(RecordingPreferences& preferences) {
    auto& managed = preferences.managed_directories;
    // Preparing may return another path than the one given, so the search and the list below use
    // the returned one.
    preferences.directory = TRY(prepare_recording_directory(preferences.directory, managed));
    if (std::ranges::find(managed, preferences.directory) != managed.end()) return {};
    // A full list refuses the new folder instead of dropping an old one, which
    // recording_managed_directories would then no longer return.
    if (managed.size() >= most_managed_directories) return fail("recording_directory_history_limit");
    managed.push_back(preferences.directory);
    return {};
}

// The request's own switch wins over the stored one. Leave to lack a directory only matters for an
// empty one: a folder that is named while recording is on still gets prepared.
bool needs_directory(const settings::Settings& settings, const RecordingSetupRequest& request) {
    const auto stored = settings.read_setting_value("autoTriggerConfig");
    return request.enabled.value_or(settings::recording_enabled_setting(*stored)) &&
           !(request.may_lack_directory && request.directory.empty());
}

Result<RecordingPreferences> chosen_preferences(const settings::Settings& settings,
                                                const RecordingSetupRequest& request) {
    if (request.max_storage_gib < 1 || request.max_storage_gib > largest_storage_gib)
        return fail("recording_storage_limit_invalid");
    // Starts from what is readable, so that the managed folders, and audio and telemetry if the
    // request is silent on them, outlive a broken record.
    RecordingPreferences preferences = readable_recording_preferences(settings);
    preferences.quality = request.quality;
    preferences.directory = request.directory;
    preferences.max_storage_gib = static_cast<std::uint32_t>(request.max_storage_gib);
    preferences.auto_cleanup = request.auto_cleanup;
    preferences.audio = request.audio.value_or(preferences.audio);
    preferences.telemetry = request.telemetry.value_or(preferences.telemetry);
    preferences.completed = true;
    if (needs_directory(settings, request)) {
        if (request.directory.empty()) return fail("recording_directory_required");
        TRY(prepare_folder(preferences));
    } else if (!request.directory.empty()) {
        // With recording off the folder is only resolved, neither prepared nor added to the
        // managed ones. resolve_recording_setup does that when a recording begins.
        preferences.directory = TRY(resolve_recording_directory(preferences.directory));
    }
    return preferences;
}

}

Result<RecordingSetupRequest> read_recording_setup_request(const Json& payload) {
    const Json& given = payload["preferences"];
    const auto directory = given["directory"].as_text();
    const auto auto_cleanup = given["autoCleanup"].as_bool();
    const auto limit = given["maxStorageGiB"].as_u64();
    // "engine" is accepted and checked but not carried into the request.
    if (!has_only(given, {"quality", "engine", "audioEnabled", "telemetryEnabled", "directory", "autoCleanup",
                          "maxStorageGiB"}))
        return fail("unknown field in preferences");
    // Quality, directory, autoCleanup and maxStorageGiB are required, though the directory may be
    // empty text. The range of the limit is checked later, in chosen_preferences.
    if (!is_recording_quality(text_of(given["quality"])) || !directory || !auto_cleanup || !limit ||
        !is_flag_or_absent(given, "audioEnabled") || !is_flag_or_absent(given, "telemetryEnabled") ||
        !(given["engine"].is_null() || one_of(given["engine"], {"native", "obs"})))
        return fail("missing or invalid field in preferences");
    const Json& shortcuts = payload["shortcuts"];
    if (!is_flag_or_absent(payload, "enabled") || !is_flag_or_absent(payload, "allowMissingDirectory") ||
        !(shortcuts.is_null() || shortcuts.is_object()))
        return fail("invalid field");
    return RecordingSetupRequest{.quality = std::string(text_of(given["quality"])),
                                 .directory = std::string(*directory),
                                 .max_storage_gib = *limit,
                                 .auto_cleanup = *auto_cleanup,
                                 .audio = given["audioEnabled"].as_bool(),
                                 .telemetry = given["telemetryEnabled"].as_bool(),
                                 .enabled = payload["enabled"].as_bool(),
                                 .shortcuts = shortcuts.is_null() ? std::nullopt : std::optional(shortcuts),
                                 .may_lack_directory = payload["allowMissingDirectory"].as_bool() == true};
}

Result<Json> save_recording_setup(settings::Settings& settings, const RecordingSetupRequest& request) {
    const std::lock_guard alone(setup_lock());
    // Before a folder is created for nothing
    if (request.shortcuts)
        TRY(settings::shortcut_conflict_report(*settings.read_setting_value("activeShortcuts"), *request.shortcuts));
    const auto preferences = chosen_preferences(settings, request);
    if (!preferences) {
        // The page gets one common reason for all refusals but the missing directory; the precise
        // one goes to the log.
        const std::string& reason = preferences.error().message();
        log::warn(target, "recording: set-up refused", {{"error", reason}});
        return fail(reason == "recording_directory_required" ? reason : "recording_directory_or_quota_invalid");
    }
    // Preferences, the switch and the shortcuts go into one commit, so that they are saved
    // together or not at all.
    auto shortcuts =
        settings::commit_recording_setup(settings, {preferences->to_json(), request.enabled, request.shortcuts});
    if (!shortcuts) {
        const std::string& reason = shortcuts.error().message();
        // Shortcut errors go back unchanged, as the page can act on them. Others are logged and
        // replaced by one general reason.
        if (reason.starts_with("shortcut_registry_invalid:") || reason == "recording_shortcut_patch_invalid")
            return fail(reason);
        log::warn(target, "recording: set-up not saved", {{"error", shortcuts.error().text()}});
        return fail("recording_setup_save_failed");
    }
    set_current_recording_preferences(*preferences);
    return shortcuts;
}

void look_after_recording_directories() {
    const std::lock_guard alone(setup_lock());
    const auto preferences = current_recording_preferences().value_or(RecordingPreferences());
    // Has to come before the loop below: recording_managed_directories leaves out folders without
    // a marker, so those marked again here would otherwise not be made private. A folder that
    // can't be marked doesn't stop the rest.
    for (const auto& folder : preferences.managed_directories)
        if (const auto marked = mark_recording_directory_again(folder); !marked)
            log::warn(target, "recording: a folder without its marker stays so", {{"error", marked.error().text()}});
    // Earlier versions let everybody look into them.
    for (const auto& folder : recording_managed_directories()) static_cast<void>(make_private(folder));
}

Result<RecordingSessionSetup> resolve_recording_setup(settings::Settings& settings) {
    const std::lock_guard alone(setup_lock());
    // The strict load: a record that can't be read as a whole stops the recording instead of
    // letting it run with guessed values.
    RecordingPreferences preferences = TRY(load_recording_preferences(settings));
    RecordingSessionSetup setup{.quality = preferences.quality, .audio = preferences.audio};
    // Until the player has saved once, raw_root stays empty and no folder is touched.
    if (!preferences.completed) return setup;
    if (preferences.directory.empty()) return fail("recording_directory_required");
    // Kept for comparison, so that settings are written only if preparing changed the path or
    // added a managed folder, not at each recording.
    const RecordingPreferences known = preferences;
    TRY(prepare_folder(preferences));
    if (preferences != known) {
        TRY(settings.commit_setting_value("recordingPreferences", preferences.to_json()));
        set_current_recording_preferences(preferences);
    }
    setup.raw_root = recordings_below(preferences.directory);
    return setup;
}

}
