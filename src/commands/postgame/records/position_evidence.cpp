/*
 * Decides whether recorded positions may enter a review, gathers them and puts the result, or the
 * reason for its absence, into the payload. Access is checked before anything is read. Samples
 * from the game and observations from videos are then joined in one block, from which the
 * candidates are built together with the official timeline. A failure at any step arrives at
 * attach_position_candidates as a short reason.
 */
#include "commands/postgame/records/position_evidence.hpp"
#include "base/core/json_fields.hpp"
#include "commands/postgame/records/focus_participant.hpp"
#include "commands/postgame/records/position_candidates.hpp"
#include "commands/postgame/records/timeline_records.hpp"
#include "services/recording/match_state/match_state_samples.hpp"
#include "services/recording/minimap/backfill_results.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::commands {

namespace {

// The reason why nobody may see these recordings in this review; empty when he may
std::string_view refusal(const Json& payload, const recording::RecordedMatch& match) {
    if (!are_positions_wanted()) return "disabled";
    const std::string_view puuid = text_of(payload["focusIdentityBindingV1"]["puuid"]);
    // An empty id is refused first, so that it cannot equal an account for which no id is known.
    if (puuid.empty() || settings::puuid_of_account(match.account) != puuid) return "account_mismatch";
    return match.user_scope.starts_with(settings::signed_in_scope) ? "" : "user_scope_mismatch";
}

Result<Json> position_candidates(const Json& payload, const MatchRecordings& recordings, const Json& videos,
                                 bool is_deep) {
    const recording::RecordedMatch& match = recordings.match();
    if (const std::string_view reason = refusal(payload, match); !reason.empty()) return fail(std::string(reason));
    if (match.game_id < 1) return fail("focus_missing");
    const std::int64_t focus = TRY(focus_participant(payload));

    std::span<const Json> samples;
    // A view into what the recordings object keeps, so that object must outlive it. Otherwise the
    // span stays empty and the recorded samples are not read.
    if (is_deep) samples = recordings.samples();
    std::vector<Json> seen_in_videos = recording::load_backfill_observations(match, videos.items());
    if (samples.empty() && seen_in_videos.empty()) return fail("no_samples");
    Json block = recording::build_match_state_samples({.game_id = match.game_id,
                                                       .roster = payload["core"]["match"]["roster"]["players"].items(),
                                                       .focus = focus,
                                                       .records = samples,
                                                       .identity = recording::MinimapIdentity::in_detail});
    // Asked again after the reading, because somebody else may have signed in meanwhile.
    if (settings::current_account_key() != match.account) return fail("account_mismatch");
    if (settings::current_user_scope_key() != match.user_scope) return fail("user_scope_mismatch");

    // The official timeline alone is no evidence of what the player could see.
    if (seen_in_videos.empty() && std::as_const(block)["samples"].empty()) return fail("no_observations");
    // The list is moved away here; its emptiness has to be checked before.
    if (!seen_in_videos.empty()) block.set("postgame_video_minimap", Json(std::move(seen_in_videos)));
    Json found = build_position_candidates(payload["postgame_authority"]["coach_timeline_v1"], block, match.game_id);
    if (found.is_null()) return fail("no_observations");
    return found;
}

}

void attach_position_candidates(Json& payload, const MatchRecordings& recordings, bool is_deep) {
    // Both the list and an earlier result are dealt with before the early return, so this also
    // happens when nothing new is built.
    const Json videos = take_minimap_backfills(payload);
    clear_position_candidates(payload);
    // With neither source there is nothing to look for, and no reason is noted.
    if (!is_deep && videos.empty()) return;
    auto found = position_candidates(payload, recordings, videos, is_deep);
    if (!found) return omit_position_candidates(payload, found.error().cause());
    coach_timeline_of(payload)->set("positionCandidatesV1", *std::move(found));
}

}
