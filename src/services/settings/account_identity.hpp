#pragma once
#include <compare>
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include "services/settings/settings.hpp"

// Whose records are written: the League account whose client is connected, and the person who is signed in. Both names
// are part of every stored key.
namespace tarnivel::settings {

inline constexpr std::string_view unbound_account = "riot:unbound";
inline constexpr std::string_view guest_scope = "guest:local";
inline constexpr std::string_view signed_in_scope = "tarnivel:";  // begins the scope of everybody who is signed in

// Whether these name a real account of somebody who is signed in
bool is_known_player(std::string_view account_key, std::string_view user_scope_key);

std::string current_account_key();     // "riot:" and the player's puuid
std::string current_user_scope_key();  // "tarnivel:" and a digest of the sign-in identity
std::string current_scope_account_key();
std::uint64_t account_binding_generation();  // grows with every change of either, and with every new game

void set_current_account_puuid(std::string_view puuid);  // empty: no account
void set_current_user_scope(std::string_view identity);  // empty: nobody is signed in

std::string account_key_for_puuid(std::string_view puuid);
std::string_view puuid_of_account(std::string_view account_key);  // empty for keys of another form

std::string user_scope_key_for_identity(std::string_view identity);
std::string account_scope_hash(std::string_view scope_key, std::string_view account_key);

// One match of one account of one user; read from an object, or from an array of the three in this order. Who reads it
// from a file has the parser refuse equal keys.
struct MatchKey {
    std::string user;
    std::string account;
    std::int64_t game_id = 0;
    auto operator<=>(const MatchKey&) const = default;
};
Result<MatchKey> read_match_key(const Json& record);

std::string session_identity(const Json& session);  // of a sign-in session: its user, else its user name
void restore_user_scope_from_settings(const Settings& settings);

// Implemented by the recorder, so that no recording mixes two players or two games: what changes becomes visible only
// while its lock is held, and after it has let go of the old.
class IdentityChangeGuard {
public:
    virtual ~IdentityChangeGuard() = default;
    virtual std::shared_ptr<void> hold() = 0;  // locked until the result goes away
    virtual void identity_changes() = 0;       // with the lock held
};
void set_identity_change_guard(IdentityChangeGuard* guard);  // by set-up, before anything changes

// One such change: holds the guard's lock, if there is one, from here to the end of the block.
class IdentityChange {
public:
    IdentityChange();
    void announce();  // before the new identity is stored, when it differs from the old one

private:
    IdentityChangeGuard* guard_;
    std::shared_ptr<void> held_;
};

}
