/*
 * Makes the services that deal with finished matches and connects them with each other. The
 * reviews come first, then the card that shows them, then the voice, which asks the card whether
 * it is active for a game. Growth, training coverage and review invites take the same backend
 * service, the last two with a callback that loads a match by its id.
 */
#include "app/review_services.hpp"
#include "coach/voice/postgame_voice.hpp"
#include "commands/postgame/clips/scene_clips.hpp"
#include "commands/postgame/payload/payload_request.hpp"
#include "commands/postgame/popup/review_card.hpp"
#include "commands/program/window.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/lcu/client_link.hpp"
#include "services/match_history/match_detail.hpp"
#include "services/match_store/replay_retention.hpp"
#include "services/overlays/content/postgame_popup.hpp"
#include "services/telemetry/growth/growth_sync.hpp"
#include "services/telemetry/review_invites/review_invites.hpp"
#include "services/telemetry/training/training_coverage.hpp"

namespace tarnivel::app {

void connect_reviews(const bridge::ServiceContext& context, const commands::MainWindowControl& main_window) {
    auto& managed = context.application.managed();
    auto& service = managed.get<backend::Service>();
    // Managed before the card is made, because the card looks up Reviews in the next statement.
    managed.manage(std::make_shared<commands::Reviews>(context, service));
    managed.manage(std::make_shared<commands::ReviewCard>(context, service, managed.get<commands::Reviews>()));
    auto& card = managed.get<commands::ReviewCard>();
    managed.manage(std::make_shared<coach::PostgameVoice>(
        context, [&card](std::string_view account, std::int64_t game_id) { return card.is_active(account, game_id); }));
    managed.manage(std::make_shared<telemetry::GrowthSync>(context, service));
    managed.manage(std::make_shared<telemetry::TrainingCoverage>(
        context, service, [context](const Scope& scope, std::int64_t game_id) {
            return commands::load_postgame_payload(context, scope, Json::object({{"gameId", game_id}}));
        }));
    managed.manage(std::make_shared<telemetry::ReviewInvites>(
        context, service, [&managed](const Scope& scope, std::int64_t game_id) -> Result<Json> {
            // Looked up when an invite needs it, not while connecting: the program connects the
            // reviews before it first asks for the client link.
            auto& link = managed.get<lcu::ClientLink>();
            return TRY(match_history::fetch_match_detail(link, scope, game_id))
            .detail;
        }));
    // The replay sweep at startup runs in a task that starts after this function, so the listener
    // is in place by then.
    match_store::clips_cleaned_up().add(commands::forget_cleaned_clips);
    // Both callbacks keep references, so the card and `main_window` must last as long as the popup
    // uses them.
    overlays::set_postgame_popup({
        // It lies on top of all windows, so it steps aside while the main one asks whether to quit.
        .is_ready = [&card, &main_window](GamePhase phase) { return card.is_ready(phase) && !main_window.is_asking(); },
        .follow = [&card](GamePhase phase, bool is_allowed,
                          bool is_wanted) { card.follow(phase, is_allowed, is_wanted); },
    });
}

}
