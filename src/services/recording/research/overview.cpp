/*
 * Joins the minute documents of several recordings into one bucket for each minute, kept in order
 * of start time. Each call of add sums the source's record count into the bucket, and for a source
 * that holds states add_states also merges first and last state, state changes and coverage. take
 * comes last: it fills the gaps in the window and moves the buckets out.
 */
#include "services/recording/research/overview.hpp"
#include <algorithm>
#include "services/recording/documents/record_time.hpp"
#include "services/recording/research/minute_records.hpp"

namespace tarnivel::recording {

namespace {

Json empty_bucket(std::uint64_t start) {
    return Json::object({{"start_ms", start},
                         {"end_ms", start + minute_ms},
                         {"source_counts", Json::object()},
                         {"state_changes", Json::array()},
                         {"missing_intervals", Json::array()}});
}

Json unknown_minute(std::uint64_t start) {
    Json bucket = empty_bucket(start);
    bucket.set("coverage_status", "missing");
    bucket.member("missing_intervals").push(Json::object({{"start_ms", start}, {"end_ms", start + minute_ms}}));
    return bucket;
}

// A time that is absent or can't be read counts as 0.
std::uint64_t time_of(const Json& record, const char* key) { return u64_or_digits(record[key]).value_or(0); }

}

void OverviewMinutes::add(const ResearchSource& source, const Json& minutes) {
    for (const Json& minute : minutes.items()) {
        const std::uint64_t start = time_of(minute, "start_ms");
        if (start + minute_ms < window_.start_ms || start > window_.end_ms) continue;
        Json& bucket = buckets_.try_emplace(start, empty_bucket(start)).first->second;
        Json& count = bucket.member("source_counts").member(source.name);
        // The sum starts from 0 for a source that the bucket hasn't met, so 12 records from one
        // recording and 5 from another give 17.
        count = count.as_u64().value_or(0) + u64_or_digits(minute["source_counts"][source.name]).value_or(0);
        if (source.holds_states()) add_states(minute, bucket);
    }
}

void OverviewMinutes::add_states(const Json& minute, Json& bucket) {
    const std::uint64_t start = time_of(minute, "start_ms"), first = time_of(minute, "first_time_ms"),
                        last = time_of(minute, "last_time_ms");
    // The times of the states that the bucket now shows, kept apart because the bucket itself
    // doesn't hold them.
    const auto [known, is_new] = known_states_.try_emplace(start, first, last);
    if (is_new || first < known->second.first) bucket.set("first_state", minute["first_state"]);
    // On equal times the first state stays with the recording added earlier, while the last state
    // goes to the one added later. With 5000 to 50000 known, a minute of 3000 to 50000 replaces
    // both.
    if (is_new || last >= known->second.second) bucket.set("last_state", minute["last_state"]);
    // Only after both comparisons, which need the old bounds.
    known->second = {std::min(known->second.first, first), std::max(known->second.second, last)};

    Json::Items changes = bucket.member("state_changes").take_items();
    const auto more = minute["state_changes"].items();
    changes.insert(changes.end(), more.begin(), more.end());
    // Stable, so changes at the same time stay in the order in which their recordings were added.
    std::ranges::stable_sort(changes, {}, [](const Json& change) { return time_of(change, "game_time_ms"); });
    bucket.set("state_changes", std::move(changes));
    if (const Json* truncated = minute.find("state_changes_truncated"))
        bucket.set("state_changes_truncated", *truncated);

    // Measured on the states of all recordings rather than on this minute's own, so a gap in one
    // recording that another fills isn't missing. Each call replaces the earlier result.
    Json missing = sampled_state_coverage(
                       states_, {std::max(start, window_.start_ms), std::min(window_.end_ms, start + minute_ms - 1)})
                       .missing;
    bucket.set("coverage_status", std::as_const(missing).empty() ? "sampled" : "partial");
    bucket.set("missing_intervals", std::move(missing));
}

Json::Items OverviewMinutes::take() {
    // Without a single bucket the result stays empty instead of listing unknown minutes. Otherwise
    // the start is rounded down to a whole minute, 90000 to 60000, and try_emplace leaves known
    // minutes as they are.
    if (!buckets_.empty())
        for (std::uint64_t start = window_.start_ms / minute_ms * minute_ms; start <= window_.end_ms;
             start += minute_ms)
            buckets_.try_emplace(start, unknown_minute(start));
    Json::Items found;
    for (auto& [start, bucket] : buckets_) found.push_back(std::move(bucket));
    return found;
}

}
