/*
 * Follows one accepted challenge through a match. accepted_training finds it, begin_training_match
 * binds it to the owner and his profile at that moment, judge is then fed tick by tick, and settle
 * writes the final count to the profile. A replay configuration can replace the player's choice,
 * role and decision at the start, but judging and settling run the same way.
 */
#include "coach/quests/training_challenge/training_match.hpp"
#include "base/core/json_fields.hpp"
#include "coach/quests/training_challenge/replay_config.hpp"
#include "services/bridge/draft_session.hpp"

namespace tarnivel::coach {

namespace {

// Loaded once, at the first call, and kept for the life of the process; a later change to the
// document or the variables has no effect. The pointer stays valid for the same reason.
const TrainingReplayConfig::Challenge* replayed_challenge() {
    static const auto replay = load_training_replay_config();
    return replay && replay->challenge && replay->challenge->enabled ? &*replay->challenge : nullptr;
}

}

// The profile's tier counts only when it belongs to this challenge, which a replayed one need not.
// The challenge is held by reference and must outlive the match.
TrainingMatch::TrainingMatch(ProfileOwner owner, const TrainingProfile& profile, const TrainingChallenge& challenge)
    : owner_(std::move(owner)),
      before_(profile),
      challenge_(challenge),
      tier_(challenge.tier_or_first(profile.active.challenge_id == challenge.id ? profile.active.tier : "")),
      judge_(make_challenge_judge(challenge)) {}

// Compares the successes before and after the tick, so a toast comes only when the number grows.
// From 1 to 3 in one tick gives one toast, not two.
TrainingMatch::Told TrainingMatch::judge(const ChallengeTick& tick) {
    const std::uint64_t before = judge_->count().successes;
    judge_->judge(tick, tier_);
    Told told{.view = judge_->view(tick.now_ms)};
    add_player_progress(told.view, before_, challenge_, tier_.tier);
    if (const ChallengeCount count = judge_->count(); count.successes > before)
        told.toast = challenge_toast(challenge_, tier_, count, told_);
    return told;
}

Json TrainingMatch::settle(bridge::BridgeState& state, std::string_view match_id) const {
    const std::uint64_t now_ms = state.clock().unix_ms_u64();
    const ChallengeCount count = judge_->count();
    Json view = judge_->view(now_ms);
    const ChallengeResult result{.challenge_id = challenge_.id,
                                 .tier = tier_.tier,
                                 .match_id = std::string(match_id),
                                 .attempts = count.attempts,
                                 .successes = count.successes,
                                 .unassessed = judge_->unassessed(),
                                 .records = std::as_const(view)["records"]};
    // Captures by value because the change may be kept and run after this call has returned. The
    // time is fixed above, so a late save still bears the moment of settling.
    const TrainingProfile after = change_training_profile(
        state, owner_, [=](TrainingProfile& profile) { settle_challenge_match(profile, result, now_ms); });
    // Uses the profile returned by the change, so the view shows the new streak even if the save
    // failed.
    add_player_progress(view, after, challenge_, tier_.tier, &result);
    return view;
}

const TrainingChallenge* accepted_training(const bridge::BridgeState& state, std::string_view role) {
    const auto* const replayed = replayed_challenge();
    const Json decision = bridge::draft_challenge_state(state);
    const TrainingChallenge* challenge =
        find_training_challenge(replayed ? replayed->id : text_of(decision["challengeId"]));
    // From here on the replayed role stands for the played one, in the comparison and in the
    // question to the draft session.
    if (replayed) role = replayed->role;
    if (!challenge || !ascii_equal(challenge->role, role)) return nullptr;
    // A replay that states a decision overrides champion select; with an empty one the player's
    // own answer is asked for.
    const bool is_accepted = replayed && !replayed->decision.empty()
                                 ? replayed->decision == "accepted"
                                 : bridge::is_training_challenge_accepted(state, challenge->id, role);
    return is_accepted ? challenge : nullptr;
}

std::unique_ptr<TrainingMatch> begin_training_match(bridge::BridgeState& state, const TrainingChallenge& accepted) {
    ProfileOwner owner = current_profile_owner();
    const TrainingProfile profile = current_training_profile(state, owner);
    // A replayed challenge is exempt, as it needn't be the one chosen in the profile.
    if (!replayed_challenge() && profile.active.challenge_id != accepted.id) return nullptr;
    return std::make_unique<TrainingMatch>(std::move(owner), profile, accepted);
}

}
