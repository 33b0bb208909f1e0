/*
 * Finds out whether a shortcut collides with a key the game has bound. `check_game_bindings` looks
 * for the game's config folder, reads up to two files there and compares the keys found with the
 * shortcut. Each file has its own parser, but both hand their values to `add_binding`, which
 * collects combos and marks what it can't read. Trouble with a file isn't an error; it weakens the
 * status in the answer.
 */
#include "services/rooms/voice_room/game_bindings.hpp"
#include <map>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::rooms {

namespace {

constexpr std::uintmax_t largest_bindings_file = 512 << 10;
constexpr const char *ini_name = "input.ini", *persisted_name = "PersistedSettings.json";

// What the game calls a key, where shortcuts call it otherwise
std::string shortcut_name(std::string_view token) {
    static const std::map<std::string, std::string, std::less<>> names = {
        {"tab", "Tab"},         {"return", "Enter"},    {"capslock", "CapsLock"}, {"up arrow", "Up"},
        {"down arrow", "Down"}, {"left arrow", "Left"}, {"right arrow", "Right"}, {"button 1", "LBtn"},
        {"button 2", "RBtn"},   {"button 3", "MBtn"},   {"button 4", "Mouse4"},   {"button 5", "Mouse5"}};
    // The table is in lower case, so the token is lowered for the search; one that isn't listed
    // keeps its own spelling.
    const auto known = names.find(to_lower(token));
    return known == names.end() ? std::string(token) : known->second;
}

// "[Ctrl][q],[button 4]": either of two
void add_binding(GameBindings& bindings, std::string_view value) {
    if (!value.contains('[')) return;
    for (std::string_view rest : split(value, ',')) {
        std::vector<std::string> tokens;
        bool is_bound = true;
        while (rest.contains('[')) {
            rest.remove_prefix(rest.find('[') + 1);
            const std::size_t end = rest.find(']');
            // A bracket that isn't closed ends the whole value. The comma key does this: "[,]" is
            // split into "[" and "]", and the first half has no end.
            if (end == rest.npos) {
                bindings.has_unknown = true;
                return;
            }
            const std::string_view token = trim(rest.substr(0, end));
            is_bound &= !ascii_equal(token, "<Unbound>");
            tokens.push_back(shortcut_name(token));
            rest.remove_prefix(end + 1);
        }
        // "[<Unbound>]" says that no key is set, which is understood and so leaves `has_unknown`
        // alone.
        if (!is_bound || tokens.empty()) continue;
        // Text after the last bracket makes the combo unreadable: "[Ctrl][q]" becomes "Ctrl+q",
        // while "[q]x" is unknown.
        const auto combo = trim(rest).empty() ? settings::parse_shortcut_combo(join(tokens, "+")) : std::nullopt;
        if (combo)
            bindings.keys.insert(*combo);
        else
            bindings.has_unknown = true;
    }
}

std::string_view without_mark(std::string_view text) {
    while (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    return text;
}

std::optional<std::string> from_utf16(std::string_view bytes, bool little) {
    if (bytes.size() % 2 != 0) return {};
    std::u32string characters;
    char32_t high = 0;
    for (std::size_t i = 0; i < bytes.size(); i += 2) {
        const auto first = static_cast<unsigned char>(bytes[i]), second = static_cast<unsigned char>(bytes[i + 1]);
        const char32_t unit = little ? first | second << 8 : second | first << 8;
        const bool is_low = unit >= 0xDC00 && unit < 0xE000;
        // A low half must follow a high one directly, and nothing else may. This turns away a lone
        // low half as well as a high half followed by any other unit.
        if (is_low != (high != 0)) return {};
        if (unit >= 0xD800 && unit < 0xDC00) {
            high = unit;
            continue;
        }
        // D83D DE00 gives 0x10000 + (0x3D << 10) + 0x200 = 0x1F600.
        characters += is_low ? 0x10000 + ((high - 0xD800) << 10) + (unit - 0xDC00) : unit;
        high = 0;
    }
    if (high != 0) return {};
    return from_characters(characters);
}

std::optional<std::string> read_bindings_file(const fs::path& path) {
    std::error_code failed;
    if (fs::file_size(path, failed) > largest_bindings_file || failed) return {};
    auto bytes = read_file(path);
    // The file may have grown since its size was asked, so the limit is tested again on what was
    // read.
    if (!bytes || bytes->size() > largest_bindings_file) return {};
    if (bytes->starts_with("\xFF\xFE")) return from_utf16(std::string_view(*bytes).substr(2), true);
    if (bytes->starts_with("\xFE\xFF")) return from_utf16(std::string_view(*bytes).substr(2), false);
    // Without a UTF-16 mark the bytes must be UTF-8. A UTF-8 mark stays in and is taken off by the
    // parsers.
    if (!is_utf8(*bytes)) return {};
    return *std::move(bytes);
}

std::optional<fs::path> config_folder(fs::path install) {
    if (ascii_equal(install.extension().string(), ".exe")) install = install.parent_path();
    std::vector<fs::path> folders{install / "Config", install / "Game" / "Config"};
    if (ascii_equal(install.filename().string(), "Config")) folders.insert(folders.begin(), install);
    if (install.has_parent_path())
        for (const char* below : {"Game/Config", "Config"}) folders.push_back(install.parent_path() / below);
    std::error_code failed;
    // The first folder that holds either file wins, so the order above decides: the given folder
    // if it is itself "Config", then those below it, then those beside it.
    for (const fs::path& folder : folders)
        for (const char* name : {ini_name, persisted_name})
            if (fs::is_regular_file(folder / name, failed)) return folder;
    return {};
}

}

std::optional<GameBindings> parse_input_ini_bindings(std::string_view text) {
    GameBindings bindings;
    bool in_section = false;
    for (const std::string_view each : split(without_mark(text), '\n')) {
        const std::string_view line = trim(each);
        if (line.starts_with(';') || line.starts_with('#')) continue;
        // Any section will do, since names aren't looked at. The value starts after the first "=",
        // so "evt=[=]" still yields "[=]".
        if (line.starts_with('[') && line.ends_with(']'))
            in_section = true;
        else if (in_section && line.contains('='))
            add_binding(bindings, trim(line.substr(line.find('=') + 1)));
    }
    if (!in_section) return {};
    return bindings;
}

std::optional<GameBindings> parse_persisted_settings_bindings(std::string_view text) {
    const auto document = parse_json(without_mark(text));
    if (!document) return {};
    const auto files = (*document)["files"].items();
    const auto file =
        std::ranges::find_if(files, [](const Json& each) { return ascii_equal(text_of(each["name"]), ini_name); });
    if (file == files.end() || !(*file)["sections"].is_array()) return {};
    GameBindings bindings;
    for (const Json& section : (*file)["sections"].items()) {
        if (!section["settings"].is_array()) return {};
        for (const Json& setting : section["settings"].items()) {
            // One value of another type gives up the whole file, as a partial list would look like
            // a complete one to the caller.
            if (!setting["value"].is_text()) return {};
            add_binding(bindings, text_of(setting["value"]));
        }
    }
    return bindings;
}

Json check_game_bindings(const std::optional<fs::path>& install, std::string_view shortcut) {
    const auto answer = [](std::string_view status, int conflicts = 0) {
        return Json::object({{"status", status}, {"conflict", conflicts > 0}, {"conflictCount", conflicts}});
    };
    const auto wanted = settings::parse_shortcut_combo(shortcut);
    if (!wanted) return answer("invalid");
    const auto folder = install ? config_folder(*install) : std::nullopt;
    if (!folder) return answer("unavailable");

    int understood = 0, conflicts = 0;
    bool has_unknown = false;
    const auto check = [&](const char* name, std::optional<GameBindings> (*parse)(std::string_view)) {
        const auto text = read_bindings_file(*folder / name);
        const auto bindings = text ? parse(*text) : std::nullopt;
        if (!bindings) return;
        ++understood;
        has_unknown |= bindings->has_unknown;
        // Ctrl+X collides with the game's Ctrl+X and also with its plain X, but not with Shift+X.
        // A file adds at most 1, so `conflictCount` counts files and ends at 2.
        conflicts += bindings->keys.contains({.key = wanted->key}) || bindings->keys.contains(*wanted);
    };
    check(ini_name, parse_input_ini_bindings);
    check(persisted_name, parse_persisted_settings_bindings);
    // "checked" needs both files and no unreadable binding. A conflict can be told along with
    // "partial", but finding none then proves nothing.
    return answer(understood == 2 && !has_unknown ? "checked" : understood > 0 ? "partial" : "unavailable", conflicts);
}

}
