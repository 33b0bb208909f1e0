/*
 * Reads from a player's entry where he was seen and how soon he could arrive, and puts both into
 * words. The judgements and phrases start from latest_sighting(), so one rule decides what counts
 * as a sighting.
 */
#include "coach/questions/ganks/gank_sightings.hpp"
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/map_regions.hpp"

namespace tarnivel::coach {

std::optional<std::string_view> gank_lane(const Json& text) {
    const MatchRole role = match_role_named(text_of(text));
    return role == MatchRole::jungle ? "jungle" : role_lane_word(role);
}

bool plays_jungle(const Json& player) { return gank_lane(player["role"]) == "jungle"; }

// The current observation goes before the last one. An entry without a numeric age or a region is
// passed over, and the null returned otherwise is static, so the reference stays valid.
const Json& latest_sighting(const Json& player) {
    static const Json none;
    for (const char* key : {"observed", "lastSeen"})
        if (const Json& seen = player[key]; seen["ageSec"].as_f64() && seen["region"].is_text()) return seen;
    return none;
}

// A negative time counts as unknown.
std::optional<double> earliest_arrival(const Json& player) {
    const auto seconds = player["earliestPossibleToSelfSec"].as_f64();
    return seconds && *seconds >= 0 ? seconds : std::nullopt;
}

std::string_view nearness(const Json& player) {
    // Seen 20 seconds ago and 8 seconds away is near by the sighting. Seen 10 seconds ago and 14
    // away, he is near only if his earliest arrival is within 10.
    constexpr double recent = 30, very_recent = 15, close = 10;
    const auto age = latest_sighting(player)["ageSec"].as_f64(), way = player["lastSeenToSelfTravelSec"].as_f64();
    if (!age) return {};
    if (*age < recent && way && *way >= 0 && *way <= close) return "near_last_sighting";
    const auto arrival = earliest_arrival(player);
    return *age < very_recent && arrival && *arrival <= close ? "recent_possible_arrival" : std::string_view();
}

std::string arrival_phrase(double seconds, std::string_view locale) {
    constexpr double now = 2;
    return seconds <= now ? std::string(native_text(locale, "gank.arrival.now"))
                          : native_text(locale, "gank.arrival", fmt::arg("seconds", to_even(seconds)));
}

std::optional<std::string> sighting_phrase(const Json& player, std::string_view name, std::string_view locale) {
    const Json& seen = latest_sighting(player);
    const auto age = seen["ageSec"].as_f64();
    if (!age) return {};
    const std::string region = region_in(text_of(seen["region"]), locale);
    // An age of 0 is told as present only with an observation; otherwise it falls under the
    // wording for less than a second.
    const std::string_view key = *age == 0 && player["observed"].is_object() ? "gank.sighted.now"
                                 : *age < 1                                  ? "gank.sighted.just"
                                                                             : "gank.sighted";
    return native_text(locale, key, fmt::arg("name", name), fmt::arg("region", region),
                       fmt::arg("seconds", to_even(*age)));
}

std::string region_in(std::string_view region, std::string_view locale) {
    return locale == "en-US" ? english_region_name(region) : std::string(region);
}

// Rounds by the current mode, by default 2.5 to 2 and 3.5 to 4. Infinity and NaN have no integer
// value and give 0.
std::int64_t to_even(double value) { return std::isfinite(value) ? std::llrint(value) : 0; }

}
