#pragma once
#include <compare>
#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Decide, report by report, whether it is passed on, so that one fault that repeats becomes one line that says how
// often. Times are Unix milliseconds. Each is an area of the bridge's state.
namespace tarnivel::diagnostics {

struct LimiterDecision {
    std::string_view decision;     // "accepted", "rate_limited" or "duplicate_suppressed"
    std::uint64_t suppressed = 0;  // of its kind since the last accepted one, this one included unless it is accepted

    bool accepted() const { return decision == "accepted"; }
};

// Within a minute only so many are accepted.
struct AcceptanceWindow {
    std::uint64_t started_at_ms = 0, accepted_in_window = 0, accepted_total = 0, rate_limited = 0,
                  duplicate_suppressed = 0;

    void renew(std::uint64_t now_ms);
    Json to_json() const;
};

// What is known of reports that say the same
struct Repetition {
    std::uint64_t accepted_at_ms = 0, suppressed = 0;
};

// For what pages report. Each window has a limit for each kind of report.
class RendererDiagnosticLimiter {
public:
    LimiterDecision admit_renderer_diagnostic(std::string_view surface, std::string_view kind,
                                              std::string_view fingerprint, std::uint64_t now_ms);
    Json snapshot() const;

private:
    struct Key {
        std::string surface, kind, fingerprint;
        auto operator<=>(const Key&) const = default;
    };
    std::map<std::string, std::map<std::string, AcceptanceWindow>> windows_;  // by surface and kind
    std::map<Key, Repetition> repetitions_;
};

// For the log lines about the reading of augments: one limit for all.
class MayhemDiagnosticLogLimiter {
public:
    LimiterDecision admit_mayhem_diagnostic_log(std::string_view category, std::string_view fingerprint,
                                                std::uint64_t now_ms);
    void count_mayhem_log_suppression(std::string_view category, std::string_view fingerprint, std::uint64_t now_ms);
    Json snapshot() const;

private:
    using Key = std::pair<std::string, std::string>;  // category and fingerprint
    void prune(std::uint64_t now_ms);

    AcceptanceWindow window_;
    std::map<Key, Repetition> repetitions_;
};

}
