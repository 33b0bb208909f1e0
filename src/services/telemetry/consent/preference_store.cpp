/*
 * Keeps one telemetry record for each signed-in player within a single settings value. Both ways
 * in check the user's key, find his record with `record_of` and apply `carry_over`;
 * `update_account_preference` then changes and stores it within one settings change, while
 * `read_consent` only reads. Stored data of the wrong shape is an error and isn't taken for an
 * empty record, so it is never overwritten by a fresh one.
 */
#include "services/telemetry/consent/preference_store.hpp"
#include "base/core/codecs.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view preferences_key = "gameTelemetry", calibration_key = "statusCalibration";

std::unexpected<Error> unreadable() { return fail(std::string(storage_failed)); }

// Who had switched calibration off before there was this choice meant this as well.
void carry_over(Consent& consent, const Json& calibration, std::string_view user) {
    // Only a stored false is carried over. A missing entry, or true, leaves the consent as it is.
    if (consent.enabled || calibration["accounts"][user]["enabled"].as_bool() != false) return;
    consent.enabled = false;
    consent.source = "settings";
}

// What is stored of the player; nothing yet for a new one
Result<const Json*> record_of(const Json* stored, std::string_view user) {
    // A null result is a success and means there is no record yet; an error means the stored shape
    // is wrong. The pointer leads into `stored`, which must outlive it.
    if (!stored) return nullptr;
    const Json* accounts = stored->find("accounts");
    if (!stored->is_object() || (accounts && !accounts->is_object())) return unreadable();
    return accounts ? accounts->find(user) : nullptr;
}

}

bool is_telemetry_user(std::string_view user) {
    constexpr std::size_t digest_length = 40;
    // The prefix has to be tested first, since `substr` throws when the text is shorter than the
    // prefix.
    return user.starts_with(settings::signed_in_scope) &&
           is_lower_hex(user.substr(settings::signed_in_scope.size()), digest_length);
}

Result<StoredPreference> update_account_preference(settings::Settings& settings, std::string_view user,
                                                   std::uint64_t now_ms,
                                                   const std::function<Result<>(AccountPreference&)>& change) {
    // A time of 0 is refused because it could become the install time, and 0 there counts as
    // unreadable below.
    if (!is_telemetry_user(user) || now_ms == 0) return fail(std::string(unavailable));
    StoredPreference result;
    const auto updated = settings.change_settings([&](settings::SettingsDocument& document) -> Result<> {
        const auto stored = document.read(preferences_key);
        const Json* before = TRY(record_of(stored ? &*stored : nullptr, user));
        const Json* first_seen = stored->find("installSeenAtMs");
        // The first call sets the install time and later ones keep it. A stored value that isn't a
        // number becomes 0 and fails below, so it isn't replaced with the present time.
        result.install_seen_at_ms = first_seen ? first_seen->as_u64().value_or(0) : now_ms;
        auto record = before ? AccountPreference::read(*before) : AccountPreference();
        if (result.install_seen_at_ms == 0 || !record) return unreadable();
        result.record = *std::move(record);
        // Done before the change, so that the change sees the older choice and can still override
        // it.
        carry_over(result.record.consent, document[calibration_key], user);
        // A failing change leaves here, before anything is set in the document.
        TRY(change(result.record));

        Json after = result.record.to_json();
        if (before && first_seen && *before == after) return {};
        // Starts from a copy of the whole value, so that the records of other accounts stay.
        Json changed = *stored;
        changed.set("installSeenAtMs", result.install_seen_at_ms);
        changed.member("accounts").set(user, std::move(after));
        document.set(preferences_key, std::move(changed));
        return {};
    });
    if (updated) return result;
    // Only an error with the cause `unavailable` comes through as it is; any other one, the
    // change's own included, becomes `storage_failed`.
    return updated.error().cause() == unavailable ? std::unexpected(updated.error()) : unreadable();
}

Result<Consent> read_consent(const settings::Settings& settings, std::string_view user) {
    if (!is_telemetry_user(user)) return fail(std::string(unavailable));
    const auto stored = settings.read_setting_value(preferences_key);
    const Json* record = TRY(record_of(stored ? &*stored : nullptr, user));
    auto consent = record ? Consent::read(*record) : Consent();
    if (!consent) return unreadable();
    // The older choice is applied to the result alone and not stored, so this happens at each
    // reading.
    carry_over(*consent, *settings.read_setting_value(calibration_key), user);
    return consent;
}

}
