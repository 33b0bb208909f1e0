/*
 * Turns one player's recorded samples into a thin list of entries about gold, health, mana and
 * purchases, and into a clock that maps wall time to game time. The samples are put in order of
 * game time, a stride is derived from the time they span, and one pass then drops what belongs to
 * another game or player. What is left feeds the clock in full, while entries are kept a stride
 * apart. Samples are held by pointer in between, so the caller's span must stay alive during the
 * call.
 */
#include "commands/postgame/records/own_state.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/participant_match.hpp"
#include "services/recording/match_state/sample_readers.hpp"

namespace tarnivel::commands {

namespace {

using recording::sample_integer;
using recording::sample_number;

// With this bound stride_of picks a stride that no recording can fill with more entries.
constexpr std::int64_t most_entries = 1800;

struct TimedSample {
    std::int64_t time_ms = 0;
    const Json* sample = nullptr;
};

// Samples without a readable game time are left out. Those of equal time keep the order they came
// in.
std::vector<TimedSample> in_order(std::span<const Json> samples) {
    std::vector<TimedSample> found;
    for (const Json& sample : samples)
        if (const auto time = recording::sample_game_time_ms(sample)) found.push_back({*time, &sample});
    std::ranges::stable_sort(found, {}, &TimedSample::time_ms);
    return found;
}

// As close as the whole match has room for
std::int64_t stride_of(std::span<const TimedSample> samples) {
    constexpr std::int64_t shortest_ms = 3000;
    if (samples.empty()) return shortest_ms;
    const std::int64_t length = samples.back().time_ms - samples.front().time_ms;
    // Rounded up, so that n entries span at most n - 1 strides. Two hours are 7,200,000 ms, which
    // gives 4003 ms; half an hour gives 1001 ms, and the shortest stride of 3000 wins.
    return std::max(shortest_ms, (length + most_entries - 2) / (most_entries - 1));
}

std::vector<std::int64_t> purchases_of(const Json& timeline, std::int64_t focus) {
    std::vector<std::int64_t> times;
    for (const Json& frame : timeline["frames"].items())
        for (const Json& event : frame["events"].items())
            if (event["type"].as_text() == "ITEM_PURCHASED" && sample_integer(event["participantId"]) == focus)
                if (const auto time = sample_integer(event["timestamp"])) times.push_back(*time);
    // entry_of searches these times by halves, which needs them in order.
    std::ranges::sort(times);
    return times;
}

// Null when a number is missing, the most is not above zero, or the value exceeds it. 450 of 600
// gives 75.
Json percent(const Json& value, const Json& most) {
    const auto now = sample_number(value), all = sample_number(most);
    return now && all && *all > 0 && *all >= *now ? Json(std::llround(*now * 100 / *all)) : Json();
}

Json entry_of(const Json& player, std::int64_t time_ms, std::span<const std::int64_t> purchases) {
    constexpr double most_gold = 100'000;
    const Json& stats = player["championStats"];
    Json entry = Json::object();
    // A null value leaves its key out, so an entry holds just what was really told.
    const auto add = [&](const char* key, Json value) {
        if (!value.is_null()) entry.set(key, std::move(value));
    };
    if (const auto gold = json_f64_or_text(player["currentGold"]); gold && *gold >= 0 && *gold <= most_gold)
        add("gold", std::llround(*gold));
    add("healthPercent", percent(stats["currentHealth"], stats["maxHealth"]));
    if (stats["resourceType"].as_text() == "MANA")
        add("manaPercent", percent(stats["resourceValue"], stats["resourceMax"]));
    // The first purchase after this moment has the latest one at or before it as its neighbour.
    // With purchases at 60,000 and 95,000, the time 100,500 gives 5 seconds; before the first
    // purchase there is no key.
    if (const auto next = std::ranges::upper_bound(purchases, time_ms); next != purchases.begin())
        add("secondsSincePurchase", (time_ms - *std::prev(next)) / 1000);
    // The time is added last and not to an empty entry, because the caller tells by emptiness that
    // there is nothing to keep.
    if (!std::as_const(entry).empty()) entry.set("gameTimeMs", time_ms);
    return entry;
}

// Whether the player of this recording is the one who is reviewed
bool is_of(std::int64_t focus, std::span<const Json> roster, const Json& game) {
    // Two steps lead to the roster: the active player is found among the recording's players, and
    // that player in the roster. The id must also occur there exactly once, or it would not be
    // sure who is meant.
    const auto players = game["allPlayers"].items();
    const auto active = match_participant(players, game["activePlayer"]);
    const auto known = active ? match_participant(roster, players[*active]) : std::nullopt;
    const auto is_focus = [&](const Json& entry) { return recording::sample_participant_id(entry) == focus; };
    return known && is_focus(roster[*known]) && std::ranges::count_if(roster, is_focus) == 1;
}

}

RecordedClock::RecordedClock(std::vector<std::pair<std::int64_t, std::int64_t>> moments)
    : moments_(std::move(moments)) {
    // game_time_at relies on this order by wall time.
    std::ranges::sort(moments_);
}

std::optional<std::int64_t> RecordedClock::game_time_at(std::int64_t wall_ms) const {
    constexpr std::int64_t most_apart_ms = 1500;
    const auto next = std::ranges::lower_bound(moments_, wall_ms, {}, &std::pair<std::int64_t, std::int64_t>::first);
    std::optional<std::int64_t> found;
    // One more than the limit, so that a moment exactly 1500 ms away still counts with a plain
    // "less than".
    std::int64_t apart = most_apart_ms + 1;
    if (next != moments_.begin() && wall_ms - std::prev(next)->first < apart) {
        apart = wall_ms - std::prev(next)->first;
        found = std::prev(next)->second;
    }
    // The later moment must be strictly nearer, so a tie goes to the earlier one: between 10,000
    // and 12,000, a question about 11,000 is answered with the game time of 10,000. That time is
    // returned as recorded, without adding the distance.
    if (next != moments_.end() && next->first - wall_ms < apart) found = next->second;
    return found;
}

OwnState recorded_own_state(const Json& payload, std::int64_t game_id, std::int64_t focus,
                            std::span<const Json> samples) {
    const auto roster = payload["core"]["match"]["roster"]["players"].items();
    const auto purchases = purchases_of(payload["postgame_authority"]["coach_timeline_v1"]["timeline"], focus);
    const std::vector<TimedSample> ordered = in_order(samples);
    const std::int64_t stride = stride_of(ordered);

    Json entries = Json::array();
    std::vector<std::pair<std::int64_t, std::int64_t>> moments;
    std::optional<std::int64_t> last;  // time of the last entry
    for (const auto& [time, sample] : ordered) {
        const Json& game = (*sample)["allGameData"];
        if (sample_integer((*sample)["gameId"]) != game_id || !is_of(focus, roster, game)) continue;
        // Before the stride is checked, so that the clock also learns from samples that become no
        // entry.
        if (const auto wall = sample_integer((*sample)["capturedAtUnixMs"])) moments.emplace_back(*wall, time);
        if (last && time - *last < stride) continue;
        Json entry = entry_of(game["activePlayer"], time, purchases);
        if (entry.empty()) continue;
        entries.push(std::move(entry));
        // Set only for a kept entry: an empty one does not use up the stride, and the next sample
        // gets its chance.
        last = time;
    }
    return {std::move(entries), RecordedClock(std::move(moments))};
}

}
