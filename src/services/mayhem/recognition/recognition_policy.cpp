/*
 * Keeps what is carried from picture to picture: the assumed layout, the place where cards were
 * read, the candidate seen last and the counts of misses. The observation reports sightings,
 * misses and readings here, and these decide when a candidate is confirmed, forgotten or released.
 */
#include "services/mayhem/recognition/recognition_policy.hpp"

namespace tarnivel::mayhem {

void RecognitionPolicy::bind(ClientSize size, std::string_view window) {
    if (size == bound_size && window == bound_key) return;
    reset();
    bound_size = size;
    bound_key = window;
}

void RecognitionPolicy::reset() {
    // The strings are moved out and come back with the assignment at the end. The reread policy is
    // copied and then resets itself instead of being made anew.
    RecognitionPolicy fresh{.bound_size = bound_size,
                            .bound_key = std::move(bound_key),
                            .capture_backend = std::move(capture_backend),
                            .catalogue_hash = catalogue_hash,
                            .reread = reread};
    fresh.reread.reset();
    *this = std::move(fresh);
}

void RecognitionPolicy::reset_layout(bool four_slots) {
    layout_class.reset();
    four_card_misses = {};
    four_slot_layout = four_slots;
    try_four_slots = strong_panel = false;
    retry_cursor = last_candidate_count = 0;
    recognition_misses = 0;
    unlock();
    forget_candidate();
}

// The two belong together: the stability state is only consulted for the locked offset.
void RecognitionPolicy::unlock() {
    locked_at.reset();
    stability.reset();
}

void RecognitionPolicy::forget_candidate() {
    pending.reset();
    confirmed = false;
    sightings = 0;
}

void RecognitionPolicy::note_candidate(Offset offset, TimePoint now) {
    misses = 0;
    last_candidate_count = 0;
    reread.note_seen(now);
    if (pending != offset) {
        pending = offset;
        sightings = 1;
    } else {
        // The second sighting in a row at the same offset confirms the candidate.
        ++sightings;
        confirmed = true;
    }
}

void RecognitionPolicy::note_miss(std::size_t visible_cards) {
    last_candidate_count = visible_cards;
    // One or two misses leave the candidate alone; the third in a row forgets it.
    if (++misses >= 3) forget_candidate();
    unlock();
}

void RecognitionPolicy::note_recognition_count(std::size_t recognised, TimePoint now) {
    if (recognised >= 2) {
        recognition_misses = 0;
        reread.note_seen(now);
    } else if (++recognition_misses > 4) {
        forget_candidate();
    }
}

bool RecognitionPolicy::offer_released() const {
    // Three misses without a single visible card give true. If the last of them still showed one
    // card, the offer isn't released yet.
    return last_candidate_count == 0 && misses >= 3 && !confirmed && !pending;
}

std::optional<std::size_t> RecognitionPolicy::next_retry_slot(const SlotRecords& records, std::size_t slots,
                                                              TimePoint now) {
    if (records.size() < 2 || !next_unmatched(records, slots, 0) || !reread.slot_retry_due(now)) return {};
    const auto slot = next_unmatched(records, slots, retry_cursor);
    // The next retry begins behind this slot, so one unreadable card doesn't take every turn. With
    // three slots, 2 is followed by 0.
    if (slot) retry_cursor = (*slot + 1) % slots;
    return slot;
}

}
