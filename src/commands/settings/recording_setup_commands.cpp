/*
 * Serves the recording setup page and the notices about recording. Reading gathers preferences,
 * shortcuts and capabilities into one answer; saving validates, stores, builds that same answer
 * again and then tells the other windows. Picking a folder only returns a path, which takes effect
 * when the page saves it. Every command here refuses windows other than the main one, and saves
 * run in the order they were called.
 */
#include "commands/settings/recording_setup_commands.hpp"
#include "platform/recorder/capture_capabilities.hpp"
#include "platform/web_view/dialogs.hpp"
#include "services/bridge/bridge.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_setup.hpp"
#include "services/recording/storage/quality_recommendation.hpp"
#include "services/settings/recording_defaults.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_bindings.hpp"
#include "services/settings/shortcut_settings.hpp"

namespace tarnivel::commands {

namespace {

// Used with TRY at the start of a command, so the error leaves the command before it touches
// anything.
Result<> only_main_window(const CommandCall& call) {
    if (call.window.label() != "main") return fail("recording_setup_main_window_only");
    return {};
}

// Reads the stored value at the moment of sending, so it has to be called after the change has
// been saved.
void tell_auto_config(const bridge::ServiceContext& context) {
    bridge::emit_to_all(context.application, "auto-config-updated",
                        *context.settings.read_setting_value("autoTriggerConfig"));
}

Json pending_notices(const settings::Settings& settings) {
    using settings::RecordingNotice;
    // Settings without this entry count as a state with default values.
    const auto state = settings::recording_default_on_setting(settings.document()).value_or(settings::NoticeState());
    Json notices = Json::array();
    // The order of the calls below is the order in the answer: with an upgrade and a first
    // recording pending but no disk notice, the page gets those two, upgrade first.
    const auto add = [&](RecordingNotice notice) { notices.push(settings::recording_notice_name(notice)); };
    if (state.upgrade_pending) add(RecordingNotice::upgrade);
    if (state.disk_notice) add(*state.disk_notice);
    if (state.first_recording_pending) add(RecordingNotice::first_recording);
    return notices;
}

Result<Json> acknowledge_notice(const bridge::ServiceContext& context, const CommandCall& call) {
    TRY(only_main_window(call));
    // Anything but a real true, a missing member included, only closes the notice.
    const bool disable = call["disable"].as_bool() == true;
    const auto changed = settings::acknowledge_recording_notice(
        context.settings, *settings::parse_recording_notice(call["notice"]), disable);
    // A notice that is only closed has gone all the same, or one about a full disk would stay for as long as that is.
    if (!disable) return Json();
    // Here the player asked for recording to be turned off, so a failed save must be reported; he
    // would otherwise believe that it is off.
    if (!changed) return fail("recording_notice_save_failed");
    // The other windows hear of it only if the call reports a change.
    if (*changed) tell_auto_config(context);
    return Json();
}

Json setup_shortcuts(const settings::Settings& settings) {
    Json shortcuts = Json::array();
    const auto stored = settings.read_setting_value("activeShortcuts");
    for (const auto& [action, combo] : settings::effective_shortcut_list(*stored)) {
        // tabHold is listed for information and cannot be edited. Other actions appear only if
        // they belong to the recording setup, and those are editable: the page sees tabHold with
        // editable false, and an unrelated action not at all.
        const bool editable = action != "tabHold";
        if (editable && !settings::is_recording_setup_shortcut(action)) continue;
        shortcuts.push(Json::object({{"id", action}, {"keybinding", combo}, {"editable", editable}}));
    }
    return shortcuts;
}

Result<Json> recording_setup(const settings::Settings& settings) {
    const auto preferences = recording::load_recording_preferences(settings);
    if (!preferences) return fail("recording_preferences_unavailable");
    const auto automatic = settings.read_setting_value("autoTriggerConfig");
    // One check feeds both members: sound is proposed as the default exactly where the game's own
    // sound can be recorded alone.
    const bool has_sound = recorder::can_record_game_sound_alone();
    return Json::object(
        {{"success", true},
         {"shortcuts", setup_shortcuts(settings)},
         {"recommendation", recording::recording_recommendation().to_json()},
         {"engineAvailability", Json::object({{"obsAvailable", false}})},
         {"audioCapabilities", Json::object({{"processLoopbackSupported", has_sound}, {"defaultEnabled", has_sound}})},
         {"settings", Json::object({{"quality", preferences->quality},
                                    {"engine", "native"},
                                    {"audioEnabled", preferences->audio},
                                    {"directory", preferences->directory.string()},
                                    {"maxStorageGiB", preferences->max_storage_gib},
                                    {"autoCleanup", preferences->auto_cleanup},
                                    {"telemetryEnabled", preferences->telemetry},
                                    {"recordingEnabled", settings::recording_enabled_setting(*automatic)},
                                    {"completed", preferences->completed}})}});
}

Result<Json> save_setup(const bridge::ServiceContext& context, const CommandCall& call) {
    // The payload is read before the window is checked, so a malformed one gets the argument error
    // from whichever window it came.
    const auto request = recording::read_recording_setup_request(call["payload"]);
    if (!request)
        return fail("invalid args `payload` for command `recording_save_setup`: " + request.error().message());
    TRY(only_main_window(call));
    // The result is null when there are no shortcuts to announce, which is checked further down.
    const Json shortcuts = TRY(recording::save_recording_setup(context.settings, *request));
    // Built from the settings after the save, so the page receives what was stored and not an echo
    // of its request.
    Json setup = TRY(recording_setup(context.settings));
    tell_auto_config(context);
    if (!shortcuts.is_null()) {
        // Listeners inside the program and the windows both get the filled list, so they agree on
        // actions that the saved object leaves out.
        const Json all = settings::fill_late_shortcut_defaults(shortcuts);
        context.application.managed().get<settings::ShortcutSettings>().saved.notify(all);
        bridge::emit_to_all(context.application, "shortcuts-updated", all);
    }
    return setup;
}

// Where the player chose last time: the program's own folder lies in that one.
std::filesystem::path last_choice(const settings::Settings& settings) {
    const auto preferences = recording::load_recording_preferences(settings);
    if (!preferences || preferences->directory.empty()) return {};
    std::error_code error;
    // If recordings go to /videos/own, the dialog opens in /videos. Starting in the folder itself
    // would invite the player to pick it as the parent and nest one inside the other.
    const auto parent = preferences->directory.parent_path();
    // A parent that is gone or cannot be examined gives an empty path, so the dialog gets no start
    // folder.
    return std::filesystem::is_directory(parent, error) ? parent : std::filesystem::path();
}

Result<Json> pick_directory(const bridge::ServiceContext& context, const CommandCall& call) {
    TRY(only_main_window(call));
    const auto picked = ask_for_path(call.application, call.scope,
                                     {.kind = FileDialog::Kind::open_folder,
                                      .title = "选择录像保存位置 / Choose recording location",
                                      .start_folder = last_choice(context.settings),
                                      .parent = call.window});
    // Two levels to tell apart: no result means that the dialog failed, while a result without a
    // path means that the player closed it. The second is a success with "canceled" set.
    if (!picked) return fail("recording_folder_picker_failed");
    if (!*picked) return Json::object({{"success", true}, {"canceled", true}});
    // The player picks the parent, and the folder for recordings is derived from it. The page must
    // send back this derived path and not the picked one.
    const auto folder = TRY(recording::managed_directory_for_parent(**picked));
    return Json::object({{"success", true}, {"canceled", false}, {"directory", folder.string()}});
}

}

void add_recording_setup_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("recording_get_setup", [context](CommandCall& call) -> Result<Json> {
        // Reading is limited to the main window as well, since the answer contains the recording
        // folder.
        TRY(only_main_window(call));
        return recording_setup(context.settings);
    });
    // Each call brings all that the page knows, so an earlier one that came last would take back a later choice.
    registry.add_in_order("recording_save_setup", [context]() -> CommandBody {
        return [context](CommandCall& call) { return save_setup(context, call); };
    });
    registry.add("recording_pick_directory", [context](CommandCall& call) { return pick_directory(context, call); });
    registry.add("recording_get_notices", [context](CommandCall& call) -> Result<Json> {
        // The notices are only listed here; asking again gives the same ones until their state in
        // the settings changes.
        TRY(only_main_window(call));
        return pending_notices(context.settings);
    });
    registry.add("recording_acknowledge_notice",
                 [context](CommandCall& call) { return acknowledge_notice(context, call); });
}

}
