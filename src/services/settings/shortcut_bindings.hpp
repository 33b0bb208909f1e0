#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/settings/settings.hpp"
#include "services/settings/shortcut_combo.hpp"

// The player's shortcuts: an object from action id to key combination ("Ctrl+Alt+M") under `activeShortcuts`.
// "Stored" below means that object; actions that it doesn't name follow their defaults.
namespace tarnivel::settings {

bool is_shortcut_action(std::string_view id);

struct Shortcut {
    std::string action;
    std::string combo;  // as written; empty when unbound
};
// All actions in their fixed order, then what else is stored: that can't be triggered, but it can collide.
std::vector<Shortcut> effective_shortcut_list(const Json& stored);

// Pages expect to find the actions that came late even where nothing is stored of them.
Json fill_late_shortcut_defaults(Json shortcuts);

// For each action {combo, idle}. The keys of an idle one are free to take: nothing answers to it.
Json describe_shortcuts(const Settings& settings);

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

}
