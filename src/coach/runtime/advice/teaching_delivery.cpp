/*
 * Turns a lesson from the backend into the queue that the pages are told, with its rules going to
 * the reminder runtime. PreparedLesson gathers what needs the bridge and the settings before the
 * live state is locked. build_teaching_delivery_queue then works under that lock, and
 * deliver_opening_brief sends the result without it. The lock on the kept lessons is taken inside
 * the live lock, so code that holds the lessons mustn't go on to lock the live state.
 */
#include "coach/runtime/advice/teaching_delivery.hpp"
#include "base/core/json_fields.hpp"
#include "base/game/lane_champions.hpp"
#include "base/game/live_snapshot.hpp"
#include "coach/advice/lineup_overview.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_runtime.hpp"
#include "coach/reminders/packs/official_lessons.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/team_strategy_context.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

// What was told of the lessons counts for the whole match, also when they come again.
void keep_books(const CoachServices& services, PreparedLesson& lesson) {
    // The game id is there whenever this is called: books are filled in for an asker with a game
    // id and in no other case.
    const auto kept = services.application.managed().get<ReminderRuntime>().lessons.lock();
    const std::string game_id = std::to_string(*lesson.asker.game_id);
    // Another match or another account starts from an empty record. In the same match just the
    // books and the matchup are replaced, and what else is kept there survives.
    if (kept->game_id != game_id || kept->scope != lesson.asker.scope)
        *kept = {.game_id = game_id, .scope = lesson.asker.scope};
    kept->books = std::move(lesson.books);
    kept->matchup = std::move(lesson.matchup);
}

}

TeachingAsker::TeachingAsker(const CoachServices& services)
    : game_id(positive(bridge::current_game_id(services.bridge))),
      scope(settings::auth_token_scope_hash(services.settings)) {}

PreparedLesson::PreparedLesson(const CoachServices& services, const TeachingAsker& asked_by, Json teaching_queue,
                               const Json& response, const Json& client_context)
    : queue(std::move(teaching_queue)),
      matchup(response["bookOpponentClass"]),
      lineup(build_lineup_context(services, client_context)),
      phase(bridge::current_gameflow_phase(services.bridge)),
      session_key(narration_session_key(services)),
      asker(services) {
    // The asker is read anew and compared with the one who asked. If the question came in match 71
    // and the answer arrives in match 72, the books stay empty while the queue is kept. The member
    // queue is read here, as the parameter has been moved from.
    if (asker.game_id && asker == asked_by) books = match_lessons(queue, response);
}

Json build_teaching_delivery_queue(const CoachServices& services, CoachLiveState& state, PreparedLesson lesson) {
    LineupDelivery& delivery = state.tick.lineup;
    const auto game_id = lesson.asker.game_id;
    // The overview is told while the match loads, and no more once lineup_spoken_game_id names
    // this match. What is put into the queue is noted as pending; it isn't marked as spoken here.
    const bool tells_lineup = !lesson.lineup.empty() && game_still_loading(state.game_clock, lesson.phase, game_id) &&
                              delivery.lineup_spoken_game_id != game_id;
    if (tells_lineup) delivery.pending_lineup = {*game_id, lesson.lineup};
    // This has to be settled before keep_books, which moves the books out of the lesson.
    const bool has_books = !lesson.books.empty();
    if (has_books) keep_books(services, lesson);

    Json queue = add_lineup_overview_paragraph(std::move(lesson.queue), tells_lineup ? lesson.lineup : "");
    if (queue.is_object()) {
        // A mark that came with the queue is taken off first, so reminderDelivery says just
        // whether books were kept this time.
        queue.erase("reminderDelivery");
        if (has_books) queue.set("reminderDelivery", true);
    }
    set_teaching_queue(state.tick.mainline.teaching, queue, std::move(lesson.session_key));
    return queue;
}

void deliver_opening_brief(CoachRuntime& coach, std::uint64_t generation, const Json& teaching_queue) {
    // The role is copied under the lock, which ends with this statement, so the message goes out
    // without it.
    const Json role = std::as_const(coach.live.lock()->tick.mainline.opening_facts)["nativeRole"];
    bridge::emit_to_all(coach.services.application, "opening-brief-update",
                        Json::object({{"teachingOnly", true},
                                      {"teachingQueue", teaching_queue},
                                      {"mainlineGeneration", generation},
                                      {"nativeGameId", bridge::current_game_id_text(coach.services.bridge)},
                                      {"userRole", role},
                                      {"updatedAt", coach.now_ms()}}));
}

std::string build_lineup_context(const CoachServices& services, const Json& context) {
    const auto allies = texts_of(ordered_role_values(context["myTeam"], context["myLaneAssignments"]));
    const auto enemies = texts_of(ordered_role_values(context["enemyTeam"], context["enemyLaneAssignments"]));
    // The lock stays held to the end, since the picks and the voice text are both made from what
    // it guards. The role lists are put in order before it is taken.
    const auto inner = services.bridge.inner.lock();
    const auto game_id = positive(bridge::extract_game_id(inner->gameflow_session));
    if (!game_id || inner->map_id != summoners_rift || !inner->team_strategy) return {};
    const auto picks = bridge::picks_from_catalog(*inner, allies, enemies);
    return bridge::team_strategy_voice(*inner->team_strategy, *game_id, picks).value_or("");
}

}
