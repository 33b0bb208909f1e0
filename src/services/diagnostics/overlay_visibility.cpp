/*
 * Works out how many pixels a set of overlapping areas covers, and keeps samples of it by the
 * minute. Each sample goes into the entry of its minute, and the snapshot passes all entries
 * through the same reduction that is open to callers for records they already have. That way both
 * have one shape and the same limits.
 */
#include "services/diagnostics/overlay_visibility.hpp"
#include <algorithm>
#include <iterator>
#include <set>
#include "services/diagnostics/kept_values.hpp"

namespace tarnivel::diagnostics {

namespace {
constexpr std::size_t most_minutes = 60;
constexpr std::uint64_t minute_ms = 60'000;
}

// Cuts the window into upright strips at each area's left and right edge and adds up the covered
// height of each strip times its width. Two areas of 100 by 100 at x 0 and x 50 give edges 0, 50,
// 100 and 150, so three strips of 5'000 pixels: 15'000, not 20'000.
std::uint64_t visible_pixels(const std::vector<Bounds>& areas, int width, int height) {
    std::vector<Bounds> inside;
    std::set<int> edges;
    for (const Bounds& area : areas) {
        const Bounds part = common_part(area, {0, 0, width, height});
        inside.push_back(part);
        edges.insert({part.x, part.x + part.width});
    }
    // The loop below relies on this order: going from top to bottom, one number is enough to tell
    // what has been counted.
    std::ranges::sort(inside, {}, &Bounds::y);

    // Between two neighbouring edges each area is there from top to bottom or not at all.
    std::uint64_t pixels = 0;
    for (auto left = edges.begin(); left != edges.end() && std::next(left) != edges.end(); ++left) {
        const int right = *std::next(left);
        int counted_to = 0;
        for (const Bounds& area : inside) {
            if (area.x > *left || area.x + area.width < right) continue;
            // Starts where the counting stopped. Areas from 0 to 60 and from 40 to 100 add 60 and
            // then 40 rows, and one that lies wholly in counted rows adds none.
            const int from = std::max(area.y, counted_to);
            counted_to = std::max(from, area.y + area.height);
            pixels += static_cast<std::uint64_t>(counted_to - from) * static_cast<std::uint64_t>(right - *left);
        }
    }
    return pixels;
}

void OverlayVisibilityMinutes::record(std::uint64_t now_ms, const std::optional<OverlayVisibleArea>& seen) {
    // Whole division rounds down to the minute: 125'000 becomes 120'000.
    const std::uint64_t start = now_ms / minute_ms * minute_ms;
    if (!minutes_.empty() && minutes_.back().start_ms > start) minutes_.clear();  // the clock was set back
    if (minutes_.empty() || minutes_.back().start_ms != start) {
        // Makes room before the push. A minute without samples has no entry, so the limit is on
        // entries, not on the time they span.
        if (minutes_.size() == most_minutes) minutes_.pop_front();
        minutes_.push_back({.start_ms = start});
    }
    Minute& minute = minutes_.back();
    ++minute.samples;
    // Also overwritten by an empty sample, so the snapshot shows null when the latest one knew
    // nothing. The maximum below keeps what the minute had before.
    minute.last = seen;
    if (seen) minute.most_windows = std::max(minute.most_windows.value_or(0), seen->windows);
}

Json OverlayVisibilityMinutes::snapshot() const {
    Json minutes = Json::array();
    for (const Minute& minute : minutes_)
        minutes.push(Json::object({{"minuteStartUnixMs", minute.start_ms},
                                   {"samples", minute.samples},
                                   {"visibleLast", minute.last ? Json(minute.last->windows) : Json()},
                                   {"visibleMax", minute.most_windows},
                                   {"clippedAreaPixels", minute.last ? Json(minute.last->pixels) : Json()}}));
    return sanitize_overlay_visibility_minutes(Json::object({{"minutes", std::move(minutes)}}));
}

Json sanitize_overlay_visibility_minutes(const Json& value) {
    // Up to 2^52 every whole number is exact in a double as well, so a reader that holds numbers
    // that way loses nothing.
    constexpr std::uint64_t most_samples = 1'000'000, most_windows = 9, most_pixels = std::uint64_t{1} << 52;
    if (!value.is_object()) return {};
    const auto minutes = value["minutes"].items();
    Json kept = Json::array();
    // Takes entries from the end, where record puts the newest.
    for (const Json& minute : minutes.last(std::min(minutes.size(), most_minutes))) {
        // Without a start an entry can't be placed in time, so it is dropped as a whole.
        if (!minute["minuteStartUnixMs"].as_u64()) continue;
        kept.push(Json::object({{"minuteStartUnixMs", minute["minuteStartUnixMs"]},
                                {"samples", kept_count(minute["samples"], most_samples)},
                                {"visibleLast", kept_count(minute["visibleLast"], most_windows)},
                                {"visibleMax", kept_count(minute["visibleMax"], most_windows)},
                                {"clippedAreaPixels", kept_count(minute["clippedAreaPixels"], most_pixels)}}));
    }
    return Json::object({{"schemaVersion", "overlay_visibility_minutes_v1"}, {"minutes", std::move(kept)}});
}

}
