#include "coach/reminder_review/match_review.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/missing.hpp"
#include "base/core/text.hpp"
#include "coach/reminder_review/review_playback.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

// None as long as the match's recording isn't complete, or when there is none.
std::optional<Json> review_match(const recording::RecordedMatch& match) {
    if (match.game_id < 1 || !settings::is_known_player(match.account, match.user_scope)) return {};
    const auto sources = recording::reminder_sources_for_game(match, recording::recording_root_directories());
    if (!sources.all_sessions_finished || sources.live_client_sample_paths.empty()) return {};
    Json review = review_source_playback(sources);
    review.set("recommendation", missing<"reminders: what would have helped in a match", Json>());
    review.set("followups", missing<"reminders: what recommended reminders have changed", Json>());
    review.set("historySelection", nullptr);
    return review;
}

}

void start_reminder_review(const bridge::ServiceContext& context, ReviewRequest request) {
    const auto match = recording::match_of_current_player(parse_i64(request.game_id).value_or(0));
    context.tasks.start("reminder review", [context, match, request = std::move(request)](const Scope&) {
        auto review = review_match(match);
        const auto session = lock_reminder_session(context);
        // Another player's session takes no part in this.
        if (recording::match_of_current_player(match.game_id) != match) return;
        finish_session_review(*session, request.session_id, request.revision, std::move(review),
                              context.bridge.clock().unix_ms_u64());
    });
}

}
