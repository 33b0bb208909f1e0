/*
 * Rebuilds the evidence of an overview as a row of minutes. The intervals of the sources give one
 * range from the earliest start to the latest end; each minute that it touches gets the evidence
 * item of that minute or a placeholder, with its times cut to the range. Gaps are cut to the same
 * range, and then the counts and unknowns are written anew to fit the row. The result is changed
 * in place.
 */
#include "services/recording/history/minute_buckets.hpp"
#include <algorithm>
#include <map>
#include <optional>
#include "base/core/json_fields.hpp"
#include "services/recording/research/coverage.hpp"
#include "services/recording/research/minute_records.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view limited = "query_limit_reached_narrow_time_range", gaps = "live_client_sample:coverage_gaps";

struct Observed {
    std::uint64_t start_ms = 0, end_ms = 0;
};

std::optional<Observed> observed_range(const Json& sources) {
    constexpr std::uint64_t latest_ms = 86'400'000;
    std::optional<Observed> range;
    for (const Json& source : sources.items())
        for (const Json& interval : source["intervals"].items()) {
            const auto start = interval["start_ms"].as_u64(), end = interval["end_ms"].as_u64();
            // An interval of no length still counts, but one that ends after more than a day is
            // passed over, as it would stretch the range for all the others.
            if (!start || !end || *end > latest_ms || *end < *start) continue;
            if (!range) range = Observed{*start, *end};
            range = Observed{std::min(range->start_ms, *start), std::max(range->end_ms, *end)};
        }
    return range;
}

// Null where there is no list
Json clipped(const Json& intervals, const Observed& range) {
    if (!intervals.is_array()) return {};
    Json kept = Json::array();
    for (const Json& interval : intervals.items()) {
        const auto start = interval["start_ms"].as_u64(), end = interval["end_ms"].as_u64();
        // Drops what merely touches the range. With a range of 60000 to 180000, an interval from 0
        // to 60000 goes, and one from 30000 to 90000 becomes 60000 to 90000.
        if (!start || !end || std::max(*start, range.start_ms) >= std::min(*end, range.end_ms)) continue;
        Json part = interval;
        part.set("start_ms", std::max(*start, range.start_ms));
        part.set("end_ms", std::min(*end, range.end_ms));
        kept.push(std::move(part));
    }
    return kept;
}

Json placeholder() {
    return Json::object({{"kind", "overview"},
                         {"time_quality", "minute_bucket_navigation_only"},
                         {"data", Json::object({{"navigation_only", true}})}});
}

Json::Items buckets_of(Json::Items evidence, const Observed& range, std::uint64_t first, std::uint64_t last) {
    constexpr std::size_t most_buckets = 120;
    std::map<std::uint64_t, Json> by_minute;
    // Of several items in one minute the last one stays. Items without a time are left out.
    for (Json& item : evidence)
        if (const auto time = std::as_const(item)["game_time_ms"].as_u64())
            by_minute[*time / minute_ms] = std::move(item);

    Json::Items buckets;
    // The cap keeps the earliest minutes; the caller sees from the number returned that later ones
    // were cut.
    for (std::uint64_t minute = first; minute <= last && buckets.size() < most_buckets; ++minute) {
        const auto found = by_minute.find(minute);
        Json bucket = found == by_minute.end() ? placeholder() : std::move(found->second);
        // The outer minutes are cut to the range. With minutes of 60000 and a range of 90000 to
        // 200000, the first bucket runs from 90000 to 120000 and the last from 180000 to 200000.
        const std::uint64_t start = std::max(range.start_ms, minute * minute_ms);
        bucket.set("game_time_ms", start);
        bucket.set("source_time_ms", start);
        Json& data = bucket.member("data");
        data.set("start_ms", start);
        data.set("end_ms", std::min(range.end_ms, (minute + 1) * minute_ms));
        data.set("missing_intervals", clipped(std::as_const(data)["missing_intervals"], range));
        buckets.push_back(std::move(bucket));
    }
    return buckets;
}

// The tasks may still count a moment after the last sample, which is no more than lies between two samples.
bool is_gap(const Json& interval) {
    return interval["end_ms"].as_u64().value_or(0) > interval["start_ms"].as_u64().value_or(0) + longest_step_ms;
}

// Cuts the gaps of each source in place, but answers for the live client samples alone, since the
// unknown that depends on it is about them.
bool clip_gaps(Json& sources, const Observed& range) {
    bool has_gaps = false;
    for (Json& source : sources.items()) {
        Json missing = clipped(std::as_const(source)["missing_intervals"], range);
        has_gaps |= text_of(std::as_const(source)["source"]) == "live_client_sample" &&
                    std::ranges::any_of(std::as_const(missing).items(), is_gap);
        source.set("missing_intervals", std::move(missing));
    }
    return has_gaps;
}

}

void apply_overview_minute_buckets(Json& result) {
    Json& coverage = result.member("coverage");
    const auto range = observed_range(std::as_const(coverage)["sources"]);
    const auto tell = [&](std::size_t total, std::size_t returned) {
        coverage.set("total_matched", total);
        coverage.set("returned", returned);
        coverage.set("truncated", total > returned);
        return total > returned;
    };
    // With no usable interval there is no minute to show. The unknowns stay as they came, and no
    // observed times are set.
    if (!range) {
        tell(0, 0);
        result.set("evidence", Json::array());
        return;
    }
    // The end is exclusive: an end of 120000 gives (120000 - 1) / 60000 = 1, so minute 2 isn't
    // begun. An end of 0 is kept from wrapping around, and max keeps one minute when start and end
    // are both 120000.
    const std::uint64_t first = range->start_ms / minute_ms,
                        last = std::max(first, range->end_ms ? (range->end_ms - 1) / minute_ms : 0);
    Json::Items buckets = buckets_of(result.member("evidence").take_items(), *range, first, last);
    const bool has_gaps = clip_gaps(coverage.member("sources"), *range);
    const bool is_truncated = tell(last - first + 1, buckets.size());
    coverage.set("observed_start_ms", range->start_ms);
    coverage.set("observed_end_ms", range->end_ms);

    Json::Items unknowns = result.member("unknowns").take_items();
    // Both may have come with the result, before the evidence was regrouped. The limit is taken
    // out here and added again below if the row itself was cut, so it stands there once at most.
    std::erase_if(unknowns, [&](const Json& unknown) {
        return text_of(unknown) == limited || (text_of(unknown) == gaps && !has_gaps);
    });
    if (is_truncated) unknowns.push_back(limited);
    result.set("unknowns", std::move(unknowns));
    result.set("evidence", std::move(buckets));
}

}
