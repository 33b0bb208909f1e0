/*
 * Counts the samples that a recording lacks, and builds and checks the names of its segments.
 */
#include "services/recording/session/recording_session.hpp"
#include <limits>
#include "base/core/text.hpp"

namespace tarnivel::recording {

namespace {
constexpr std::string_view segment_mark = ":segment:";
}

void SampleIntegrity::add_dropped(std::uint64_t count) {
    dropped_rows += count;
    // Before the first sample there is nothing to come after, so only the total grows.
    if (has_sample) dropped_after_last += count;
}

void SampleIntegrity::add_skipped(std::uint64_t count) {
    dropped_rows += count;
    skipped_slots += count;
}

void SampleIntegrity::sample_written() {
    has_sample = true;
    dropped_after_last = 0;
}

std::string segment_id(std::string_view session_id, std::uint32_t segment) {
    return fmt::format("{}{}{}", session_id, segment_mark, segment);
}

bool is_segment_of(std::string_view segment_id, std::string_view session_id) {
    if (!segment_id.starts_with(session_id)) return false;
    segment_id.remove_prefix(session_id.size());
    if (!segment_id.starts_with(segment_mark)) return false;
    const auto number = parse_u64(segment_id.substr(segment_mark.size()));
    // For "game_1", the name "game_1:segment:2" passes; segment 0 and segment 4294967296, one more
    // than 32 bits hold, don't.
    return number && *number != 0 && *number <= std::numeric_limits<std::uint32_t>::max();
}

}
