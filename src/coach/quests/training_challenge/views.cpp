/*
 * Turns challenges, counts and profiles into the JSON that the interface reads. challenge_card
 * lays down the fixed part with an empty progress, challenge_match_view puts a match's count into
 * it, and add_player_progress lays the player's tier, streaks and history over either of them.
 * That last step reads the count back from the view, so it must come after the other two. Toasts
 * are built separately and remember through the caller's set which tier has been announced. Many
 * fields are written under a camelCase and a snake_case key through set_both.
 */
#include "coach/quests/training_challenge/views.hpp"
#include <fmt/format.h>
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/spellings.hpp"
#include "base/game/lane_roles.hpp"

namespace tarnivel::coach {

namespace {

Json recent_match_view(const RecentChallengeMatch& match) {
    Json view = Json::object({{"tier", match.tier},
                              {"outcome", match.outcome},
                              {"attempts", match.attempts},
                              {"successes", match.successes},
                              {"records", match.records}});
    set_both(view, "matchId", "match_id", match.match_id);
    set_both(view, "tierLabel", "tier_label", match.tier_label);
    set_both(view, "attemptLimit", "attempt_limit", match.attempt_limit);
    set_both(view, "successTarget", "success_target", match.success_target);
    set_both(view, "matchCompleted", "match_completed", match.match_completed);
    set_both(view, "recordedAtMs", "recorded_at_ms", match.recorded_at_ms);
    // Only an unassessed match gets a text of its own here; for the other outcomes the label is
    // present but empty.
    view.set("outcomeLabel", match.outcome == "unassessed" ? "资料不足" : "");
    return view;
}

// Mixes two sources: progress holds the streaks over many matches, count only the match at hand.
// With a success target of 3, a limit of 5 and 2 successes in 4 attempts, the text begins "2/3",
// ends "4/5", and the match isn't completed.
Json tier_row(const TrainingChallenge& challenge, const ChallengeTier& tier, const TierProgress& progress,
              const ChallengeCount& count) {
    Json row = Json::object({{"tier", tier.tier}, {"label", tier.label}});
    set_both(row, "attemptLimit", "attempt_limit", challenge.attempt_limit);
    set_both(row, "successTarget", "success_target", tier.success_target);
    set_both(row, "streakTarget", "streak_target", tier.streak_target);
    set_both(row, "singleMatchGoal", "single_match_goal",
             fmt::format("{} 次{}内{} {} 次", challenge.attempt_limit, challenge.progress_noun, challenge.success_verb,
                         tier.success_target));
    set_both(row, "streakGoal", "streak_goal", fmt::format("连续完成 {} 局", tier.streak_target));
    set_both(row, "matchCompleted", "match_completed", count.successes >= tier.success_target);
    set_both(row, "progressText", "progress_text",
             fmt::format("{}/{}，{} {}/{}", count.successes, tier.success_target, challenge.progress_noun,
                         count.attempts, challenge.attempt_limit));
    set_both(row, "currentStreak", "current_streak", progress.current_streak);
    set_both(row, "bestStreak", "best_streak", progress.best_streak);
    set_both(row, "completedMatches", "completed_matches", progress.completed_matches);
    return row;
}

// The selected tier has its state in the profile. For others it is derived: a tier with another
// one after it is "active" whatever its streak, and the last becomes "completed" when its current
// streak reaches the target. With a target of 3, a streak of 2 is still "active".
std::string tier_state(const TrainingProfile& profile, const TrainingChallenge& challenge, const ChallengeTier& tier) {
    if (profile.active.challenge_id == challenge.id && profile.active.tier == tier.tier) return profile.active.state;
    const bool is_open = challenge.tier_after(tier.tier) ||
                         profile.progress_of(challenge.id, tier.tier).current_streak < tier.streak_target;
    return is_open ? "active" : "completed";
}

// Called twice on the same view: first for the card's default tier, then by add_player_progress
// for the player's, which overwrites it.
void set_targets(Json& record, const ChallengeTier& tier) {
    set_both(record, "successTarget", "success_target", tier.success_target);
    set_both(record, "streakTarget", "streak_target", tier.streak_target);
}

}

// The base of the other challenge views, for a match without attempts. The "progress" object has
// to be here, because challenge_match_view and add_player_progress fetch it and write into it.
Json challenge_card(const TrainingChallenge& challenge) {
    Json card = Json::object({{"id", challenge.id},
                              {"title", challenge.title},
                              {"role", challenge.role},
                              {"kind", challenge.kind},
                              {"category", challenge.category},
                              {"summary", challenge.summary},
                              {"action", challenge.action},
                              {"validation", challenge.validation},
                              {"rules", challenge.rules},
                              {"records", Json::array()}});
    set_both(card, "schemaVersion", "schema_version", "training_challenge_v1");
    set_both(card, "challengeId", "challenge_id", challenge.id);
    set_both(card, "championKey", "champion_key", challenge.champion_key);
    set_both(card, "attemptLimit", "attempt_limit", challenge.attempt_limit);
    set_both(card, "matchWindow", "match_window", challenge.match_window);
    set_both(card, "betaLabel", "beta_label", "BETA");
    // These targets are placeholders for a card shown without a player; add_player_progress
    // replaces them with those of his tier.
    set_targets(card, challenge.tier_or_first("gold_plus"));
    Json progress = Json::object({{"attempts", 0u}, {"successes", 0u}});
    set_both(progress, "remainingAttempts", "remaining_attempts", challenge.attempt_limit);
    set_both(progress, "matchCompleted", "match_completed", false);
    card.set("progress", std::move(progress));
    return card;
}

// Knows the match but not the player: no tier is chosen here, and the streaks are left to
// add_player_progress.
Json challenge_match_view(const TrainingChallenge& challenge, const ChallengeCount& count, Json records) {
    // The cap also protects the subtraction below, which is unsigned: 7 attempts with a limit of 5
    // become 5 and leave 0, where 5 - 7 would wrap round to a huge number.
    const std::uint64_t attempts = std::min(count.attempts, challenge.attempt_limit);
    Json view = challenge_card(challenge);
    // A count can be closed before the limit is reached, so either condition ends the observing.
    view.set("status", count.is_closed || attempts == challenge.attempt_limit ? "capped" : "observing");
    view.set("records", std::move(records));
    set_both(view, "activeSessions", "active_sessions", Json::array());
    // A reference into the view, so what is set through it appears there without being put back.
    Json& progress = view.member("progress");
    progress.set("attempts", attempts);
    progress.set("successes", count.successes);
    set_both(progress, "remainingAttempts", "remaining_attempts", challenge.attempt_limit - attempts);
    constexpr std::string_view completed[][3] = {{"gold_plus", "goldPlusCompleted", "gold_plus_completed"},
                                                 {"emerald_plus", "emeraldPlusCompleted", "emerald_plus_completed"},
                                                 {"master", "masterCompleted", "master_completed"}};
    // The same successes are held against each tier's own target. With targets of 2, 3 and 4, 3
    // successes complete the first two and not "master".
    for (const auto& [tier, camel, snake] : completed)
        set_both(progress, camel, snake, count.successes >= challenge.tier_or_first(tier).success_target);
    return view;
}

// The view must already hold "progress" with its attempts and successes, as challenge_card and
// challenge_match_view leave it. settled is null except when a match has just been settled. The
// profile may be the one from before the match or the one after it; the streaks shown are those it
// holds.
void add_player_progress(Json& view, const TrainingProfile& profile, const TrainingChallenge& challenge,
                         std::string_view tier_name, const ChallengeResult* settled) {
    const ChallengeTier& tier = challenge.tier_or_first(tier_name);
    const TierProgress& reached = profile.progress_of(challenge.id, tier.tier);
    const std::string state = tier_state(profile, challenge, tier);
    const ChallengeSelection& active = profile.active;

    view.set("tier", tier.tier);
    set_both(view, "selectedTier", "selected_tier", tier.tier);
    view.set("state", state);
    set_both(view, "selectionMode", "selection_mode", "system_auto");
    set_targets(view, tier);
    Json selection = Json::object({{"tier", tier.tier}, {"state", state}});
    set_both(selection, "challengeId", "challenge_id", challenge.id);
    set_both(selection, "selectionMode", "selection_mode", "system_auto");
    // The time in the profile belongs to its active challenge, so for a different one it would
    // mislead and 0 is given.
    set_both(selection, "selectedAtMs", "selected_at_ms",
             active.challenge_id == challenge.id ? active.selected_at_ms : 0);
    set_both(view, "activeSelection", "active_selection", std::move(selection));
    Json matches = Json::array();
    // Keeps the profile's order, the newest first.
    for (const RecentChallengeMatch& match : profile.recent_matches_of(challenge.id))
        matches.push(recent_match_view(match));
    set_both(view, "recentMatches", "recent_matches", std::move(matches));

    Json& progress = view.member("progress");
    // Taking the count from the view lets one function serve both cases: a plain card gives 0 of
    // 0, a match view its running numbers. Missing or unreadable numbers count as 0.
    const ChallengeCount count{.attempts = std::as_const(progress)["attempts"].as_u64().value_or(0),
                               .successes = std::as_const(progress)["successes"].as_u64().value_or(0)};
    set_both(progress, "currentStreak", "current_streak", reached.current_streak);
    set_both(progress, "bestStreak", "best_streak", reached.best_streak);
    set_both(progress, "completedMatches", "completed_matches", reached.completed_matches);
    // Replaces the false that the card started with, now that the tier to measure against is
    // known.
    set_both(progress, "matchCompleted", "match_completed", count.successes >= tier.success_target);
    if (settled) {
        set_both(progress, "matchOutcome", "match_outcome", outcome_of(*settled));
        // These come straight from the result, without the cap of challenge_match_view: after 7
        // attempts with a limit of 5 that view says 5 attempts, while this says 7.
        set_both(progress, "settledAttempts", "settled_attempts", settled->attempts);
        set_both(progress, "settledSuccesses", "settled_successes", settled->successes);
    }
    Json tiers = Json::array();
    // Every tier gets a row with its own streaks but the same match count, so a single match can
    // complete several rows.
    for (const ChallengeTier& each : challenge.tiers)
        tiers.push(tier_row(challenge, each, profile.progress_of(challenge.id, each.tier), count));
    view.set("tiers", std::move(tiers));
}

// No match is involved, so the counts in the rows stay at 0 and only streaks, recent matches and
// the weekly history tell of the past.
Json training_profile_view(const TrainingProfile& profile) {
    const TrainingChallenge& challenge = training_challenge_or_default(profile.active.challenge_id);
    Json view = challenge_card(challenge);
    add_player_progress(view, profile, challenge, profile.active.tier);
    view.set("weeklyHistory", weekly_challenge_history_json(profile.weekly_history));
    return view;
}

// Expects to be called when a success has been added. With a target of 3, the first and second
// success give "+1", the third announces the tier, and a fourth gives null because the tier is
// already in told.
Json challenge_toast(const TrainingChallenge& challenge, const ChallengeTier& tier, const ChallengeCount& count,
                     std::set<std::string>& told) {
    const bool is_met = count.successes >= tier.success_target;
    // The set is touched only once the target is met, so the small toasts before it leave no mark.
    if (is_met && !told.insert("tier:" + tier.tier).second) return {};
    // The master tier differs only in its title and reason, not in when it is announced.
    const bool is_master = tier.tier == "master";
    const std::string_view reason = !is_met ? "success" : is_master ? "master_match_completed" : "match_completed";
    const std::uint64_t attempts = std::min(count.attempts, challenge.attempt_limit);
    const std::string reached =
        fmt::format("{} {}/{} · ", challenge.progress_noun, count.successes, tier.success_target);
    Json toast = Json::object({{"title", !is_met     ? "训练挑战 +1"
                                         : is_master ? "大师级达标"
                                                     : "本局达标"},
                               {"label", challenge.title},
                               {"successes", count.successes},
                               {"attempts", attempts},
                               {"reason", reason}});
    set_both(toast, "schemaVersion", "schema_version", "training_challenge_toast_v1");
    // Made of the challenge, reason and counts alone, as in "<id>:success:2:4". The same standing
    // gives the same id, and another success gives a new one.
    set_both(toast, "eventId", "event_id", fmt::format("{}:{}:{}:{}", challenge.id, reason, count.successes, attempts));
    set_both(toast, "challengeId", "challenge_id", challenge.id);
    // With 2 of 3 successes after 4 of 5 attempts the text shows "2/3" and then "4/5"; once the
    // target is met, the tier's label takes the place of the attempts.
    set_both(
        toast, "progressText", "progress_text",
        reached + (is_met ? tier.label
                          : fmt::format("本局{} {}/{}", challenge.progress_noun, attempts, challenge.attempt_limit)));
    set_both(toast, "successTarget", "success_target", tier.success_target);
    set_both(toast, "attemptLimit", "attempt_limit", challenge.attempt_limit);
    return toast;
}

// The role is normalized first, so other spellings that normalize_role accepts find their label
// too. An unknown one becomes empty, matches no entry and gets the general wording. The result
// points at a string literal and stays valid after the call.
std::string_view challenge_role_label_zh(std::string_view role) {
    constexpr std::pair<std::string_view, std::string_view> labels[] = {
        {"TOP", "上路"}, {"MID", "中路"}, {"ADC", "下路"}, {"SUPPORT", "辅助"}, {"JUNGLE", "打野"}};
    const auto known = normalize_role(role).value_or("");
    const auto found = std::ranges::find(labels, known, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(labels) ? "当前分路" : found->second;
}

}
