/*
 * Picks from a recording's marked moments those that are worth a scene. Each entry with a usable
 * time is given its metadata first, since both the ranking and the check for repeated objectives
 * read it. The player's own moments push out those of others, the best ranked of several at one
 * time stays, and what is left goes back into order of time.
 */
#include "commands/postgame/scenes/recorded_moments.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "base/game/match_fields.hpp"
#include "commands/postgame/scenes/scene_fields.hpp"

namespace tarnivel::commands {

namespace {

using Moments = std::vector<RecordedMoment>;

bool is_type(const Json& scene, std::string_view type) { return scene["type"].as_text() == type; }

Moments find_moments(const SceneContext& context, const Json& scene_index) {
    Moments moments;
    std::size_t position = 0;
    for (const Json& entry : scene_index.items()) {
        // Skipped entries are counted too, so the index stays the entry's place in the whole list.
        const std::size_t index = position++;
        if (const auto time = scene_time(entry))
            moments.push_back({&entry, index, *time, scene_metadata(context, *time, text_of(entry["type"]))});
    }
    return moments;
}

// A fight counts as the player's when the official timeline has him in it.
bool is_own(const RecordedMoment& moment, const SceneContext& context) {
    constexpr double same_moment = 3;
    const Json& entry = *moment.entry;
    if (entry["focus_involved"].as_bool() == true || is_type(entry, "objective")) return true;
    return is_type(entry, "teamfight") && std::ranges::any_of(context.events, [&](const Json& event) {
               const auto time = json_finite_f64(event["t"]);
               return time && std::abs(*time - moment.time) <= same_moment && takes_part(event, context.focus_slot);
           });
}

}

SceneRank rank_of(const SceneMetadata& metadata, const Json& scene, double time) {
    // Sorting is ascending, so scores are negated to put high ones first. False comes before true,
    // which puts the player's own scenes first among equal scores.
    return {-static_cast<std::int64_t>(metadata.score), scene["focus_involved"].as_bool() != true,
            -json_finite_f64(scene["score"]).value_or(0), time};
}

bool SeenObjectives::repeats(const Json& fields, double time) {
    constexpr double same_objective_seconds = 25;
    const std::string_view known_tag = text_of(fields["tag_code"]), tag = known_tag.empty() ? "objective" : known_tag;
    for (const auto& [known, at] : seen_)
        if (known == tag && std::abs(at - time) <= same_objective_seconds) return true;
    // Only an objective that isn't a repeat is remembered. With the same tag at 100, 120 and 140
    // seconds, 120 repeats 100, but 140 is 40 seconds away from it and counts as new.
    seen_.emplace_back(tag, time);
    return false;
}

std::vector<RecordedMoment> choose_recorded_moments(const SceneContext& context, const Json& scene_index) {
    Moments moments = find_moments(context, scene_index);
    const auto is_others = [&](const RecordedMoment& each) { return !is_own(each, context); };
    // When none is the player's own, all stay, so that the result isn't empty for that reason.
    if (!std::ranges::all_of(moments, is_others)) std::erase_if(moments, is_others);
    std::ranges::stable_sort(moments, {},
                             [](const RecordedMoment& each) { return rank_of(each.metadata, *each.entry, each.time); });
    std::set<double> times;
    SeenObjectives objectives;
    // Needs the list in order of rank: the first moment seen at a time is the one that stays.
    std::erase_if(moments, [&](const RecordedMoment& each) {
        return !times.insert(each.time).second ||
               (is_type(*each.entry, "objective") && objectives.repeats(each.metadata.fields, each.time));
    });
    std::ranges::stable_sort(moments, {}, &RecordedMoment::time);
    return moments;
}

}
