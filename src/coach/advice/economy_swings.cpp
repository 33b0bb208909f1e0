/*
 * Keeps a rolling history of the team's gold lead and reports when a large lead has turned into a
 * deficit, or the reverse. Each call prunes the caller's vector, adds the present moment if it is
 * worth keeping, then searches from the oldest sample on. The history lives with the caller, so
 * the same vector has to come back with each call.
 */
#include "coach/advice/economy_swings.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/numbers.hpp"
#include "base/core/spellings.hpp"

namespace tarnivel::coach {

namespace {

constexpr double window_seconds = 300, least_age = 60;

void keep_sample(std::vector<EconomySample>& samples, const EconomySample& now) {
    constexpr double between_samples = 10, large_change = 400;
    // What comes later than now is from before a jump back in time.
    std::erase_if(samples, [&](const EconomySample& sample) {
        return sample.game_time > now.game_time || now.game_time - sample.game_time > window_seconds;
    });
    // A sample joins after 10 seconds or once the lead has moved by 400, which keeps the vector
    // short. Since later samples are gone by now, appending keeps it in ascending time.
    if (samples.empty() || now.game_time - samples.back().game_time >= between_samples ||
        std::abs(now.lead - samples.back().lead) >= large_change)
        samples.push_back(now);
}

// From 5000 to -1000 counts, from 5000 to -999 doesn't. The opposite turn is tested by negating
// both leads.
bool is_swing(double from, double to) {
    constexpr double large_lead = 5000, clear_deficit = 1000;
    return from >= large_lead && to <= -clear_deficit;
}

Json swing_record(const EconomySample& from, const EconomySample& to) {
    const bool is_lost = to.lead < 0;
    Json record = Json::object(
        {{"source", "live_client_rolling_gold_diff"},
         {"direction", is_lost ? "lead_to_deficit" : "deficit_to_lead"},
         {"policy", "AI turning-point evidence only; never emitted as a standalone realtime gold bubble"}});
    set_both(record, "schemaVersion", "schema_version", "economy_swing_window_v1");
    set_both(record, "fromState", "from_state", is_lost ? "ahead" : "behind");
    set_both(record, "toState", "to_state", is_lost ? "behind" : "ahead");
    set_both(record, "fromGoldDiff", "from_gold_diff", rounded_i64(from.lead));
    set_both(record, "toGoldDiff", "to_gold_diff", rounded_i64(to.lead));
    set_both(record, "swingDelta", "swing_delta", rounded_i64(to.lead - from.lead));
    set_both(record, "sampleAgeSeconds", "sample_age_seconds", to_tenths(to.game_time - from.game_time));
    set_both(record, "windowSeconds", "window_seconds", rounded_i64(window_seconds));
    return record;
}

}

Json observe_economy(std::vector<EconomySample>& samples, const EconomySample& now) {
    // A NaN time would fail both comparisons of the erasure and stay in the history, so it must
    // not get in.
    if (!std::isfinite(now.game_time) || !std::isfinite(now.lead)) return {};
    keep_sample(samples, now);
    const auto from = std::ranges::find_if(samples, [&](const EconomySample& sample) {
        return now.game_time - sample.game_time >= least_age &&
               (is_swing(sample.lead, now.lead) || is_swing(-sample.lead, -now.lead));
    });
    return from == samples.end() ? Json() : swing_record(*from, now);
}

}
