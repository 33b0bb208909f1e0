/*
 * Selects the domain events that count for a lane task and rewords copies of them. The public
 * functions hand pick a test, on kind, lane and time, and a change, which sets words and sometimes
 * points. The events passed in stay untouched and the order is kept, so several tasks can draw on
 * the same ones. The kills for side lanes and the mid window go by the location in the evidence,
 * whereas the functions that take LaneMoments go by the event's own lane.
 */
#include "coach/quests/lane_events.hpp"
#include <fmt/format.h>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/laning.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/facts/domain_events.hpp"
#include "coach/facts/event_evidence.hpp"

namespace tarnivel::coach {

namespace {

// Copies of those that count, as the second function changes them
template <class Counts, class Change>
std::vector<Json> pick(std::span<const Json> events, const Counts& counts, const Change& change) {
    std::vector<Json> picked;
    // The change is applied at once because the next emplace_back may move the copies and end the
    // reference.
    for (const Json& event : events)
        if (counts(event)) change(picked.emplace_back(event));
    return picked;
}

std::string clock_of(const Json& event) { return format_game_clock(domain_event_time(event)); }
std::string_view location_lane(const Json& event) { return text_of(event["evidence"]["locationLane"]); }

// Some labels spell out the points, as +10分 does for 10, so the number and the text have to be
// changed together.
void tell(Json& event, int points, const std::string& label) {
    event.set("points", points);
    event.set("label", label);
}

bool is_in(const Json& event, const LaneMoments& moments) {
    return text_of(event["lane"]) == moments.lane &&
           TaskWindow{.start = moments.from, .end = laning_ends}.contains(domain_event_time(event));
}

}

std::vector<Json> side_lane_kill_events(std::span<const Json> domain_events, TaskWindow window) {
    auto counts = [&](const Json& event) {
        return is_kill_with_player(event) && one_of(location_lane(event), {"top", "bot"}) &&
               window.contains(domain_event_time(event));
    };
    return pick(domain_events, counts, [](Json& event) {
        tell(event, 10,
             fmt::format("{} 边线参与击杀敌方{} +10分", clock_of(event), lane_label_zh(location_lane(event))));
        Json& evidence = event.member("evidence");
        set_both(evidence, "sidewavePick", "sidewave_pick", true);
        set_both(evidence, "scoringBoundary", "scoring_boundary", "player_participated_side_lane_kill");
    });
}

std::vector<Json> mid_window_kill_events(std::span<const Json> domain_events, TaskWindow window) {
    auto counts = [&](const Json& event) {
        return is_kill_with_player(event) && location_lane(event) == "mid" && window.contains(domain_event_time(event));
    };
    return pick(domain_events, counts,
                [](Json& event) { tell(event, 10, clock_of(event) + " 中线附近参与击杀 +10分"); });
}

std::vector<Json> window_tower_events(std::span<const Json> domain_events, TaskWindow window) {
    auto counts = [&](const Json& event) {
        // Plates differ from towers just by their kind here; without that test one would earn the
        // 15 points of a tower.
        return is_own_tower(event) && event_tower_kind(event) != "plate" && window.contains(domain_event_time(event));
    };
    return pick(domain_events, counts, [](Json& event) {
        tell(event, 15, fmt::format("{} 推掉{}防御塔 +15分", clock_of(event), lane_label_zh(text_of(event["lane"]))));
    });
}

std::vector<Json> lane_kill_events(std::span<const Json> domain_events, LaneMoments moments) {
    auto counts = [&](const Json& event) { return is_kill_with_player(event) && is_in(event, moments); };
    return pick(domain_events, counts, [&](Json& event) {
        // A start above 0 marks the task for level 6, hence the extra words. Points are not set,
        // so the copy keeps what it came with.
        event.set("label", fmt::format("{} {}参与击杀敌方{} +1", clock_of(event), moments.from > 0 ? "6级后" : "",
                                       lane_label_zh(moments.lane)));
    });
}

std::vector<Json> lane_tower_events(std::span<const Json> domain_events, LaneMoments moments) {
    auto counts = [&](const Json& event) { return is_own_tower(event) && is_in(event, moments); };
    return pick(domain_events, counts, [&](Json& event) {
        const std::string_view lane = lane_label_zh(moments.lane);
        tell(event, 0,
             event_tower_kind(event) == "plate" ? fmt::format("{} 团队取得{}镀层", clock_of(event), lane)
                                                : fmt::format("{} 推掉{}外塔", clock_of(event), lane));
        // The zero is written under these names too, and with counted and the reason it lets the
        // event be listed without adding to the score.
        set_both(event, "scorePoints", "score_points", 0);
        event.set("counted", false);
        event.set("reason", "这波后续收益已记录。");
    });
}

std::vector<Json> lane_soft_opportunity_events(std::span<const Json> domain_events, LaneMoments moments) {
    auto counts = [&](const Json& event) {
        // An attempt before level 6 tells why the task for level 6 doesn't count it.
        const bool is_too_early = text_of(event["evidence"]["softType"]) == "pre_6_top_attempt";
        // With from at 400, a too early attempt at 250 is taken and another soft opportunity at
        // 250 isn't. The end of the laning phase limits both.
        return domain_event_type(event) == "soft_opportunity" &&
               is_in(event, {.lane = moments.lane, .from = is_too_early ? 0 : moments.from});
    };
    // These keep the words and points they came with.
    return pick(domain_events, counts, [](Json&) {});
}

}
