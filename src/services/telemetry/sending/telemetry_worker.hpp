#pragma once
#include <functional>
#include "services/telemetry/consent/account_preference.hpp"
#include "services/telemetry/sending/match_packer.hpp"

namespace tarnivel::telemetry {

// Moves a player's matches to the service, as far as he allows it and while he plays none: every minute one at most. No
// failure ends it, and none is shown.
class TelemetryWorker {
public:
    explicit TelemetryWorker(TelemetryWork& work) : work_(work), packer_(work) {}

    void run(const Scope& scope);  // to the end of the program
    void run_cycle(const Scope& scope);

private:
    // One player's part of a cycle
    struct Round {
        const Scope& scope;
        const TelemetryScope& player;
        const Capabilities& service;
        const TelemetryExchange& exchange;
    };
    using Transfer = std::function<TelemetryExchange::Answer(const Scope&)>;

    std::optional<Capabilities> ask_capabilities(const Scope& scope, const TelemetrySession& session,
                                                 const TelemetryExchange& exchange) const;
    Result<> report_oversized_game(const Round& round) const;
    Result<> send_next_package(const Round& round) const;
    Result<> note_outcome(const Round& round, const TelemetryQueue& queue, const QueuedPackage& package,
                          const TelemetryExchange::Answer& answer, std::uint64_t refusals) const;

    // Ends a transfer as soon as the player doesn't allow it any more. Then there is no answer.
    std::optional<TelemetryExchange::Answer> supervise(const Round& round, std::uint64_t refusals,
                                                       const Transfer& transfer) const;
    bool is_allowed(const Round& round, std::uint64_t refusals) const;
    // For storing what came of it: nobody says no meanwhile. Fails when somebody has.
    Result<std::unique_lock<std::mutex>> hold_off_refusals(const Round& round, std::uint64_t refusals) const;
    Result<> change(const Round& round, const std::function<Result<>(AccountPreference&)>& change) const;

    TelemetryWork& work_;
    MatchPacker packer_;
};

}
