#include "coach/reminders/library/review_identity.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

bool is_game_id(std::string_view text) {
    constexpr std::uint64_t largest = (std::uint64_t(1) << 53) - 1;  // that a page can count
    const bool is_plain = !text.empty() && text.front() != '0' && std::ranges::all_of(text, is_ascii_digit);
    return is_plain && parse_u64(text).value_or(largest + 1) <= largest;
}

}

std::optional<ReviewIdentity> review_identity(const settings::Settings& settings) {
    const auto session = settings.read_setting_value("authSession");
    ReviewIdentity identity{settings::current_account_key(), settings::current_user_scope_key()};
    const bool is_signed_in =
        !settings::auth_session_token(*session).empty() &&
        identity.user_scope_key == settings::user_scope_key_for_identity(settings::session_identity(*session));
    const bool is_known = settings::is_known_player(identity.account_key, identity.user_scope_key);
    return is_signed_in && is_known ? std::optional(std::move(identity)) : std::nullopt;
}

Result<ReviewSource> reminder_review_source(const settings::Settings& settings, const Json& request,
                                            std::string_view rule_id) {
    const Json& source = request["reviewSource"];
    const auto user = source["username"].as_text();
    const std::string_view game_id = text_of(source["gameId"]);
    if (request["_clientDraft"].as_bool() != true || !user || !is_game_id(game_id) || rule_id.empty())
        return fail("invalid_review_reminder_source");
    const auto identity = review_identity(settings);
    if (!identity || source["accountKey"].as_text() != identity->account_key ||
        settings::user_scope_key_for_identity(*user) != identity->user_scope_key)
        return fail("review_source_identity_changed");
    return ReviewSource{std::string(rule_id), std::string(game_id), identity->account_key, identity->user_scope_key};
}

}
