#include "coach/reminders/conditions/team_difference.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/reminders/conditions/item_worth.hpp"
#include "coach/reminders/conditions/life_history.hpp"

namespace tarnivel::coach {

namespace {

std::optional<double> player_metric(const Json& player, std::string_view metric, const Json& evidence) {
    std::optional<double> value;
    if (metric == "cs")
        value = player["scores"]["creepScore"].as_f64();
    else if (metric == "level")
        value = player["level"].as_f64();
    else
        return player_item_gold(player, evidence);
    return value && std::isfinite(*value) ? value : std::nullopt;
}

// Whole teams are compared only when all ten players are there.
bool has_ten_players(const Json& snapshot) {
    std::set<std::string> names;
    std::size_t order = 0;
    const auto players = snapshot_all_players(snapshot);
    for (const Json& player : players) {
        const std::string_view team = text_of(player["team"]);
        std::string name = player_identity(player);
        if (!is_side(team) || name.empty() || !names.insert(std::move(name)).second) return false;
        order += team == "ORDER";
    }
    return players.size() == 2 * team_size && order == team_size;
}

class SideSum {
public:
    SideSum(const Json& snapshot, const Json& player, std::string_view role, const Json& evidence,
            std::string_view metric)
        : snapshot_(snapshot), player_(player), role_(role), evidence_(evidence), metric_(metric) {}

    // The sum and its weight
    std::optional<std::pair<double, double>> of(const Json& entries, bool is_ally) const {
        double total = 0, weights = 0;
        for (const Json& entry : entries.items()) {
            const std::string_view position = entry["position"].as_text().value_or("");
            const bool is_team = position == "team";
            const auto metric = is_team ? of_team(is_ally) : of_player(position, is_ally);
            const auto weight = is_team ? 1.0 : entry["weight"].as_f64();
            if (!metric || !weight) return {};
            total += *metric * *weight;
            weights += *weight;
        }
        return std::pair(total, weights);
    }

private:
    bool is_on(const Json& player, bool is_ally) const { return (player["team"] == player_["team"]) == is_ally; }

    std::optional<double> of_team(bool is_ally) const {
        double total = 0;
        std::size_t players = 0;
        for (const Json& player : snapshot_all_players(snapshot_)) {
            if (!is_on(player, is_ally)) continue;
            const auto metric = player_metric(player, metric_, evidence_);
            if (!metric) return {};
            total += *metric;
            ++players;
        }
        return players == team_size ? std::optional(total) : std::nullopt;
    }
    std::optional<double> of_player(std::string_view position, bool is_ally) const {
        const Json* found = nullptr;
        for (const Json& player : snapshot_all_players(snapshot_)) {
            const bool is_meant = is_on(player, is_ally) &&
                                  (is_ally && position == "any" ? &player == &player_
                                                                : assigned_lane_label(player, is_ally, evidence_) ==
                                                                      (position == "any" ? role_ : position));
            if (is_meant && std::exchange(found, &player)) return {};
        }
        return found ? player_metric(*found, metric_, evidence_) : std::nullopt;
    }

    const Json &snapshot_, &player_;
    std::string_view role_;
    const Json& evidence_;
    std::string_view metric_;
};

}

std::optional<TeamDifference> team_diff_value(const Json& condition, const Json& snapshot, const Json& player,
                                              std::string_view role, const Json& evidence) {
    if (!is_side(player["team"].as_text().value_or(""))) return {};
    const std::string_view position = condition["position"].as_text().value_or("self");
    const Json usual = Json::array(
        {Json::object({{"position", position == "any" || position == "self" ? role : position}, {"weight", 1}})});
    const Json &own = condition.contains("my") ? condition["my"] : usual,
               &other = condition.contains("enemy") ? condition["enemy"] : usual;
    auto names_team = [](const Json& entries) {
        return std::ranges::any_of(entries.items(),
                                   [](const Json& each) { return each["position"].as_text() == "team"; });
    };
    if ((names_team(own) || names_team(other)) && !has_ten_players(snapshot)) return {};

    const SideSum sum(snapshot, player, role, evidence, condition["metric"].as_text().value_or(""));
    const auto mine = sum.of(own, true), theirs = sum.of(other, false);
    if (!mine || !theirs) return {};
    return TeamDifference{mine->first - theirs->first, std::max({mine->second, theirs->second, 1.0})};
}

}
