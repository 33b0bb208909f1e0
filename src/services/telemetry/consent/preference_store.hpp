#pragma once
#include <functional>
#include "services/settings/settings.hpp"
#include "services/telemetry/consent/account_preference.hpp"

// Where the word of each signed-in player on telemetry is kept: `gameTelemetry` of the settings, by his scope key.
namespace tarnivel::telemetry {

bool is_telemetry_user(std::string_view user);  // "tarnivel:" and 40 digits: nobody else has such a record

struct StoredPreference {
    AccountPreference record;
    std::uint64_t install_seen_at_ms = 0;  // no match from before counts, until the player chooses
};

// Changes the record, or only reads it, as one step that nobody else comes between. What isn't changed isn't written,
// but for the time of the very first call. Fails with the change's own error, `unavailable` or `storage_failed`.
Result<StoredPreference> update_account_preference(
    settings::Settings& settings, std::string_view user, std::uint64_t now_ms,
    const std::function<Result<>(AccountPreference&)>& change = [](AccountPreference&) { return Result<>(); });

// His word alone, without waiting for who writes settings. Never writes.
Result<Consent> read_consent(const settings::Settings& settings, std::string_view user);

}
