/*
 * After a sign-in, prompts the managed review invites and then the review card to go on, skipping
 * whichever of the two isn't there.
 */
#include "commands/postgame/postgame.hpp"
#include "commands/postgame/popup/review_card.hpp"
#include "platform/web_view/application.hpp"
#include "services/telemetry/review_invites/review_invites.hpp"

namespace tarnivel::commands {

void retry_pending_debrief_after_auth(const bridge::ServiceContext& context) {
    auto& managed = context.application.managed();
    if (auto* invites = managed.find<telemetry::ReviewInvites>()) invites->check_next();
    if (auto* card = managed.find<ReviewCard>()) card->retry_after_sign_in();
}

}
