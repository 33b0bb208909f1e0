/*
 * Keeps, under one lock, how many rows each capture has lost until somebody takes the count. Both
 * ways of taking also erase what they return, so a count is handed out once, and a caller that
 * can't use it has to add it back.
 */
#include "services/telemetry/calibration/lost_rows.hpp"
#include <algorithm>
#include <iterator>

namespace tarnivel::telemetry {

void LostRows::add(const CapturePlace& place, std::uint64_t rows) {
    // A full list still counts for the captures it knows; only rows of a further one are dropped.
    constexpr std::size_t most_captures_known = 8;
    const auto lost = lost_.lock();
    const auto known = std::ranges::find(*lost, place, &OfCapture::place);
    if (known != lost->end())
        known->rows += rows;
    else if (rows > 0 && lost->size() < most_captures_known)
        lost->push_back({place, rows});
}

std::uint64_t LostRows::take(const CapturePlace& place) {
    const auto lost = lost_.lock();
    const auto known = std::ranges::find(*lost, place, &OfCapture::place);
    if (known == lost->end()) return 0;
    const std::uint64_t rows = known->rows;
    lost->erase(known);
    return rows;
}

std::vector<LostRows::OfCapture> LostRows::take_all_of(std::string_view user) {
    const auto lost = lost_.lock();
    // The range returned is the tail, which holds the user's entries.
    const auto others = std::ranges::stable_partition(*lost, [&](const auto& one) { return one.place.user != user; });
    std::vector<OfCapture> taken(std::make_move_iterator(others.begin()), std::make_move_iterator(others.end()));
    lost->erase(others.begin(), others.end());
    return taken;
}

}
