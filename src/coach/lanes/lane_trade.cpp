/*
 * Rates a lane match-up from a prior's kill rates and returns the tier together with the numbers
 * behind it. A prior with another schema or role is replaced by null, and pairs outside the lane
 * or with unusable numbers are dropped. The remaining rates are pulled towards 50 before they are
 * averaged and held against the two thresholds.
 */
#include "coach/lanes/lane_trade.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

constexpr double even_rate = 50, favored_at = 53, unfavored_at = 47;
constexpr double shrink_games = 200;  // as many games of an even match-up are taken for granted
// Keeps a rate that should equal a threshold from missing it by a floating-point error.
constexpr double rounding = 1e-9;

struct LaneMatchupPair {
    std::string_view role;
    double lane_kill_rate = 0;  // percent
    double sample_count = 0;

    // A rate of 60 over 200 games becomes 50 + 10 * 200 / 400 = 55, which is favored; over 50
    // games it becomes 50 + 10 * 50 / 250 = 52, which is neutral.
    double adjusted() const {
        return even_rate + (lane_kill_rate - even_rate) * sample_count / (sample_count + shrink_games);
    }
};

std::vector<LaneMatchupPair> read_pairs(const Json& prior, MatchRole role) {
    const auto roles = lane_role_codes(role_lane_word(role).value_or(""));
    std::vector<LaneMatchupPair> pairs;
    for (const Json& pair : prior["pairs"].items()) {
        const std::string_view opponent = text_of(pair["role"]);
        const double rate = pair["laneKillRate"].as_f64().value_or(-1);
        const auto samples = pair["sampleCount"].as_u64().value_or(0);
        // A missing rate reads as -1 and is dropped here along with the impossible ones.
        if (std::ranges::find(roles, opponent) != roles.end() && rate >= 0 && rate <= 100 && samples > 0)
            pairs.push_back({opponent, rate, static_cast<double>(samples)});
    }
    return pairs;
}

// Weighted by the games behind each rate; none without any
std::optional<double> adjusted_kill_rate(const std::vector<LaneMatchupPair>& pairs) {
    double sum = 0, samples = 0;
    for (const LaneMatchupPair& pair : pairs) {
        // With 55 from 200 games and 49 from 100 the result is (11000 + 4900) / 300 = 53, just
        // favored.
        sum += pair.adjusted() * pair.sample_count;
        samples += pair.sample_count;
    }
    return samples > 0 ? std::optional(sum / samples) : std::nullopt;
}

}

Json evaluate_lane_trade(MatchRole role, const Json& matchup_prior) {
    const bool applies = matchup_prior["schemaVersion"].as_text() == "lane_matchup_prior_v1" &&
                         matchup_prior["role"].as_text() == match_role_label(role);
    // The reference below needs an object that lives as long as it does, so the null is a named
    // local.
    const Json none;
    const Json& prior = applies ? matchup_prior : none;
    const auto pairs = read_pairs(prior, role);
    Json rows = Json::array();
    for (const LaneMatchupPair& pair : pairs)
        rows.push(Json::object({{"role", pair.role},
                                {"laneKillRate", pair.lane_kill_rate},
                                {"sampleCount", pair.sample_count},
                                {"adjusted", pair.adjusted()}}));
    const auto rate = adjusted_kill_rate(pairs);
    const double known = rate.value_or(even_rate);
    return Json::object({{"tier", known >= favored_at - rounding     ? "favored"
                                  : known <= unfavored_at + rounding ? "unfavored"
                                                                     : "neutral"},
                         {"adjustedLaneKillRate", rate},
                         {"pairs", std::move(rows)},
                         {"shrinkGames", shrink_games},
                         {"favoredAt", favored_at},
                         {"unfavoredAt", unfavored_at},
                         {"scope", prior["scope"]},
                         {"policy", "weak_prior_only_never_red"}});
}

}
