/*
 * Finds, reads, changes and writes back the game's configuration file. A caller gets the path from
 * game_config_file, the text from read_game_cfg_text, a changed text from with_general_setting,
 * and saves it with write_game_cfg, which makes a backup first. The byte order mark travels beside
 * the text as a flag, so the functions that look for lines never meet it.
 */
#include "services/lcu/game_config.hpp"
#include <algorithm>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"
#include "services/lcu/install_folders.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::string_view mark = "\xEF\xBB\xBF";

// The lines point into the text, which must outlive them. "a\r\nb\r\n" gives "a" and "b": the
// empty piece after the last line break is dropped.
std::vector<std::string_view> lines_of(std::string_view text) {
    auto lines = split(text, '\n');
    if (lines.back().empty()) lines.pop_back();
    for (std::string_view& line : lines)
        if (line.ends_with('\r')) line.remove_suffix(1);
    return lines;
}

bool is_header(std::string_view line) { return trim(line).starts_with('[') && trim(line).ends_with(']'); }

// Case and inner spaces don't matter: "[ general ]" opens the section too.
bool opens_general(std::string_view line) {
    const std::string_view header = trim(line);
    return is_header(line) && header.size() >= 2 && ascii_equal(trim(header.substr(1, header.size() - 2)), "General");
}

// Only the first "=" divides, so a value may contain more of them. Lines commented out with ";" or
// "#" set nothing.
bool sets(std::string_view line, std::string_view name) {
    const std::size_t equals = line.find('=');
    const std::string_view key = trim(line.substr(0, equals));
    return equals != line.npos && !key.starts_with(';') && !key.starts_with('#') && ascii_equal(key, name);
}

}

std::optional<std::filesystem::path> game_config_file(const bridge::LcuConnection& connection) {
    const auto folder = league_install_dir(connection);
    if (!folder) return {};
    // The first regular file wins. The last place covers a folder that lies beside "Game" instead
    // of above it.
    for (const auto& file : {*folder / "Game" / "Config" / "game.cfg", *folder / "Config" / "game.cfg",
                             folder->parent_path() / "Game" / "Config" / "game.cfg"})
        if (std::error_code unknown; std::filesystem::is_regular_file(file, unknown)) return file;
    return {};
}

Result<GameConfigText> read_game_cfg_text(const std::filesystem::path& file) {
    auto text = read_file(file);
    if (!text) return fail("replay_api_config_unreadable");
    const bool marked = text->starts_with(mark);
    if (marked) text->erase(0, mark.size());
    if (!is_utf8(*text)) return fail("replay_api_config_invalid_utf8");
    return GameConfigText{*std::move(text), marked};
}

// The result points into the text. A setting with nothing after "=" gives an empty value, not
// none.
std::optional<std::string_view> general_setting(std::string_view text, std::string_view name) {
    bool in_general = false;
    for (const std::string_view line : lines_of(text)) {
        if (is_header(line))
            in_general = opens_general(line);
        else if (in_general && sets(line, name))
            return trim(line.substr(line.find('=') + 1));
    }
    return {};
}

std::string with_general_setting(std::string_view text, std::string_view name, std::string_view value) {
    // One "\r\n" anywhere decides the ending for all lines.
    const std::string_view ending = text.contains("\r\n") ? "\r\n" : "\n";
    // Must live until the final join, because the list holds only views.
    const std::string line = fmt::format("{}={}", name, value);
    auto lines = lines_of(text);
    const auto general = std::ranges::find_if(lines, opens_general);
    if (general == lines.end()) {
        // Sets a new section apart with one blank line, unless there is one already or the text is
        // empty.
        if (!lines.empty() && !trim(lines.back()).empty()) lines.push_back("");
        lines.push_back("[General]");
        lines.push_back(line);
    } else {
        // The section ends at the next header. Setting B to 2 in "[General]", "A=1", "[HUD]" puts
        // "B=2" between "A=1" and "[HUD]".
        const auto end = std::find_if(std::next(general), lines.end(), is_header);
        const auto present = std::find_if(std::next(general), end, [&](auto each) { return sets(each, name); });
        if (present == end)
            lines.insert(end, line);
        else
            *present = line;
    }
    return fmt::format("{}{}", fmt::join(lines, ending), text.ends_with('\n') ? ending : "");
}

namespace {

// The name tells when; never that of an older backup.
Result<std::filesystem::path> back_up(const std::filesystem::path& file, std::string_view writer, std::int64_t at_ms) {
    // A name that is taken moves on by one millisecond: after 1000 comes 1001.
    for (;; ++at_ms) {
        auto backup =
            file.parent_path() / fmt::format("{}.tarnivel-{}-{}.bak", file.filename().string(), writer, at_ms);
        std::error_code failed, ignored;
        // Without an overwrite option the copy refuses an existing file, which is what protects
        // older backups.
        if (std::filesystem::copy_file(file, backup, failed)) return backup;
        if (failed == std::errc::file_exists) continue;
        // Removes what a failed copy may have left.
        std::filesystem::remove(backup, ignored);
        return fail(failed.message());
    }
}

}

Result<std::filesystem::path> write_game_cfg(const std::filesystem::path& file, const GameConfigText& content,
                                             std::string_view writer, const Clock& clock) {
    constexpr std::string_view failure = "replay_api_config_write_failed";
    // Some players keep the file read-only, so that the game changes nothing in it.
    std::error_code unknown, not_allowed;
    // Read before the file is replaced, so that the old permissions can be put on the new file.
    // Failing to do so doesn't fail the write.
    const std::filesystem::perms mode = std::filesystem::status(file, unknown).permissions();
    const auto backup = back_up(file, writer, clock.unix_ms());
    if (!backup) return fail(std::string(failure));
    if (replace_file(file, (content.has_byte_order_mark ? std::string(mark) : "") + content.text)) {
        if (!unknown) std::filesystem::permissions(file, mode, not_allowed);
        return backup;
    }
    std::error_code ignored;
    // The old file wasn't replaced, so its backup has no use.
    std::filesystem::remove(*backup, ignored);
    return fail(std::string(failure));
}

}
