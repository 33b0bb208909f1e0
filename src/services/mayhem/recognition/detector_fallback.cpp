/*
 * Looks for text in one area of the picture, reads the boxes that could be card names and turns
 * them into slot records. run_detector_fallback hands a request to a Search, which finds the boxes
 * once and uses them first for the four-card probe, then for the present layout. Readings that
 * mean the same card meet in add, where the higher rank stays. An empty result means that no
 * usable card was found, an error that looking or reading failed.
 */
#include "services/mayhem/recognition/detector_fallback.hpp"
#include <algorithm>
#include <cmath>
#include <set>
#include "platform/capture/capture.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::size_t most_candidates = 6;
constexpr double sure_without_match = 0.58;

struct Candidate {
    std::size_t slot = 0;
    Bounds box;
    float box_score = 0;
    CardReading reading;

    // A match is worth 0.45 of confidence. With a box score of 0.8, a matched reading at 0.7 ranks
    // 0.28 + 0.7 + 0.45 = 1.43 and beats an unmatched one at 0.9, which has 1.18.
    double rank() const { return box_score * 0.35 + reading.confidence + (reading.matched ? 0.45 : 0); }
};

int part(int whole, float share) { return int(std::round(float(whole) * share)); }
int middle(int from, int length) { return from + length / 2; }

// Compares the vertical centres. A band 40 high allows 30 pixels between them, and one 10 high
// allows 12 instead of 7.
bool is_row_aligned(const Bounds& box, const Bounds& band) {
    return std::abs(middle(box.y, box.height) - middle(band.y, band.height)) <= std::max(band.height * 3 / 4, 12);
}

// Measured against the smaller box, so a small box inside a large one counts in full. Boxes of
// 100x20 and 60x20 that share 40x20 overlap, since 800 is more than 0.55 * 1200 = 660.
bool overlap(const Bounds& a, const Bounds& b) {
    const Bounds common = common_part(a, b);
    const double smaller = std::min(double(a.width) * a.height, double(b.width) * b.height);
    return double(common.width) * common.height > 0.55 * smaller;
}

bool are_same(const Candidate& a, const Candidate& b) {
    const bool same_augment =
        a.reading.matched && b.reading.matched && a.reading.matched->key == b.reading.matched->key;
    return a.slot == b.slot || overlap(a.box, b.box) ||
           (same_augment && std::abs(a.box.x - b.box.x) < std::max(std::max(a.box.width, b.box.width) / 2, 1));
}

// Only the first candidate that is the same gets compared, and on equal rank it stays. The
// newcomer may take the place of one from another slot, because overlapping boxes are enough.
void add(std::vector<Candidate>& candidates, Candidate candidate) {
    const auto same =
        std::ranges::find_if(candidates, [&](const Candidate& each) { return are_same(each, candidate); });
    if (same == candidates.end())
        candidates.push_back(std::move(candidate));
    else if (same->rank() < candidate.rank())
        *same = std::move(candidate);
}

class Search {
public:
    Search(CardReader& reader, const DetectorSearch& what) : reader_(reader), what_(what) {}

    Read<std::optional<DetectorResult>> run(TimePoint now) {
        const BgrFrame area = what_.picture.cut(what_.area);
        // Neither an empty cut nor a reader that can't look now is an error; the caller just gets
        // no result.
        if (area.pixels.empty() || !reader_.can_find_texts(now)) return std::nullopt;
        auto found = reader_.find_texts(area, now);
        if (!found) return std::unexpected(found.error());
        // The boxes are relative to the cut, while the layouts are in the window's content. With
        // an area that begins at x 300, a box at 40 moves to 340.
        for (const TextBox& box : *found)
            boxes_.push_back(
                {clamp_rect({box.place.x + what_.area.x, box.place.y + what_.area.y, box.place.width, box.place.height},
                            client()),
                 box.score});

        auto four = probe();
        if (!four) return std::unexpected(four.error());
        if (*four) return std::move(*four);
        auto candidates = recognise(what_.layout);
        if (!candidates) return std::unexpected(candidates.error());
        // Too few readings end the search unless a partial result is allowed. Then the guesses go,
        // and only matched names on their card's row stay.
        if (candidates->size() < what_.needed) {
            if (!what_.partial_allowed) return std::nullopt;
            std::erase_if(*candidates, [&](const Candidate& each) {
                return !each.reading.matched || !is_row_aligned(each.box, what_.layout[each.slot].name_band);
            });
        }
        if (candidates->empty()) return std::nullopt;
        return result(*candidates, what_.layout);
    }

private:
    ClientSize client() const { return what_.picture.size(); }

    // Four cards, when at least two different ones are read where three cards have none
    Read<std::optional<DetectorResult>> probe() {
        if (!what_.probe) return std::nullopt;
        const SlotSet untracked = untracked_titles();
        // A cheap test on the boxes alone: unless the probe is forced, nothing is read before
        // three of its places hold a title.
        if (!what_.probe_forced && untracked.count() < 3) return std::nullopt;
        auto candidates = recognise(*what_.probe);
        if (!candidates) return std::unexpected(candidates.error());
        std::set<std::int64_t> ids;
        std::size_t on_untracked = 0;
        // One augment read twice gives a single id, so it can't prove four cards, not even in a
        // forced probe.
        for (const Candidate& each : *candidates) {
            if (each.reading.matched && each.reading.matched->id) ids.insert(*each.reading.matched->id);
            on_untracked += untracked[each.slot];
        }
        if (ids.size() < 2 || (!what_.probe_forced && on_untracked < 3)) return std::nullopt;
        return result(*candidates, *what_.probe);
    }

    // Places of the probe's layout where a title lies that belongs to no card of the present one
    SlotSet untracked_titles() const {
        // Needs the probe's layout, which probe() checks before. Several boxes at one place count
        // once.
        SlotSet slots;
        for (const TextBox& box : boxes_) {
            if (!is_title_box_plausible(box.place, client(), true) || nearest_slot_for_box(box.place, what_.layout))
                continue;
            const auto slot = nearest_slot_for_box(box.place, *what_.probe);
            if (slot && is_row_aligned(box.place, (*what_.probe)[*slot].name_band)) slots.set(*slot);
        }
        return slots;
    }

    Read<std::vector<Candidate>> recognise(const CardLayout& layout) {
        std::vector<Candidate> candidates;
        bool failed = false;
        for (const TextBox& box : boxes_) {
            const bool strict = is_title_box_plausible(box.place, client(), false);
            const auto slot = nearest_slot_for_box(box.place, layout);
            if (!slot || (!strict && !is_title_box_plausible(box.place, client(), true))) continue;
            // Only a box that passes the strict size test may lie off the row, and only with other
            // than four cards and one needed name.
            const bool must_align = !strict || layout.size() == 4 || what_.needed == 1;
            if (must_align && !is_row_aligned(box.place, layout[*slot].name_band)) continue;

            // Leaves room around the letters: a box of 200x20 grows by 24 on each side and 7 above
            // and below, to 248x34. The candidate keeps the box without this margin for the
            // comparisons.
            const int across = std::max(part(box.place.width, 0.12F), 6),
                      down = std::max(part(box.place.height, 0.35F), 4);
            const Bounds crop = clamp_rect(
                {box.place.x - across, box.place.y - down, box.place.width + 2 * across, box.place.height + 2 * down},
                client());
            const bool unmatched_count = what_.needed > 1 && strict;
            auto attempt = reader_.read(what_.picture, crop, what_.entries,
                                        {"det_region_gray", "det_region", unmatched_count ? sure_without_match : 2});
            // One failed box doesn't end the loop, since the others may still give enough names.
            failed |= attempt.failed;
            if (attempt.reading) add(candidates, {*slot, box.place, box.score, *std::move(attempt.reading)});
        }
        // Ranked first, so that the cut to six drops the weakest, then put back into slot order
        // for the records.
        std::ranges::stable_sort(candidates, std::greater(), &Candidate::rank);
        if (candidates.size() > most_candidates) candidates.resize(most_candidates);
        std::ranges::stable_sort(candidates, {}, &Candidate::slot);
        // An error, not an absence, even where a partial result is allowed: the failed box may
        // have held the missing name.
        if (failed && candidates.size() < what_.needed) return unread("recognizer_inference_failed");
        return candidates;
    }

    // The layout must be the one that the candidates were recognised with, since their slots index
    // it.
    DetectorResult result(const std::vector<Candidate>& candidates, const CardLayout& layout) const {
        DetectorResult result{.slot_count = layout.size()};
        for (const Candidate& each : candidates)
            if (result.records.size() < layout.size())
                result.records.push_back(detector_slot_record(what_.picture, each.slot, layout[each.slot].card,
                                                              each.box_score, what_.area, each.reading));
        return result;
    }

    CardReader& reader_;
    const DetectorSearch& what_;
    std::vector<TextBox> boxes_;  // in the window's content
};

}

// In a window of 1920x1080 the strict test takes widths from 86 to 653 and heights from 15 to 92,
// with the top edge within 237.6 pixels of row 399. The relaxed test lowers only the least size,
// to 24x8. The added 1 keeps the ranges from being empty in a tiny window.
bool is_title_box_plausible(const Bounds& box, ClientSize client, bool relaxed) {
    const int narrow = std::max(part(client.width, 0.045F), 24), low = std::max(part(client.height, 0.014F), 8);
    const int wide = std::max(part(client.width, 0.34F), narrow + 1),
              high = std::max(part(client.height, 0.085F), low + 1);
    const float from_row = std::abs(float(box.y) - 0.36944443F * float(client.height));
    return box.width >= (relaxed ? 24 : narrow) && box.width <= wide && box.height >= (relaxed ? 8 : low) &&
           box.height <= high && from_row <= std::max(0.22F * float(client.height), 90.0F);
}

// Goes by horizontal centres alone, so the row needs its own test. A card 300 wide takes boxes up
// to 90 pixels from its centre, and an empty layout gives nothing.
std::optional<std::size_t> nearest_slot_for_box(const Bounds& box, const CardLayout& layout) {
    const auto distance = [&](const OfferCard& card) {
        return std::abs(middle(card.raw.x, card.raw.width) - middle(box.x, box.width));
    };
    const auto nearest = std::ranges::min_element(layout, {}, distance);
    if (nearest == layout.end() || distance(*nearest) > std::max(part(nearest->raw.width, 0.3F), 24)) return {};
    return std::size_t(nearest - layout.begin());
}

Read<std::optional<DetectorResult>> run_detector_fallback(CardReader& reader, const DetectorSearch& search,
                                                          TimePoint now) {
    // Asked before the search, so that a failed attempt is still counted with its time.
    const bool tries = reader.can_find_texts(now);
    const TimePoint begun = system_clock().now();
    auto found = Search(reader, search).run(now);
    if (tries) capture_statistics().record_detector_attempt(search.reason, system_clock().now() - begun);
    return found;
}

}
