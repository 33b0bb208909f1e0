#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/settings/settings.hpp"

// The player's shortcuts: an object from action id to key combination ("Ctrl+Alt+M") under `activeShortcuts`.
// "Stored" below means that object; actions that it doesn't name follow their defaults.
namespace tarnivel::settings {

struct ShortcutCombo {
    enum Modifier : std::uint8_t { ctrl = 1, shift = 2, alt = 4, meta = 8 };
    std::uint32_t key = 0;  // a virtual-key code of Windows; mouse buttons have one too
    std::uint8_t modifiers = 0;
    auto operator<=>(const ShortcutCombo&) const = default;
};
std::optional<ShortcutCombo> parse_shortcut_combo(std::string_view text);

bool is_shortcut_action(std::string_view id);

struct Shortcut {
    std::string action;
    std::string combo;  // as written; empty when unbound
};
std::string effective_shortcut_combo(const Json& stored, std::string_view action, std::string_view default_combo);
// All actions in their fixed order, then what else is stored: that can't be triggered, but it can collide.
std::vector<Shortcut> effective_shortcut_list(const Json& stored);

struct ShortcutConflict {
    std::string combo;
    std::vector<std::string> shortcut_ids;
};
struct ShortcutConflictReport {
    std::vector<ShortcutConflict> conflicts;
    std::vector<std::string> invalid_shortcut_ids;

    bool valid() const { return conflicts.empty() && invalid_shortcut_ids.empty(); }
    std::string to_text() const;  // JSON with its members in the order that pages know
};
ShortcutConflictReport build_shortcut_conflict_report(const Json& stored);

// Only what the change brings about: a collision that was stored before must keep nobody from changing another
// shortcut. Where nothing changes, all that is stored.
ShortcutConflictReport report_changed_shortcuts(const Json& before, const Json& after);

// What the input hook listens for. Actions that share a combination, or whose combination can't be read, are left out.
struct ShortcutBinding {
    enum class Trigger : std::uint8_t { on_press, on_release, hold };
    std::string action;
    std::string combo;
    ShortcutCombo parsed;
    Trigger trigger = Trigger::on_press;
};
std::vector<ShortcutBinding> load_effective_shortcut_bindings(const Settings& settings);

// Moves stored combinations that are still the old defaults to the new ones for the left hand, once for each settings
// document; nothing when it has been done.
std::optional<SettingsDocument> migrate_left_hand_defaults(const SettingsDocument& document);

}
