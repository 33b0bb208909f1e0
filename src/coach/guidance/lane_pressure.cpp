/*
 * Condenses an observation with the members top, mid and bot into one summary object. Each lane
 * found gets an entry with who presses and where the line stands, while short labels and the
 * highest frame age are gathered across the lanes. Input is read in either spelling with
 * snake_case first, and most output fields are written in both.
 */
#include "coach/guidance/lane_pressure.hpp"
#include <algorithm>
#include "base/core/json_spellings.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/match_fields.hpp"

namespace tarnivel::coach {

namespace {

Json line_position(const Json& lane) {
    const Json& line = first_present_key(lane, {"line_position", "linePosition"});
    Json position = Json::object({{"semantic", json_first_string(line, {"semantic"})}});
    set_both(position, "mapSide", "map_side", json_first_string(line, {"map_side", "mapSide"}));
    set_both(position, "avgProgress", "avg_progress", first_present_key(line, {"avg_progress", "avgProgress"}));
    return position;
}

}

Json build_lane_pressure_summary(const Json& observation) {
    Json lanes = Json::object(), labels = Json::array();
    std::optional<std::int64_t> oldest_ms;
    for (const char* name : {"top", "mid", "bot"}) {
        const Json* lane = observation.find(name);
        // A lane that wasn't observed is left out altogether, so it can be told from a lane where
        // nobody presses.
        if (!lane) continue;
        const bool ally = json_flag(*lane, {"is_ally_pressing", "isAllyPressing"}),
                   enemy = json_flag(*lane, {"is_enemy_pressing", "isEnemyPressing"});
        // When both sides are flagged the label names the enemy. A lane without pressure gets no
        // label but still gets its entry.
        if (ally || enemy) labels.push(fmt::format("{}{}", lane_label_zh(name), enemy ? "敌方压线" : "我方压线"));
        // The summary is as old as its oldest frame: ages of 120, 300 and 80 ms give 300. Lanes
        // without an age don't take part.
        if (const auto age = json_first_integer(*lane, {"frame_age_ms", "frameAgeMs"}))
            oldest_ms = std::max(oldest_ms.value_or(*age), *age);

        // The entry refers to the object inside lanes, so the fields set below land there
        // directly.
        Json& entry = lanes.set(name, Json::object({{"confidence", (*lane)["confidence"]}}));
        set_both(entry, "isAllyPressing", "is_ally_pressing", ally);
        set_both(entry, "isEnemyPressing", "is_enemy_pressing", enemy);
        set_both(entry, "linePosition", "line_position", line_position(*lane));
        for (const auto& [camel, snake] :
             {std::pair("allyProgressAvg", "ally_progress_avg"), std::pair("enemyProgressAvg", "enemy_progress_avg")})
            set_both(entry, camel, snake, first_present_key(*lane, {snake, camel}));
    }
    if (lanes.empty()) return {};
    Json summary = Json::object({{"lanes", std::move(lanes)}});
    set_both(summary, "lanePressureEvidenceVersion", "lane_pressure_evidence_version", "single_frame_v1");
    set_both(summary, "lanePressureFrameAgeMs", "lane_pressure_frame_age_ms", oldest_ms);
    set_both(summary, "lanePressureSummary", "lane_pressure_summary", labels);
    return summary;
}

}
