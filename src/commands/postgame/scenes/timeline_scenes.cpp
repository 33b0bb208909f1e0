/*
 * Picks events out of a match by rank and returns their places in the full list, in order of time.
 * Both ways start from the same candidates, ranked by how they relate to the reviewed player. One
 * keeps kills and objectives, scores them and drops whatever lies too close to a better one. The
 * other takes any type of event up to a limit: first one for each phase, then one for each side's
 * objectives, then whatever fills the gaps best.
 */
#include "commands/postgame/scenes/timeline_scenes.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"

namespace tarnivel::commands {

namespace {

// The order of the values is the rank: the sorting and the filling both prefer the lower one.
enum class Relation : std::uint8_t { focus, objective, other };

struct Candidate {
    std::size_t index = 0;
    double time = 0;
    std::uint32_t score = 0;
    Relation relation = Relation::other;
};
using Candidates = std::vector<Candidate>;

Relation relation_of(const Json& event, std::string_view focus_slot) {
    if (one_of(event["type"], {"ELITE_MONSTER_KILL", "BUILDING_KILL"})) return Relation::objective;
    if (!one_of(event["type"], {"CHAMPION_KILL"})) return Relation::other;
    // The death of an ally with a shutdown counts like the player's own scenes, even if the player
    // had no part in it.
    return is_allied_shutdown_death(event) || takes_part(event, focus_slot) ? Relation::focus : Relation::other;
}

Candidates candidates_of(std::span<const Json> events, std::string_view focus_slot) {
    Candidates candidates;
    for (std::size_t i = 0; i < events.size(); ++i)
        if (const auto time = events[i]["t"].as_f64(); time && *time >= 0)
            candidates.push_back({.index = i, .time = *time, .relation = relation_of(events[i], focus_slot)});
    return candidates;
}

void sort_by_rank(Candidates& candidates) {
    std::ranges::sort(candidates, {}, [](const Candidate& each) {
        // The score is widened and negated so that the higher comes first; negated as unsigned it
        // would wrap around. Time and index settle ties, so the result does not depend on the sort
        // being stable.
        return std::tuple(each.relation, -static_cast<std::int64_t>(each.score), each.time, each.index);
    });
}

std::vector<std::size_t> in_order_of_time(Candidates chosen) {
    std::ranges::sort(chosen, {}, [](const Candidate& each) { return std::pair(each.time, each.index); });
    std::vector<std::size_t> indices;
    for (const Candidate& each : chosen) indices.push_back(each.index);
    return indices;
}

double seconds_to_nearest(const Candidate& candidate, const Candidates& chosen) {
    // With nothing chosen yet the distance is infinite, so the first candidate passes any test of
    // distance.
    double nearest = std::numeric_limits<double>::infinity();
    for (const Candidate& each : chosen) nearest = std::min(nearest, std::abs(each.time - candidate.time));
    return nearest;
}

// Takes what is chosen out of the ranked ones.
class Spread {
public:
    Spread(Candidates ranked, std::size_t limit) : left_(std::move(ranked)), limit_(limit) {}

    template <class Test>
    void choose_first(Test test) {
        if (const auto found = std::ranges::find_if(left_, test); found != left_.end()) choose(found);
    }

    // Each time the most relevant one; of equals the one that lies farthest from all that are chosen
    void fill() {
        while (!left_.empty() && chosen_.size() < limit_)
            choose(std::ranges::min_element(left_, {}, [&](const Candidate& each) {
                // With 100 and 900 chosen and 150, 500 and 880 left in one relation, the distances
                // are 50, 400 and 20, so 500 comes next. The distances are reckoned anew after
                // each choice.
                return std::tuple(each.relation, -seconds_to_nearest(each, chosen_), each.time, each.index);
            }));
    }

    const Candidates& chosen() const { return chosen_; }

private:
    void choose(Candidates::iterator candidate) {
        if (chosen_.size() >= limit_) return;
        // Copied before the erasing, which makes the iterator invalid.
        chosen_.push_back(*candidate);
        left_.erase(candidate);
    }

    Candidates left_, chosen_;
    std::size_t limit_;
};

}

std::vector<std::size_t> timeline_scenes(const SceneContext& context) {
    constexpr double same_moment = 2;
    Candidates candidates = candidates_of(context.events, context.focus_slot);
    std::erase_if(candidates, [&](const Candidate& each) {
        return !one_of(context.events[each.index]["type"], {"ELITE_MONSTER_KILL", "CHAMPION_KILL", "BUILDING_KILL"});
    });
    const auto is_other = [](const Candidate& each) { return each.relation == Relation::other; };
    // Kills without a relation to the player stay only if there is nothing else to tell of.
    if (!std::ranges::all_of(candidates, is_other)) std::erase_if(candidates, is_other);
    for (Candidate& each : candidates)
        each.score = scene_metadata(context, each.time, "", &context.events[each.index]).score;
    sort_by_rank(candidates);
    Candidates chosen;
    // Goes by rank, so of two close events the better one stays: with one chosen at 100, another
    // at 101.5 is dropped and one at 102 is kept.
    for (const Candidate& each : candidates)
        if (seconds_to_nearest(each, chosen) >= same_moment) chosen.push_back(each);
    return in_order_of_time(std::move(chosen));
}

std::vector<std::size_t> spread_events(std::span<const Json> events, std::string_view focus_slot, std::size_t limit) {
    constexpr double end = std::numeric_limits<double>::infinity();
    Candidates candidates = candidates_of(events, focus_slot);
    sort_by_rank(candidates);
    Spread spread(std::move(candidates), limit);
    // Each phase includes its start but not its end, so an event on the border belongs to one
    // phase only. These choices count towards the limit, and a small one may be used up before the
    // objectives have their turn.
    for (const auto& [from, to] :
         {std::pair(0.0, laning_ends), std::pair(laning_ends, late_game_begins), std::pair(late_game_begins, end)})
        spread.choose_first([&](const Candidate& each) { return each.time >= from && each.time < to; });
    for (const char* side : {"ALLY", "ENEMY"}) {
        const auto is_objective_of = [&](const Candidate& each) {
            return each.relation == Relation::objective && events[each.index]["team"].as_text() == side;
        };
        // An objective already chosen for a phase serves its side too, which leaves the place free
        // for the filling.
        if (!std::ranges::any_of(spread.chosen(), is_objective_of)) spread.choose_first(is_objective_of);
    }
    spread.fill();
    return in_order_of_time(spread.chosen());
}

}
