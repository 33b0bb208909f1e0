#pragma once
#include "services/updates/offered_update.hpp"
#include "services/updates/pending_update.hpp"
#include "services/updates/until_match.hpp"
#include "services/updates/update_host.hpp"
#include "services/updates/update_journal.hpp"

namespace tarnivel::updates {

inline constexpr std::string_view not_prepared = "updater_prepare_failed";  // downloaded, but it couldn't be stored

// Fetches a new installer, proves it and stages it: by a small patch of the last one where that is possible, else
// whole.
class UpdateDownload {
public:
    struct Parts {
        HttpClient& http;
        TaskPool& tasks;
        UpdateHost& host;
        UpdateJournal& journal;
        const PendingUpdate& pending;
    };
    explicit UpdateDownload(const Parts& parts) : parts_(parts) {}

    // The verified installer's bytes. Fails with "update_deferred_during_match" as soon as a match begins.
    Result<std::string> run(const Scope& scope, const OfferedUpdate& update, const UpdaterConfig& config) const;

    // While the program starts: tries three times, and then as often as the player wants.
    Result<std::string> run_with_attempts(const Scope& scope, const OfferedUpdate& update,
                                          const UpdaterConfig& config) const;

private:
    struct Progress;
    Result<std::string> fetch(const Scope& scope, const OfferedUpdate& update, const UpdaterConfig& config) const;
    Result<std::optional<std::string>> fetch_by_patch(const Scope& scope, const OfferedUpdate& update,
                                                      const UpdaterConfig& config) const;
    Result<std::string> fetch_whole(const Scope& scope, const OfferedUpdate& update, const UpdaterConfig& config) const;
    Result<std::string> receive(const Scope& scope, HttpRequest request, std::uint64_t most_bytes,
                                Progress& progress) const;

    const Parts parts_;
};

}
