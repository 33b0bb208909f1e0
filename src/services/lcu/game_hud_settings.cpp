/*
 * Reads the HUD's scales and the mirrored scoreboard setting from two files in League's folder,
 * with defaults where neither gives a usable value. The game's own file comes first and the League
 * client's JSON copy second. read_scale wants the global scale alone, while read_settings reads
 * both files and merges them value by value. Both run through read_again_if_changed, which keeps
 * one reading of each type in the bridge state and reads again only when the folder or the files
 * have changed.
 */
#include "services/lcu/game_hud_settings.hpp"
#include <array>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/lcu/install_folders.hpp"

namespace tarnivel::lcu {

namespace {

// Tell callers where a reading came from; trusted_hud_scale accepts only the first two.
constexpr std::string_view from_config = "game_cfg", from_persisted = "persisted_settings",
                           from_neither = "fallback_settings_missing_or_invalid",
                           without_folder = "fallback_install_directory_unknown";
// The readers pick by position, the game's file at 0 and the client's at 1, and the fingerprint
// covers both.
constexpr std::array<const char*, 2> files = {"Config/game.cfg", "Config/PersistedSettings.json"};
constexpr std::size_t largest_file = 2 * 1024 * 1024;

// --- What the files say ---

std::optional<std::string> read_small_text_file(const fs::path& path) {
    auto text = read_file(path, largest_file);
    // A file that can't be read and one that isn't UTF-8 both count as missing.
    if (!text || !is_utf8(*text)) return {};
    constexpr std::string_view byte_order_mark = "\uFEFF";
    if (text->starts_with(byte_order_mark)) text->erase(0, byte_order_mark.size());
    return std::move(*text);
}

// Points into the text given to config_lines, which must outlive it.
struct ConfigLine {
    std::string_view section, key, value;
};

// "[HUD]" followed by "GlobalScale=0.5 ; half" gives the section "HUD", the key "GlobalScale" and
// the value "0.5". Lines before the first header have an empty section.
std::vector<ConfigLine> config_lines(std::string_view text) {
    std::vector<ConfigLine> lines;
    std::string_view section;
    for (std::string_view line : split(text, '\n')) {
        // Cuts at the first ";" or "#", even within a value.
        line = trim(line.substr(0, line.find_first_of(";#")));
        const std::size_t equals = line.find('=');
        if (line.starts_with('[') && line.ends_with(']'))
            section = trim(line.substr(1, line.size() - 2));
        else if (equals != std::string_view::npos)
            lines.push_back({section, trim(line.substr(0, equals)), trim(line.substr(equals + 1))});
    }
    return lines;
}

// The sections of the game's own file, as the League client keeps them.
Json persisted_sections(const fs::path& folder) {
    const auto text = read_small_text_file(folder / files[1]);
    // A missing file goes on as a null document; one that can't be parsed ends the search.
    const auto document = text ? parse_json(*text) : Result<Json>(Json());
    if (!document) return {};
    const Json& kept = (*document)["files"];
    for (const Json& file : kept.items())
        if (file["name"].as_text() == "Game.cfg") return file["sections"];
    return {};
}

std::optional<double> valid_scale(std::optional<double> scale) {
    // The negated form refuses NaN as well. A scale of 1.5 is refused too, not cut down to 1, so
    // that the next source gets its chance.
    if (!scale || !(*scale >= 0 && *scale <= 1)) return {};
    return std::abs(*scale);  // "-0" is written where it is 0
}

// Takes the number 0.5 and the text "0.5" alike.
std::optional<double> json_number_or_text(const Json& value) {
    const auto text = value.as_text();
    return text ? parse_f64(*text) : value.as_f64();
}

std::optional<bool> parse_loose_bool(std::string_view text) {
    const std::string word = ascii_lower(trim(text));
    if (one_of(word, {"true", "1"})) return true;
    return one_of(word, {"false", "0"}) ? std::optional(false) : std::nullopt;
}

std::optional<bool> loose_bool(const Json& value) {
    // Any number but 0 is true, so 2 counts here, while the text "2" gives nothing.
    if (const auto number = value.as_u64()) return *number != 0;
    const auto text = value.as_text();
    return text ? parse_loose_bool(*text) : value.as_bool();
}

bool is_hud_section(std::string_view name) { return ascii_equal(name, "HUD") || ascii_equal(name, "HudSettings"); }

// --- The two readers ---

std::optional<double> configured_scale(const fs::path& folder) {
    const std::string text = read_small_text_file(folder / files[0]).value_or("");
    // The first matching line decides. If its value is unusable the search ends, and read_scale
    // turns to the other file.
    for (const ConfigLine& line : config_lines(text))
        if (ascii_equal(line.section, "HUD") && ascii_equal(line.key, "GlobalScale"))
            return valid_scale(parse_f64(line.value));
    return {};
}

// Returns a reference into the list, or to the static null value, so the list must outlive the
// result. Names must match in case here, unlike in the game's own file.
const Json& named(const Json& list, std::string_view name) {
    static const Json none;
    for (const Json& entry : list.items())
        if (entry["name"].as_text() == name) return entry;
    return none;
}

HudScaleReading read_scale(const fs::path& folder) {
    if (const auto scale = configured_scale(folder)) return {from_config, *scale};
    // Kept in a variable because the setting below refers into it.
    const Json sections = persisted_sections(folder);
    const Json& setting = named(named(sections, "HUD")["settings"], "GlobalScale");
    const auto scale = valid_scale(json_number_or_text(setting["value"]));
    return scale ? HudScaleReading{from_persisted, *scale} : HudScaleReading{from_neither};
}

struct HudValues {
    std::optional<double> global_scale, chat_scale;
    std::optional<bool> mirrors_scoreboard;
    // Counts only usable values: a file whose settings are all invalid is as good as empty and
    // isn't named as the source.
    bool empty() const { return !global_scale && !chat_scale && !mirrors_scoreboard; }
};

HudValues configured_values(const fs::path& folder) {
    HudValues values;
    const std::string text = read_small_text_file(folder / files[0]).value_or("");
    for (const auto& [section, key, value] : config_lines(text)) {
        if (!is_hud_section(section)) continue;
        // Here the last line of a name wins, and an unusable last one clears an earlier good one.
        if (ascii_equal(key, "GlobalScale")) values.global_scale = valid_scale(parse_f64(value));
        if (ascii_equal(key, "ChatScale")) values.chat_scale = valid_scale(parse_f64(value));
        if (ascii_equal(key, "MirrorScoreboardLayout")) values.mirrors_scoreboard = parse_loose_bool(value);
    }
    return values;
}

// For the global scale and the scoreboard the first usable value wins, across both section names.
HudValues persisted_values(const fs::path& folder) {
    HudValues values;
    bool has_chat_scale = false;
    const Json sections = persisted_sections(folder);
    for (const Json& section : sections.items()) {
        if (!is_hud_section(text_of(section["name"]))) continue;
        for (const Json& setting : section["settings"].items()) {
            const std::string_view key = text_of(setting["name"]);
            const Json& value = setting["value"];
            if (ascii_equal(key, "GlobalScale") && !values.global_scale)
                values.global_scale = valid_scale(json_number_or_text(value));
            // The chat scale differs: its first entry decides even when unusable. Entries of 2 and
            // then 0.5 give no chat scale, whereas the same two for GlobalScale give 0.5.
            if (ascii_equal(key, "ChatScale") && !std::exchange(has_chat_scale, true))
                values.chat_scale = valid_scale(json_number_or_text(value));
            if (ascii_equal(key, "MirrorScoreboardLayout") && !values.mirrors_scoreboard)
                values.mirrors_scoreboard = loose_bool(value);
        }
    }
    return values;
}

GameHudSettings read_settings(const fs::path& folder) {
    const HudValues first = configured_values(folder), second = persisted_values(folder);
    // Chooses for each value on its own. If the game's file has only ChatScale 0.5 and the JSON
    // has GlobalScale 0.8, the result holds both, no mirroring, and "game_cfg" as its source.
    const auto pick = [](const auto& one, const auto& other, auto otherwise) {
        return one ? *one : other.value_or(otherwise);
    };
    return {.source = !first.empty()    ? from_config
                      : !second.empty() ? from_persisted
                                        : from_neither,
            .globalScale = pick(first.global_scale, second.global_scale, 1.0),
            .chatScale = pick(first.chat_scale, second.chat_scale, 1.0),
            .mirrorScoreboardLayout = pick(first.mirrors_scoreboard, second.mirrors_scoreboard, false)};
}

// --- Read again only after a change ---

// A client that is gone while its game goes on has left its place behind.
std::optional<fs::path> current_install_dir(bridge::BridgeState& state) {
    std::optional<fs::path> location;
    if (const auto connection = bridge::current_lcu_connection(state))
        location = client_location(*connection);
    else if (const auto game = bridge::authoritative_game_record(state))
        location = game->lockfile_path;
    // Without a connection or a game record there is no folder, and the reading says so in its
    // source.
    return location ? league_install_dir_from_client_path(*location) : std::nullopt;
}

struct FileMark {
    bool exists = false;
    fs::file_time_type written;
    std::uintmax_t size = 0;
    bool operator==(const FileMark&) const = default;
};
using Fingerprint = std::array<FileMark, files.size()>;

Fingerprint fingerprint(const fs::path& folder) {
    Fingerprint marks;
    for (std::size_t i = 0; i < files.size(); ++i) {
        std::error_code no_time, no_size;
        const fs::path file = folder / files[i];
        marks[i] = {true, fs::last_write_time(file, no_time), fs::file_size(file, no_size)};
        // If either question fails, the whole mark returns to its default. A file that stays
        // missing therefore compares equal and causes no new reading.
        if (no_time || no_size) marks[i] = {};
    }
    return marks;
}

template <class Reading>
struct HudSettingsCache {
    std::optional<fs::path> folder;
    // Empty until the first look, which tells "never looked" from "looked, but no folder was
    // known".
    std::optional<TimePoint> checked_at;
    Fingerprint files;
    Reading reading;
};

// Whoever asks meanwhile waits for the answer instead of reading the same files.
template <class Reading>
Reading read_again_if_changed(bridge::BridgeState& state, Reading (*read)(const fs::path& folder)) {
    constexpr auto fresh_for = 5s;
    const auto folder = current_install_dir(state);
    // Taken before the lock. A caller that had to wait may find checked_at later than its own
    // time; the difference is then negative, and it still gets the stored reading.
    const TimePoint now = state.clock().now();
    const auto cache = state.area<HudSettingsCache<Reading>>().lock();
    // A change of folder makes the reading unknown at once, even within the five seconds.
    const bool is_known = cache->checked_at && cache->folder == folder;
    if (is_known && now - *cache->checked_at < fresh_for) return cache->reading;

    // Taken before the files are read, so a change during the reading shows up at the next
    // comparison.
    const Fingerprint found = folder ? fingerprint(*folder) : Fingerprint();
    if (!is_known || found != cache->files)
        *cache = {folder, now, found, folder ? read(*folder) : Reading{.source = without_folder}};
    // Also set when nothing changed, which starts another five seconds without a look at the
    // files.
    cache->checked_at = now;
    return cache->reading;
}

}

HudScaleReading read_build_hud_scale(bridge::BridgeState& state) { return read_again_if_changed(state, read_scale); }

// Gives nothing for a fallback, so that a caller can tell a scale found in a file from a mere
// default.
std::optional<double> trusted_hud_scale(bridge::BridgeState& state) {
    const HudScaleReading reading = read_build_hud_scale(state);
    return one_of(reading.source, {from_config, from_persisted}) ? std::optional(reading.globalScale) : std::nullopt;
}

GameHudSettings read_game_hud_settings(bridge::BridgeState& state) {
    return read_again_if_changed(state, read_settings);
}

}
