/*
 * Decides who owns a review and whether a rule may name it as its source. The request's form is
 * checked first, then its user and account against the current identity; the source returned
 * carries the current keys.
 */
#include "coach/reminders/library/review_identity.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/account_scope.hpp"

namespace tarnivel::coach {

namespace {

bool is_game_id(std::string_view text) {
    // Equals 9007199254740991. One more is refused, as is a number that can't be parsed, which is
    // replaced by largest + 1. Leading zeros are refused too, so each id has one spelling.
    constexpr std::uint64_t largest = (std::uint64_t(1) << 53) - 1;  // that a page can count
    const bool is_plain = !text.empty() && text.front() != '0' && std::ranges::all_of(text, is_ascii_digit);
    return is_plain && parse_u64(text).value_or(largest + 1) <= largest;
}

}

std::optional<ReviewIdentity> review_identity(const settings::Settings& settings) {
    auto scope = settings::current_account_scope(settings);
    if (!scope) return {};
    return ReviewIdentity{std::move(scope->account), std::move(scope->user)};
}

Result<ReviewSource> reminder_review_source(const settings::Settings& settings, const Json& request,
                                            std::string_view rule_id) {
    const Json& source = request["reviewSource"];
    const auto user = source["username"].as_text();
    const std::string_view game_id = text_of(source["gameId"]);
    if (request["_clientDraft"].as_bool() != true || !user || !is_game_id(game_id) || rule_id.empty())
        return fail("invalid_review_reminder_source");
    const auto identity = review_identity(settings);
    // The page sends a user name, which must be turned into a scope key before it can be compared.
    if (!identity || source["accountKey"].as_text() != identity->account_key ||
        settings::user_scope_key_for_identity(*user) != identity->user_scope_key)
        return fail("review_source_identity_changed");
    return ReviewSource{std::string(rule_id), std::string(game_id), identity->account_key, identity->user_scope_key};
}

}
