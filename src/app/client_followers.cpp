#include "app/client_followers.hpp"
#include "coach/context/realtime_coach_trace.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/companion/window_shell.hpp"
#include "services/lcu/client_link.hpp"
#include "services/mayhem/fullscreen_notice.hpp"
#include "services/telemetry/telemetry_runtimes.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::app {

namespace {

// Beside the others that hear of a phase: a microphone may be opening at that moment, which takes as long as it takes.
void follow_with_voice(const bridge::ServiceContext& context) {
    context.tasks.start("game voice", [context](const Scope&) {
        auto& voice = context.application.managed().get<voice::VoiceInput>();
        voice.game.sync_game_voice_with_phase(bridge::current_gameflow_phase(context.bridge));
    });
}

bool belongs_to_match(std::string_view phase) { return phase == "ChampSelect" || bridge::is_game_running_phase(phase); }

}

void connect_client_followers(const bridge::ServiceContext& context) {
    lcu::ClientObservers& client = context.application.managed().get<lcu::ClientLink>().observers;
    client.connected.add([context](bool connected) { companion::show_game_connection(context, connected); });
    client.account_bound.add([context](const Json&) { telemetry::refresh_review_invites(context); });
    client.phase_changing.add([context](const lcu::PhaseChange& change) {
        telemetry::note_growth_phase(context, change.old_phase, change.phase);
        if (belongs_to_match(change.phase) && !belongs_to_match(change.old_phase))
            context.application.managed().get<backend::Service>().start_afresh();
    });
    client.phase_reported.add([context](const lcu::PhaseReport& report) {
        mayhem::release_fullscreen_notice(context, report);
        companion::show_game_phase(context, report.effective_phase, report.in_game);
        follow_with_voice(context);
        telemetry::observe_training_coverage(context, report.phase);
        telemetry::schedule_growth_sync(context);
    });
    client.phase_announced.add(
        [context](const std::string& phase) { telemetry::queue_invite_match_report(context, phase); });
    client.session_reported.add([context](const Json& session) {
        if (const auto phase = session["phase"].as_text())
            telemetry::observe_training_coverage(context, std::string(*phase));
    });
    coach::capture_client_records(client);
}

}
