#pragma once
#include "services/mayhem/recognition/card_reader.hpp"
#include "services/mayhem/recognition/recognition_policy.hpp"

namespace tarnivel::mayhem {

enum class PanelState : std::uint8_t { visible, hidden, unknown };
std::string_view name_of(PanelState state);

// What one picture told
struct RecognitionOutcome {
    SlotRecords slots;        // the cards that were read
    SlotRecords panel_slots;  // where all of them lie
    std::size_t slot_count = 3;
    PanelState panel = PanelState::unknown;
    bool saw_a_card = false;  // with a hidden panel: one of them is still there
    bool used_detector = false;

    struct Notes {                 // for support
        bool passed_gate = false;  // what looked like cards was read as some
        bool searched = false;     // for texts, wherever they are
        SlotSet failed, held;      // the recogniser failed there; what was read before still holds there
    } notes;
};

// Reads the offer in a picture: cards where the game lays them out, else texts wherever they are. Looking for texts
// takes long, so the policy decides when.
Read<RecognitionOutcome> observe_offer_panel(CardReader& reader, RecognitionPolicy& policy, const OfferPicture& picture,
                                             const AugmentEntries& entries, TimePoint now);

}
