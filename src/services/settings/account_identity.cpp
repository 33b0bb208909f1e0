#include "services/settings/account_identity.hpp"
#include <shared_mutex>
#include "base/core/hashing.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/text.hpp"

namespace tarnivel::settings {

namespace {

constexpr char separator = '\x1f';
constexpr std::string_view account_prefix = "riot:";

// Read often and from many threads, written rarely.
class SharedText {
public:
    explicit SharedText(std::string_view value) : value_(value) {}
    std::string get() const {
        std::shared_lock lock(mutex_);
        return value_;
    }
    void set(std::string value) {
        std::unique_lock lock(mutex_);
        value_ = std::move(value);
    }

private:
    mutable std::shared_mutex mutex_;
    std::string value_;
};

SharedText& account_key() {
    static SharedText key(unbound_account);
    return key;
}
SharedText& scope_key() {
    static SharedText key(guest_scope);
    return key;
}

std::atomic<std::uint64_t> binding_generation = 0;

void change(SharedText& key, std::string value) {
    IdentityChange change;
    if (key.get() == value) return;
    change.announce();
    key.set(std::move(value));
}

std::atomic<IdentityChangeGuard*> change_guard = nullptr;

}

void set_identity_change_guard(IdentityChangeGuard* guard) { change_guard = guard; }

IdentityChange::IdentityChange() : guard_(change_guard) {
    if (guard_) held_ = guard_->hold();
}

void IdentityChange::announce() {
    if (guard_) guard_->identity_changes();
    ++binding_generation;
}

std::uint64_t account_binding_generation() { return binding_generation; }
bool is_known_player(std::string_view account_key, std::string_view user_scope_key) {
    return account_key.starts_with("riot:") && account_key != unbound_account &&
           user_scope_key.starts_with(signed_in_scope);
}

std::string current_account_key() { return account_key().get(); }
std::string current_user_scope_key() { return scope_key().get(); }
std::string current_scope_account_key() { return current_user_scope_key() + separator + current_account_key(); }

void set_current_account_puuid(std::string_view puuid) { change(account_key(), account_key_for_puuid(puuid)); }

void set_current_user_scope(std::string_view identity) { change(scope_key(), user_scope_key_for_identity(identity)); }

std::string account_key_for_puuid(std::string_view puuid) {
    puuid = trim(puuid);
    return puuid.empty() ? std::string(unbound_account) : fmt::format("{}{}", account_prefix, puuid);
}

std::string_view puuid_of_account(std::string_view key) {
    return key.starts_with(account_prefix) ? key.substr(account_prefix.size()) : std::string_view();
}

std::string user_scope_key_for_identity(std::string_view identity) {
    const std::string normalised = to_lower(trim(identity));
    return normalised.empty() ? std::string(guest_scope) : std::string(signed_in_scope) + sha1_hex(normalised);
}

std::string account_scope_hash(std::string_view scope, std::string_view account) {
    return sha256_hex(fmt::format("{}{}{}", scope, separator, account));
}

Result<MatchKey> read_match_key(const Json& record) {
    RecordReader read(record, RecordReader::Form::object_or_array);
    MatchKey key;
    key.user = read.text("user");
    key.account = read.text("account");
    key.game_id = read.i64("game_id");
    TRY(read.result());
    return key;
}

std::string session_identity(const Json& session) {
    const Json& identity = session.contains("user") ? session["user"] : session["username"];
    return std::string(identity.as_text().value_or(""));
}

void restore_user_scope_from_settings(const Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    set_current_user_scope(session_identity(*session));
}

}
