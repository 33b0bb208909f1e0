/*
 * Adds a sentence from gank statistics to an early risk answer. It first tries how large a share
 * of his ganks the enemy jungler spends on the player's lane, then how often the player's own
 * champion is ganked in his position. Either gives nothing when the champion, the lane or enough
 * games are missing, or when the figure is too ordinary to mention.
 */
#include "coach/questions/ganks/gank_timing.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "base/core/numbers.hpp"
#include "base/game/champion_gank_profile.hpp"
#include "base/game/champion_identity.hpp"
#include "base/game/laning.hpp"
#include "base/game/roles.hpp"
#include "coach/questions/ganks/gank_sightings.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::int64_t enough_games = 100;

// A figure from fewer than 100 games is treated as unknown.
std::optional<double> known(const GankProfile& profile) {
    return profile.sample_games >= enough_games ? profile.value : std::nullopt;
}

std::optional<std::string_view> champion_name(const Json& player, std::string_view locale) {
    const auto id = champion_id_by_name(text_of(player["token"]));
    return id ? champion_localized_name(*id, locale) : std::nullopt;
}

// Any other band, a missing one included, is read as the middle one.
std::string_view rank_band(const Json& facts) {
    const std::string_view band = text_of(facts["rankBand"]);
    return one_of(band, {"diamond_plus", "gold_and_below"}) ? band : "platinum_emerald";
}

// The only player for whom it holds; null for none, or two
template <class Test>
const Json& only_player(const Json& facts, Test test) {
    static const Json none = Json();
    // A second match gives null at once, so with two enemy junglers no champion's statistics are
    // used.
    const Json* found = nullptr;
    for (const Json& player : facts["players"].items())
        if (test(player) && std::exchange(found, &player)) return none;
    return found ? *found : none;
}

std::optional<std::string> share_of_jungler(const Json& facts, std::string_view locale) {
    constexpr double worth_saying = 0.45;
    const Json &place = facts["selfPosition"], &jungler = only_player(facts, [](const Json&player) {
        return player["side"].as_text() == "enemy" && plays_jungle(player);
    });
    // An assumed position doesn't tell the lane, so it yields no sentence.
    const auto lane = text_of(place["assumption"]).empty() ? gank_lane(place["region"]) : std::nullopt;
    const auto name = champion_name(jungler, locale);
    if (!lane || *lane == "jungle" || !name) return {};
    const auto share = known(jungler_lane_share(text_of(jungler["token"]), rank_band(facts), *lane));
    // Shares from 0.45 up to 1 are told: 0.52 is spoken as 52 percent, 0.4 isn't mentioned. Above
    // 1 it can't be a share.
    if (!share || *share < worth_saying || *share > 1) return {};
    return native_text(locale, "gank.share", fmt::arg("name", *name), fmt::arg("percent", to_even(*share * 100)),
                       fmt::arg("lane", native_text(locale, fmt::format("gank.share.{}", *lane))));
}

std::optional<std::string> how_often_ganked(const Json& facts, std::string_view locale) {
    constexpr double worth_saying = 1.2;
    const Json& own = only_player(facts, [](const Json& player) {
        return player["self"].as_bool() == true && player["side"].as_text() == "ally";
    });
    const std::string_view told = text_of(own["role"]);
    // The role in the player's own entry goes before that of the facts.
    const MatchRole role = match_role_named(told.empty() ? text_of(facts["role"]) : told);
    // A jungler gets an empty position and thus no sentence.
    const std::string_view position = role == MatchRole::jungle ? "" : match_role_position(role);
    const auto name = champion_name(own, locale);
    if (position.empty() || !name) return {};
    const auto ratio = known(
        champion_gank_profile_summary(text_of(own["token"]), position, rank_band(facts), GankMetric::vulnerability));
    // A ratio of 1.2 or more is told; anything lower isn't worth a sentence.
    if (!ratio || *ratio < worth_saying) return {};
    return native_text(locale, fmt::format("gank.victim.{}", position), fmt::arg("name", *name),
                       fmt::arg("ratio", fmt::format("{}", to_hundredths(*ratio))));
}

}

std::optional<std::string> gank_time_estimate(const Json& facts, std::string_view locale) {
    const auto time = facts["gankTimeSec"].as_f64();
    // Written as a negated range so that NaN is refused too. The end of laning itself is already
    // too late.
    if (!time || !(*time >= 0 && *time < laning_ends)) return {};
    // The sentence on the enemy jungler goes first; the one on the player's champion is tried only
    // without it.
    auto sentence = share_of_jungler(facts, locale);
    return sentence ? sentence : how_often_ganked(facts, locale);
}

}
