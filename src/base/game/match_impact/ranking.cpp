/*
 * Reorders the players within each team by a linear model and hands the team's existing scores out
 * again in that order. For each team the weighted features are summed into a judgement, the
 * judgements are compared in pairs, and the resulting scores give the order, with a fixed
 * heuristic for the lower places where the model is unsure. The features draw on the whole match,
 * but not on the ranking or raw scores that are rewritten, so the first team's new scores don't
 * affect the second's judgement. Players must have their team totals and minutes before they come
 * here.
 */
#include "base/game/match_impact/ranking.hpp"
#include <algorithm>
#include <cmath>
#include <compare>
#include <map>
#include <numeric>
#include <set>
#include <utility>
#include "base/game/match_impact/scores.hpp"

namespace tarnivel::match_impact {

namespace {

// Also serves as the tolerance for ties when leaders are looked for.
constexpr double all_equal = 1e-9;  // a range that says nothing

// --- What the model sees of a player ---

std::array<Number, base_feature_count> base_features(const ScoredPlayer& scored) {
    // The share of ally healing is entry 13 of the contribution features, moved one up by the role
    // score in front.
    constexpr std::size_t heal_share = 14;
    const Player& player = *scored.player;
    const auto contribution = team_contribution_features(player);
    // The layout is 1 role score, 18 contribution features, 18 challenge facts and 8 left empty,
    // 45 in all. The coefficients and the standardization go by these places.
    std::array<Number, base_feature_count> features = {scored.role_relative_score};
    std::ranges::copy(contribution, features.begin() + 1);
    std::ranges::copy(player.challenge_facts, features.begin() + 1 + contribution.size());
    // The one that the model was taught otherwise: against all healing, not only that of others.
    if (player.ally_healing) features[heal_share] = *player.ally_healing / player.team.heal_shield;
    // The last eight would come from a timeline; the model was trained without.
    return features;
}

// The order decides which three coefficients each fact meets in judge.
std::array<Number, leader_fact_count> leader_facts(const Player& player) {
    return {player.kills,        player.assists,        player.gold_earned, player.turret_takedowns,
            player.damage_taken, player.champion_damage};
}

// The order must match both the primary coefficients and the places in the primary standardization
// of each role.
std::array<Number, primary_fact_count> primary_facts(const Player& player) {
    return {player.kills,
            player.deaths,
            player.assists,
            player.per_minute(player.champion_damage),
            player.per_minute(player.gold_earned),
            player.per_minute(player.total_damage),
            player.per_minute(player.damage_taken),
            player.per_minute(player.heal_shield),
            player.per_minute(player.vision_score),
            player.per_minute(player.crowd_control),
            player.turret_takedowns};
}

// From -1 for the lowest to 1 for the highest; 0 for everybody where that says nothing, and for who has no value.
std::vector<double> scale_to_signed_unit(const std::vector<Number>& values) {
    // Starts at 0, which is where players without a value stay: halfway between lowest and
    // highest, not at the bottom.
    std::vector<double> scaled(values.size());
    Number lowest, highest;
    for (const Number& value : values) {
        if (!value) continue;
        lowest = std::min(lowest.value_or(*value), *value);
        highest = std::max(highest.value_or(*value), *value);
    }
    // Catches a column without values as well as one without a spread, which would otherwise
    // divide by zero. Beyond it, 10, 20 and 40 become -1, -0.33 and 1.
    if (!lowest || *highest - *lowest <= all_equal) return scaled;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i]) scaled[i] = 2 * (*values[i] - *lowest) / (*highest - *lowest) - 1;
    return scaled;
}

// One fact or feature of several players
template <std::size_t size>
std::vector<Number> column(const std::vector<std::array<Number, size>>& rows, std::size_t place) {
    std::vector<Number> column;
    for (const auto& row : rows) column.push_back(row[place]);
    return column;
}

// The value itself must be among the others. An empty Number sorts below any value, so the highest
// is then sure to exist and can be read. Players tied for the highest all lead.
bool leads(Number value, const std::vector<Number>& others) {
    return value && *std::ranges::max(others) - *value <= all_equal;
}

double standardized(Number value, const Standardization& statistics, std::size_t place) {
    // A missing value counts as average for the role. Others are cut at three scales from the
    // center: 600 against a center of 400 and a scale of 50 would be 4 and becomes 3.
    if (!value) return 0;
    return std::clamp((*value - statistics.center[place]) / statistics.scale[place], -3.0, 3.0);
}

// --- The order of a team ---

using Team = std::vector<ScoredPlayer*>;

// The sum of the features, each by its coefficient; and what the order rests on where the model is unsure.
struct Judgement {
    double model = 0, heuristic = 0;
};

// The members of the team must point into the match, since their place in it is found by
// subtracting pointers. The results are in the order of the team.
std::vector<Judgement> judge(const FrozenModel& model, const Team& team, std::span<const ScoredPlayer> match) {
    // These cover the role score and the 18 contribution features; the challenge facts after them
    // don't enter the heuristic.
    constexpr std::array<double, 19> heuristic_weights = {
        0.232255, 0.025978, 0.098187, 0.008745, 0.120086, 0.116023, 0.152428, 0.079359, 0.016478, 0.039916,
        0.039129, 0.050868, 0.002313, 0.001819, 0.002158, 0.002262, 0.006077, 0.002625, 0.003293};
    constexpr std::array<double, role_count> heuristic_offsets = {0.0304, 0.05196666666666667, -0.06313333333333333,
                                                                  0.0464, -0.06563333333333334};

    std::vector<std::array<Number, base_feature_count>> base;
    std::vector<std::array<Number, leader_fact_count>> team_facts, match_facts;
    for (const ScoredPlayer* each : team) {
        base.push_back(base_features(*each));
        team_facts.push_back(leader_facts(*each->player));
    }
    for (const ScoredPlayer& each : match) match_facts.push_back(leader_facts(*each.player));

    std::vector<Judgement> judgements(team.size());
    const std::vector<double>& weights = model.coefficients;
    for (std::size_t feature = 0; feature < base_feature_count; ++feature) {
        // Each feature enters twice: once relative to the team mates, and once against what is
        // usual for the player's role.
        std::vector<double> relative = scale_to_signed_unit(column(base, feature));
        for (std::size_t i = 0; i < team.size(); ++i) {
            // The first is a comparison already, with the opponent.
            if (feature == 0) relative[i] = (team[i]->role_relative_score - 50) / 30;
            judgements[i].model += relative[i] * weights[feature];
            judgements[i].model += standardized(base[i][feature], model.base[team[i]->player->role], feature) *
                                   weights[standardized_at + feature];
            if (feature < heuristic_weights.size()) judgements[i].heuristic += relative[i] * heuristic_weights[feature];
        }
    }
    for (std::size_t fact = 0; fact < leader_fact_count; ++fact) {
        const std::vector<Number> of_team = column(team_facts, fact), of_match = column(match_facts, fact);
        // Scaled over all players of the match, unlike the base features, which are scaled within
        // the team.
        const std::vector<double> scaled = scale_to_signed_unit(of_match);
        // Three coefficients for each fact: its scaled value in the match, leading the match, and
        // leading the team. The leads count as 1 or 0.
        const double* const weight = &weights[leaders_at + 3 * fact];
        for (std::size_t i = 0; i < team.size(); ++i) {
            const auto place = static_cast<std::size_t>(team[i] - match.data());
            judgements[i].model += scaled[place] * weight[0] + leads(of_team[i], of_match) * weight[1] +
                                   leads(of_team[i], of_team) * weight[2];
        }
    }
    for (std::size_t i = 0; i < team.size(); ++i) {
        const Player& player = *team[i]->player;
        const auto facts = primary_facts(player);
        for (std::size_t fact = 0; fact < facts.size(); ++fact)
            judgements[i].model +=
                standardized(facts[fact], model.primary[player.role], fact) * weights[primary_at + fact];
        const auto champion = static_cast<std::size_t>(player.champion_id);
        // A champion id of 1024 or more gets no term of its own; without the check it would read
        // past the champions into the role coefficients or beyond.
        if (champion < champion_slots) judgements[i].model += weights[champions_at + champion];
        judgements[i].model += weights[roles_at + player.role];
        judgements[i].heuristic += heuristic_offsets[player.role];
    }
    return judgements;
}

double logistic(double value) {
    // Both forms are equal in value. Picking by sign means that exp gets no argument above 0 and
    // can't overflow, which in the second form would give infinity divided by infinity.
    return value >= 0 ? 1 / (1 + std::exp(-value)) : std::exp(value) / (1 + std::exp(value));
}

// How often each would be put before a team mate, from -1 for the last to 1 for the first
std::vector<double> pairwise_scores(const std::vector<Judgement>& judgements, double intercept) {
    std::vector<Number> means(judgements.size(), 0.0);
    const double pairs = static_cast<double>(judgements.size()) - 1;
    // Each pair is visited once and its chance split between the two: with sums 1 apart and no
    // intercept, one gets 0.73 and the other 0.27. The intercept favours the one that comes
    // earlier in the team if it is above 0.
    for (std::size_t i = 0; i < judgements.size(); ++i) {
        for (std::size_t j = i + 1; j < judgements.size(); ++j) {
            const double before = logistic(judgements[i].model - judgements[j].model + intercept);
            *means[i] += before / pairs;
            *means[j] += (1 - before) / pairs;
        }
    }
    // Stretches the means so that the best is at 1 and the last at -1. The rerank threshold is
    // compared with gaps on this scale.
    return scale_to_signed_unit(means);
}

using Order = std::vector<std::size_t>;

Order highest_first(std::size_t size, auto value) {
    Order order(size);
    std::iota(order.begin(), order.end(), std::size_t(0));
    // Equal values keep the order of the team. The strong order also ranks NaN, so the comparison
    // stays a valid one for the sort whatever the values.
    std::ranges::stable_sort(order,
                             [&](std::size_t a, std::size_t b) { return std::strong_order(value(a), value(b)) > 0; });
    return order;
}

// The first two are the model's choice. The others too, unless it hardly tells them apart.
Order team_order(const std::vector<double>& scores, const std::vector<Judgement>& judgements, double threshold) {
    constexpr std::ptrdiff_t sure = 2;
    Order order = highest_first(scores.size(), [&](std::size_t i) { return scores[i]; });
    bool tells_apart = true;
    // Looks at the gaps between third and fourth and between fourth and fifth. With a threshold of
    // 0.1 and scores 1, 0.4, 0.05, 0 and -1, the gap of 0.05 is too small and all three lower
    // places are decided anew.
    for (std::size_t place = sure; place + 1 < order.size(); ++place)
        tells_apart &= scores[order[place]] - scores[order[place + 1]] >= threshold;
    if (tells_apart) return order;
    // Sorts the whole team by the heuristic and then takes out the two that are settled, so what
    // is left fits exactly into the places after them.
    Order lower = highest_first(scores.size(), [&](std::size_t i) { return judgements[i].heuristic; });
    std::erase_if(lower, [&](std::size_t i) { return i == order[0] || i == order[1]; });
    std::ranges::copy(lower, order.begin() + sure);
    return order;
}

// The sorted scores go by place and the model's scores by member. Whoever comes first gets the
// team's highest ranking score and its highest raw score, even if these belonged to two different
// players.
void hand_out_scores(const Team& team, const Order& order, const std::vector<double>& model_scores) {
    std::vector<double> ranking, raw;
    for (const ScoredPlayer* each : team) {
        ranking.push_back(each->ranking_score);
        raw.push_back(each->raw_score);
    }
    const auto descending = [](double a, double b) { return std::strong_order(a, b) > 0; };
    std::ranges::sort(ranking, descending);
    std::ranges::sort(raw, descending);
    for (std::size_t place = 0; place < order.size(); ++place) {
        ScoredPlayer& player = *team[order[place]];
        // In a team of five the first gets 5e-9 more and the last 1e-9, so the scores fall
        // strictly from place to place.
        const double apart = static_cast<double>(order.size() - place) * 1e-9;  // equal scores keep the order too
        const double ranking_before = std::exchange(player.ranking_score, ranking[place] + apart);
        const double raw_before = std::exchange(player.raw_score, raw[place] + apart);
        // Rounded from the score without that small addition.
        player.shown_score = tenths(raw[place]);
        if (player.audit.is_null()) continue;
        player.audit.set("preModelRankingScore", ranking_before);
        player.audit.set("preModelRawScore", raw_before);
        player.audit.set("frozenModelScore", model_scores[order[place]]);
        player.audit.set("frozenModelTeamRank", place + 1);
        player.audit.set("rankingScore", player.ranking_score);
        player.audit.set("rawScore", player.raw_score);
    }
}

}

bool apply_frozen_model(const FrozenModel& model, std::span<ScoredPlayer> players) {
    std::map<std::int64_t, Team> teams;
    std::set<std::int64_t> ids;
    for (ScoredPlayer& each : players) {
        // Pointers into the span, so the scores are changed in place.
        teams[each.player->team_id].push_back(&each);
        ids.insert(each.player->participant_id);
    }
    const auto is_full = [](const auto& team) { return team.second.size() == 5; };
    // A participant listed twice makes the ids fewer than the players. All checks come before the
    // first change, and the fixed size also lets team_order rely on having two players above the
    // rest.
    if (players.size() != 10 || ids.size() != players.size() || !std::ranges::all_of(teams, is_full)) return false;
    for (const auto& [id, team] : teams) {
        const std::vector<Judgement> judgements = judge(model, team, players);
        const std::vector<double> scores = pairwise_scores(judgements, model.intercept);
        hand_out_scores(team, team_order(scores, judgements, model.lower_rerank_threshold), scores);
    }
    return true;
}

}
