/*
 * Ties the shared session to the signed-in user and the client's running match. Access goes
 * through lock_reminder_session, which syncs the session under its lock before handing it out
 * still locked; the tick's notices are recorded that way too.
 */
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

bool reminder_runtime_active(const bridge::ServiceContext& context) {
    return settings::runtime_auth_token(context.settings) && !bridge::current_game_id_text(context.bridge).empty() &&
           is_playing(bridge::current_gameflow_phase(context.bridge));
}

LockedReminderSession lock_reminder_session(const bridge::ServiceContext& context) {
    auto session = context.application.managed().get<ReminderRuntime>().session.lock();
    // Asked for with the lock held, so that nobody who comes late brings an older match back.
    sync_reminder_session(*session, {.scope = settings::current_user_scope_key(),
                                     .game_id = bridge::current_game_id_text(context.bridge),
                                     .phase = bridge::current_gameflow_phase(context.bridge)});
    // Follows the sync, because a new session begins with an empty review that has no owner yet.
    bind_review_owner(*session, settings::current_account_key(), settings::current_user_scope_key());
    return session;
}

void record_session_notices(const bridge::ServiceContext& context, const std::vector<Json>& fired) {
    // Without notices the lock isn't taken at all; otherwise one lock covers the whole batch, so
    // all of it lands in the same session.
    if (fired.empty()) return;
    const auto session = lock_reminder_session(context);
    for (const Json& notice : fired) record_session_fire(*session, notice);
}

}
