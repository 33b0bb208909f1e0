#pragma once
#include <filesystem>
#include <memory>
#include <string>
#include "base/core/log_throttle.hpp"
#include "platform/net/http.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/settings/settings.hpp"

// The one way in which the program reads the running game. Several parts ask within the same second; they share one
// fetch.
namespace tarnivel::live_client {

struct LiveClientSnapshot {
    Json document;  // "allgamedata", with the member activePlayerAbilities where the game gave it
    bool active_player_abilities_merged = false;
    std::uint64_t request_started_at_ms = 0;
    std::uint64_t received_at_ms = 0;
    std::uint64_t request_finished_at_ms = 0;
    std::uint64_t request_started_monotonic_ms = 0;  // by the clock that a video's pictures are timed with
    std::uint64_t request_finished_monotonic_ms = 0;
    LiveMatchIdentity identity;
};
using SharedSnapshot = std::shared_ptr<const LiveClientSnapshot>;
inline std::shared_ptr<const Json> document_of(const SharedSnapshot& snapshot) {
    return {snapshot, &snapshot->document};
}

class LiveClientPoll {
public:
    LiveClientPoll(HttpClient& http, bridge::BridgeState& bridge, const settings::Settings& settings,
                   std::string base = "https://127.0.0.1:2999")
        : http_(http), bridge_(bridge), settings_(settings), base_(std::move(base)) {}

    // A reading that isn't older than that. Fails with the request's text, "response missing gameData object" or
    // "liveclient snapshot identity changed".
    Result<SharedSnapshot> fetch_live_client_snapshot(const Scope& scope, Duration oldest = 1s);

private:
    struct Entry {
        Result<SharedSnapshot> result;
        TimePoint completed;
        LiveMatchIdentity identity;
    };
    struct Authority {
        std::filesystem::path file;
        std::filesystem::file_time_type written_at;
        CertificateRule rule;
    };
    Result<CertificateRule> current_certificates(TimePoint now);  // a named file is read again when it has changed
    Result<SharedSnapshot> fetch(const Scope& scope, const LiveMatchIdentity& identity);
    Result<Json> fetch_document(const Scope& scope, std::string_view name, const CertificateRule& certificates);
    LiveMatchIdentity identity_now() const;

    HttpClient& http_;
    bridge::BridgeState& bridge_;
    const settings::Settings& settings_;
    const std::string base_;
    Semaphore turn_{1};  // held across the requests: whoever comes meanwhile takes their result
    std::optional<Entry> last_;
    std::optional<Authority> authority_;
    MinuteLogGate unreadable_authority_;
};

}
