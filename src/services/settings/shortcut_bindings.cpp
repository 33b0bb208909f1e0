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

struct Action {
    std::string_view id;
    std::string_view default_combo;
    ShortcutBinding::Trigger trigger = on_press;
};
constexpr Action actions[] = {
    {"toggle", "Home"},
    {"toggleSmoothMode", "Ctrl+J"},
    {"mouseMode", "Ctrl+Tilde"},
    {"refresh", "Ctrl+T"},
    {"toggleView", "Ctrl+Tab"},
    {"modePrev", "Ctrl+Z"},
    {"modeNext", "Ctrl+V"},
    {"prevPage", "Ctrl+A"},
    {"nextPage", "Ctrl+D"},
    {"scrollUp", "Ctrl+S"},
    {"scrollDown", "Ctrl+X"},
    {"dismissCurrentBuild", "Ctrl+G"},
    {"hideCurrentGuidance", "Ctrl+H"},
    {"skipCoachVoiceLine", "Ctrl+Space"},
    {"mayhemConfirmLeft", "Alt+Z"},
    {"mayhemConfirmMiddle", "Alt+X"},
    {"mayhemConfirmRight", "Alt+C"},
    {"togglePositionOverlay", "Ctrl+P"},
    {"companionInvokeChat", "Alt+B", on_release},
    {"companionVoicePushToTalk", "V", hold},
    {"voiceRoomPushToTalk", "X", hold},
    {"companionViviro", "Ctrl+Alt+M"},
    {"vedividavAvar", "Ctrl+Alt+L"},
    {"tabHold", "Tab", hold},
};

// Came late: their defaults give way to what the player has put on the same keys.
bool is_late_action(std::string_view id) {
    return id == "mayhemConfirmLeft" || id == "mayhemConfirmMiddle" || id == "mayhemConfirmRight" ||
           id == "skipCoachVoiceLine";
}

// Settings of another kind that older versions kept among the shortcuts.
bool is_no_shortcut(std::string_view id) { return id == "expandCard" || id == "playAudio"; }

// Names of keys whose codes follow one another.
struct KeyNames {
    std::uint32_t first_code;
    std::string_view names;
};
constexpr KeyNames key_names[] = {
    {1, "LBtn RBtn"},
    {4, "MBtn Mouse4 Mouse5"},
    {8, "Back Tab"},
    {13, "Enter"},
    {19, "Pause CapsLock"},
    {27, "Esc"},
    {32, "Space PgUp PgDn End Home Left Up Right Down"},
    {44, "PrintScreen Insert Delete"},
    {48, "0 1 2 3 4 5 6 7 8 9"},
    {65, "A B C D E F G H I J K L M N O P Q R S T U V W X Y Z"},
    {96, "Num0 Num1 Num2 Num3 Num4 Num5 Num6 Num7 Num8 Num9 Multiply Add Separator Subtract Decimal Divide"},
    {112, "F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 F11 F12 F13 F14 F15 F16"},
    {144, "NumLock ScrollLock"},
    {186, "Semicolon Plus Comma Minus Period Slash Tilde"},
    {219, "LBracket Backslash RBracket Quote"},
};

std::uint32_t key_code(std::string_view name) {
    static const auto codes = [] {
        std::map<std::string_view, std::uint32_t> all;
        for (const KeyNames& run : key_names) {
            std::uint32_t code = run.first_code;
            for (const std::string_view each : split(run.names, ' ')) all[each] = code++;
        }
        return all;
    }();
    const auto found = codes.find(name);
    return found == codes.end() ? 0 : found->second;
}

std::uint8_t modifier_of(std::string_view name) {
    if (name == "Ctrl") return ShortcutCombo::ctrl;
    if (name == "Shift") return ShortcutCombo::shift;
    if (name == "Alt") return ShortcutCombo::alt;
    if (name == "Meta") return ShortcutCombo::meta;
    return 0;
}

std::string normalize_key_name(std::string_view part) {
    static constexpr std::pair<std::string_view, std::string_view> aliases[] = {
        {"ctrl", "Ctrl"},    {"control", "Ctrl"},   {"meta", "Meta"},   {"cmd", "Meta"},       {"win", "Meta"},
        {"command", "Meta"}, {"shift", "Shift"},    {"alt", "Alt"},     {"option", "Alt"},     {"esc", "Esc"},
        {"escape", "Esc"},   {"return", "Enter"},   {"space", "Space"}, {"spacebar", "Space"}, {"tilde", "Tilde"},
        {"grave", "Tilde"},  {"backquote", "Tilde"}};
    for (const auto& [alias, name] : aliases)
        if (ascii_equal(part, alias)) return std::string(name);
    return ascii_upper(part.substr(0, 1)) + std::string(part.substr(std::min<std::size_t>(1, part.size())));
}

bool is_bound_elsewhere(const Json& stored, std::string_view action, std::string_view combo) {
    const auto wanted = parse_shortcut_combo(combo);
    return std::ranges::any_of(stored.members(), [&](const Json::Member& other) {
        if (other.key == action || is_no_shortcut(other.key)) return false;
        const auto text = other.value.as_text();
        return text && parse_shortcut_combo(*text) == wanted;
    });
}

}

bool is_shortcut_action(std::string_view id) {
    return std::ranges::find(actions, id, &Action::id) != std::end(actions);
}

std::optional<ShortcutCombo> parse_shortcut_combo(std::string_view text) {
    ShortcutCombo combo;
    for (const std::string_view part : split(text, '+')) {
        const std::string name = normalize_key_name(trim(part));
        if (const auto modifier = modifier_of(name)) {
            combo.modifiers |= modifier;
            continue;
        }
        const std::uint32_t code = key_code(name);
        if (code == 0 || combo.key != 0) return {};
        combo.key = code;
    }
    if (combo.key == 0) return {};
    return combo;
}

std::string effective_shortcut_combo(const Json& stored, std::string_view action, std::string_view default_combo) {
    if (const Json* own = stored.find(action)) return std::string(own->as_text().value_or(default_combo));
    if (is_late_action(action) && is_bound_elsewhere(stored, action, default_combo)) return {};
    return std::string(default_combo);
}

std::vector<Shortcut> effective_shortcut_list(const Json& stored) {
    std::vector<Shortcut> list;
    for (const Action& action : actions)
        list.push_back({std::string(action.id), effective_shortcut_combo(stored, action.id, action.default_combo)});
    for (const auto& [id, combo] : stored.members())
        if (!is_shortcut_action(id) && !is_no_shortcut(id))
            list.push_back({id, std::string(combo.as_text().value_or(""))});
    return list;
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
        std::string combo = effective_shortcut_combo(*stored, action.id, action.default_combo);
        if (const auto parsed = parse_shortcut_combo(combo))
            bindings.push_back({std::string(action.id), std::move(combo), *parsed, action.trigger});
        else
            log::warn(target, "input_hook: combo unparseable, dropped", {{"id", action.id}, {"combo", combo}});
    }
    return bindings;
}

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
