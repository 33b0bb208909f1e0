/*
 * Adds to a review payload what the recordings of its match hold about the focus player. One
 * function checks that payload, recording and account belong together and reads the files; the
 * other builds the lists from what was read and does no such check itself. The player's own state
 * is worked out first, because the spoken lines need its clock.
 */
#include "commands/postgame/records/client_records.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/json_fields.hpp"
#include "coach/speech/teaching_archive.hpp"
#include "commands/postgame/records/focus_participant.hpp"
#include "commands/postgame/records/own_state.hpp"
#include "commands/postgame/records/player_names.hpp"
#include "commands/postgame/records/spoken_lines.hpp"
#include "commands/postgame/records/timeline_records.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/recording/replay/session_records.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

std::vector<Json> recorded_events(const recording::RecordedMatch& match) {
    return recording::recording_session_sources(
        recording::load_recording_source_index(match, recording::recording_root_directories()),
        {.key = "runtimeDecisionEventsPath",
         .game_id = match.game_id,
         .schemas = {{"coach_voice_receipt_v1", "review_client_question_v1", "coach_reminder_started_v1",
                      "match_state_display_notice_v1"}}});
}

// The archive is looked up under the account signed in now, which needn't be the one that played.
// If it isn't bound to the match's account and scope, null stands for "nothing taught".
Json taught(const recording::RecordedMatch& match) {
    Json archive = coach::read_teaching_archive({match.game_id, settings::current_scope_account_key()});
    return recording::is_bound_to_player(archive, match.account, match.user_scope) ? std::move(archive) : Json();
}

PlayerNames names_in(const Json& payload, std::span<const Json> samples) {
    PlayerNames names;
    for (const Json& player : payload["core"]["match"]["roster"]["players"].items()) names.add(player);
    for (const Json& sample : samples)
        for (const Json& player : sample["allGameData"]["allPlayers"].items()) names.add(player);
    return names;
}

}

void attach_client_records(Json& payload, const MatchRecordings& recordings) {
    const recording::RecordedMatch& match = recordings.match();
    // Comes before every return, so a payload that is turned down below doesn't keep records from
    // an earlier run.
    clear_client_records(payload);
    const std::string_view puuid = text_of(std::as_const(payload)["focusIdentityBindingV1"]["puuid"]);
    // The empty puuid is ruled out separately, since two empty ones would compare as equal.
    if (!env_switch_or_on("TARNIVEL_REVIEW_V4_CLIENT_RECORDS") || match.game_id < 1 || puuid.empty() ||
        settings::puuid_of_account(match.account) != puuid || !match.user_scope.starts_with(settings::signed_in_scope))
        return;
    const std::vector<Json>& samples = recordings.samples();
    const std::vector<Json> events = recorded_events(match);
    const Json archive = taught(match);
    // Reading takes a while, in which another player may have come.
    if (recording::is_current_player(match))
        build_client_records(payload, match.game_id, {.samples = samples, .events = events, .archive = archive});
}

void build_client_records(Json& payload, std::int64_t game_id, const ClientRecordSources& sources) {
    const auto focus = focus_participant(payload);
    Json* timeline = coach_timeline_of(payload);
    // Without a clear focus player or a timeline the payload stays as it is.
    if (!focus || !timeline) return;
    const PlayerNames names = names_in(payload, sources.samples);
    OwnState own = recorded_own_state(payload, game_id, *focus, sources.samples);
    const SpokenSources spoken{game_id, sources.events, sources.archive, own.clock, names};
    // An empty list sets no key, so a reader has to expect each of the three to be missing.
    const auto add = [&](const char* key, Json list) {
        if (!list.empty()) timeline->set(key, std::move(list));
    };
    add("coachSaid", coach_said(spoken));
    add("plan", delivered_plan(spoken));
    // Moves the entries out of `own`, so it stays the last use of them.
    add("ownState", std::move(own.entries));
}

}
