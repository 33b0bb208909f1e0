#pragma once
#include <array>
#include <optional>
#include "services/bridge/service_context.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/mayhem/offer_slots.hpp"

namespace tarnivel::mayhem {

using OfferedAugments = std::array<std::optional<std::uint64_t>, 4>;  // by the card's place

// Whose match it is, and which data were in force
struct MayhemLedgerIdentity {
    live_client::LiveMatchIdentity match;
    std::uint64_t activity_generation = 0, data_revision = 0;
    std::int64_t game_id = 0;
    bool operator==(const MayhemLedgerIdentity&) const = default;
};

// One look at an offer. An offer is an episode of its session; each change of what is recognised is a revision.
struct MayhemOfferObservation {
    OfferedAugments slots;
    MayhemLedgerIdentity identity;
    std::string session;
    std::uint64_t episode = 0, revision = 0, slot_count = 3;
};

// Writes down what the player was offered and what he was advised, each revision once. The files are written by tasks
// of their own, so that nobody waits for them.
class MayhemChoiceRecorder {
public:
    explicit MayhemChoiceRecorder(const bridge::ServiceContext& context) : context_(context) {}

    std::optional<MayhemOfferObservation> observe_offer(bool visible, std::uint64_t slot_count,
                                                        const OfferSlots& cards);
    void record_sighting(const std::optional<MayhemOfferObservation>& observation);
    void record_choice(const std::optional<MayhemOfferObservation>& observation, const Json& answer,
                       const Json& current_augments);

private:
    const bridge::ServiceContext& context_;
};

}
