/*
 * Keeps one challenge profile per user and account as an encoded blob in training_challenge_state.
 * Reading falls back to the database's copy when the blob can't be decoded. An update reads, lets
 * the caller compute and writes within one transaction, while a claim hands an old profile over
 * once and marks that in migration_journal.
 */
#include "services/match_store/training_profiles.hpp"
#include "base/core/clock.hpp"
#include "base/core/kept_file.hpp"
#include "base/core/text.hpp"
#include "services/match_store/match_data_hub.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::match_store {

namespace {

// The journal row under this id is what shows that the profile was given away; with another id it
// could be claimed again.
constexpr const char* claim = "legacy_training_profile_claim_v1";
// As it stands this fails on a row that exists already; store_profile adds the clause that
// overwrites it instead.
constexpr const char* insert_profile =
    "INSERT INTO training_challenge_state( scope_key, account_key, challenge_id, schema_version, updated_at, data_blob "
    ") VALUES (?1, ?2, '__profile__', 'training_challenge_profile_v1', ?3, ?4)";

constexpr const char* find_profile =
    "SELECT data_blob FROM training_challenge_state WHERE scope_key=?1 AND account_key=?2 AND "
    "challenge_id='__profile__'";

Result<std::optional<Json>> profile_in_copy(const std::string& user, const std::string& account) {
    Database copy = TRY(Database::open(copy_of(TRY(match_data_hub_path())), {.read_only = true}));
    return select_document(copy, find_profile, {user, account});
}

// In place of a damaged one, which would keep every later one from being saved, the copy's counts, or none.
Result<std::optional<Json>> select_profile(Database& database, std::string_view user_key,
                                           std::string_view account_key) {
    const std::string user(user_key), account(account_key);
    const SqlValue stored = TRY(database.value(find_profile, {user, account}));
    const auto* blob = std::get_if<Blob>(&stored);
    // No row gives a value that isn't a Blob, so a profile never saved is none and the copy isn't
    // consulted.
    if (!blob) return std::nullopt;
    if (auto profile = decode_blob(blob->bytes)) return *std::move(profile);
    // A copy that can't be opened or read counts as none too, so the caller can go on and save a
    // new profile.
    return profile_in_copy(user, account).value_or(std::nullopt);
}

Result<> store_profile(Database& database, std::string_view user, std::string_view account, const Json& profile) {
    TRY(upsert_account_row(database, account));
    TRY(database.run(std::string(insert_profile) +
                         " ON CONFLICT(scope_key, account_key, challenge_id) DO UPDATE SET "
                         "schema_version=excluded.schema_version, updated_at=excluded.updated_at, "
                         "data_blob=excluded.data_blob",
                     {std::string(user), std::string(account), system_clock().unix_ms(), encode_blob(profile)}));
    return {};
}

}

Result<std::optional<Json>> load_training_challenge_profile_row(std::string_view user_scope_key,
                                                                std::string_view account_key) {
    Database database = TRY(open_match_data_hub());
    return select_profile(database, user_scope_key, account_key);
}

Result<> update_training_challenge_profile(std::string_view user_scope_key, std::string_view account_key,
                                           const ProfileUpdate& next) {
    Database database = TRY(open_match_data_hub());
    return database.transaction([&]() -> Result<> {
        // If next fails, nothing is stored and its error is returned; if it gives none, the row
        // keeps its blob and its updated_at.
        const auto profile = TRY(next(TRY(select_profile(database, user_scope_key, account_key))));
        return profile ? store_profile(database, user_scope_key, account_key, *profile) : Result<>();
    });
}

Result<bool> claim_legacy_training_profile(std::string_view user_scope_key, std::string_view account_key,
                                           const Json& profile) {
    if (one_of(account_key, {legacy_unbound_account, settings::unbound_account})) return false;
    const std::string scope(user_scope_key), account(account_key);
    const std::string details = Json::object({{"accountKey", account}, {"scopeKey", scope}}).to_text();
    const Blob blob = encode_blob(profile);
    Database database = TRY(open_match_data_hub());
    bool claimed = false;
    TRY(database.transaction([&]() -> Result<> {
        const SqlValue before =
            TRY(database.value("SELECT status FROM migration_journal WHERE migration_id=?1", {claim}));
        // SqlValue() stands for no row. Any status found, not just 'completed', means that the
        // claim was made.
        if (before != SqlValue()) return {};
        TRY(upsert_account_row(database, account_key));
        const std::int64_t now = system_clock().unix_ms();
        // The profile and the journal row share the transaction: a failure of either leaves the
        // claim open for a later call.
        TRY(database.run(insert_profile, {scope, account, now, blob}));
        TRY(
            database.run("INSERT INTO migration_journal( migration_id, status, started_at, completed_at, "
                         "imported_count, skipped_count, error_count, details_json ) VALUES (?1, 'completed', ?2, ?2, "
                         "1, 0, 0, ?3)",
                         {claim, now, details}));
        // The early return above also succeeds, so this flag is what tells the two outcomes apart.
        claimed = true;
        return {};
    }));
    return claimed;
}

}
