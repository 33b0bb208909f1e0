/*
 * Answers whether telemetry may go on, by asking the settings, the session, the game phase and the
 * consent anew at each call; it keeps no state of its own. Work takes its session or scope at the
 * beginning and hands the scope back at later checks, so a change of user or token in between ends
 * it.
 */
#include "services/telemetry/consent/gates.hpp"
#include "base/core/text.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/recording/session/collection.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/account_scope.hpp"
#include "services/settings/release_channel.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/runtime_load_policy.hpp"
#include "services/telemetry/consent/preference_store.hpp"

namespace tarnivel::telemetry {

namespace {

bool may_go_on(const bridge::ServiceContext& context, const TelemetrySession& session) {
    return current_telemetry_session(context.settings) == session &&
           gameflow_phase_allows_telemetry(bridge::current_gameflow_phase(context.bridge)) &&
           player_allows_telemetry(context.settings, session.user);
}

}

std::string_view release_channel() {
    const std::string& channel = settings::ReleaseBuild::current().channel;
    // A build without a channel counts as stable, where telemetry needs an explicit yes; only the
    // beta takes part without one.
    return channel.empty() ? std::string_view("stable") : channel;
}

std::optional<TelemetrySession> current_telemetry_session(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value("authSession");
    TelemetrySession session{.user = settings::user_scope_key_for_identity(settings::session_identity(*stored)),
                             .token = std::string(settings::auth_session_token(*stored))};
    // The stored session must belong to the user whose settings are in use, or one player's
    // matches could go out under another's token.
    if (!is_telemetry_user(session.user) || session.user != settings::current_user_scope_key() || session.token.empty())
        return {};
    return session;
}

std::optional<TelemetryScope> telemetry_identity_scope(const settings::Settings& settings) {
    auto player = settings::current_account_scope(settings);
    if (!player) return {};
    return TelemetryScope{{std::move(player->user), std::move(player->token)}, std::move(player->account)};
}

// Lists what is allowed, so a phase that is neither named here nor part of the lobby is refused.
bool gameflow_phase_allows_telemetry(GamePhase phase) {
    return is_in_lobby(phase) || one_of(phase, {GamePhase::none, GamePhase::champ_select, GamePhase::end_of_game,
                                                GamePhase::waiting_for_stats});
}

bool player_allows_telemetry(const settings::Settings& settings, std::string_view user) {
    // Without a readable consent the answer is no, also in the beta.
    const auto consent = read_consent(settings, user);
    return consent && consent->allows_telemetry(release_channel()) && recording::recordings_feed_telemetry(settings);
}

bool telemetry_still_permitted(const bridge::ServiceContext& context, const TelemetryScope& begun_for) {
    return settings::current_account_key() == begun_for.account && may_go_on(context, begun_for.session);
}

bool telemetry_upload_allowed(const bridge::ServiceContext& context, const TelemetryScope& begun_for) {
    // Read once, so that both comparisons judge the same account even if it changes meanwhile.
    const std::string account = settings::current_account_key();
    return (account == begun_for.account || account == settings::unbound_account) &&
           may_go_on(context, begun_for.session);
}

// Leaves out the game phase on purpose: this is asked while a match runs, when
// gameflow_phase_allows_telemetry says no. Smooth mode stops the capture here, but not the sending
// of what was recorded before.
bool game_telemetry_capture_allowed(const settings::Settings& settings) {
    const auto player = telemetry_identity_scope(settings);
    return player && recording::telemetry_collection_allowed(settings) && !settings::smooth_mode_enabled(settings) &&
           player_allows_telemetry(settings, player->session.user);
}

}
