#include "services/settings/shortcut_settings.hpp"
#include "services/settings/setting_readers.hpp"
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::settings {

namespace {

Json patched_shortcuts(const Json& stored, const Json& patch) {
    Json shortcuts = stored.is_object() ? stored : Json::object();
    for (const auto& [action, combo] : patch.members()) shortcuts.set(action, combo);
    return without_auto_config_keys(std::move(shortcuts));
}

}

Result<Json> ShortcutSettings::save_shortcut_settings(Json patch) {
    patch = TRY(payload_object(std::move(patch)));
    Json shortcuts;
    TRY(settings_.change_settings([&](SettingsDocument& document) -> Result<> {
        const Json before = patched_shortcuts(document["activeShortcuts"], {});
        shortcuts = patched_shortcuts(before, patch);
        const ShortcutConflictReport report = report_changed_shortcuts(before, shortcuts);
        if (!report.valid()) return fail("shortcut_registry_invalid:" + report.to_text());
        document.set("activeShortcuts", shortcuts);
        return {};
    }));
    shortcuts = fill_late_shortcut_defaults(std::move(shortcuts));
    saved.notify(shortcuts);
    return shortcuts;
}

Result<Json> ShortcutSettings::inspect_shortcut_conflicts(Json patch) const {
    patch = TRY(payload_object(std::move(patch)));
    const Json before = patched_shortcuts(*settings_.read_setting_value("activeShortcuts"), {});
    return parse_json(report_changed_shortcuts(before, patched_shortcuts(before, patch)).to_text());
}

}
