#pragma once
#include <optional>
#include <vector>
#include "services/bridge/service_context.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/mayhem/offer_slots.hpp"

// How the backend is asked about an offer.
namespace tarnivel::mayhem {

// What the player owned a moment ago; it may matter for what he should take.
struct MayhemRuntimeContext {
    std::optional<double> current_gold;
    std::optional<std::vector<std::int64_t>> item_ids;
};

// What was known of a match, and which match that was: an area of the bridge's state
struct KnownRuntimeContext {
    live_client::LiveMatchIdentity match;
    std::uint64_t runtime_generation = 0, captured_at_ms = 0;
    MayhemRuntimeContext context;
};
// Of the match that is being played, unless it is older than three seconds
std::optional<MayhemRuntimeContext> current_runtime_context(const bridge::ServiceContext& context);

// By the augments' ids, or in the older form by the texts on the cards
Json choice_request_body_v3(std::string_view hero_key, std::string_view response_version, const OfferSlots& slots,
                            const std::optional<MayhemRuntimeContext>& context);
Json choice_request_body_v2(std::string_view hero_key, const OfferSlots& slots,
                            const std::optional<MayhemRuntimeContext>& context);

}
