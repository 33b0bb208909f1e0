#include "services/settings/recording_defaults.hpp"
#include <algorithm>
#include "base/core/text.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::settings {

namespace {

constexpr const char* notice_key = "recordingDefaultOn";

constexpr std::pair<RecordingNotice, std::string_view> notice_names[] = {
    {RecordingNotice::upgrade, "upgrade"},
    {RecordingNotice::first_recording, "firstRecording"},
    {RecordingNotice::low_disk, "lowDisk"},
    {RecordingNotice::low_disk_stopped, "lowDiskStopped"},
    {RecordingNotice::folder_missing, "folderMissing"},
    {RecordingNotice::recorder_failed, "recorderFailed"}};

// The actions that the recording set-up shows.
constexpr std::string_view known_shortcuts[] = {"toggle",
                                                "mouseMode",
                                                "refresh",
                                                "toggleView",
                                                "modePrev",
                                                "modeNext",
                                                "prevPage",
                                                "nextPage",
                                                "scrollUp",
                                                "scrollDown",
                                                "dismissCurrentBuild",
                                                "hideCurrentGuidance",
                                                "mayhemConfirmLeft",
                                                "mayhemConfirmMiddle",
                                                "mayhemConfirmRight",
                                                "companionVoicePushToTalk"};
constexpr std::size_t max_combo_bytes = 64;

void set_auto_trigger_recording_enabled(SettingsDocument& document, bool enabled) {
    Json config = document["autoTriggerConfig"];
    config.set("recordingEnabled", enabled);
    document.set("autoTriggerConfig", std::move(config));
}

bool has_managed_directory(const Json& preferences) {
    return std::ranges::any_of(preferences["managedDirectories"].items(),
                               [](const Json& path) { return !path.as_text().value_or("").empty(); });
}

bool is_valid_binding(const Json::Member& binding) {
    const auto combo = binding.value.as_text();
    return combo && combo->size() <= max_combo_bytes && is_recording_setup_shortcut(binding.key) &&
           std::ranges::none_of(characters(*combo), [](char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); });
}

}

std::string_view recording_notice_name(RecordingNotice notice) {
    return std::ranges::find(notice_names, notice, &std::pair<RecordingNotice, std::string_view>::first)->second;
}

std::optional<RecordingNotice> parse_recording_notice(const Json& value) {
    const bool is_wrapped = value.size() == 1 && value.is_object() && value.members().front().value.is_null();
    const auto text = is_wrapped ? std::optional<std::string_view>(value.members().front().key) : value.as_text();
    for (const auto& [notice, name] : notice_names)
        if (text == name) return notice;
    return {};
}

Json NoticeState::to_json() const {
    Json json = Json::object({{"upgradePending", upgrade_pending},
                              {"firstRecordingPending", first_recording_pending},
                              {"firstRecordingAcknowledged", first_recording_acknowledged},
                              {"diskNotice", disk_notice ? Json(recording_notice_name(*disk_notice)) : Json()}});
    if (legacy_silent_audio_default) json.set("legacySilentAudioDefault", true);
    return json;
}

std::optional<NoticeState> recording_default_on_setting(const SettingsDocument& document) {
    const Json& stored = document[notice_key];
    if (!stored.is_object()) return {};
    NoticeState state;
    const std::pair<const char*, bool*> flags[] = {{"upgradePending", &state.upgrade_pending},
                                                   {"legacySilentAudioDefault", &state.legacy_silent_audio_default},
                                                   {"firstRecordingPending", &state.first_recording_pending},
                                                   {"firstRecordingAcknowledged", &state.first_recording_acknowledged}};
    for (const auto& [name, flag] : flags) {
        const Json* value = stored.find(name);
        if (!value) continue;
        if (!value->as_bool()) return {};
        *flag = *value->as_bool();
    }
    const Json& disk_notice = stored["diskNotice"];
    state.disk_notice = parse_recording_notice(disk_notice);
    if (!disk_notice.is_null() && !state.disk_notice) return {};
    return state;
}

namespace {

// Nothing is written when the notices stay as they are.
Result<bool> change_notices(Settings& settings,
                            const std::function<void(NoticeState&, SettingsDocument& document)>& change,
                            Settings::Unwritten unwritten = Settings::Unwritten::kept) {
    bool changed = false;
    const auto change_document = [&](SettingsDocument& document) -> Result<> {
        const NoticeState before = recording_default_on_setting(document).value_or(NoticeState());
        NoticeState notices = before;
        change(notices, document);
        changed = notices != before;
        if (changed) document.set(notice_key, notices.to_json());
        return {};
    };
    TRY(settings.change_settings(change_document, unwritten));
    return changed;
}

}

Result<bool> raise_recording_notice(Settings& settings, RecordingNotice notice) {
    return change_notices(settings, [&](NoticeState& notices, const SettingsDocument& document) {
        if (notice == RecordingNotice::first_recording)
            notices.first_recording_pending |= !notices.first_recording_acknowledged;
        else if (notice != RecordingNotice::upgrade && recording_enabled_setting(document["autoTriggerConfig"]))
            notices.disk_notice = notice;
    });
}

Result<bool> withdraw_recording_notice(Settings& settings, RecordingNotice notice) {
    return change_notices(settings, [&](NoticeState& notices, const SettingsDocument&) {
        if (notices.disk_notice == notice) notices.disk_notice.reset();
    });
}

Result<bool> acknowledge_recording_notice(Settings& settings, RecordingNotice notice, bool disable) {
    const auto acknowledge = [&](NoticeState& notices, SettingsDocument& document) {
        if (notice == RecordingNotice::upgrade) {
            if (disable && notices.upgrade_pending) set_auto_trigger_recording_enabled(document, false);
            notices.upgrade_pending = false;
            if (!document.contains("recordingPreferences")) notices.legacy_silent_audio_default = true;
        } else if (notice == RecordingNotice::first_recording) {
            notices.first_recording_acknowledged |= notices.first_recording_pending;
            notices.first_recording_pending = false;
        } else if (notices.disk_notice == notice) {
            notices.disk_notice.reset();
        }
    };
    return change_notices(settings, acknowledge, disable ? Settings::Unwritten::dropped : Settings::Unwritten::kept);
}

bool recording_enabled_setting(const Json& auto_trigger_config) {
    return auto_trigger_config["recordingEnabled"].as_bool().value_or(true);
}

void set_recording_enabled(SettingsDocument& document, bool enabled) {
    set_auto_trigger_recording_enabled(document, enabled);
    auto notices = recording_default_on_setting(document);
    if (enabled || !notices || !notices->upgrade_pending) return;
    notices->upgrade_pending = false;
    if (!document.contains("recordingPreferences")) notices->legacy_silent_audio_default = true;
    document.set(notice_key, notices->to_json());
}

std::optional<SettingsDocument> apply_recording_defaults(const SettingsDocument& document, bool existing_install) {
    if (document.contains(notice_key)) return {};
    // Who has chosen where recordings go has also decided whether there are any.
    const bool has_chosen = has_managed_directory(document["recordingPreferences"]);
    const bool enabled = !has_chosen || recording_enabled_setting(document["autoTriggerConfig"]);
    const NoticeState notices{
        .upgrade_pending = existing_install && enabled,
        .legacy_silent_audio_default = existing_install && !document.contains("recordingPreferences")};

    SettingsDocument migrated = document;
    set_auto_trigger_recording_enabled(migrated, enabled);
    migrated.set(notice_key, notices.to_json());
    return migrated;
}

Result<Json> update_auto_trigger_config(Settings& settings, Json patch) {
    Json merged;
    TRY(settings.change_settings([&](SettingsDocument& document) -> Result<> {
        const auto enabled = patch["recordingEnabled"].as_bool();
        patch.erase("recordingEnabled");
        if (enabled) set_recording_enabled(document, *enabled);

        merged = document["autoTriggerConfig"];
        if (!merged.is_object()) merged = Json::object();
        for (const auto& [key, value] : patch.members()) merged.set(key, value);
        document.set("autoTriggerConfig", merged);
        return {};
    }));
    return merged;
}

Result<Json> commit_recording_setup(Settings& settings, const RecordingSetup& setup) {
    Json shortcuts;
    TRY(settings.change_settings([&](SettingsDocument& document) -> Result<> {
        if (setup.shortcuts_patch) {
            shortcuts = TRY(shortcut_conflict_report(document["activeShortcuts"], *setup.shortcuts_patch));
            document.set("activeShortcuts", shortcuts);
        }
        if (setup.enabled) set_recording_enabled(document, *setup.enabled);
        document.set("recordingPreferences", setup.preferences);
        return {};
    }));
    return shortcuts;
}

bool is_recording_setup_shortcut(std::string_view action) {
    return std::ranges::find(known_shortcuts, action) != std::end(known_shortcuts);
}

Result<Json> shortcut_conflict_report(const Json& bindings, const Json& patch) {
    if (patch.size() > std::size(known_shortcuts) || !std::ranges::all_of(patch.members(), is_valid_binding))
        return fail("recording_shortcut_patch_invalid");
    Json merged = bindings.is_object() ? bindings : Json::object();
    for (const auto& [action, combo] : patch.members()) merged.set(action, trim(*combo.as_text()));
    const ShortcutConflictReport report = report_changed_shortcuts(bindings, merged);
    if (!report.valid()) return fail("shortcut_registry_invalid:" + report.to_text());
    return merged;
}

}
