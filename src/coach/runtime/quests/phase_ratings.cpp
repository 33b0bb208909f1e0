/*
 * Rates the quest state last recorded under the early plan, then stores the rating through the
 * bridge and tells it to listeners. If the game is known, a background task also puts an entry
 * into the teaching archive. The state is picked and marked as rated under the live lock, while
 * rating, storing and telling happen after its release.
 */
#include "coach/runtime/quests/phase_ratings.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/quests/phase_rating.hpp"
#include "coach/quests/quest_history.hpp"
#include "coach/quests/quest_plan.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "services/bridge/coach_documents.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/ws_messages.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

static constexpr log::Target target{"tarnivel_app_lib::realtime_coach"};

// Beside the tick, which may come from the middle of a fight: the disk can take seconds.
static void save_quest_history(TaskPool& tasks, std::int64_t game_id, const Json& quest_state, const Json& rating) {
    // The entry and the account key are fixed here, before the task starts, so the task works on
    // its own copies and files them under the account that was current at the call.
    auto history = build_quest_history_entry(quest_state, rating);
    if (!history) return;
    const TaughtMatch match{game_id, settings::current_scope_account_key()};
    tasks.start("quest history", [match, history = *std::move(history)](const Scope&) {
        if (auto kept = archive_teaching_quest_phases(match, history.phase_id, history.entry); !kept)
            log::debug(target, "quest history was not saved", {{"err", kept.error().text()}});
    });
}

void rate_early_phase(const CoachServices& services, GuardedLiveState& live) {
    SharedJson state;
    {
        const auto locked = live.lock();
        QuestsState& quests = locked->quests;
        const Json* phase = first_member(quests.last_quest_state, {"currentPhaseId", "current_phase_id"});
        // A missing phase or another one leaves the flag unset, so a later call can still rate.
        if (quests.early_phase_rated || !phase || phase->as_text() != early_plan) return;
        quests.early_phase_rated = true;
        state = quests.last_quest_state;
    }
    const Json rating = build_quest_phase_rating(state);
    if (rating.is_null()) return;
    keep_phase_rating(services, bridge::current_game_id(services.bridge), state, rating);
    bridge::tell_everyone(services, "quest-phase-rating-update", rating);
}

void keep_phase_rating(const CoachServices& services, std::optional<std::int64_t> game_id, const Json& quest_state,
                       const Json& rating) {
    // Without a positive game id only the history is skipped; the progress is stored all the same.
    if (positive(game_id)) save_quest_history(services.tasks, *game_id, quest_state, rating);
    bridge::store_quest_progress(services.bridge, rating);
}

}
