/*
 * Turns a lesson's word on lane strength into -1, 0 or 1, and decides whether a cooldown claim or
 * a Flash timer holds well enough to be used. The functions keep no state and work only on the
 * Json passed in. expected_power tries the keys for a level in turn and lets power_of judge each
 * value, while the other two are chains of conditions that must all hold.
 */
#include "coach/questions/duels/duel_rules.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/duel_tables.hpp"
#include "base/game/player_champion.hpp"

namespace tarnivel::coach {

namespace {

// Takes a whole number from -1 to 1 as it stands, otherwise goes by how the text begins. Nothing
// comes back for other wording, so the caller can try its next key.
std::optional<int> power_of(const Json& value) {
    if (const auto number = value.as_i64(); number && *number >= -1 && *number <= 1) return static_cast<int>(*number);
    const std::string_view text = text_of(value);
    const auto begins = [&](Words words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return text.starts_with(word); });
    };
    if (begins({"优势", "强势"})) return 1;
    if (begins({"劣势", "弱势"})) return -1;
    return begins({"均势"}) ? std::optional(0) : std::nullopt;
}

}

// The keys run from the band of levels to the general one, and the first readable value wins. At
// level 7 an unreadable band entry therefore still lets "6级后" answer.
std::optional<std::pair<int, std::string>> expected_power(const Json& lesson_power, std::int64_t level) {
    constexpr std::int64_t highest = 18, ultimate = 6;
    if (level < 1 || level > highest) return {};
    const std::string band(lane_band_key(level));
    std::vector<std::string> keys;
    if (!band.empty()) keys = {band + "级", band};
    if (level >= ultimate) keys.emplace_back("6级后");
    for (std::string& key : keys)
        if (const auto power = power_of(lesson_power[key])) return std::pair(*power, std::move(key));
    return {};
}

// Missing seconds count as 0 and fail, while exactly 600 passes. The skill is split at its first
// dot: "Ahri.E" needs Ahri as the target and a single slot letter after the dot.
bool is_usable_cooldown_claim(const Json& claim, const Json& lesson, std::string_view target_champion) {
    constexpr double longest = 600;
    const std::string_view skill = text_of(claim["skill"]);
    const std::size_t dot = skill.find('.');
    const double seconds = claim["seconds"].as_f64().value_or(0);
    const auto paragraphs = lesson["eligibleParagraphIds"].items();
    return std::ranges::find(paragraphs, claim["paragraph_id"]) != paragraphs.end() && dot != skill.npos &&
           normalize_champion_key(skill.substr(0, dot)) == target_champion &&
           one_of(skill.substr(dot + 1), {"Q", "W", "E", "R"}) && seconds > 0 && seconds <= longest &&
           claim["ddragon_version"].is_text();
}

bool is_running_flash_timer(const Json& timer, std::string_view role, std::string_view champion, double game_time,
                            std::uint64_t now_ms) {
    // The game-time end is optional and checked only when present. The clock end in milliseconds
    // is required, as a missing one becomes 0 and has already passed.
    const auto ends_at = timer["expiresAtGameTime"].as_f64();
    return timer["source"].as_text() == "user_reported" && !role.empty() && !champion.empty() &&
           timer["role"].as_text() == role && champion_key_from_alias(text_of(timer["champion"])) == champion &&
           timer["expiresAtMs"].as_u64().value_or(0) > now_ms && (!ends_at || *ends_at > game_time);
}

}
