#include "commands/postgame/scenes/recorded_moments.hpp"
#include <algorithm>
#include <cmath>
#include <functional>
#include <set>
#include "base/game/match_fields.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

using Moments = std::vector<RecordedMoment>;

bool is_type(const Json& scene, std::string_view type) { return scene["type"].as_text() == type; }

// The recording only counts who falls within some seconds anywhere on the map. The official timeline tells whether that
// was a fight, and who was in it. A long one may have been recorded twice.
class KnownFights {
public:
    explicit KnownFights(const SceneContext& context) : context_(context), left_(find_teamfights(context.events)) {}

    std::optional<RecordedMoment> moment(const Json& entry, std::size_t position, double time) {
        constexpr double same_moment = 3;
        const auto fight = std::ranges::find_if(left_, [&](const Teamfight& each) {
            return time >= each.start - same_moment && time <= each.end + same_moment;
        });
        if (fight == left_.end()) return {};
        const bool is_own = std::ranges::any_of(
            fight->kills, [&](std::size_t kill) { return takes_part(context_.events[kill], context_.focus_slot); });
        RecordedMoment found{&entry, position, time, fight_metadata(context_, *fight), is_own};
        left_.erase(fight);
        return found;
    }

private:
    const SceneContext& context_;
    std::vector<Teamfight> left_;  // without a scene yet
};

Moments find_moments(const SceneContext& context, const Json& scene_index) {
    Moments moments;
    KnownFights fights(context);
    const bool has_timeline = std::ranges::any_of(context.events, is_champion_kill);
    std::size_t position = 0;
    for (const Json& entry : scene_index.items()) {
        const std::size_t index = position++;
        const auto time = scene_time(entry);
        if (!time) continue;
        if (has_timeline && is_type(entry, "teamfight")) {
            if (auto fight = fights.moment(entry, index, *time)) moments.push_back(*std::move(fight));
            continue;
        }
        const bool is_own = entry["focus_involved"].as_bool() == true || is_type(entry, "objective");
        moments.push_back({&entry, index, *time, scene_metadata(context, *time, text_of(entry["type"])), is_own});
    }
    return moments;
}

// A fight's own scene begins with the first kill, so that one needs none.
void drop_first_kills(Moments& moments) {
    std::set<double> fights;
    for (const RecordedMoment& each : moments)
        if (is_type(*each.entry, "teamfight")) fights.insert(each.time);
    std::erase_if(moments, [&](const RecordedMoment& each) {
        return one_of((*each.entry)["type"], {"kill", "death"}) && fights.contains(each.time);
    });
}

}

SceneRank rank_of(const SceneMetadata& metadata, const Json& scene, double time) {
    return {-static_cast<std::int64_t>(metadata.score), scene["focus_involved"].as_bool() != true,
            -json_finite_f64(scene["score"]).value_or(0), time};
}

bool SeenObjectives::repeats(const Json& fields, double time) {
    constexpr double same_objective_seconds = 25;
    const std::string_view known_tag = text_of(fields["tag_code"]), tag = known_tag.empty() ? "objective" : known_tag;
    for (const auto& [known, at] : seen_)
        if (known == tag && std::abs(at - time) <= same_objective_seconds) return true;
    seen_.emplace_back(tag, time);
    return false;
}

std::vector<RecordedMoment> choose_recorded_moments(const SceneContext& context, const Json& scene_index) {
    Moments moments = find_moments(context, scene_index);
    if (std::ranges::any_of(moments, &RecordedMoment::is_own))
        std::erase_if(moments, std::not_fn(&RecordedMoment::is_own));
    drop_first_kills(moments);
    std::ranges::stable_sort(moments, {},
                             [](const RecordedMoment& each) { return rank_of(each.metadata, *each.entry, each.time); });
    std::set<double> times;
    SeenObjectives objectives;
    std::erase_if(moments, [&](const RecordedMoment& each) {
        return !times.insert(each.time).second ||
               (is_type(*each.entry, "objective") && objectives.repeats(each.metadata.fields, each.time));
    });
    std::ranges::stable_sort(moments, {}, &RecordedMoment::time);
    return moments;
}

}
