#pragma once
#include "services/mayhem/recognition/capture_cadence.hpp"
#include "services/mayhem/recognition/slot_stability.hpp"

namespace tarnivel::mayhem {

// Grows with each look that doesn't show two different offers; from the third in a row on, another layout is tried.
class LayoutMissCounter {
public:
    bool note_layout_check(bool ok) { return (misses_ = ok ? 0 : misses_ + 1) >= 3; }

private:
    int misses_ = 0;
};

// What one look at the offer tells the next. It belongs to one window at one size.
struct RecognitionPolicy {
    ClientSize bound_size;
    std::string bound_key, capture_backend;
    std::optional<std::size_t> catalogue_hash;

    std::optional<OfferLayoutClass> layout_class;
    bool four_slot_layout = false;
    bool try_four_slots = false;  // with the next picture, which then has room for them
    bool strong_panel = false;    // the middle one of three cards was seen clearly
    LayoutMissCounter four_card_misses;

    std::optional<Offset> locked_at;  // where the cards were read
    std::optional<Offset> pending;    // where they were seen last, and how often in a row
    unsigned sightings = 0;
    bool confirmed = false;

    int misses = 0, recognition_misses = 0;
    std::size_t last_candidate_count = 0;  // cards seen at the last miss
    std::size_t retry_cursor = 0;
    SlotStability stability;
    RereadPolicy reread;

    void bind(ClientSize size, std::string_view window);
    void reset();  // all but what it belongs to
    void reset_layout(bool four_slots);

    void note_candidate(Offset offset, TimePoint now);
    void note_miss(std::size_t visible_cards);
    void forget_candidate();
    void note_recognition_count(std::size_t recognised, TimePoint now);
    void unlock();

    bool offer_released() const;  // nothing is expected to be on the screen any more
    bool uses_four_slots() const { return four_slot_layout || try_four_slots; }
    std::optional<std::size_t> next_retry_slot(const SlotRecords& records, std::size_t slots, TimePoint now);
};

}
