/*
 * Registers callbacks with the observers of the client link, so that news of connection, account,
 * phase and session reaches the services concerned. The callbacks copy the context but refer to
 * the managed services, which therefore have to exist before this runs and outlive the observers.
 * Each further call would add the whole set again.
 */
#include "app/client_followers.hpp"
#include "coach/context/realtime_coach_trace.hpp"
#include "commands/postgame/popup/review_card.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/companion/window_shell.hpp"
#include "services/lcu/client_link.hpp"
#include "services/mayhem/fullscreen_notice.hpp"
#include "services/settings/overlay_toggles.hpp"
#include "services/telemetry/growth/growth_sync.hpp"
#include "services/telemetry/review_invites/review_invites.hpp"
#include "services/telemetry/training/training_coverage.hpp"
#include "services/voice/voice_input.hpp"

namespace tarnivel::app {

namespace {

// Beside the others that hear of a phase: a microphone may be opening at that moment, which takes as long as it takes.
void follow_with_voice(const bridge::ServiceContext& context) {
    // Runs as a task of its own, so the other followers don't wait for it. The phase is read when
    // the task runs, not when it is started, so a late task still goes by the current one.
    context.tasks.start("game voice", [context](const Scope&) {
        auto& voice = context.application.managed().get<voice::VoiceInput>();
        voice.game.sync_game_voice_with_phase(bridge::current_gameflow_phase(context.bridge));
    });
}

}

void connect_client_followers(const bridge::ServiceContext& context) {
    lcu::ClientObservers& client = context.application.managed().get<lcu::ClientLink>().observers;
    client.connected.add([context](bool connected) { companion::show_game_connection(context, connected); });
    auto& invites = context.application.managed().get<telemetry::ReviewInvites>();
    client.account_bound.add([&invites](const Json&) { invites.check_next(); });
    auto& growth = context.application.managed().get<telemetry::GrowthSync>();
    client.phase_changing.add([context, &growth](const lcu::PhaseChange& change) {
        growth.follow_phase_change(change.old_phase, change.phase);
        // Only the step in from outside counts: going from the draft into the game has both phases
        // inside and starts nothing afresh.
        if (is_drafting_or_playing(change.phase) && !is_drafting_or_playing(change.old_phase))
            context.application.managed().get<backend::Service>().start_afresh();
    });
    auto& coverage = context.application.managed().get<telemetry::TrainingCoverage>();
    client.phase_reported.add([context, &growth, &coverage](const lcu::PhaseReport& report) {
        mayhem::release_fullscreen_notice(context, report);
        companion::show_game_phase(context, report);
        follow_with_voice(context);
        coverage.follow_phase(report.phase);
        growth.follow_phase(report.phase);
    });
    auto& card = context.application.managed().get<commands::ReviewCard>();
    client.phase_announced.add([context, &invites, &card](GamePhase phase) {
        invites.follow_phase(phase);
        // Compared with false because the setting may be absent: then the card counts as switched
        // on. It is read at each announcement, so a change holds from the next phase.
        card.follow(phase, settings::read_overlay_toggles(context.settings)["postgameRecall"].as_bool() != false,
                    false);
    });
    client.session_reported.add([&coverage](const Json& session) {
        // A session carries its phase as text. Coverage hears of phases from here as well as from
        // the phase reports; a session without one tells it nothing.
        if (const auto phase = session["phase"].as_text()) coverage.follow_phase(game_phase_named(*phase));
    });
    coach::capture_client_records(client);
}

}
