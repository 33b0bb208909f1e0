/*
 * Completes a waiting question about a reminder sentence and asks the backend to read it. The
 * question is found by the ticket in the call, and the running match is added to it as its time,
 * map, mode and players. Without a match, or when the game gives no snapshot, that field is null
 * and the question is asked all the same.
 */
#include "coach/runtime/reminder_reading.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/authoring/reminder_voice.hpp"
#include "coach/runtime/coach_live_context.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// An unknown role is sent as null, not as a label. The player's own entry is found by comparing
// places, not names.
Json player_of_match(const LiveMatch& match, const LivePlayer& player) {
    return Json::object({{"championName", player.champion_name},
                         {"role", player.role == MatchRole::unknown ? Json() : Json(match_role_label(player.role))},
                         {"side", match.is_ally(player) ? "ally" : "enemy"},
                         {"isSelf", player.place == match.own_place}});
}

// With who plays and what time it is, nobody has to say on whose side "Yasuo" is. Null outside a match.
Json running_match(CoachRuntime& coach, const Scope& scope) {
    if (!is_playing(bridge::current_gameflow_phase(coach.services.bridge))) return {};
    // Waits at most two seconds, within the scope of the call, so a silent game cannot use up the
    // time meant for the backend.
    const auto told = coach.services.live_client.fetch_live_client_snapshot(scope.within(2s));
    if (!told) return {};
    const CoachLiveContext context = build_coach_live_context(coach.services, coach.live, *told);
    const LiveMatch& match = context.match();
    const Json& game = match.told()["gameData"];
    Json players = Json::array();
    for (const LivePlayer& player : match.players) players.push(player_of_match(match, player));
    return Json::object({{"gameTimeSec", match.game_time},
                         {"mapNumber", game["mapNumber"]},
                         {"gameMode", game["gameMode"]},
                         {"players", std::move(players)}});
}

}

Result<Json> read_reminder_sentence(CoachRuntime& coach, const VoiceCall& call) {
    auto question = reminder_parse_question(call.context, text_of(call.payload["ticket"]));
    // Stops before the match is fetched, so an expired ticket costs neither that wait nor a
    // backend request.
    if (!question) return fail("reminder_parse_expired");
    question->set("match", running_match(coach, call.scope));
    // Two conditions must hold for several results: the call comes from main, and the setting is
    // on.
    question->set("multiResultEnabled", call.is_from_main() && settings::reminder_multi_enabled(call.context.settings));
    return coach.services.backend.ask(call.scope, {.endpoint = backend::endpoint::reminder_parse,
                                                   .body = *std::move(question),
                                                   .limit = 15s,
                                                   .tells_language = true,
                                                   .insists = true});
}

}
