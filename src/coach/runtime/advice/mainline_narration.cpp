/*
 * Joins the rules for telling a lesson to the running match. One helper gathers the present
 * moment, locks the live state and hands both to a callback; the other builds on it and calls back
 * only while a fresh lesson belongs to the present session. Speaking gets the live state to
 * change, while the checks and cards take it as const.
 */
#include "coach/runtime/advice/mainline_narration.hpp"
#include "base/core/json_fields.hpp"
#include "coach/advice/teaching_narration.hpp"
#include "coach/advice/teaching_paragraphs.hpp"
#include "coach/context/runtime_features.hpp"
#include "coach/facts/teaching_signal.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/runtime/live_state.hpp"
#include "coach/runtime/voice_permission_runtime.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// The key is made before the state is locked: the reminders have locks of their own.
template <class Use>
auto in_this_moment(const CoachServices& services, auto& live, Use use) {
    NarrationMoment moment{.settings = services.settings,
                           .session_key = narration_session_key(services),
                           .game_id = bridge::current_game_id_text(services.bridge),
                           .now_ms = services.bridge.clock().unix_ms_u64()};
    const auto state = live.lock();
    const MainlineMemory& mainline = state->tick.mainline;
    // Session and role are read under the same lock as the teaching state, so the callback sees
    // values that belong together.
    moment.generation = mainline.session;
    moment.role = text_of(mainline.opening_facts["nativeRole"]);
    // The lock is held until the callback has returned. The plain auto return type copies the
    // result, so a reference into the state doesn't get out, but a view or pointer would.
    return use(mainline.teaching, state->tick.lineup, moment);
}

// Uses the lesson and how the player stands now, while he is being taught.
template <class Use>
auto of_current_lesson(const CoachServices& services, const GuardedLiveState& live, const LiveMatch& match,
                       double game_time, Use use) {
    using Card = std::invoke_result_t<Use, const Json&, const Json&>;
    // Built from the match alone, before the state is locked.
    const Json signal = build_mainline_teaching_signal(match, game_time);
    return in_this_moment(services, live, [&](const TeachingState& teaching, auto&, const NarrationMoment& moment) {
        // All of these have to hold: there is a signal now, the lesson was made for this session
        // key and is still fresh, and the feature is on for the role noted with the opening facts.
        const bool is_taught =
            !signal.is_null() && teaching.narration_session_key == moment.session_key && teaching.has_signal() &&
            teaching.signal_is_fresh(moment.now_ms) &&
            role_feature_enabled(services.settings, match_role_named(moment.role), "openingMainline");
        // An empty card stands for no lesson: null for Json, nothing for the optional text.
        return is_taught ? use(teaching.signal_queue, signal) : Card();
    });
}

}

Result<Json> speak_mainline_narration(const CoachServices& services, GuardedLiveState& live, const Json& request) {
    // The first check that fails names the error: no game or no sign-in comes before the player's
    // own wish.
    if (bridge::current_game_id_text(services.bridge).empty() || !settings::runtime_auth_token(services.settings))
        return fail("narration_unavailable");
    // This is given the live state itself, so it runs before in_this_moment takes the lock.
    if (!player_wants_to_hear(services, live, Json())) return fail("narration_disabled");
    return in_this_moment(services, live, [&](const auto& teaching, auto& delivery, const auto& moment) {
        return narrate_part(teaching, delivery, request, moment);
    });
}

// Judges the narration by the session, role and time of this call, not by those of the call that
// produced it.
bool mainline_narration_current(const CoachServices& services, const GuardedLiveState& live, const Json& narration) {
    return in_this_moment(services, live, [&](const auto& teaching, const auto& delivery, const auto& moment) {
        return narration_holds(teaching, delivery, narration, moment);
    });
}

bool loading_narration_current(const CoachServices& services, const GuardedLiveState& live, const Json& narration) {
    return in_this_moment(services, live, [&](const auto& teaching, const auto& delivery, const auto& moment) {
        return loading_narration_holds(teaching, delivery, narration, moment);
    });
}

Json mainline_opening_card(const CoachServices& services, const GuardedLiveState& live, const LiveMatch& match,
                           double game_time) {
    return of_current_lesson(services, live, match, game_time, opening_card_of);
}

std::optional<std::string> mainline_native_role_card(const CoachServices& services, const GuardedLiveState& live,
                                                     const LiveMatch& match, double game_time) {
    return of_current_lesson(services, live, match, game_time, best_level_text);
}

}
