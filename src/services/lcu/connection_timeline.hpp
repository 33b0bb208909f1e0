#pragma once
#include <deque>
#include <optional>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// How the last probes of the League client went, for the log, the diagnostics and the support bundle.
namespace tarnivel::lcu {

enum class ProbeOutcome {
    credentials_unavailable,
    summoner_ready,
    summoner_identity_missing,
    http_unauthorized,
    http_forbidden,
    summoner_not_ready,
    http_timeout,
    http_connect_failed,
    http_status_error,
    http_decode_failed,
    http_request_failed,
};

struct LcuConnectionObservation {
    std::optional<int> http_status;
    bool credentials_available = false;
    bool fresh_identity_available = false;
    bool cached_identity_available = false;
    ProbeOutcome code = ProbeOutcome::credentials_unavailable;
    bool operator==(const LcuConnectionObservation&) const = default;
};

bool summoner_has_puuid(const Json& summoner);

// No probe: there was no client to ask. The cached summoner is the last one known, or null.
LcuConnectionObservation classify_connection_probe(const std::optional<Result<Json>>& probe,
                                                   const Json& cached_summoner);

class LcuConnectionTimeline {
public:
    // The probe's number, which its end names again.
    std::uint64_t begin_connection_probe(bool credentials_available, std::uint64_t started_at_unix_ms);
    // The entry to log, if it is worth it: repeated outcomes and floods of them are only counted. A probe during which
    // another one began leaves no trace.
    std::optional<Json> finish_connection_probe(std::uint64_t probe_seq, const LcuConnectionObservation& observation,
                                                std::uint64_t occurred_at_unix_ms, std::uint64_t duration_ms);

    Json snapshot() const;        // lcu_connection_diagnostic_timeline_v1
    bool fresh_identity() const;  // whether the last probe found the signed-in account

private:
    struct Entry {
        LcuConnectionObservation observation;
        std::uint64_t first_probe_seq = 0, last_probe_seq = 0;
        std::uint64_t first_occurred_at_unix_ms = 0, occurred_at_unix_ms = 0;
        std::uint64_t duration_ms = 0;
        std::uint64_t repeat_count = 1;
        Json to_json() const;
    };
    struct InFlight {
        std::uint64_t started_at_unix_ms = 0;
        bool credentials_available = false;
    };
    struct ReleaseLimiter {
        std::optional<std::uint64_t> last_release_ms;
        std::uint64_t window_start_ms = 0;
        int releases = 0;
        std::uint64_t duplicate_suppressed = 0, rate_limited = 0;
        bool releases_entry(bool repeated, std::uint64_t now);
    };
    struct State {
        std::deque<Entry> recent;  // oldest first
        std::optional<Entry> last_success, last_failure;
        std::optional<InFlight> in_flight;
        std::uint64_t probe_count = 0;  // also the number of the latest probe
        std::uint64_t evicted_events = 0;
        ReleaseLimiter limiter;
        bool add(const Entry& entry);  // true for a repetition
    };
    Guarded<State> state_;
};

}
