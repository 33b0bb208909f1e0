#include "services/lcu/connection_timeline.hpp"
#include <array>
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "platform/net/http.hpp"
#include "services/lcu/client_http.hpp"

namespace tarnivel::lcu {

namespace {

constexpr std::size_t kept_entries = 32;
constexpr std::uint64_t release_window_ms = 60'000;
constexpr int releases_in_window = 12;

std::string_view outcome_text(ProbeOutcome code) {
    constexpr std::array<std::string_view, 11> texts{"credentials_unavailable",
                                                     "summoner_ready",
                                                     "summoner_identity_missing",
                                                     "http_unauthorized",
                                                     "http_forbidden",
                                                     "summoner_not_ready",
                                                     "http_timeout",
                                                     "http_connect_failed",
                                                     "http_status_error",
                                                     "http_decode_failed",
                                                     "http_request_failed"};
    return texts[static_cast<std::size_t>(code)];
}

ProbeOutcome failed_probe(const Error& error) {
    using enum ProbeOutcome;
    if (const auto status = status_of(error)) switch (*status) {
            case 401:
                return http_unauthorized;
            case 403:
                return http_forbidden;
            case 404:
                return summoner_not_ready;
            default:
                return http_status_error;
        }
    if (error.cause() == http_failure::timeout) return http_timeout;
    if (error.cause() == http_failure::connect) return http_connect_failed;
    if (error.cause() == http_failure::decode) return http_decode_failed;
    return http_request_failed;
}

}

bool summoner_has_puuid(const Json& summoner) { return !trim(summoner["puuid"].as_text().value_or("")).empty(); }

LcuConnectionObservation classify_connection_probe(const std::optional<Result<Json>>& probe,
                                                   const Json& cached_summoner) {
    LcuConnectionObservation seen{.credentials_available = probe.has_value(),
                                  .cached_identity_available = summoner_has_puuid(cached_summoner)};
    if (!probe) return seen;
    if (*probe) {
        seen.fresh_identity_available = summoner_has_puuid(**probe);
        seen.code =
            seen.fresh_identity_available ? ProbeOutcome::summoner_ready : ProbeOutcome::summoner_identity_missing;
    } else {
        seen.http_status = status_of(probe->error());
        seen.code = failed_probe(probe->error());
    }
    return seen;
}

Json LcuConnectionTimeline::Entry::to_json() const {
    return Json::object({
        {"code", outcome_text(observation.code)},
        {"httpStatus", observation.http_status},
        {"credentialsAvailable", observation.credentials_available},
        {"freshIdentityAvailable", observation.fresh_identity_available},
        {"cachedIdentityAvailable", observation.cached_identity_available},
        {"firstProbeSeq", first_probe_seq},
        {"lastProbeSeq", last_probe_seq},
        {"firstOccurredAtUnixMs", first_occurred_at_unix_ms},
        {"occurredAtUnixMs", occurred_at_unix_ms},
        {"durationMs", duration_ms},
        {"repeatCount", repeat_count},
    });
}

bool LcuConnectionTimeline::ReleaseLimiter::releases_entry(bool repeated, std::uint64_t now) {
    if (repeated && last_release_ms && !has_passed(*last_release_ms, now, release_window_ms)) {
        ++duplicate_suppressed;
        return false;
    }
    if (has_passed(window_start_ms, now, release_window_ms)) {
        window_start_ms = now;
        releases = 0;
    }
    if (releases >= releases_in_window) {
        ++rate_limited;
        return false;
    }
    ++releases;
    last_release_ms = now;
    return true;
}

bool LcuConnectionTimeline::State::add(const Entry& entry) {
    if (!recent.empty() && recent.back().observation == entry.observation) {
        Entry& last = recent.back();
        last.last_probe_seq = entry.last_probe_seq;
        last.occurred_at_unix_ms = entry.occurred_at_unix_ms;
        last.duration_ms = entry.duration_ms;
        ++last.repeat_count;
        return true;
    }
    if (recent.size() == kept_entries) {
        recent.pop_front();
        ++evicted_events;
    }
    recent.push_back(entry);
    return false;
}

std::uint64_t LcuConnectionTimeline::begin_connection_probe(bool credentials_available,
                                                            std::uint64_t started_at_unix_ms) {
    auto state = state_.lock();
    state->in_flight = InFlight{started_at_unix_ms, credentials_available};
    return ++state->probe_count;
}

std::optional<Json> LcuConnectionTimeline::finish_connection_probe(std::uint64_t probe_seq,
                                                                   const LcuConnectionObservation& observation,
                                                                   std::uint64_t occurred_at_unix_ms,
                                                                   std::uint64_t duration_ms) {
    auto state = state_.lock();
    if (probe_seq != state->probe_count || !state->in_flight) return {};
    state->in_flight.reset();

    const bool repeated = state->add({.observation = observation,
                                      .first_probe_seq = probe_seq,
                                      .last_probe_seq = probe_seq,
                                      .first_occurred_at_unix_ms = occurred_at_unix_ms,
                                      .occurred_at_unix_ms = occurred_at_unix_ms,
                                      .duration_ms = duration_ms});
    const Entry& entry = state->recent.back();
    (observation.fresh_identity_available ? state->last_success : state->last_failure) = entry;
    if (!state->limiter.releases_entry(repeated, occurred_at_unix_ms)) return {};
    return entry.to_json();
}

Json LcuConnectionTimeline::snapshot() const {
    auto state = state_.lock();
    auto told = [](const std::optional<Entry>& entry) { return entry ? entry->to_json() : Json(); };
    Json in_flight;
    if (state->in_flight)
        in_flight = Json::object({{"probeSeq", state->probe_count},
                                  {"startedAtUnixMs", state->in_flight->started_at_unix_ms},
                                  {"stage", state->in_flight->credentials_available ? "current_summoner" : "discovery"},
                                  {"credentialsAvailable", state->in_flight->credentials_available}});
    Json recent = Json::array();
    for (const Entry& entry : state->recent) recent.push(entry.to_json());
    return Json::object({
        {"schemaVersion", "lcu_connection_diagnostic_timeline_v1"},
        {"probeCount", state->probe_count},
        {"inFlight", std::move(in_flight)},
        {"lastObservation", state->recent.empty() ? Json() : state->recent.back().to_json()},
        {"lastFailure", told(state->last_failure)},
        {"lastSuccess", told(state->last_success)},
        {"recent", std::move(recent)},
        {"evictedEvents", state->evicted_events},
        {"releaseLogLimiter", Json::object({{"duplicateSuppressed", state->limiter.duplicate_suppressed},
                                            {"rateLimited", state->limiter.rate_limited}})},
    });
}

bool LcuConnectionTimeline::fresh_identity() const {
    auto state = state_.lock();
    return !state->recent.empty() && state->recent.back().observation.fresh_identity_available;
}

}
