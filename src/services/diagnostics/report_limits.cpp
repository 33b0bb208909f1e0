/*
 * Decides for each report whether it is accepted, a duplicate or above the limit, and keeps the
 * counts for that. Both limiters take the same path: make room among the known repetitions, renew
 * the minute's window, look up the repetition and let decide() change both. Pages get a window for
 * each surface and kind, while the log lines share one. Room is made before the lookup, because
 * removing an entry would leave a reference to it dangling.
 */
#include "services/diagnostics/report_limits.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr std::uint64_t window_ms = 60'000, duplicate_ms = 5'000;
constexpr std::uint64_t most_of_pages = 20, most_log_lines = 12;
constexpr std::size_t most_page_repetitions = 256, most_log_repetitions = 128;

// 0 stands for never accepted. Forgetting an entry also loses its count of suppressed reports.
bool is_forgotten(const Repetition& known, std::uint64_t now_ms) {
    return known.accepted_at_ms == 0 || ms_since(known.accepted_at_ms, now_ms) >= window_ms;
}

// Duplicates are ruled out first, so they use up nothing of the limit. If one report is accepted
// and two duplicates follow, these return 1 and 2, and the next accepted one returns 2 and starts
// again from 0. Suppressed reports don't move the accepted moment, so a fault that goes on without
// pause still gets through from time to time.
LimiterDecision decide(AcceptanceWindow& window, Repetition& known, bool is_duplicate, std::uint64_t most,
                       std::uint64_t now_ms) {
    if (is_duplicate) {
        ++window.duplicate_suppressed;
        return {"duplicate_suppressed", ++known.suppressed};
    }
    if (window.accepted_in_window >= most) {
        ++window.rate_limited;
        return {"rate_limited", ++known.suppressed};
    }
    ++window.accepted_in_window;
    ++window.accepted_total;
    known.accepted_at_ms = now_ms;
    return {"accepted", std::exchange(known.suppressed, 0)};
}

}

// The minute starts with the first report after the last one is over, not at fixed times. Only the
// count within the window starts again, and the totals go on.
void AcceptanceWindow::renew(std::uint64_t now_ms) {
    if (started_at_ms != 0 && !has_passed(started_at_ms, now_ms, window_ms)) return;
    started_at_ms = now_ms;
    accepted_in_window = 0;
}

Json AcceptanceWindow::to_json() const {
    return Json::object({{"windowStartedAtUnixMs", started_at_ms},
                         {"acceptedInWindow", accepted_in_window},
                         {"acceptedTotal", accepted_total},
                         {"rateLimited", rate_limited},
                         {"duplicateSuppressed", duplicate_suppressed}});
}

LimiterDecision RendererDiagnosticLimiter::admit_renderer_diagnostic(std::string_view surface, std::string_view kind,
                                                                     std::string_view fingerprint,
                                                                     std::uint64_t now_ms) {
    if (repetitions_.size() >= most_page_repetitions)
        std::erase_if(repetitions_, [&](const auto& entry) { return is_forgotten(entry.second, now_ms); });
    AcceptanceWindow& window = windows_[std::string(surface)][std::string(kind)];
    window.renew(now_ms);
    Repetition& known = repetitions_[{std::string(surface), std::string(kind), std::string(fingerprint)}];
    // Accepted at 10000, a repetition at 14999 is a duplicate and one at 15000 is not.
    const bool is_duplicate = known.accepted_at_ms != 0 && ms_since(known.accepted_at_ms, now_ms) < duplicate_ms;
    return decide(window, known, is_duplicate, most_of_pages, now_ms);
}

Json RendererDiagnosticLimiter::snapshot() const {
    Json surfaces = Json::object();
    for (const auto& [surface, kinds] : windows_) {
        AcceptanceWindow all;
        Json buckets = Json::object();
        for (const auto& [kind, window] : kinds) {
            // The surface shows the latest start among its kinds, but the sum of their counts,
            // although their windows may have started at different times.
            all.started_at_ms = std::max(all.started_at_ms, window.started_at_ms);
            all.accepted_in_window += window.accepted_in_window;
            all.accepted_total += window.accepted_total;
            all.rate_limited += window.rate_limited;
            all.duplicate_suppressed += window.duplicate_suppressed;
            buckets.set(kind, window.to_json());
        }
        surfaces.set(surface, all.to_json()).set("buckets", std::move(buckets));
    }
    return Json::object({{"schemaVersion", "renderer_diagnostic_limiter_v2"}, {"surfaces", std::move(surfaces)}});
}

// Leaves room for one more entry, so the map never grows beyond 128. If forgetting old entries
// isn't enough, the one accepted longest ago goes, even though its duplicates may then be accepted
// again.
void MayhemDiagnosticLogLimiter::prune(std::uint64_t now_ms) {
    if (repetitions_.size() < most_log_repetitions) return;
    std::erase_if(repetitions_, [&](const auto& entry) { return is_forgotten(entry.second, now_ms); });
    if (repetitions_.size() >= most_log_repetitions)
        repetitions_.erase(
            std::ranges::min_element(repetitions_, {}, [](const auto& entry) { return entry.second.accepted_at_ms; }));
}

LimiterDecision MayhemDiagnosticLogLimiter::admit_mayhem_diagnostic_log(std::string_view category,
                                                                        std::string_view fingerprint,
                                                                        std::uint64_t now_ms) {
    prune(now_ms);
    window_.renew(now_ms);
    Repetition& known = repetitions_[{std::string(category), std::string(fingerprint)}];
    // Other than for pages, the last moment still counts.
    const bool is_duplicate = known.accepted_at_ms != 0 && ms_since(known.accepted_at_ms, now_ms) <= duplicate_ms;
    return decide(window_, known, is_duplicate, most_log_lines, now_ms);
}

// Counts a line that the caller has held back itself. It neither renews the window nor uses up its
// limit, and the next accepted line with this fingerprint reports it. An entry made here has no
// accepted moment, so it is among the first to be pruned.
void MayhemDiagnosticLogLimiter::count_mayhem_log_suppression(std::string_view category, std::string_view fingerprint,
                                                              std::uint64_t now_ms) {
    prune(now_ms);
    ++repetitions_[{std::string(category), std::string(fingerprint)}].suppressed;
    ++window_.duplicate_suppressed;
}

Json MayhemDiagnosticLogLimiter::snapshot() const {
    Json state = window_.to_json();
    state.set("schemaVersion", "mayhem_diagnostic_log_limiter_v1");
    // Entries are removed only when the map is full, so this can include some that are older than
    // a minute.
    state.set("activeFingerprints", repetitions_.size());
    state.set("rateLimitPerWindow", most_log_lines);
    state.set("windowMs", window_ms);
    state.set("duplicateWindowMs", duplicate_ms);
    return state;
}

}
