#include "services/settings/shortcut_bindings.hpp"
#include <algorithm>
#include <iterator>
#include <map>
#include <ranges>
#include <set>
#include "base/core/log.hpp"
#include "base/core/text.hpp"

namespace tarnivel::settings {

namespace {

constexpr log::Target target{"tarnivel_app_lib::input_hook"};

using enum ShortcutBinding::Trigger;

enum Trait : std::uint8_t {
    late = 1,  // came late: its default gives way to what the player has put on the same keys
    idle = 2,  // no page answers to it any more
};
struct Action {
    std::string_view id;
    std::string_view default_combo;
    ShortcutBinding::Trigger trigger = on_press;
    std::uint8_t traits = 0;
};
constexpr Action actions[] = {
    {"toggle", "Home"},
    {"toggleSmoothMode", "Ctrl+J"},
    {"mouseMode", "Ctrl+Tilde"},
    {"refresh", "Ctrl+T"},
    {"toggleView", "Ctrl+Tab", on_press, idle},
    {"modePrev", "Ctrl+Z", on_press, idle},
    {"modeNext", "Ctrl+V", on_press, idle},
    {"prevPage", "Ctrl+A", on_press, idle},
    {"nextPage", "Ctrl+D", on_press, idle},
    {"scrollUp", "Ctrl+S", on_press, idle},
    {"scrollDown", "Ctrl+X", on_press, idle},
    {"dismissCurrentBuild", "Ctrl+G", on_press, idle},
    {"hideCurrentGuidance", "Ctrl+H"},
    {"skipCoachVoiceLine", "Ctrl+Space", on_press, late},
    {"mayhemConfirmLeft", "Alt+Z", on_press, late | idle},
    {"mayhemConfirmMiddle", "Alt+X", on_press, late | idle},
    {"mayhemConfirmRight", "Alt+C", on_press, late | idle},
    {"togglePositionOverlay", "Ctrl+P", on_press, idle},
    {"companionInvokeChat", "Alt+B", on_release},
    {"companionVoicePushToTalk", "V", hold},
    {"voiceRoomPushToTalk", "X", hold},
    {"companionViviro", "Ctrl+Alt+M"},
    {"vedividavAvar", "Ctrl+Alt+L"},
    {"tabHold", "Tab", hold},
};

// Settings of another kind that older versions kept among the shortcuts.
bool is_no_shortcut(std::string_view id) { return id == "expandCard" || id == "playAudio"; }

bool is_bound_elsewhere(const Json& stored, std::string_view action, std::string_view combo) {
    const auto wanted = parse_shortcut_combo(combo);
    return std::ranges::any_of(stored.members(), [&](const Json::Member& other) {
        if (other.key == action || is_no_shortcut(other.key)) return false;
        const auto text = other.value.as_text();
        return text && parse_shortcut_combo(*text) == wanted;
    });
}

std::string combo_in_force(const Json& stored, const Action& action) {
    if (const Json* own = stored.find(action.id)) return std::string(own->as_text().value_or(action.default_combo));
    if ((action.traits & late) && is_bound_elsewhere(stored, action.id, action.default_combo)) return {};
    return std::string(action.default_combo);
}

}

bool is_shortcut_action(std::string_view id) {
    return std::ranges::find(actions, id, &Action::id) != std::end(actions);
}

std::vector<Shortcut> effective_shortcut_list(const Json& stored) {
    std::vector<Shortcut> list;
    for (const Action& action : actions) list.push_back({std::string(action.id), combo_in_force(stored, action)});
    for (const auto& [id, combo] : stored.members())
        if (!is_shortcut_action(id) && !is_no_shortcut(id))
            list.push_back({id, std::string(combo.as_text().value_or(""))});
    return list;
}

Json fill_late_shortcut_defaults(Json shortcuts) {
    if (!shortcuts.is_object()) return shortcuts;
    const Json stored = shortcuts;
    for (const Action& action : actions)
        if (action.traits & late) shortcuts.set(action.id, combo_in_force(stored, action));
    return shortcuts;
}

Json describe_shortcuts(const Settings& settings) {
    const auto stored = settings.read_setting_value("activeShortcuts");
    Json described = Json::object();
    for (const Action& action : actions)
        described.set(action.id, Json::object({{"combo", combo_in_force(*stored, action)},
                                               {"idle", (action.traits & idle) != 0}}));
    return described;
}

ShortcutConflictReport build_shortcut_conflict_report(const Json& stored) {
    std::set<std::string> invalid;
    for (const auto& [id, combo] : stored.members())
        if (!combo.is_text() && !is_no_shortcut(id)) invalid.insert(id);

    std::map<ShortcutCombo, std::map<std::string, std::string>> users;  // for each combination: action, as written
    for (const Shortcut& shortcut : effective_shortcut_list(stored)) {
        if (trim(shortcut.combo).empty()) continue;
        if (const auto combo = parse_shortcut_combo(shortcut.combo))
            users[*combo].emplace(shortcut.action, shortcut.combo);
        else
            invalid.insert(shortcut.action);
    }

    ShortcutConflictReport report{.invalid_shortcut_ids = {invalid.begin(), invalid.end()}};
    for (const auto& [combo, ids] : users) {
        if (ids.size() < 2) continue;
        ShortcutConflict conflict{.combo = std::string(trim(ids.begin()->second))};
        std::ranges::copy(ids | std::views::keys, std::back_inserter(conflict.shortcut_ids));
        report.conflicts.push_back(std::move(conflict));
    }
    std::ranges::sort(report.conflicts, {}, [](const ShortcutConflict& each) { return each.shortcut_ids.front(); });
    return report;
}

ShortcutConflictReport report_changed_shortcuts(const Json& before, const Json& after) {
    ShortcutConflictReport report = build_shortcut_conflict_report(after);
    if (before == after) return report;
    const auto is_as_before = [&](const std::string& id) { return before[id] == after[id]; };
    std::erase_if(report.invalid_shortcut_ids, is_as_before);
    std::erase_if(report.conflicts,
                  [&](const ShortcutConflict& each) { return std::ranges::all_of(each.shortcut_ids, is_as_before); });
    return report;
}

std::string ShortcutConflictReport::to_text() const {
    JsonWriter writer;
    writer.object().member("schemaVersion", "tarnivel_shortcut_conflict_report_v1").member("valid", valid());
    writer.key("conflicts").array();
    for (const ShortcutConflict& conflict : conflicts)
        writer.object().member("combo", conflict.combo).member("shortcutIds", conflict.shortcut_ids).end();
    return writer.end().member("invalidShortcutIds", invalid_shortcut_ids).end().text();
}

std::vector<ShortcutBinding> load_effective_shortcut_bindings(const Settings& settings) {
    const auto stored = settings.read_setting_value("activeShortcuts");
    const ShortcutConflictReport report = build_shortcut_conflict_report(*stored);
    std::set<std::string, std::less<>> dropped(report.invalid_shortcut_ids.begin(), report.invalid_shortcut_ids.end());
    for (const ShortcutConflict& conflict : report.conflicts)
        dropped.insert(conflict.shortcut_ids.begin(), conflict.shortcut_ids.end());
    if (!dropped.empty())
        log::warn(target, "input_hook: conflicting or invalid effective shortcuts dropped",
                  {{"shortcut_ids", std::vector<std::string>(dropped.begin(), dropped.end())}});

    std::vector<ShortcutBinding> bindings;
    for (const Action& action : actions) {
        if (dropped.contains(action.id)) continue;
        std::string combo = combo_in_force(*stored, action);
        if (const auto parsed = parse_shortcut_combo(combo))
            bindings.push_back({std::string(action.id), std::move(combo), *parsed, action.trigger});
        else
            log::warn(target, "input_hook: combo unparseable, dropped", {{"id", action.id}, {"combo", combo}});
    }
    return bindings;
}

}
