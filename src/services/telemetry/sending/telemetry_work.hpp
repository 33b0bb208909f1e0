#pragma once
#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include "services/telemetry/queue/telemetry_queue.hpp"
#include "services/telemetry/sending/exchange.hpp"

namespace tarnivel::telemetry {

// An invitation to share matches that the player may be shown
struct PendingInvite {
    std::string user, trigger;
    bool shown = false;
};

// What the worker and the player's own wishes share
struct TelemetryWork {
    TelemetryWork(const bridge::ServiceContext& services, backend::Service& backend)
        : context(services), service(backend) {}

    const bridge::ServiceContext context;
    backend::Service& service;
    std::string_view channel = release_channel();

    // Held while something of a player is stored, so that his no comes before that or after it; never across a request.
    // Whoever has it may change the preference and then the queue.
    std::mutex preparing;
    std::atomic<std::uint64_t> refusals = 0;  // grows with every no: what is on its way then is given up
    Guarded<std::optional<PendingInvite>> invite;

    settings::Settings& settings() const { return context.settings; }
    std::uint64_t now_ms() const { return context.tasks.clock().unix_ms_u64(); }
    bool is_still(const TelemetrySession& session) const { return current_telemetry_session(settings()) == session; }
    Result<TelemetryQueue> queue(std::string_view user) const;

    // Tells the service that the player has switched telemetry off, or wants everything deleted, if it doesn't know
    // yet.
    Result<> settle_pending_operation(const Scope& scope, const TelemetrySession& session);

private:
    Semaphore settling_{1};
};

}
