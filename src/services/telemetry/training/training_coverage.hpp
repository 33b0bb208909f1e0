#pragma once
#include "base/game/game_phase.hpp"
#include "services/bridge/service_context.hpp"
#include "services/telemetry/training/coverage_ledger.hpp"
#include "services/telemetry/training/loop_events.hpp"

namespace tarnivel::telemetry {

// Whether the review of a match knows what the player had to decide: "available", "missing" or "unavailable"
std::string_view context_verdict(const Json& answer, const settings::MatchKey& match);

// Follows each match that is played, and tells the service whether it could be used for training. One managed object.
class TrainingCoverage {
public:
    using ReviewPayload = std::function<Result<Json>(const Scope& scope, std::int64_t game_id)>;
    TrainingCoverage(const bridge::ServiceContext& context, backend::Service& service, ReviewPayload payload)
        : context_(context), events_(service, context.settings), payload_(std::move(payload)) {}

    void start();                        // to the end of the program
    void follow_phase(GamePhase phase);  // of the League client; never waits

    // What the player has said of his training challenge in champion select; never waits
    void tell_decision(settings::AccountScope player, std::string decision);

private:
    struct ProbeResult {
        std::string receipt;
        std::string context;  // empty: it was about the delivery
        bool delivered = false, cancelled = false;
    };
    struct Inbox {
        std::vector<ClientMoment> moments;
        std::optional<ProbeResult> result;
        bool lost = false;  // there were more than anybody could read
    };

    Result<> run(const Scope& scope);
    ClientMoment moment(GamePhase phase) const;
    void take_in(CoverageLedger& ledger, Inbox inbox, std::uint64_t now_ms);
    void start_probe(const CoverageLedger& ledger, std::uint64_t now_ms);
    ProbeResult probe(const Scope& scope, const settings::AccountScope& player, const CoveredMatch& match);

    const bridge::ServiceContext context_;
    TrainingEvents events_;
    const ReviewPayload payload_;
    Guarded<Inbox> inbox_;
    Signal news_;
    bool is_probing_ = false;  // until the ledger knows the result; of run() alone
};

}
