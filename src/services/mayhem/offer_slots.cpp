#include "services/mayhem/offer_slots.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::mayhem {

std::optional<MayhemOfferSlot> augment_panel_slot(std::uint64_t slot_count, const Json& entry) {
    const Json* place = first_member(entry, {"slotIndex", "offeredIndex"});
    const auto index = place ? place->as_u64() : std::nullopt;
    if (!index || *index >= slot_count) return {};
    return MayhemOfferSlot{.index = *index, .label = fmt::format("海克斯#{}", *index + 1), .raw = entry};
}

}
