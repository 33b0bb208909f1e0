/*
 * Derives head counts and arrival bounds from a question's rows, and from them whether a critical
 * monster can be fought for. Nothing here changes the question.
 */
#include "coach/questions/objectives/objective_question.hpp"
#include <algorithm>

namespace tarnivel::coach {

// Adds unsure allies who arrive at most 5 after the start, so nobody may stand in both lists or he
// counts twice.
std::size_t ObjectiveQuestion::estimated_allies() const {
    constexpr double slack = 5;
    const auto makes_it = [&](std::size_t index) {
        const ArrivalRow* row = arrival.row_of(index);
        return row && row->is_ally && row->arrival && *row->arrival <= arrival.begins + slack;
    };
    return sure_allies() + static_cast<std::size_t>(std::ranges::count_if(arrival.unsure_allies, makes_it));
}

bool ObjectiveQuestion::is_critical() const {
    return objective == "elder" ||
           (objective == "dragon" && (enemy_dragons >= 2 || own_dragons >= great_monsters::soul_point));
}

// One ally fewer is accepted: 3 against 4 passes, 3 against 5 doesn't. Adding on the left keeps
// the unsigned counts from wrapping below zero.
bool ObjectiveQuestion::can_contest_critical() const {
    return is_critical() && sure_allies() >= 1 && sure_allies() + 1 >= most_enemies() && odds.score() >= -1;
}

bool is_listed(const std::vector<std::size_t>& indices, const ArrivalRow& row) {
    return std::ranges::find(indices, row.index) != indices.end();
}

// An arrival of 30 with a margin of 4 gives 34 here and 26 in earliest_arrival.
std::optional<double> latest_arrival(const ArrivalRow& row) {
    return row.arrival ? std::optional(*row.arrival + row.margin()) : std::nullopt;
}
std::optional<double> earliest_arrival(const ArrivalRow& row) {
    return row.arrival ? std::optional(*row.arrival - row.margin()) : std::nullopt;
}

}
