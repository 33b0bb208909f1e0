/*
 * Weighs the player's side against the enemy in one metric and yields the gap with a scale.
 * `team_diff_value` picks an entry list for each side, falling back to one entry for the player's
 * own role, and has a `SideSum` add up each list as figure times weight. A figure or weight that
 * can't be had empties the sum and so the whole result, so that a partial comparison never looks
 * like a real lead.
 */
#include "coach/reminders/conditions/team_difference.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/item_prices.hpp"

namespace tarnivel::coach {

namespace {

// Whole teams are compared only when all ten players are there.
bool has_ten_players(const LiveMatch& match) {
    // `of_team` adds up whoever is listed, so without this check a short list would pass for a
    // weak team.
    return std::ranges::distance(match.of(Team::order)) == team_size &&
           std::ranges::distance(match.of(Team::chaos)) == team_size;
}

class SideSum {
public:
    SideSum(const LiveMatch& match, MatchRole role, std::string_view metric)
        : match_(match), role_(role), metric_(metric), prices_(item_prices_of(match)) {}

    // The sum and its weight
    std::optional<std::pair<double, double>> of(const Json& entries, bool is_ally) const {
        double total = 0, weights = 0;
        for (const Json& entry : entries.items()) {
            // A "team" entry adds five players' figures but has weight 1 whatever the entry says;
            // other entries must carry a weight. An empty list gives the pair 0 and 0, not
            // nothing.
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
    // Creeps and level are matched by name; a different metric, an empty one included, is taken as
    // the worth of lasting items.
    std::optional<double> figure_of(const LivePlayer& player) const {
        if (metric_ == "cs") return player.scores.creeps;
        if (metric_ == "level") return player.level;
        return lasting_items_worth(prices_, player);
    }
    std::optional<double> of_team(bool is_ally) const {
        double total = 0;
        for (const LivePlayer& player : is_ally ? match_.allies() : match_.enemies()) {
            const auto metric = figure_of(player);
            if (!metric) return {};
            total += *metric;
        }
        return total;
    }
    std::optional<double> of_player(std::string_view position, bool is_ally) const {
        // "any" means the player himself on his own side, but the enemy in his role on the other.
        const MatchRole role = position == "any" ? role_ : match_role_named(position);
        const LivePlayer* found = is_ally && position == "any" ? match_.me()
                                  : is_ally                    ? match_.ally_in(role)
                                                               : match_.enemy_in(role);
        return found ? figure_of(*found) : std::nullopt;
    }

    const LiveMatch& match_;
    MatchRole role_;
    const std::string_view metric_;
    const ItemPrices prices_;
};

}

std::optional<TeamDifference> team_diff_value(const Json& condition, const LiveMatch& match, MatchRole role) {
    if (match.own_team == Team::unknown) return {};
    const std::string_view position = condition["position"].as_text().value_or("self");
    // The default names the role by its label, so it is looked up through `ally_in` and `enemy_in`
    // on both sides.
    const Json usual = Json::array({Json::object(
        {{"position", position == "any" || position == "self" ? match_role_label(role) : position}, {"weight", 1}})});
    const Json &own = condition.contains("my") ? condition["my"] : usual,
               &other = condition.contains("enemy") ? condition["enemy"] : usual;
    auto names_team = [](const Json& entries) {
        return std::ranges::any_of(entries.items(),
                                   [](const Json& each) { return each["position"].as_text() == "team"; });
    };
    if ((names_team(own) || names_team(other)) && !has_ten_players(match)) return {};

    const SideSum sum(match, role, condition["metric"].as_text().value_or(""));
    const auto mine = sum.of(own, true), theirs = sum.of(other, false);
    if (!mine || !theirs) return {};
    // The scale is the larger weight sum, at least 1. With allies at 100 and 120 creeps against
    // one enemy at 90, all of weight 1, the value is 130 and the scale 2.
    return TeamDifference{mine->first - theirs->first, std::max({mine->second, theirs->second, 1.0})};
}

}
