#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

void SampleIntegrity::add_dropped(std::uint64_t count) {
    dropped_rows += count;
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

}
