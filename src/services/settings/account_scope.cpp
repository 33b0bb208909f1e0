#include "services/settings/account_scope.hpp"
#include "base/core/text.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::settings {

std::optional<AccountScope> current_account_scope(const Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    AccountScope scope{current_user_scope_key(), current_account_key(), std::string(auth_session_token(*session))};
    const bool is_signed_in =
        !scope.token.empty() && scope.user == user_scope_key_for_identity(session_identity(*session));
    const bool is_sure =
        is_signed_in && is_known_player(scope.account, scope.user) && !trim(puuid_of_account(scope.account)).empty();
    return is_sure ? std::optional(std::move(scope)) : std::nullopt;
}

}
