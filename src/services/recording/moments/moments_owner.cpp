/*
 * Settles whose moments are meant, whether that owner has agreed, and whether clips may be made
 * now. Account and user become one digest, which names the owner in settings, folders and
 * requests, so the key itself shows neither.
 */
#include "services/recording/moments/moments_owner.hpp"
#include "base/core/hashing.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/session/recorder.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::recording {

std::optional<std::string> moments_owner_key(const settings::Settings& settings) {
    const std::string account = settings::current_account_key(), user = settings::current_user_scope_key();
    // Without a valid login and a known player there is no owner, and what depends on one is
    // refused.
    if (!settings::is_runtime_authenticated(settings) || !settings::is_known_player(account, user)) return {};
    return moments_owner_digest(account, user);
}

std::string moments_owner_digest(std::string_view account, std::string_view user_scope) {
    // Changing this text changes every digest, and stored folders and consents would no longer be
    // found.
    return sha256_hex(fmt::format("reminder-moments-v1/{}/{}", account, user_scope));
}

MomentsConsent moments_consent_since(const settings::Settings& settings, std::string_view owner) {
    const auto stored = settings.read_setting_value(moments_consent_setting(owner));
    // A missing setting, or one that isn't a number, counts as 0 and so as no consent.
    const std::uint64_t since = stored->as_u64().value_or(0);
    return {since > 0, since};
}

std::string moments_consent_setting(std::string_view owner) {
    return fmt::format("reminderMomentsWithTracksSince_{}", owner);
}
std::string moments_intro_setting(std::string_view owner) { return fmt::format("reminderMomentIntro_{}", owner); }

bool moment_export_allowed(const Recorder& recorder, std::string_view owner) {
    // With nobody logged in the key is empty and equals no owner, so the answer is false.
    return !recorder.ending && !recorder.has_session() && !is_playing(recorder.phase()) &&
           moments_owner_key(recorder.context.settings) == owner;
}

}
