/*
 * Reckons when minion waves spawn and which of them bring a cannon. The intervals come from a
 * table that is read once, and a missing number or an empty list in it ends in a panic. The
 * match's own event for the first minions shifts the whole schedule; without it there is no
 * schedule, and conditions get an empty answer.
 */
#include "coach/reminders/conditions/minion_waves.hpp"
#include <algorithm>
#include <cmath>
#include <ranges>
#include "base/core/failures.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// Holds from its time until the next row's. The step is in seconds for spawns and in waves for
// cannons.
struct Row {
    double from = 0, step = 0;
};

struct MinionWaveSchedule {
    double first_spawn = 0, longest_drift = 0;
    std::vector<Row> spawns, cannons;
};

const Json& table() {
    static const Json waves = json_resource("reminders/minion_waves.json");
    return waves;
}

double required_number(const Json& object, const char* key) {
    const auto number = object[key].as_f64();
    if (!number) panic(std::string("minion wave table: ") + key);
    return *number;
}

std::vector<Row> rows_of(const char* key, const char* step) {
    std::vector<Row> rows;
    for (const Json& row : table()[key].items())
        rows.push_back({required_number(row, "fromSec"), required_number(row, step)});
    if (rows.empty()) panic("minion wave rows");
    return rows;
}

const MinionWaveSchedule& schedule() {
    static const MinionWaveSchedule parsed{.first_spawn = required_number(table(), "firstSpawnSec"),
                                           .longest_drift = required_number(table(), "maxAnchorDriftSec"),
                                           .spawns = rows_of("spawnEvery", "everySec"),
                                           .cannons = rows_of("cannonEvery", "everyWaves")};
    return parsed;
}

// The last row that has begun wins, so rows must be in order of time. Before the first one, its
// step already applies.
double step_at(const std::vector<Row>& rows, double time) {
    double step = rows.front().step;
    for (const Row& row : rows)
        if (row.from <= time) step = row.step;
    return step;
}

}

// If the table had the first wave at 65 and the event came at 66, the shift would be 1. One beyond
// the longest drift, either way, is refused. An unknown map counts as the rift.
std::optional<double> minion_wave_anchor_shift(const LiveMatch& match) {
    if (match.map.value_or(GameMap::rift) != GameMap::rift) return {};
    const auto first = std::ranges::find(match.events, LiveEvent::Kind::minions_spawning, &LiveEvent::kind);
    if (first == match.events.end()) return {};
    const double shift = first->time - schedule().first_spawn;
    return std::abs(shift) > schedule().longest_drift ? std::nullopt : std::optional(shift);
}

std::vector<MinionWave> minion_wave_schedule(double anchor_shift, double until) {
    constexpr double longest_match = 24 * 3600;  // a later time is no time of a match
    std::vector<MinionWave> waves;
    if (until > longest_match) return waves;
    std::uint32_t last_cannon = 0;
    double time = schedule().first_spawn;
    // `time` stays on the table's clock, and the shift is added only for comparison and output, so
    // that rows are chosen by unshifted times. Spawn steps must be above 0 for the loop to end.
    for (std::uint32_t index = 1; anchor_shift + time <= until; ++index) {
        // Counted from the last cannon, not by the index: at every third wave they come with 3 and
        // 6, and if the step then falls to 2, with 8.
        const bool has_cannon = index - last_cannon >= step_at(schedule().cannons, time);
        if (has_cannon) last_cannon = index;
        waves.push_back({index, anchor_shift + time, has_cannon});
        time += step_at(schedule().spawns, time);
    }
    return waves;
}

std::optional<MinionWave> latest_minion_wave(const LiveMatch& match, double game_time) {
    const auto shift = minion_wave_anchor_shift(match);
    const auto waves = shift ? minion_wave_schedule(*shift, game_time) : std::vector<MinionWave>();
    return waves.empty() ? std::nullopt : std::optional(waves.back());
}

ConditionAnswer evaluate_cannon_wave(const Json& condition, const ConditionContext& context) {
    constexpr double lasts = 10;
    const auto shift = minion_wave_anchor_shift(context.pass.match);
    if (!shift) return {};
    const double asked = context.player.game_time - number_of(condition, "value");
    for (const MinionWave& wave : std::views::reverse(minion_wave_schedule(*shift, asked))) {
        // Only waves of the last ten seconds before the asked moment count. At 300 with a value of
        // 30 that moment is 270, so a wave must have spawned after 260 and by 270. Going
        // backwards, the first one too old ends the search.
        if (wave.spawns_at + lasts <= asked) break;
        if (wave.has_cannon) return {Truth::yes, Json::object({{"wave", wave.index}})};
    }
    return {Truth::no};
}

const Json& scuttle_schedule() { return table()["scuttleFirstSpawn"]; }

}
