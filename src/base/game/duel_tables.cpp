/*
 * Looks up a champion's lane strength and duel hints in two documents that are loaded on first
 * use. Both lookups go through entry_of, which finds the entry by role and champion;
 * lane_band_value then reads the strength for a level from such an entry.
 */
#include "base/game/duel_tables.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/roles.hpp"

namespace tarnivel {

namespace {

const Json& lane_bands() {
    static const Json table = json_resource("game/champion_lane_bands.json");
    return table;
}
const Json& lane_duels() {
    static const Json table = json_resource("game/lane_duel_keys.json");
    return table;
}

const Json& entry_of(const Json& table, std::string_view champion_key, std::string_view role) {
    // The function returns a reference, so the null for "not found" has to outlive the call.
    static const Json none;
    const std::string_view position = match_role_position(match_role_named(role));
    const auto entries = table["entries"].items();
    const auto found = std::ranges::find_if(entries, [&](const Json& entry) {
        // Only the table's champion is normalized here, so the caller's key must already be in
        // that form. Entries not marked as reviewed are passed over, and the first match wins.
        return entry["reviewed"].as_bool() == true && entry["role"].as_text() == position &&
               normalize_champion_key(text_of(entry["champion"])) == champion_key;
    });
    return found == entries.end() ? none : *found;
}

}

const Json& lane_band_entry(std::string_view champion_key, std::string_view role) {
    return entry_of(lane_bands(), champion_key, role);
}

std::string_view lane_band_key(std::int64_t level) {
    constexpr std::string_view keys[] = {"1", "2-3", "2-3", "4-5", "4-5", "6", "7-9", "7-9", "7-9"};
    // Level 3 reads keys[2], "2-3"; levels 0 and 10 give an empty key.
    return level >= 1 && level <= std::ssize(keys) ? keys[level - 1] : std::string_view();
}

std::optional<int> lane_band_value(const Json& entry, std::int64_t level) {
    const auto value = entry["bands"][lane_band_key(level)].as_i64();
    // A value such as 2 counts as unknown and isn't cut down to 1.
    return value && *value >= -1 && *value <= 1 ? std::optional(static_cast<int>(*value)) : std::nullopt;
}

const Json& lane_duel_entry(std::string_view champion_key, std::string_view role) {
    return entry_of(lane_duels(), champion_key, role);
}

std::string_view lane_bands_version() { return text_of(lane_bands()["version"]); }
std::string_view lane_duel_version() { return text_of(lane_duels()["version"]); }

}
