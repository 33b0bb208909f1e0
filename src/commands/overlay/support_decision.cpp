/*
 * Reports that a support has viewed a decision. The handler gathers the running game and the
 * current account, has the live support pilot turn the payload into an event, and posts that event
 * with the runtime's token. Each thing that can be lacking ends the command with its own error
 * code.
 */
#include "commands/overlay/support_decision.hpp"
#include "coach/advice/support_pilot_events.hpp"
#include "coach/runtime/coach_runtime.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::commands {

namespace {

Result<Json> report_decision_viewed(const bridge::ServiceContext& context, CommandCall& call) {
    auto* coach = context.application.managed().find<coach::CoachRuntime>();
    if (!coach) return fail("coach_runtime_unavailable");
    const auto game_id = bridge::current_game_id(context.bridge);
    if (!game_id) return fail("support_pilot_game_unavailable");
    const std::string account = settings::current_account_key();
    // The lock on the live state lasts until the end of this statement. The post below goes over
    // the network and must not hold it.
    const auto event = coach::record_support_decision_event(coach->live.lock()->support_pilot, call["payload"],
                                                            std::to_string(*game_id), account);
    // No event means that the pilot didn't accept the payload for this game and account, and
    // nothing is posted.
    if (!event) return fail("support_pilot_view_binding_mismatch");

    const auto token = settings::runtime_auth_token(context.settings);
    if (!token) return fail("support_pilot_auth_required");
    TRY(coach::post_support_pilot_event(coach->services, call.scope, *token, *event));
    return Json::object({{"ok", true}});
}

}

void add_support_decision_command(CommandRegistry& registry, const bridge::ServiceContext& context) {
    registry.add("coach_support_decision_viewed",
                 [context](CommandCall& call) { return report_decision_viewed(context, call); });
}

}
