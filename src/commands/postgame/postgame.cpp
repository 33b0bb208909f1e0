#include "commands/postgame/postgame.hpp"
#include "commands/postgame/popup/review_card.hpp"
#include "platform/web_view/application.hpp"
#include "services/telemetry/telemetry_runtimes.hpp"

namespace tarnivel::commands {

void retry_pending_debrief_after_auth(const bridge::ServiceContext& context) {
    telemetry::refresh_review_invites(context);
    if (auto* card = context.application.managed().find<ReviewCard>()) card->retry_after_sign_in();
}

}
