/*
 * Rates players on scales where 50 is even: against the opponent in the lane, in four dimensions,
 * and against their own team mates. A separate adjustment in points tells how a team did against
 * the whole match. Missing statistics are left out and the remaining weights made up to a whole,
 * with the coverage reported beside the score. The shares and rates read the team totals and
 * minutes, so these must be set beforehand. The contribution features also feed the ranking model,
 * which ties their order to its coefficients.
 */
#include "base/game/match_impact/scores.hpp"
#include <algorithm>
#include <cmath>
#include <compare>

namespace tarnivel::match_impact {

namespace {

// One statistic of one player; a lead is taken between the metrics at the same place in two
// players' lists. Within each dimension the weights add up to 1.
struct Metric {
    Number value;
    double weight = 0;
    double scale = 1;  // the lead that counts as a clear one
};
using Metrics = std::vector<Metric>;

Number less(Number a, Number b) { return a && b ? Number(*a - *b) : Number(); }
Number share(Number part, double whole) { return part ? Number(*part / whole) : Number(); }

// The dimensions are combat, objectives, tempo and utility, in the order that the role weights and
// the edge names use. Every metric is built so that more is better, which is why deaths are
// negated; they count per ten minutes.
std::array<Metrics, 4> lane_matchup_metrics(const Player& player) {
    const TeamTotals& team = player.team;
    const auto per_minute = [&](Number statistic) { return player.per_minute(statistic); };
    // For supports the creep score is left empty, so at most 0.35 + 0.15 = 0.5 of tempo is
    // covered. That is below the least coverage, and they get no score in this dimension.
    return {{
        {
            {player.kill_participation(), 0.3, 0.22},
            {less(share(player.champion_damage, team.champion_damage), share(player.gold_earned, team.gold)), 0.3, 0.1},
            {-player.deaths / player.minutes * 10, 0.25, 2.2},
            {(player.kills + player.assists) / player.minutes, 0.15, 0.24},
        },
        {
            {player.epic_objectives, 0.45, 2},
            {player.turret_takedowns, 0.3, 2},
            {player.objective_participation, 0.25, 0.2},
        },
        {
            {per_minute(player.gold_earned), 0.35, 95},
            {player.role == support_role ? Number() : per_minute(player.creep_score), 0.25, 1.8},
            {player.level, 0.15, 1.5},
            {{}, 0.25, 1},  // nothing measures this share, so tempo is never covered in full
        },
        {
            {per_minute(player.vision_score), 0.3, 0.45},
            {per_minute(player.crowd_control), 0.25, 0.45},
            {per_minute(player.ally_healing), 0.2, 90},
            {player.damage_taken_for_each_death(), 0.25, 210},
        },
    }};
}

Measured compare_lane_dimension(const Metrics& own, const Metrics& other) {
    constexpr double least_coverage = 0.6;
    double total = 0, covered = 0, weighted = 0;
    for (std::size_t i = 0; i < own.size(); ++i) {
        const Metric& metric = own[i];
        total += metric.weight;
        // Needs the value on both sides; otherwise the metric lowers the coverage but not the
        // score.
        const Number lead = less(metric.value, other[i].value);
        if (!lead) continue;
        covered += metric.weight;
        // A lead as large as the scale gives 50 + 35 * tanh(1), about 76.7. Scores stay between 15
        // and 85 however large the lead, and swapping the two players gives 100 minus the score.
        weighted += (50 + 35 * std::tanh(*lead / metric.scale)) * metric.weight;
    }
    const double coverage = covered / total;
    // The coverage is told even where the score is withheld.
    if (coverage < least_coverage) return {{}, coverage};
    return {weighted / covered, coverage};
}

// In the order of team_contribution_features.
constexpr std::array<double, 18> contribution_weights = {
    0.03383676, 0.12789012, 0.0113905,  0.15641391, 0.15112179, 0.19853988, 0.10336635, 0.02146286, 0.05199122,
    0.05096614, 0.06625637, 0.00301272, 0.00236928, 0.00281083, 0.00294629, 0.00791539, 0.0034191,  0.00428918};

// The sum over a team, if all its players have the statistic
Number team_sum(std::span<const Player> players, std::optional<std::int64_t> team, Number Player::*statistic) {
    double sum = 0;
    for (const Player& player : players) {
        if (team && player.team_id != *team) continue;
        // One missing value voids the sum, since a partial one would make the team look weaker
        // than it was. Without a team the whole match is summed.
        if (!(player.*statistic)) return {};
        sum += *(player.*statistic);
    }
    return sum;
}

}

Matchup lane_matchup(const Player& player, const Player& opponent) {
    const auto own = lane_matchup_metrics(player), other = lane_matchup_metrics(opponent);
    Matchup matchup;
    for (std::size_t i = 0; i < own.size(); ++i) matchup.dimensions[i] = compare_lane_dimension(own[i], other[i]);
    return matchup;
}

Measured Matchup::overall(std::size_t role) const {
    // One row for each role in the order of role_names, so the role must be below role_count.
    constexpr double role_weights[role_count][4] = {
        {0.38, 0.22, 0.25, 0.15}, {0.32, 0.32, 0.24, 0.12}, {0.40, 0.22, 0.25, 0.13},
        {0.48, 0.22, 0.22, 0.08}, {0.28, 0.24, 0.18, 0.30},
    };
    constexpr double spread = 1.25;
    double total = 0, covered = 0, weighted = 0;
    for (std::size_t i = 0; i < dimensions.size(); ++i) {
        const double weight = role_weights[role][i];
        total += weight;
        // A dimension without a score gives up its weight to the others. The coverage below counts
        // whole dimensions, not the metrics inside them.
        if (!dimensions[i].score) continue;
        covered += weight;
        weighted += weight * *dimensions[i].score;
    }
    if (covered <= 0) return {};
    // Widens the distance from 50 by a quarter: 60 becomes 62.5, and the extremes 15 and 85 become
    // 6.25 and 93.75.
    return {(weighted / covered - 50) * spread + 50, covered / total};
}

Json Matchup::reasons() const {
    constexpr std::array<std::string_view, 4> edges = {"combat_edge", "objective_edge", "tempo_edge", "utility_edge"};
    constexpr double clearly_better = 58, clearly_worse = 42;
    std::array<std::size_t, 4> order = {0, 1, 2, 3};
    // Highest first, with a missing score taken as an even 50. Ties keep the order of the
    // dimensions.
    std::ranges::stable_sort(order, std::greater(), [&](std::size_t i) { return dimensions[i].score.value_or(50); });
    Json reasons = Json::array();
    for (const std::size_t i : std::span(order).first(3)) {
        const double score = dimensions[i].score.value_or(50);
        // Scores strictly between 42 and 58 are no reason either way; the bounds themselves count.
        if (score > clearly_worse && score < clearly_better) continue;
        reasons.push(Json::object({{"id", edges[i]}, {"tone", score >= clearly_better ? "positive" : "negative"}}));
    }
    return reasons;
}

// The order is shared with contribution_weights and with base_features in the ranking, which
// replaces the share of ally healing by its place. Deaths are negated so that a higher value is
// the better one.
std::array<Number, 18> team_contribution_features(const Player& player) {
    const TeamTotals& team = player.team;
    return {
        player.kill_participation(),
        share(player.champion_damage, team.champion_damage),
        share(player.total_damage, team.total_damage),
        player.kda(),
        -player.deaths,
        share(player.gold_earned, team.gold),
        player.per_minute(player.creep_score),
        player.per_minute(player.vision_score),
        player.damage_taken_for_each_death(),
        player.kills / team.kills,
        player.largest_killing_spree,
        player.largest_multi_kill,
        share(player.damage_taken, team.damage_taken),
        share(player.ally_healing, team.ally_healing),
        player.per_minute(player.crowd_control),
        player.per_minute(player.ally_healing),
        player.turret_takedowns,
        player.level,
    };
}

std::vector<Measured> team_contribution_scores(std::span<const Player> players) {
    constexpr double all_equal = 1e-9;
    struct Sum {
        double points = 0, weight = 0;
    };
    std::vector<std::array<Number, 18>> features;
    for (const Player& player : players) features.push_back(team_contribution_features(player));

    std::vector<Sum> sums(players.size());
    for (std::size_t player = 0; player < players.size(); ++player) {
        for (std::size_t feature = 0; feature < contribution_weights.size(); ++feature) {
            const Number own = features[player][feature];
            if (!own) continue;
            double lowest = *own, highest = *own;
            int members = 0;
            for (std::size_t mate = 0; mate < players.size(); ++mate) {
                // The player is compared with those of the team who have the statistic, and is one
                // of them.
                if (players[mate].team_id != players[player].team_id || !features[mate][feature]) continue;
                lowest = std::min(lowest, *features[mate][feature]);
                highest = std::max(highest, *features[mate][feature]);
                ++members;
            }
            // With nobody to compare with, the feature counts neither for points nor for coverage.
            if (members < 2) continue;
            const double weight = contribution_weights[feature];
            // The weight counts even where all are equal. Such a feature then adds no points and
            // draws the score towards 50.
            sums[player].weight += weight;
            if (highest - lowest > all_equal)
                sums[player].points += (2 * (*own - lowest) / (highest - lowest) - 1) * weight;
        }
    }

    double all_weights = 0;
    for (const double weight : contribution_weights) all_weights += weight;
    std::vector<Measured> scores;
    // The mean lies between -1 and 1, so scores run from 20 to 80; a mean of 0.5 gives 65. Without
    // a single comparable feature the score is 50 with a coverage of 0.
    for (const Sum& sum : sums)
        scores.push_back({sum.weight > 0 ? sum.points / sum.weight * 30 + 50 : 50, sum.weight / all_weights});
    return scores;
}

double team_strength_adjustment(std::span<const Player> players, std::int64_t team) {
    constexpr double most = 18;
    double margin = 0, weight = 0;
    const auto add = [&](Number own, Number all, double its_weight) {
        if (!own || !all || *all <= 0) return;
        // Half of the match's total is a margin of 0, all of it 1 and none of it -1.
        margin += (2 * *own / *all - 1) * its_weight;
        weight += its_weight;
    };
    double kills = 0, all_kills = 0;
    for (const Player& player : players) {
        all_kills += player.kills;
        if (player.team_id == team) kills += player.kills;
    }
    add(kills, all_kills, 0.35);
    // The total of the match needs the statistic from every player, so one gap drops it for both
    // teams and the other weights make up the whole.
    for (const auto& [statistic, its_weight] : {std::pair(&Player::champion_damage, 0.2), {&Player::gold_earned, 0.45}})
        add(team_sum(players, team, statistic), team_sum(players, {}, statistic), its_weight);
    // A team with 60% of kills, damage and gold has a margin of 0.2 and gets 3.6 points. With
    // nothing to compare there is no adjustment.
    return weight > 0 ? std::clamp(margin / weight * most, -most, most) : 0;
}

}
