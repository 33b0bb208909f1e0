/*
 * Turns one picture into a statement about the offer: which cards were read, where they lie and
 * whether a panel is there at all. Each call builds a short-lived observation that first scores
 * the expected card places. If they pass, it reads the name on each card and mends weak results
 * with the slower text search; if they fail, another layout or that search may still find the
 * offer. What one picture teaches the next lives in the policy passed in, which most steps read or
 * change. The order of steps therefore matters, and the number of cards can change halfway
 * through.
 */
#include "services/mayhem/recognition/panel_observation.hpp"
#include <utility>
#include "base/core/log.hpp"
#include "services/mayhem/recognition/detector_fallback.hpp"
#include "services/mayhem/recognition/rating_region.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem_ocr"};
using MaybeOutcome = std::optional<Read<RecognitionOutcome>>;  // nothing: go on

// Serves only to notice that the catalogue changed. The order of the entries counts too, and a
// missing id is mixed in as -1.
std::size_t hash_of(const AugmentEntries& entries) {
    std::size_t hash = entries.size();
    const auto mix = [&](std::size_t value) { hash = (hash ^ value) * 0x100000001b3; };
    for (const AugmentEntry& entry : entries) {
        mix(std::hash<std::int64_t>()(entry.id.value_or(-1)));
        for (const std::string* text : {&entry.key, &entry.name, &entry.name_en}) mix(std::hash<std::string>()(*text));
    }
    return hash;
}

// The part of the picture in which a card's name is searched for: above and below where it should be
Bounds slot_search_area(const OfferPicture& picture, const OfferCard& card) {
    // A name band at y 500 that is 40 high gives a strip from 460 to 580. The height is raised to
    // at least 1 so that an empty band still gives a strip, before it is cut to the client area
    // and to what was captured.
    const int height = std::max(card.name_band.height, 1);
    const Bounds around{card.card.x, card.name_band.y - height, card.card.width, 3 * height};
    return common_part(common_part(around, {0, 0, picture.client.width, picture.client.height}), picture.captured);
}

// Serves a single picture. It keeps references to the reader, policy, picture and entries, so
// these must outlive it, and its notes and detector flag are never cleared for a second run.
class Observation {
public:
    Observation(CardReader& reader, RecognitionPolicy& policy, const OfferPicture& picture,
                const AugmentEntries& entries, TimePoint now)
        : reader_(reader), policy_(policy), picture_(picture), entries_(entries), now_(now) {}

    Read<RecognitionOutcome> run();
    const RecognitionOutcome::Notes& notes() const { return notes_; }

private:
    struct Cards {
        SlotRecords records;
        bool some_failed = false;
    };

    CardLayout layout(std::size_t slots) const { return offer_card_regions(picture_.size(), slots); }
    // Asks the policy each time, so the answer changes as soon as reset_layout() has run. A layout
    // made before that must not be combined with a count taken after it.
    std::size_t slots() const { return policy_.four_slot_layout ? 4 : 3; }

    void follow_surroundings();
    std::optional<PanelMeasurement> find_panel();
    bool accept(const PanelMeasurement& panel, const SlotLooks& looks);
    PanelCalibrationInfo calibration(const PanelMeasurement& panel) const;
    bool may_search_now(bool wanted);
    Cards read_cards(const CardLayout& cards, const PanelCalibrationInfo& panel);

    Read<RecognitionOutcome> panel_not_seen();
    Read<RecognitionOutcome> read_panel(const PanelMeasurement& panel, const CardLayout& cards, const SlotLooks& looks);
    MaybeOutcome search_again(const CardLayout& cards, SlotRecords& records, bool too_few, bool four_missed);
    void search_one_card(const CardLayout& cards, SlotRecords& records);
    MaybeOutcome probe_layout(std::size_t slots, std::size_t least_visible);

    Read<std::optional<DetectorResult>> search(const CardLayout& cards, bool partial, const CardLayout* probe,
                                               bool forced);
    RecognitionOutcome finish(DetectorResult found);
    RecognitionOutcome outcome(PanelState panel) const;

    CardReader& reader_;
    RecognitionPolicy& policy_;
    const OfferPicture& picture_;
    const AugmentEntries& entries_;
    const TimePoint now_;
    // Taken when the object is made, because later steps clear try_four_slots while this picture
    // keeps its room. policy_ must stay declared above it, since members are initialised in the
    // order of their declaration.
    const bool has_room_for_four_ = policy_.uses_four_slots();  // the picture has
    bool used_detector_ = false;
    RecognitionOutcome::Notes notes_;
};

void Observation::follow_surroundings() {
    // Another backend drops nearly all that was learned. reset() carries the old backend's name
    // over, hence the assignment after it.
    if (policy_.capture_backend != picture_.backend) policy_.reset();
    policy_.capture_backend = picture_.backend;
    const std::size_t hash = hash_of(entries_);
    if (policy_.catalogue_hash == hash) return;
    // A changed catalogue costs less than a reset: the layout and the sightings stay, but the lock
    // and the stability state go, because they rest on names matched against the old entries.
    policy_.catalogue_hash = hash;
    policy_.retry_cursor = 0;
    policy_.unlock();
}

std::optional<PanelMeasurement> Observation::find_panel() {
    const CardLayout cards = layout(slots());
    auto panel = observe_panel(picture_, cards, policy_.locked_at);
    if (!panel) return {};
    if (slots() == 3) policy_.strong_panel = panel->cards[1].is_visible();
    // accept() can recognise an unchanged picture only at the locked offset. Where the best offset
    // shows fewer than two cards anyway, the locked one is measured instead, so that a known offer
    // gets this chance.
    if (panel->visible() < 2 && policy_.locked_at && *policy_.locked_at != panel->offset)
        panel = score_panel_at_offset(picture_, cards, *policy_.locked_at);
    return panel;
}

// Two cards that look like some, or the very picture that was read before
bool Observation::accept(const PanelMeasurement& panel, const SlotLooks& looks) {
    // Under a lock, unchanged looks at the same offset pass even with fewer than two visible
    // cards. Otherwise the lock is dropped first, and the picture has to pass by its visible cards
    // like a new one.
    if (policy_.locked_at) {
        SlotSet seen_clearly;
        for (std::size_t i = 0; i < panel.cards.size(); ++i) seen_clearly[i] = panel.cards[i].is_visible();
        if (policy_.locked_at == panel.offset && policy_.stability.unchanged(now_, looks, seen_clearly)) return true;
        policy_.unlock();
    }
    if (panel.visible() >= 2) return true;
    policy_.note_miss(panel.visible());
    return false;
}

// Call it after accept(), which may have dropped the lock, and after note_candidate(), so that the
// sightings include this picture.
PanelCalibrationInfo Observation::calibration(const PanelMeasurement& panel) const {
    return {panel, policy_.locked_at == panel.offset, policy_.sightings};
}

Read<RecognitionOutcome> Observation::run() {
    follow_surroundings();
    const auto panel = find_panel();
    if (!panel) return panel_not_seen();
    const CardLayout cards = moved_layout(layout(slots()), panel->offset, picture_.size());
    const SlotLooks looks = slot_looks(picture_, cards);
    if (!accept(*panel, looks)) return panel_not_seen();
    policy_.note_candidate(panel->offset, now_);
    return read_panel(*panel, cards, looks);
}

// Where it is still open whether there are four cards, the next picture has to have room for them.
bool Observation::may_search_now(bool wanted) {
    // A search that is wanted on a picture without room for four is put off, not lost. The first
    // picture sets try_four_slots and gets false; the next one is built with has_room_for_four_
    // set, takes the flag as its hint and may search at once, even if the reread policy would not
    // call for it.
    if (policy_.four_slot_layout || has_room_for_four_) return wanted;
    policy_.try_four_slots = wanted;
    return false;
}

RecognitionOutcome Observation::outcome(PanelState panel) const {
    return {.slot_count = slots(), .panel = panel, .saw_a_card = policy_.last_candidate_count == 1};
}

Read<std::optional<DetectorResult>> Observation::search(const CardLayout& cards, bool partial, const CardLayout* probe,
                                                        bool forced) {
    // Set before the result is known: even a search that fails uses up this picture's turn, and
    // search_one_card() then starts no second one.
    used_detector_ = notes_.searched = true;
    return run_detector_fallback(reader_,
                                 {.picture = picture_,
                                  .entries = entries_,
                                  .layout = cards,
                                  .area = picture_.captured,
                                  .reason = partial                            ? DetectorAttemptReason::weak_slot
                                            : policy_.last_candidate_count > 0 ? DetectorAttemptReason::panel_miss
                                                                               : DetectorAttemptReason::idle,
                                  .partial_allowed = partial,
                                  .probe = probe,
                                  .probe_forced = forced},
                                 now_);
}

Read<RecognitionOutcome> Observation::panel_not_seen() {
    // The hint is good for one picture only, so it is taken and cleared together. may_search_now()
    // can set it again below.
    const bool hint = std::exchange(policy_.try_four_slots, false);
    policy_.layout_class.reset();
    // Counted for every unseen panel while four cards are assumed, also when no search is due.
    // From the third miss in a row on, three cards are tried as soon as a search is allowed.
    const bool four_missed = policy_.four_slot_layout && policy_.four_card_misses.note_layout_check(false);
    if (!may_search_now(hint || policy_.reread.reread_due(now_))) return outcome(PanelState::unknown);

    if (four_missed)
        if (auto three = probe_layout(3, 2)) return *std::move(three);
    const CardLayout four = layout(4);
    // Four cards are tried only while three are assumed and the middle one of those was not seen
    // clearly. This can't be true together with four_missed, so at most one probe runs here.
    const bool tries_four = !policy_.four_slot_layout && !policy_.strong_panel;
    if (tries_four)
        if (auto found = probe_layout(4, 3)) return *std::move(found);

    auto found = search(layout(slots()), false, tries_four ? &four : nullptr, false);
    // The only place that reports a hidden panel: a search has to run to its end and find nothing.
    // Where no search was allowed, or it failed, the state stays unknown.
    if (found) return *found ? finish(**std::move(found)) : outcome(PanelState::hidden);
    // A failing recogniser concerns the caller, so its error is passed on. Errors of other stages
    // are only logged.
    if (found.error().stage == "recognizer") return std::unexpected(found.error());
    log::debug(target, "mayhem-ocr: detector fallback after panel gate failed", {{"err", found.error().code}});
    return outcome(PanelState::unknown);
}

Observation::Cards Observation::read_cards(const CardLayout& cards, const PanelCalibrationInfo& panel) {
    Cards read;
    for (std::size_t slot = 0; slot < cards.size(); ++slot) {
        const Bounds crop = pad_name_band(cards[slot].name_band, picture_.size());
        const auto attempt = reader_.read(picture_, crop, entries_, {"effective_pad_sm_gray", "effective_pad_sm"});
        read.some_failed |= attempt.failed;
        // An attempt can fail in part and still bring a reading. Such a slot counts for
        // some_failed but isn't noted as failed.
        notes_.failed[slot] = attempt.failed && !attempt.reading;
        // Slots without a reading leave no gap, so an index into the records is not a slot number:
        // with only slots 0 and 2 read, slot 2 stands at index 1.
        if (attempt.reading) read.records.push_back(slot_record(picture_, panel, slot, cards[slot], *attempt.reading));
    }
    return read;
}

Read<RecognitionOutcome> Observation::read_panel(const PanelMeasurement& panel, const CardLayout& cards,
                                                 const SlotLooks& looks) {
    notes_.passed_gate = true;
    const PanelCalibrationInfo found_at = calibration(panel);
    auto [records, some_failed] = read_cards(cards, found_at);
    // Judged before any search can add to the records, since only the cards' own readings may
    // settle the reread policy further down.
    const bool well_read = matched_slots(records).count() >= 2;
    const bool four_missed =
        policy_.four_slot_layout && policy_.four_card_misses.note_layout_check(has_two_matched_offers(records));
    // A value here ends the observation. Otherwise the records may have been replaced or filled up
    // in place, which is why the matches are counted again below.
    if (auto ended = search_again(cards, records, records.size() < 2, four_missed)) return *std::move(ended);
    search_one_card(cards, records);

    // The check above may have counted a miss before the searches supplied the second offer. This
    // takes it back.
    if (policy_.four_slot_layout && has_two_matched_offers(records)) policy_.four_card_misses.note_layout_check(true);
    if (well_read) policy_.reread.settle();
    if (matched_slots(records).count() >= 2) policy_.locked_at = panel.offset;
    SlotRecords places = panel_slot_records(picture_, found_at, cards);
    notes_.held = policy_.stability.update(now_, looks, places, slots(), records);
    // Too few cards because of a failing recogniser is an error, not a poor reading. Leaving
    // before note_recognition_count() keeps it from counting as a recognition miss, which could
    // make the policy forget the candidate.
    if (some_failed && records.size() < 2) return unread("recognizer_inference_failed");

    policy_.note_recognition_count(records.size(), now_);
    locate_rating_regions(picture_, {&records, &places});
    RecognitionOutcome read = outcome(PanelState::visible);
    read.used_detector = used_detector_;
    read.slots = std::move(records);
    read.panel_slots = std::move(places);
    return read;
}

// Cards that are there and can't be read may lie elsewhere, or there may be four.
MaybeOutcome Observation::search_again(const CardLayout& cards, SlotRecords& records, bool too_few, bool four_missed) {
    const bool hint = std::exchange(policy_.try_four_slots, false);
    const auto layout_class = policy_.four_slot_layout ? std::nullopt : classify_offer_layout(records);
    // The first class seen after a reset counts as changed too, because it is compared with an
    // empty optional.
    const bool changed = layout_class && layout_class != policy_.layout_class;
    if (!layout_class) policy_.layout_class.reset();
    if (!too_few && !four_missed && !changed) return {};
    // A changed layout makes the readings doubtful, so the state is unknown until a search is
    // allowed. The new class isn't stored yet, so the next picture with it still finds it changed.
    // Without a change, the few records at hand are used.
    if (!may_search_now(hint || policy_.reread.slot_retry_due(now_)))
        return changed ? MaybeOutcome(outcome(PanelState::unknown)) : std::nullopt;
    if (changed) policy_.layout_class = layout_class;

    if (four_missed)
        if (auto three = probe_layout(3, 2)) return three;
    const CardLayout four = layout(4);
    const bool tries_four = !policy_.four_slot_layout && !policy_.strong_panel;
    // No visible cards are demanded here: the changed class is reason enough to read at the best
    // offset, and the names read there decide.
    if (tries_four && changed)
        if (auto found = probe_layout(4, 0)) return found;

    auto found = search(cards, true, tries_four ? &four : nullptr, changed);
    if (!found) {
        if (found.error().stage == "recognizer") return std::unexpected(found.error());
        log::debug(target, "mayhem-ocr: detector fallback failed", {{"err", found.error().code}});
        return {};
    }
    if (!*found) return {};
    // With another number of cards the present records belong to the wrong layout, so the
    // detector's result replaces the whole outcome.
    if ((*found)->slot_count != slots()) return finish(**std::move(found));
    // Two or more found cards replace a reading of none or one. In the other cases the readings at
    // hand stay the base and the found ones are merged into them.
    if (too_few && (*found)->records.size() > 1)
        records = std::move((*found)->records);
    else
        merge_detector_slots(records, (*found)->records, slots());
    return {};
}

void Observation::search_one_card(const CardLayout& cards, SlotRecords& records) {
    // At most one search per picture, and without entries there is nothing a text could be matched
    // with.
    if (used_detector_ || entries_.empty()) return;
    const auto slot = policy_.next_retry_slot(records, slots(), now_);
    if (!slot) return;
    const auto found = run_detector_fallback(reader_,
                                             {.picture = picture_,
                                              .entries = entries_,
                                              .layout = cards,
                                              .area = slot_search_area(picture_, cards[*slot]),
                                              .needed = 1},
                                             now_);
    // The search is noted whatever it brings, but the detector counts as used only if its text
    // went into the slot. An error is dropped here, because the cards read so far remain valid.
    notes_.searched = true;
    if (found && *found) used_detector_ |= merge_targeted_slot(records, *slot, (*found)->records);
}

// Another number of cards is believed once two different augments were read with it.
MaybeOutcome Observation::probe_layout(std::size_t slot_count, std::size_t least_visible) {
    const CardLayout expected = layout(slot_count);
    const auto panel = observe_panel(picture_, expected, {});
    // Up to the check for two matched offers the policy is left untouched, so a probe that finds
    // nothing doesn't disturb the layout in use.
    if (!panel || panel->visible() < least_visible) return {};
    const CardLayout cards = moved_layout(expected, panel->offset, picture_.size());
    const PanelCalibrationInfo found_at{.panel = *panel};
    auto [records, some_failed] = read_cards(cards, found_at);
    if (!has_two_matched_offers(records)) return {};

    // Has to come first: it clears the candidate and the lock, which are then set for the new
    // layout, and it makes slots() give the new number for the outcome below.
    policy_.reset_layout(slot_count == 4);
    policy_.note_candidate(panel->offset, now_);
    policy_.locked_at = panel->offset;
    policy_.reread.settle();
    SlotRecords places = panel_slot_records(picture_, found_at, cards);
    notes_.held = policy_.stability.update(now_, slot_looks(picture_, cards), places, slot_count, records);
    locate_rating_regions(picture_, {&records, &places});
    RecognitionOutcome read = outcome(PanelState::visible);
    read.slots = std::move(records);
    read.panel_slots = std::move(places);
    return read;
}

RecognitionOutcome Observation::finish(DetectorResult found) {
    // Must precede outcome() and layout(slots()), which both take the number of cards from the
    // policy.
    if (found.slot_count != slots()) policy_.reset_layout(true);
    if (policy_.four_slot_layout && has_two_matched_offers(found.records))
        policy_.four_card_misses.note_layout_check(true);
    policy_.note_recognition_count(found.records.size(), now_);

    RecognitionOutcome read = outcome(PanelState::visible);
    read.used_detector = true;
    // Two matched cards are enough to trust the regular layout for the places of all of them. With
    // fewer, only the places where texts were found are given. The records are copied here, before
    // they are moved into slots.
    read.panel_slots =
        matched_slots(found.records).count() >= 2 ? panel_slot_records(picture_, {}, layout(slots())) : found.records;
    read.slots = std::move(found.records);
    locate_rating_regions(picture_, {&read.slots, &read.panel_slots});
    return read;
}

}

std::string_view name_of(PanelState state) {
    return state == PanelState::visible ? "visible" : state == PanelState::hidden ? "hidden" : "unknown";
}

Read<RecognitionOutcome> observe_offer_panel(CardReader& reader, RecognitionPolicy& policy, const OfferPicture& picture,
                                             const AugmentEntries& entries, TimePoint now) {
    Observation observation(reader, policy, picture, entries, now);
    auto outcome = observation.run();
    // Copied after the run, as the notes fill up along the way. An error carries none.
    if (outcome) outcome->notes = observation.notes();
    return outcome;
}

}
