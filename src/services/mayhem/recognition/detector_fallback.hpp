#pragma once
#include "platform/capture/capture_statistics.hpp"
#include "services/mayhem/recognition/card_reader.hpp"

// Finds the cards' names where they don't lie as expected, by looking for text.
namespace tarnivel::mayhem {

struct DetectorSearch {
    const OfferPicture& picture;
    const AugmentEntries& entries;
    const CardLayout& layout;
    Bounds area;  // in the window's content
    DetectorAttemptReason reason = DetectorAttemptReason::weak_slot;
    std::size_t needed = 2;             // fewer readings are none
    bool partial_allowed = false;       // unless they lie where a name must
    const CardLayout* probe = nullptr;  // four cards, where three are expected
    bool probe_forced = false;
};
struct DetectorResult {
    SlotRecords records;
    std::size_t slot_count = 3;  // 4 when the probe was right
};
// Nothing when no card was found.
Read<std::optional<DetectorResult>> run_detector_fallback(CardReader& reader, const DetectorSearch& search,
                                                          TimePoint now);

// The steps
bool is_title_box_plausible(const Bounds& box, ClientSize client, bool relaxed);
std::optional<std::size_t> nearest_slot_for_box(const Bounds& box, const CardLayout& layout);

}
