/*
 * Settles whose matches may be read by joining three things: the account that is playing, the
 * sign-in token and the user scope. The factories give a value only when all they need is there,
 * and otherwise nothing or an error code. Such a value is a snapshot: slow work keeps it and later
 * compares it with a fresh reading through `is_current`.
 */
#include "commands/postgame/review_access.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/match_history/current_player.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

bool is_bound(std::string_view account) {
    // A key may differ from the unbound one and still yield no puuid; `is_for` would then compare
    // with an empty text.
    return account != settings::unbound_account && !settings::puuid_of_account(account).empty();
}

}

std::string review_account(const bridge::ServiceContext& context) {
    const std::string puuid = match_history::resolve_current_puuid(context.bridge);
    return puuid.empty() ? std::string(settings::unbound_account) : settings::account_key_for_puuid(puuid);
}

std::string review_account(const bridge::ServiceContext& context, std::string_view begun_for) {
    std::string account = review_account(context);
    // With a client connected but no player named yet, the work keeps its account. With no client
    // and no known player the unbound key stands, so `is_current` turns false.
    const bool is_unnamed = account == settings::unbound_account && bridge::current_lcu_connection(context.bridge);
    return is_unnamed ? std::string(begun_for) : account;
}

bool is_current_account_key(const bridge::ServiceContext& context, std::string_view account) {
    if (account.empty() || account == settings::unbound_account) return false;
    const std::string bound = settings::current_account_key();
    // A bound account decides alone: if B is bound, A is refused whatever `review_account` says.
    // With none bound, a connected client means no, and otherwise the account must be the one
    // found without a client.
    if (bound != settings::unbound_account) return account == bound;
    return !bridge::current_lcu_connection(context.bridge) && account == review_account(context);
}

std::optional<ReviewRequestContext> ReviewRequestContext::make(std::string account, std::int64_t game_id,
                                                               std::string token) {
    if (!is_bound(account) || game_id < 1 || token.empty()) return {};
    return ReviewRequestContext(std::move(account), game_id, std::move(token));
}

bool ReviewRequestContext::is_for(std::int64_t game_id, std::string_view puuid) const {
    return game_id == game_id_ && puuid == settings::puuid_of_account(account_);
}

bool ReviewRequestContext::is_current(const bridge::ServiceContext& context) const {
    // Somebody who has signed out reads as "", which can't equal `token_`, because `make` refuses
    // an empty token.
    return account_ == review_account(context, account_) &&
           token_ == settings::runtime_auth_token(context.settings).value_or("");
}

bool ReviewAccess::is_current(const bridge::ServiceContext& now) const {
    return context.is_current(now) && settings::current_user_scope_key() == user_scope;
}

Result<ReviewAccess> review_access_for_game(const bridge::ServiceContext& context, std::int64_t game_id) {
    auto request = ReviewRequestContext::make(review_account(context), game_id,
                                              settings::runtime_auth_token(context.settings).value_or(""));
    // `make` has refused an unbound account, a game below 1 and a missing token; the second test
    // adds that the account is the current one. Both end in the same code.
    if (!request || !is_current_account_key(context, request->account())) return fail("auth_required");
    return ReviewAccess{*std::move(request), settings::current_user_scope_key()};
}

Result<ReviewScope> review_scope_for_current_account(const bridge::ServiceContext& context) {
    if (!settings::is_runtime_authenticated(context.settings)) return fail("auth_required");
    std::string account = review_account(context);
    if (!is_current_account_key(context, account)) return fail("review_account_binding_changed");
    return ReviewScope{std::move(account), settings::current_user_scope_key()};
}

Result<ReviewScope> authorize_review_research(const bridge::ServiceContext& context,
                                              const recording::ResearchRequest& request) {
    ReviewScope scope = TRY(review_scope_for_current_account(context));
    if (request.account != scope.account) return fail("review_account_binding_changed");
    return scope;
}

}
