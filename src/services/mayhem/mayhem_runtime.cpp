/*
 * Drives the recommendations through a match by polling. run repeats pass, which first drops state
 * belonging to another session or a signed-out user, then hands the current draft context to the
 * hero advice or the augment advice, depending on the game phase. The generation, data revision,
 * phase and sign-in state remembered from earlier passes are what let it notice a change.
 */
#include "services/mayhem/mayhem_runtime.hpp"
#include "base/core/log.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/match_beat.hpp"
#include "services/lcu/mayhem_ingame.hpp"
#include "services/mayhem/publication.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mayhem"};
constexpr Duration beat = 100ms, quiet_beat = 500ms, refresh_pause = 2s;

}

// Starting from the present generation and revision keeps the first pass from taking them for a
// change and resetting at once.
MayhemRuntime::MayhemRuntime(const bridge::ServiceContext& context, backend::Service& service)
    : context_(context),
      draft_(context_, service),
      augments_(context_, service),
      generation_(mayhem_generation_snapshot(context.bridge).count),
      data_revision_(mayhem_platform_snapshot(context.bridge).data_revision) {}

// pass runs before each wait, and its answer sets the pace: 100 ms during a match, 500 ms
// otherwise.
void MayhemRuntime::run(const Scope& scope) {
    bridge::MatchBeat pause(context_.bridge, quiet_beat);
    while (pause.wait(scope, pass() ? beat : quiet_beat)) {
    }
}

std::size_t MayhemRuntime::forget() {
    draft_.forget();
    return augments_.forget();
}

// The player may ask again and again; each time the backend would be asked anew.
bool MayhemRuntime::forgets_old_data() {
    const std::uint64_t revision = mayhem_platform_snapshot(context_.bridge).data_revision;
    const TimePoint now = context_.bridge.clock().now();
    // A request within the pause is put off, not lost, because data_revision_ keeps its old value.
    // If revision 6 was handled at 0 s and 7 and 8 arrive within the next second, the first pass
    // from 2 s on sees 8 and forgets once for both.
    if (revision == data_revision_ || (refreshed_at_ && now - *refreshed_at_ < refresh_pause)) return false;
    refreshed_at_ = now;
    data_revision_ = revision;
    forget();
    return true;
}

bool MayhemRuntime::pass() {
    const SessionGeneration session = mayhem_generation_snapshot(context_.bridge);
    const bool signed_in = settings::is_runtime_authenticated(context_.settings);
    // Signing out counts only at the moment it happens; otherwise each pass while signed out would
    // clear and report again.
    if (session.count != generation_ || (was_signed_in_ && !signed_in)) {
        generation_ = session.count;
        const std::size_t cleared = forget();
        phase_ = {};
        {
            // A late answer that is being published right now goes too.
            const std::lock_guard publishing(context_.bridge.connection_update_lock);
            set_mayhem_overlay_data(context_.bridge, {});
            set_mayhem_ocr_panel(context_.bridge, {});
            bridge::emit_to_all(context_.application, "mayhem-overlay-data", {});
        }
        const std::uint64_t now = context_.bridge.clock().unix_ms_u64();
        context_.bridge.area<diagnostics::MayhemDelivery>().lock()->record_mayhem_match_reset(
            now, session.count, data_revision_, session.active, session.reason, cleared);
        log::info(target, "mayhem: reset match-scoped recommendation state",
                  {{"mayhem_runtime_generation", session.count}, {"reset_reason", session.reason}});
    }
    was_signed_in_ = signed_in;
    if (!signed_in) set_mayhem_ocr_available(context_.bridge, false);
    // This comes after the reset, so that a changed generation clears the overlay even when the
    // new session isn't active.
    if (!signed_in || !session.active) return false;
    if (forgets_old_data()) log::info(target, "mayhem: reset recommendation state after user refresh");

    const GamePhase phase = bridge::current_gameflow_phase(context_.bridge);
    // Asked before draft_.forget() below, so that forgetting can't affect the answer.
    const bool drafts = phase == GamePhase::champ_select,
               draft_was_shown = phase_ == GamePhase::champ_select && draft_.was_shown();
    if (drafts)
        augments_.enter_champ_select();
    else
        draft_.forget();

    lcu::refresh_mayhem_ingame_context(context_.bridge);
    const Json draft = bridge::current_mayhem_draft_context(context_.bridge);
    if (draft.is_null()) return true;
    if (drafts) {
        draft_.handle_mayhem_draft_phase(draft, session.count);
    } else if (is_loading_or_playing(phase)) {
        // Happens on the step from champion select into the game. phase_ is then updated below, so
        // the next pass doesn't clear the overlay again.
        if (draft_was_shown) publish_mayhem_overlay(context_, phase_clear_payload(context_.bridge));
        augments_.run_mayhem_ingame_pass(draft, session.count);
    } else {
        augments_.stop_and_keep();
    }
    phase_ = phase;
    return true;
}

}
