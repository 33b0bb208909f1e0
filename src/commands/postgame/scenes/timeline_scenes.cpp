#include "commands/postgame/scenes/timeline_scenes.hpp"
#include <algorithm>
#include <cmath>
#include <limits>
#include <tuple>
#include "base/core/json_fields.hpp"
#include "base/game/laning.hpp"

namespace tarnivel::commands {

namespace {

constexpr std::string_view monster_kill = "ELITE_MONSTER_KILL", teamfight = "teamfight";

enum class Relation : std::uint8_t { focus, objective, other };

struct Candidate {
    std::size_t index = 0;
    double time = 0;
    Relation relation = Relation::other;
};
using Candidates = std::vector<Candidate>;

Relation relation_of(const Json& event, std::string_view focus_slot) {
    if (one_of(event["type"], {monster_kill, "BUILDING_KILL"})) return Relation::objective;
    if (!one_of(event["type"], {"CHAMPION_KILL"})) return Relation::other;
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
    std::ranges::sort(candidates, {},
                      [](const Candidate& each) { return std::tuple(each.relation, each.time, each.index); });
}

std::vector<std::size_t> in_order_of_time(Candidates chosen) {
    std::ranges::sort(chosen, {}, [](const Candidate& each) { return std::pair(each.time, each.index); });
    std::vector<std::size_t> indices;
    for (const Candidate& each : chosen) indices.push_back(each.index);
    return indices;
}

// What may become a scene
struct Moment {
    TimelineScene scene;
    double time = 0;
    Relation relation = Relation::other;
    std::string_view kind;  // which monster it was, or the event's type
};
using Moments = std::vector<Moment>;

Moment moment_of(const SceneContext& context, const Candidate& one) {
    const Json& event = context.events[one.index];
    const bool is_monster = one_of(event["type"], {monster_kill});
    return {.scene = {one.index, one.time, scene_metadata(context, one.time, "", &event)},
            .time = one.time,
            .relation = one.relation,
            .kind = text_of(is_monster ? event["raw"]["monsterType"] : event["type"])};
}

// What others fight out among themselves concerns the player as much as an objective does.
Moment moment_of(const SceneContext& context, const Teamfight& fight) {
    const bool is_own = std::ranges::any_of(
        fight.kills, [&](std::size_t kill) { return takes_part(context.events[kill], context.focus_slot); });
    return {.scene = {fight.kills.front(), fight.end, fight_metadata(context, fight)},
            .time = fight.start,
            .relation = is_own ? Relation::focus : Relation::objective,
            .kind = teamfight};
}

std::string_view part_in(const Moment& moment) { return text_of(moment.scene.metadata.fields["anchor"]["part"]); }
bool is_own_kill(const Moment& moment) { return moment.kind == "CHAMPION_KILL" && part_in(moment) == "actor"; }

// Void grubs fall one after the other. Who kills and falls at the same moment has two things to see.
bool tell_the_same(const Moment& one, const Moment& other) {
    constexpr double same_moment = 2, same_objective = 25;
    const bool is_monster = !one_of(one.kind, {"CHAMPION_KILL", "BUILDING_KILL"});
    const bool is_trade =
        (is_own_kill(one) && part_in(other) == "victim") || (is_own_kill(other) && part_in(one) == "victim");
    return one.kind == other.kind && one.kind != teamfight && !is_trade &&
           std::abs(one.time - other.time) < (is_monster ? same_objective : same_moment);
}

// Two kills of the player's own are one scene, which names both.
void add_victim(Moment& scene, const Moment& kill) {
    Json& anchor = scene.scene.metadata.fields.member("anchor");
    Json::Items victims;
    const Json& known = std::as_const(anchor)["victim_slots"];
    if (known.is_array())
        victims.assign(known.items().begin(), known.items().end());
    else
        victims.push_back(std::as_const(anchor)["victim_slot"]);
    const Json victim = std::as_const(kill.scene.metadata.fields)["anchor"]["victim_slot"];
    victims.insert(kill.time < scene.time ? victims.begin() : victims.end(), victim);
    anchor.set("victim_slots", Json(std::move(victims)));
    scene.scene.end = std::max(scene.scene.end, kill.scene.end);
}

double seconds_to_nearest(const Candidate& candidate, const Candidates& chosen) {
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
                return std::tuple(each.relation, -seconds_to_nearest(each, chosen_), each.time, each.index);
            }));
    }

    const Candidates& chosen() const { return chosen_; }

private:
    void choose(Candidates::iterator candidate) {
        if (chosen_.size() >= limit_) return;
        chosen_.push_back(*candidate);
        left_.erase(candidate);
    }

    Candidates left_, chosen_;
    std::size_t limit_;
};

}

std::vector<TimelineScene> timeline_scenes(const SceneContext& context) {
    const std::vector<Teamfight> fights = find_teamfights(context.events);
    Moments moments;
    for (const Teamfight& fight : fights) moments.push_back(moment_of(context, fight));
    for (const Candidate& each : candidates_of(context.events, context.focus_slot)) {
        const bool is_told = std::ranges::any_of(
            fights, [&](const Teamfight& fight) { return std::ranges::count(fight.kills, each.index) > 0; });
        if (!is_told && one_of(context.events[each.index]["type"], {monster_kill, "CHAMPION_KILL", "BUILDING_KILL"}))
            moments.push_back(moment_of(context, each));
    }
    const auto is_other = [](const Moment& each) { return each.relation == Relation::other; };
    if (!std::ranges::all_of(moments, is_other)) std::erase_if(moments, is_other);
    std::ranges::sort(moments, {}, [](const Moment& each) {
        return std::tuple(each.relation, !is_own_kill(each), -static_cast<std::int64_t>(each.scene.metadata.score),
                          each.time, each.scene.event);
    });
    Moments kept;
    for (Moment& each : moments) {
        const auto told = std::ranges::find_if(kept, [&](const Moment& other) { return tell_the_same(each, other); });
        if (told == kept.end())
            kept.push_back(std::move(each));
        else if (is_own_kill(each))
            add_victim(*told, each);
    }
    std::ranges::sort(kept, {}, [](const Moment& each) { return std::pair(each.time, each.scene.event); });
    std::vector<TimelineScene> scenes;
    for (Moment& each : kept) scenes.push_back(std::move(each.scene));
    return scenes;
}

std::vector<std::size_t> spread_events(std::span<const Json> events, std::string_view focus_slot, std::size_t limit) {
    constexpr double end = std::numeric_limits<double>::infinity();
    Candidates candidates = candidates_of(events, focus_slot);
    sort_by_rank(candidates);
    Spread spread(std::move(candidates), limit);
    for (const auto& [from, to] :
         {std::pair(0.0, laning_ends), std::pair(laning_ends, late_game_begins), std::pair(late_game_begins, end)})
        spread.choose_first([&](const Candidate& each) { return each.time >= from && each.time < to; });
    for (const char* side : {"ALLY", "ENEMY"}) {
        const auto is_objective_of = [&](const Candidate& each) {
            return each.relation == Relation::objective && events[each.index]["team"].as_text() == side;
        };
        if (!std::ranges::any_of(spread.chosen(), is_objective_of)) spread.choose_first(is_objective_of);
    }
    spread.fill();
    return in_order_of_time(spread.chosen());
}

}
