/*
 * Looks up how ganks turn out for a champion in a table of statistics. Champion, position and rank
 * are first reduced to the table's own keys, then the entry found there must pass a check of
 * sample size and interval before its value is handed out. What is missing or doubtful comes back
 * as no value, not as an error. The free functions at the end share one table, while a
 * GankStatistics can also be built from any other document.
 */
#include "base/game/champion_gank_profile.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/roles.hpp"

namespace tarnivel {

namespace {

std::string gank_champion_key(std::string_view champion) {
    // One byte outside ASCII gives an empty key; otherwise the filter below would make a key of
    // the few ASCII letters that remain.
    if (std::ranges::any_of(champion, [](char c) { return static_cast<unsigned char>(c) >= 0x80; })) return {};
    const std::string lower = ascii_lower(trim(champion));
    std::string_view name = lower;
    // The longer prefix must come first: the shorter one also fits
    // "game_character_displayname_ahri" and would leave "displaynameahri".
    for (const std::string_view prefix : {"game_character_displayname_", "game_character_"})
        if (name.starts_with(prefix)) {
            name.remove_prefix(prefix.size());
            break;
        }
    std::string key;
    std::ranges::copy_if(name, std::back_inserter(key), [](char c) {
        return is_ascii_letter(static_cast<unsigned char>(c)) || is_ascii_digit(static_cast<unsigned char>(c));
    });
    return key;
}

std::string_view gank_role_key(std::string_view role) { return match_role_position(match_role_named(role)); }

// Whatever stands in neither list, an empty rank included, falls in the middle band.
std::string_view gank_rank_band(std::string_view rank) {
    std::string word = to_lower(trim(rank));
    std::ranges::replace_if(
        word, [](char c) { return c == '-' || c == ' '; }, '_');
    if (one_of(word, {"iron", "bronze", "silver", "gold", "gold_and_below"})) return "gold_and_below";
    if (one_of(word, {"diamond", "master", "grandmaster", "challenger", "diamond_plus"})) return "diamond_plus";
    return "platinum_emerald";
}

// Only with enough games, and only where value and interval agree
GankProfile checked_entry(const Json& entry, double highest) {
    constexpr std::int64_t enough_games = 100;
    GankProfile found{.sample_games = std::max<std::int64_t>(entry["sampleGames"].as_i64().value_or(0), 0)};
    const Json& interval = entry["interval95"];
    const auto value = entry["value"].as_f64(), low = interval[0].as_f64(), high = interval[1].as_f64();
    // The number of games is kept even when the value is refused, so a caller can tell 40 games
    // from none.
    if (!value || !low || !high || interval.size() != 2 || found.sample_games < enough_games) return found;
    // With 250 games, 0.4 within [0.3, 0.5] is taken; 0.6 with the same interval is not.
    if (*low >= 0 && *low <= *value && *value <= *high && *high <= highest) found.value = value;
    return found;
}

const GankStatistics& gank_statistics() {
    static const GankStatistics statistics(json_resource("game/champion_gank_profile.json"));
    return statistics;
}

}

GankStatistics::GankStatistics(Json pack) {
    // With any other version pack_ stays empty, and every later lookup ends without a value.
    if (pack["schemaVersion"] == "champion_gank_profile_runtime_v1" && pack["metadata"]["dataVersion"] == "16.21")
        pack_ = std::move(pack);
}

GankProfile GankStatistics::laner(std::string_view champion, std::string_view role, std::string_view rank,
                                  GankMetric metric) const {
    const Json& metrics =
        pack_["laneChampions"][gank_champion_key(champion)][gank_role_key(role)][gank_rank_band(rank)];
    GankProfile found =
        checked_entry(metrics[metric == GankMetric::vulnerability ? "vulnerability" : "allyGankRelative"],
                      std::numeric_limits<double>::max());
    // Zero passes the check above if its interval starts at 0, but is no usable ratio to an
    // average of 1. For a jungler's shares it remains a valid answer.
    if (found.value == 0.0) found.value.reset();
    return found;
}

GankProfile GankStatistics::jungler(std::string_view champion, std::string_view rank, std::string_view share) const {
    const Json& shares = pack_["junglers"][gank_champion_key(champion)][gank_rank_band(rank)];
    if (share == "beforeFourMinutesShare") return checked_entry(shares[share], 1);
    return one_of(share, {"top", "mid", "bot"}) ? checked_entry(shares["laneShares"][share], 1) : GankProfile();
}

std::optional<GankThresholds> GankStatistics::thresholds(std::string_view role) const {
    const Json& light = pack_["metadata"]["statusLight"];
    if (light["schemaVersion"] != "gank_status_light_v1") return {};
    const Json& own = light["thresholds"][gank_role_key(role)];
    // A missing number becomes 0, which the comparisons below refuse. The upper enemy limit needs
    // no test of its own, since it must exceed a positive lower one.
    const auto number = [&](const char* key) { return own[key].as_f64().value_or(0); };
    const GankThresholds found{number("allyOftenConverts"), number("enemyOftenGanked"), number("enemyRarelyGanked")};
    const bool holds = found.ally_often_converts > 0 && found.enemy_rarely_ganked > 0 &&
                       found.enemy_rarely_ganked < found.enemy_often_ganked;
    return holds ? std::optional(found) : std::nullopt;
}

GankProfile champion_gank_profile_summary(std::string_view champion, std::string_view role, std::string_view rank,
                                          GankMetric metric) {
    return gank_statistics().laner(champion, role, rank, metric);
}

GankProfile jungler_lane_share(std::string_view champion, std::string_view rank, std::string_view lane) {
    return gank_statistics().jungler(champion, rank, lane);
}

std::optional<GankThresholds> gank_status_light_thresholds(std::string_view role) {
    return gank_statistics().thresholds(role);
}

}
