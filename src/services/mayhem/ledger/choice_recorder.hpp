#pragma once
#include <array>
#include <mutex>
#include <optional>
#include "services/bridge/service_context.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/mayhem/offer_slots.hpp"

namespace tarnivel::mayhem {

using OfferedAugments = std::array<std::optional<std::int64_t>, 4>;  // by the card's place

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
    bool operator==(const MayhemOfferObservation&) const = default;
};

// Writes down what the player was offered and what he was advised, each revision once. The file is written by tasks of
// their own, so that nobody waits for it. Used by several tasks.
class MayhemChoiceRecorder {
public:
    explicit MayhemChoiceRecorder(const bridge::ServiceContext& context) : context_(context) {}

    // Nothing while there is no offer, or nobody to remember it for.
    std::optional<MayhemOfferObservation> observe_offer(bool visible, std::uint64_t slot_count,
                                                        const OfferSlots& cards);
    void record_sighting(const std::optional<MayhemOfferObservation>& observation);
    void record_choice(const std::optional<MayhemOfferObservation>& observation, const Json& answer,
                       const Json& current_augments);

private:
    enum Kind { sighting, choice };
    struct State {
        MayhemOfferObservation last;  // its slots are those of the last look
        OfferedAugments episode_slots;
        std::optional<MayhemLedgerIdentity> identity;
        std::array<std::uint64_t, 2> recorded{};  // the last revision written of each kind, in this episode
        std::uint64_t retry_at_ms = 0;            // after a failure; until then nothing is written
        bool offer_active = false;

        bool is_pending(Kind kind, const MayhemOfferObservation& observation, std::uint64_t now_ms) const;
    };

    std::uint64_t now_ms() const { return context_.bridge.clock().unix_ms_u64(); }
    std::optional<MayhemLedgerIdentity> current_ledger_identity() const;
    bool is_still_shown(const MayhemOfferObservation& observation) const;
    void record(Kind kind, const MayhemOfferObservation& observation, Json payload);
    void write(Kind kind, const MayhemOfferObservation& observation, const Json& payload);

    const bridge::ServiceContext& context_;
    Guarded<State> state_;
    std::mutex writing_;
};

}
