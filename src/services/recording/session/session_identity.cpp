/*
 * Compares two identities, each made of user scope, account and game, to decide whether something
 * observed belongs to a recording. A known difference gives a mismatch, while a missing piece
 * leaves the question undecided.
 */
#include "services/recording/session/session_identity.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/live_client/live_match_identity.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::recording {

IdentityMatch recording_identity_check(const SessionIdentity& session, const SessionIdentity& other) {
    const std::string_view account = trim(other.account);
    // An id missing on one side is no evidence of another game: 7 against nothing can still be
    // undecided, 7 against 8 is a mismatch.
    const auto own_game = positive(session.game_id), game = positive(other.game_id);
    const bool other_game = own_game && game && *own_game != *game;
    if (session.user_scope != other.user_scope || other_game) return IdentityMatch::mismatch;
    // Comes before the account comparison, so that an account not yet bound isn't taken for a
    // different one.
    if (account.empty() || account == settings::unbound_account) return IdentityMatch::undecided;
    if (session.account != account) return IdentityMatch::mismatch;
    return own_game && game ? IdentityMatch::matched : IdentityMatch::undecided;
}

SessionIdentity current_recording_identity(const bridge::BridgeState& bridge) {
    return {settings::current_user_scope_key(), settings::current_account_key(), bridge::current_game_id(bridge)};
}

SessionIdentity identity_of_snapshot(const live_client::LiveMatchIdentity& identity) {
    return {identity.user_scope, identity.account, json_i64_or_text(identity.game)};
}

}
