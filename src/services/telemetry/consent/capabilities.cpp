/*
 * Compares the service's answer with the schema, policy and channel that this program packs for,
 * and takes from it the limits and optional sections. Beside that it keeps one grant in the shared
 * bridge state: a new one replaces the last, whoever it was for.
 */
#include "services/telemetry/consent/capabilities.hpp"
#include <algorithm>

namespace tarnivel::telemetry {

std::string_view consent_version(std::string_view channel) {
    if (channel == "beta") return "game_telemetry_beta_default_v3";
    return channel == "stable" ? "game_telemetry_opt_in_v3" : "";
}

std::optional<Capabilities> Capabilities::read(const Json& document, std::string_view channel) {
    // An epoch has to stay below 2^53 - 1, up to which JSON readers that use doubles keep whole
    // numbers exact.
    constexpr std::uint64_t epochs_end = (1ull << 53) - 1, usual_bytes = 8 << 20, most_bytes = 128 << 20;
    const auto epoch = document["upload_epoch"].as_u64();
    const std::string_view consent = consent_version(channel);
    if (consent.empty() || document["available"].as_bool() != true ||
        document["schema_version"].as_text() != bundle_schema || document["policy_version"].as_text() != consent ||
        document["channel"].as_text() != channel || !epoch || *epoch >= epochs_end)
        return {};
    // A missing size or 0 means the usual 8 MiB, and an answer of 200 MiB is cut to 128 MiB.
    const std::uint64_t bytes = document["max_compressed_bytes"].as_u64().value_or(0);
    const auto takes = [&](const char* section) { return document[section].as_i64() == 1; };
    return Capabilities{.upload_epoch = *epoch,
                        .max_compressed_bytes = bytes == 0 ? usual_bytes : std::min(bytes, most_bytes),
                        .oversized_observation = document["oversized_observation"].as_bool() == true,
                        .sections = {.minimap_candidates = takes("minimap_candidates_version"),
                                     .minimap_track = takes("minimap_track_version"),
                                     .official_truth = takes("official_truth_version"),
                                     .review_starts = takes("review_starts_version")}};
}

void record_capability_grant(bridge::BridgeState& state, const TelemetrySession& session, std::uint64_t now_ms) {
    constexpr std::uint64_t day_ms = 86'400'000;
    *state.area<CapabilityGrant>().lock() = {session, now_ms + day_ms};
}

// Compares the user alone, so a grant goes even if his token has changed since; another user's
// stays. The lock is held from the comparison to the reset, so no newer grant can slip in between.
void withdraw_capability_grant(bridge::BridgeState& state, const TelemetrySession& session) {
    const auto grant = state.area<CapabilityGrant>().lock();
    if (grant->session.user == session.user) *grant = {};
}

bool has_capability_grant(const bridge::BridgeState& state, const TelemetrySession& session, std::uint64_t now_ms) {
    const auto grant = state.area<CapabilityGrant>().lock();
    return grant->session == session && now_ms <= grant->expires_at_ms;
}

}
