#include "services/settings/left_hand_defaults.hpp"
#include <algorithm>
#include <map>
#include <set>
#include "services/settings/shortcut_bindings.hpp"

namespace tarnivel::settings {

namespace {

constexpr std::string_view left_hand_migration = "left_hand_defaults_2026_11";

struct ChangedDefault {
    std::string_view action, before, after;
};
constexpr ChangedDefault changed_defaults[] = {
    {"companionVoicePushToTalk", "Ctrl+Alt+V", "V"},
    {"voiceRoomPushToTalk", "K", "X"},
    {"mayhemConfirmLeft", "Ctrl+Alt+1", "Alt+Z"},
    {"mayhemConfirmMiddle", "Ctrl+Alt+2", "Alt+X"},
    {"mayhemConfirmRight", "Ctrl+Alt+3", "Alt+C"},
    {"refresh", "Ctrl+F", "Ctrl+T"},
    {"modeNext", "Ctrl+C", "Ctrl+V"},
    {"toggleSmoothMode", "Ctrl+Alt+S", "Ctrl+J"},
    {"mouseMode", "Tilde", "Ctrl+Tilde"},
    {"companionInvokeChat", "Alt+C", "Alt+B"},
};

std::optional<ShortcutCombo> stored_combo(const Json& shortcuts, std::string_view action) {
    return parse_shortcut_combo(shortcuts[action].as_text().value_or(""));
}

// The first action that took its new default although another one uses the same keys.
const ChangedDefault* find_collision(const Json& shortcuts, const std::map<ShortcutCombo, int>& uses) {
    for (const ChangedDefault& changed : changed_defaults) {
        const auto after = parse_shortcut_combo(changed.after);
        if (stored_combo(shortcuts, changed.action) == after && uses.at(*after) > 1) return &changed;
    }
    return nullptr;
}

std::map<ShortcutCombo, int> count_uses(const Json& shortcuts) {
    std::map<ShortcutCombo, int> uses;
    for (const Shortcut& shortcut : effective_shortcut_list(shortcuts))
        if (const auto combo = parse_shortcut_combo(shortcut.combo)) ++uses[*combo];
    return uses;
}

// Actions that weren't stored follow the new defaults by themselves. They are only written down where a collision makes
// them keep the old one.
Json move_to_left_hand(Json shortcuts) {
    std::set<std::string_view> missing;
    for (const ChangedDefault& changed : changed_defaults) {
        if (!shortcuts.contains(changed.action))
            missing.insert(changed.action);
        else if (stored_combo(shortcuts, changed.action) != parse_shortcut_combo(changed.before))
            continue;
        shortcuts.set(changed.action, changed.after);
    }
    for (;;) {
        const auto uses = count_uses(shortcuts);
        const ChangedDefault* collision = find_collision(shortcuts, uses);
        if (!collision) break;
        missing.erase(collision->action);
        const bool taken = uses.contains(*parse_shortcut_combo(collision->before));
        shortcuts.set(collision->action, taken ? "" : collision->before);
    }
    for (const std::string_view action : missing) shortcuts.erase(action);
    return shortcuts;
}

}

std::optional<SettingsDocument> migrate_left_hand_defaults(const SettingsDocument& document) {
    Json migrations = document["activeShortcutsMigrations"];
    if (std::ranges::any_of(migrations.items(), [](const Json& done) { return done.as_text() == left_hand_migration; }))
        return {};
    const Json& stored = document["activeShortcuts"];
    Json shortcuts = move_to_left_hand(stored.is_object() ? stored : Json::object());

    SettingsDocument migrated = document;
    if (!shortcuts.empty() || document.contains("activeShortcuts")) migrated.set("activeShortcuts", shortcuts);
    migrations.push(left_hand_migration);
    migrated.set("activeShortcutsMigrations", std::move(migrations));
    return migrated;
}

}
