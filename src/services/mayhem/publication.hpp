#pragma once
#include <functional>
#include <optional>
#include "services/bridge/service_context.hpp"
#include "services/diagnostics/mayhem_delivery.hpp"
#include "services/mayhem/offer_slots.hpp"
#include "services/mayhem/session_generation.hpp"

// The one way by which anything reaches the Mayhem overlays. Each publication holds the lock that new data and another
// server family are told under, and so does what it was made from: nothing older ever replaces something newer.
namespace tarnivel::mayhem {

// Which offer a payload was made for; without one, the present match and its data
using diagnostics::DeliveryContext;

// Gets what is shown at this moment; nothing: leave it so.
using MakePayload = std::function<std::optional<Json>(Json shown)>;
bool publish_mayhem_overlay(const bridge::ServiceContext& context, const MakePayload& make,
                            const std::optional<DeliveryContext>& delivery = {});
void publish_mayhem_overlay(const bridge::ServiceContext& context, const Json& payload);

// What a task found out, unless the platform or the data have changed since it began, or `is_current` says otherwise.
struct LateResult {
    PlatformSnapshot begun;
    std::function<bool()> is_current;
};
bool publish_draft_result(const bridge::ServiceContext& context, const LateResult& result, const Json& payload);
// Made of what is on the screen at that moment. Returns what was published, or null.
Json publish_choice_result(const bridge::ServiceContext& context, const LateResult& result,
                           const std::function<Json()>& make, const DeliveryContext& delivery);
// The pages always hear of the answer; the overlay only while it shows no offer.
bool publish_prefetch_result(const bridge::ServiceContext& context, const LateResult& result, const Json& payload,
                             std::string_view hero_key);

// The cards are the same and have moved: `signature` says where they were. False when nothing had to be told.
bool refresh_ocr_detections(const bridge::ServiceContext& context, const OfferSlots& slots, const Json& panel,
                            std::string& signature);

diagnostics::MayhemDelivery::Slots count_cards(const Json& augments);
std::string_view render_state(const Json& payload);  // what the page will show of it, as its receipt names it

}
