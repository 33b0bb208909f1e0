#pragma once
#include <array>
#include <optional>
#include "base/core/clock.hpp"
#include "services/mayhem/recognition/slot_records.hpp"

namespace tarnivel::mayhem {

// What a card looks like: two pictures that must be the same pixel by pixel, its icon and its name.
struct SlotLook {
    Bounds icon_place, name_place;
    BgrFrame icon, name;  // the name's is empty where it couldn't be cut out
    bool operator==(const SlotLook&) const = default;
};
using SlotLooks = std::array<std::optional<SlotLook>, 4>;
SlotLooks slot_looks(const OfferPicture& picture, const CardLayout& layout);

// Text isn't read equally well in each picture. While a card looks the same, what was read on it once still holds, for
// some seconds.
class SlotStability {
public:
    void reset() { *this = {}; }

    // Puts remembered readings in the place of failed ones, where the panel's records say that the cards lie now. Marks
    // unmatched text that has been the same for a second. Returns the cards that were remembered.
    SlotSet update(TimePoint now, const SlotLooks& looks, const SlotRecords& panel, std::size_t slots,
                   SlotRecords& records);

    // At least one card is still the one that was read. Of those that are seen clearly the icon is enough.
    bool unchanged(TimePoint now, const SlotLooks& looks, SlotSet seen_clearly) const;

private:
    struct Held {
        SlotLook look;
        TimePoint matched_at, confirmed_at;
        Json record;
        bool icon_is_same(TimePoint now, const SlotLook& other) const;
        bool name_is_same(const SlotLook& other) const;
    };
    struct UnknownText {
        std::string text;
        TimePoint first_seen_at, last_seen_at;
    };
    bool hold(std::size_t slot, TimePoint now, const std::optional<SlotLook>& look, const SlotRecords& panel,
              SlotRecords& records);
    void follow_unknown_texts(TimePoint now, const SlotLooks& looks, std::size_t slots, SlotRecords& records);

    std::array<std::optional<Held>, 4> held_;
    std::array<std::optional<UnknownText>, 4> unknown_;
};

}
