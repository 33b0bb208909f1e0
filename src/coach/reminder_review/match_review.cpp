/*
 * Reviews a finished match in a background task and hands the outcome to the reminder session.
 * review_match() gives nothing while the recording isn't ready, an object with unavailableReason
 * if there will never be one, and otherwise the playback's review with the followups added.
 * Whichever it is goes to finish_session_review() along with the session id and revision of the
 * request, unless the player has changed meanwhile.
 */
#include "coach/reminder_review/match_review.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminder_review/reminder_review.hpp"
#include "coach/reminder_review/review_playback.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/match_history/lcu_timeline_source.hpp"
#include "services/match_history/match_detail_cache.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

// How those reminders did that an earlier review had recommended. Nobody waits for official data that isn't there yet.
Json followups_of(const recording::ReminderSources& sources, std::string_view account, const ReviewRequest& request,
                  const Scope& scope) {
    // Without earlier recommendations there is nothing to follow up, so the match needn't be read
    // a second time.
    if (request.rules.empty() && request.starts.empty()) return Json::array();
    const std::string_view puuid = settings::puuid_of_account(account);
    auto detail = match_history::lookup_match_detail_cache(sources.game_id, puuid);
    auto timeline = match_history::load_stored_timeline(sources.game_id, puuid);
    // The documents are moved out, but source is only a view, so timeline has to stay alive until
    // the review is built.
    const OfficialRecord record{.timeline = timeline ? std::move(timeline->document) : Json(),
                                .match_detail = detail ? std::move(detail->document) : Json(),
                                .source = timeline ? std::string_view(timeline->source) : std::string_view()};
    const ReviewedMatch match = read_reviewed_match(sources, account, scope);
    return build_reminder_review(match, account, record, request.rules)["followups"];
}

// None as long as the match's recording isn't complete.
std::optional<Json> review_match(const recording::RecordedMatch& match, const ReviewRequest& request,
                                 const Scope& scope) {
    // A game id that couldn't be read was looked up as 0 and ends here.
    if (match.game_id < 1 || !settings::is_known_player(match.account, match.user_scope)) return {};
    const auto sources = recording::reminder_sources_for_game(match, recording::recording_root_directories());
    // To ask again would keep the player waiting for what can't come.
    if (sources.was_not_recorded) return Json::object({{"unavailableReason", "no_recording"}});
    // Sessions still being written or samples not there yet may come later, so this gives nothing
    // rather than a reason.
    if (!sources.all_sessions_finished || sources.live_client_sample_paths.empty()) return {};
    Json review = review_source_playback(sources);
    review.set("recommendation", nullptr);  // as long as it isn't known that such a reminder helps
    review.set("followups", followups_of(sources, match.account, request, scope));
    review.set("historySelection", nullptr);
    return review;
}

}

void start_reminder_review(const bridge::ServiceContext& context, ReviewRequest request) {
    // Taken before the task starts, so that it belongs to the player who asked.
    const auto match = recording::match_of_current_player(parse_i64(request.game_id).value_or(0));
    context.tasks.start("reminder review", [context, match, request = std::move(request)](const Scope& scope) {
        // The review is made before the session is locked, so the lock isn't held while recordings
        // are read.
        auto review = review_match(match, request, scope);
        const auto session = lock_reminder_session(context);
        // Another player's session takes no part in this.
        if (recording::match_of_current_player(match.game_id) != match) return;
        finish_session_review(*session, request.session_id, request.revision, std::move(review),
                              context.bridge.clock().unix_ms_u64());
    });
}

}
