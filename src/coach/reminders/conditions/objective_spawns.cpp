/*
 * Looks up a monster's next spawn in the observed cycles and tells whether the lead time before it
 * has just begun. The spawn that next_spawn finds goes into objective_spawn_window with the
 * condition, and the state that comes back is the `previous` of the following call. Matching once
 * for a spawn rests on that round trip.
 */
#include "coach/reminders/conditions/objective_spawns.hpp"
#include <cmath>
#include "coach/reminders/conditions/condition_context.hpp"

namespace tarnivel::coach {

std::optional<ObjectiveSpawn> objective_timer_spawn(const Json& cycles, std::string_view game_id,
                                                    std::string_view objective, double game_time,
                                                    std::uint64_t now_ms) {
    constexpr std::uint64_t fresh_ms = 3000;
    const auto observed = cycles["observedAtMs"].as_u64();
    // The game time must equal the observed one exactly, so a reading of another moment is refused
    // even within the 3000 ms. Adding to the observed stamp, not subtracting it from now, avoids
    // unsigned wrap-around.
    if (cycles["gameId"].as_text() != game_id || cycles["available"].as_bool() != true ||
        cycles["observedGameTime"].as_f64() != game_time || !observed || now_ms > *observed + fresh_ms)
        return {};
    for (const Json& cycle : cycles["cycles"].items()) {
        const auto name = cycle["objective"].as_text();
        // A request for "dragon" also takes "elder". The first fitting entry decides, and the
        // result carries that entry's own name.
        if (name != objective && !(objective == "dragon" && name == "elder")) continue;
        const auto at = cycle["spawnAtGameTime"].as_f64();
        if (!at || !std::isfinite(*at)) return {};
        return ObjectiveSpawn{*at, std::string(*name)};
    }
    return {};
}

std::optional<ObjectiveSpawn> next_spawn(std::string_view objective, const ConditionContext& context) {
    return objective_timer_spawn(context.pass.objective_cycles, context.pass.game_id, objective,
                                 context.player.game_time, context.pass.now_ms);
}

SpawnWindow objective_spawn_window(const Json& condition, const ObjectiveSpawn& spawn, double game_time,
                                   const Json& previous, bool is_alone) {
    constexpr double just_begun = 3;  // seconds
    const auto lead = condition["value"].as_f64();
    if (!lead || !std::isfinite(*lead)) return {};
    const double begins = spawn.at - *lead;
    const bool is_same = previous["spawn"].as_f64() == spawn.at;
    const bool had_passed = is_same && previous["passed"].as_bool() == true;
    SpawnWindow window{
        .matches = Truth::no,
        .state = Json::object(
            {{"spawn", spawn.at}, {"passed", had_passed || game_time >= begins}, {"objective", spawn.objective}})};
    if (game_time < begins || game_time >= spawn.at || !spawn_lead_meets_min_value(condition, spawn.at, game_time))
        return window;
    // With a value of 60 and a spawn at 300 the lead begins at 240. If the last state was for this
    // spawn and had not passed, the first call from 240 on matches; without such a state a match
    // needs is_alone and a time up to 243.
    const bool begins_now = is_same ? !had_passed : is_alone && game_time <= begins + just_begun;
    window.matches = begins_now ? Truth::yes : Truth::no;
    return window;
}

bool spawn_lead_meets_min_value(const Json& condition, double spawns_at, double game_time) {
    const auto least = condition["minValue"].as_f64();
    return !least || spawns_at - game_time >= *least;
}

}
