/*
 * Keeps the training profile: which challenge and tier are selected, the streaks of each tier, the
 * latest matches and a weekly history. A stored document is read strictly, then normalize_profile
 * fits it to the challenges known now. settle_challenge_match books a finished match, and
 * refresh_training_profile rolls the week and moves the selection up a tier once its streak is
 * reached. Booking alone doesn't move it, so a refresh has to follow. The readers and the record
 * writers share their field names and must change together.
 */
#include "coach/quests/training_challenge/profile.hpp"
#include <algorithm>
#include "base/core/json_conversions.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::string_view profile_schema = "training_challenge_profile_v1";
// The limit is for one challenge, with the matches of all its tiers in one list.
constexpr std::size_t most_recent_matches = 8;

// The id and outcome of the last match may be absent, as a tier that hasn't been played has none.
Result<TierProgress> read_tier_progress(const Json& record) {
    RecordReader read(record);
    TierProgress progress{.current_streak = read.u64("currentStreak"),
                          .best_streak = read.u64("bestStreak"),
                          .completed_matches = read.u64("completedMatches"),
                          .last_match_id = read.find_text("lastMatchId"),
                          .last_match_outcome = read.find_text("lastMatchOutcome"),
                          .last_match_attempts = read.u64("lastMatchAttempts"),
                          .last_match_successes = read.u64("lastMatchSuccesses"),
                          .updated_at_ms = read.u64("updatedAtMs")};
    // What went wrong in the reads above comes out here, so this has to stand before the progress
    // is returned.
    TRY(read.result());
    return progress;
}

Result<RecentChallengeMatch> read_recent_match(const Json& record) {
    RecordReader read(record);
    RecentChallengeMatch match{.match_id = read.find_text("matchId"),
                               .tier = read.text("tier"),
                               .tier_label = read.text("tierLabel"),
                               .outcome = read.text("outcome"),
                               .attempts = read.u64("attempts"),
                               .successes = read.u64("successes"),
                               .attempt_limit = read.u64("attemptLimit"),
                               .success_target = read.u64("successTarget"),
                               .match_completed = read.boolean("matchCompleted"),
                               .recorded_at_ms = read.u64("recordedAtMs"),
                               .records = read.value("records")};
    // The reader hands over any kind of value, so the shape is checked here.
    if (!match.records.is_array()) read.refuse("records");
    TRY(read.result());
    return match;
}

// The tiers are required, the recent matches may be missing. Both shapes are checked before
// anything is walked through, and one bad tier or match refuses the whole progress.
Result<ChallengeProgress> read_challenge_progress(const Json& record) {
    ChallengeProgress progress;
    RecordReader read(record);
    const Json& tiers = read.value("tiers");
    if (!tiers.is_object()) read.refuse("tiers");
    const Json* matches = read.find("recentMatches");
    if (matches && !matches->is_array()) read.refuse("recentMatches");
    TRY(read.result());
    for (const auto& [tier, each] : tiers.members()) progress.tiers[tier] = TRY(read_tier_progress(each));
    if (matches)
        for (const Json& match : matches->items()) progress.recent_matches.push_back(TRY(read_recent_match(match)));
    return progress;
}

// Checks the fields but not whether the challenge and the tier exist; normalize_profile sees to
// that afterwards.
Result<ChallengeSelection> read_selection(const Json& record) {
    RecordReader read(record);
    ChallengeSelection selection{.challenge_id = read.text("challengeId"),
                                 .tier = read.text("tier"),
                                 .selection_mode = read.text("selectionMode"),
                                 .state = read.text("state"),
                                 .selected_at_ms = read.u64("selectedAtMs")};
    TRY(read.result());
    return selection;
}

bool is_challenge_id(std::string_view id) {
    const auto ids = training_challenge_ids();
    return std::ranges::find(ids, id) != ids.end();
}

// A release may know other challenges than the one that wrote the profile.
void normalize_profile(TrainingProfile& profile) {
    // An unknown challenge is replaced by the default one, and an unknown tier by the first of the
    // challenge. The challenge is settled first, as the tier is looked up in it.
    ChallengeSelection& active = profile.active;
    const TrainingChallenge& selected =
        training_challenge_or_default(is_challenge_id(active.challenge_id) ? active.challenge_id : "");
    active.challenge_id = selected.id;
    active.tier = selected.tier_or_first(active.tier).tier;
    // Blank texts get the values that a fresh ChallengeSelection starts with.
    if (trim(active.selection_mode).empty()) active.selection_mode = ChallengeSelection().selection_mode;
    if (trim(active.state).empty()) active.state = ChallengeSelection().state;
    // The bare lookup is meant to create: the selected tier gets an entry with empty progress if
    // it has none, and an existing entry stays as it is.
    profile.challenges[active.challenge_id].tiers[active.tier];

    // Unknown ids have to go before the loop, which dereferences what it finds for each id that is
    // left.
    std::erase_if(profile.challenges, [](const auto& entry) { return !is_challenge_id(entry.first); });
    for (auto& [id, progress] : profile.challenges) {
        const TrainingChallenge& challenge = *find_training_challenge(id);
        std::erase_if(progress.tiers, [&](const auto& entry) { return !challenge.find_tier(entry.first); });
        // Cuts from the back, where the oldest are, since settle_challenge_match puts new matches
        // in front.
        if (progress.recent_matches.size() > most_recent_matches) progress.recent_matches.resize(most_recent_matches);
    }
}

Json recent_match_record(const RecentChallengeMatch& match) {
    return Json::object({{"matchId", match.match_id},
                         {"tier", match.tier},
                         {"tierLabel", match.tier_label},
                         {"outcome", match.outcome},
                         {"attempts", match.attempts},
                         {"successes", match.successes},
                         {"attemptLimit", match.attempt_limit},
                         {"successTarget", match.success_target},
                         {"matchCompleted", match.match_completed},
                         {"recordedAtMs", match.recorded_at_ms},
                         {"records", match.records}});
}

Json tier_progress_record(const TierProgress& progress) {
    return Json::object({{"currentStreak", progress.current_streak},
                         {"bestStreak", progress.best_streak},
                         {"completedMatches", progress.completed_matches},
                         {"lastMatchId", progress.last_match_id},
                         {"lastMatchOutcome", progress.last_match_outcome},
                         {"lastMatchAttempts", progress.last_match_attempts},
                         {"lastMatchSuccesses", progress.last_match_successes},
                         {"updatedAtMs", progress.updated_at_ms}});
}

// For a weekly history that hasn't begun
std::vector<Json> listed_matches(const TrainingProfile& profile) {
    std::vector<Json> matches;
    // Just the matches still kept are listed; those beyond the limit of each challenge are gone.
    for (const auto& [id, progress] : profile.challenges)
        for (const RecentChallengeMatch& match : progress.recent_matches)
            matches.push_back(Json::object({{"challengeId", id},
                                            {"matchId", match.match_id},
                                            {"outcome", match.outcome},
                                            {"recordedAtMs", match.recorded_at_ms}}));
    return matches;
}

// Replaces the selection as a whole, so its mode and state fall back to their defaults and an
// earlier "completed" is lost. Progress already made in the tier is kept.
void select_tier(TrainingProfile& profile, const TrainingChallenge& challenge, const ChallengeTier& tier,
                 std::uint64_t now_ms) {
    profile.active = {.challenge_id = challenge.id, .tier = tier.tier, .selected_at_ms = now_ms};
    profile.challenges[challenge.id].tiers[tier.tier];
}

// Goes up one tier at most in a call. With a streak target of 3, a streak of 2 changes nothing and
// a streak of 3 selects the next tier; after the last tier the selection stays and is marked
// completed.
void advance_selection(TrainingProfile& profile, std::uint64_t now_ms) {
    const TrainingChallenge& challenge = training_challenge_or_default(profile.active.challenge_id);
    const ChallengeTier& tier = challenge.tier_or_first(profile.active.tier);
    if (profile.progress_of(challenge.id, tier.tier).current_streak < tier.streak_target) return;
    if (const ChallengeTier* next = challenge.tier_after(tier.tier))
        select_tier(profile, challenge, *next, now_ms);
    else
        profile.active.state = "completed";
}

// Stays at the largest number instead of wrapping round to 0, which would wipe out a streak.
void count_up(std::uint64_t& count) { count += count < std::numeric_limits<std::uint64_t>::max() ? 1 : 0; }

}

// Even a new profile goes through the normalizing, so it has a known challenge and tier selected,
// with an entry for its progress.
TrainingProfile::TrainingProfile() { normalize_profile(*this); }

// Creates no entry: what isn't there reads as a shared, empty progress with a streak of 0.
const TierProgress& TrainingProfile::progress_of(std::string_view challenge_id, std::string_view tier) const {
    static const TierProgress none;
    const auto challenge = challenges.find(challenge_id);
    if (challenge == challenges.end()) return none;
    const auto found = challenge->second.tiers.find(tier);
    return found == challenge->second.tiers.end() ? none : found->second;
}

// A view into the profile, which must not be held while a match is settled, as that inserts into
// the list.
std::span<const RecentChallengeMatch> TrainingProfile::recent_matches_of(std::string_view challenge_id) const {
    const auto found = challenges.find(challenge_id);
    if (found == challenges.end()) return {};
    return found->second.recent_matches;
}

// Any part that can't be read fails the whole profile. Unknown challenges and tiers are no
// failure; they are dropped or replaced at the end.
Result<TrainingProfile> read_training_profile(const Json& document) {
    TrainingProfile profile;
    RecordReader read(document);
    // Read just so that a missing version is refused; which version it is isn't compared.
    static_cast<void>(read.text("schemaVersion"));
    const Json& challenges = read.value("challenges");
    if (!challenges.is_object()) read.refuse("challenges");
    const Json& active = read.value("active");
    TRY(read.result());
    profile.active = TRY(read_selection(active));
    // The constructor has already entered the default challenge. It is removed so that the
    // document alone decides, and normalize_profile puts back what the selection needs.
    profile.challenges.clear();
    for (const auto& [id, progress] : challenges.members())
        profile.challenges[id] = TRY(read_challenge_progress(progress));
    // The history may be missing; the profile then keeps the one it was constructed with.
    if (const Json* history = document.find("weeklyHistory"))
        profile.weekly_history = read_weekly_challenge_history(*history, training_challenge_ids());
    normalize_profile(profile);
    return profile;
}

Json training_profile_json(const TrainingProfile& profile) {
    Json challenges = Json::object();
    for (const auto& [id, progress] : profile.challenges) {
        Json tiers = Json::object(), matches = Json::array();
        for (const auto& [tier, each] : progress.tiers) tiers.set(tier, tier_progress_record(each));
        for (const RecentChallengeMatch& match : progress.recent_matches) matches.push(recent_match_record(match));
        challenges.set(id, Json::object({{"tiers", std::move(tiers)}, {"recentMatches", std::move(matches)}}));
    }
    const ChallengeSelection& active = profile.active;
    return Json::object({{"schemaVersion", profile_schema},
                         {"active", Json::object({{"challengeId", active.challenge_id},
                                                  {"tier", active.tier},
                                                  {"selectionMode", active.selection_mode},
                                                  {"state", active.state},
                                                  {"selectedAtMs", active.selected_at_ms}})},
                         {"challenges", std::move(challenges)},
                         {"weeklyHistory", weekly_challenge_history_json(profile.weekly_history)}});
}

// The history is rolled with the matches that the profile still lists, then the selection may move
// up by one tier.
void refresh_training_profile(TrainingProfile& profile, std::uint64_t now_ms) {
    roll_weekly_history(profile.weekly_history, now_ms, listed_matches(profile), training_challenge_ids());
    advance_selection(profile, now_ms);
}

// Takes up the first tier whose streak is still short of its target: if the first is reached and
// the second isn't, the second is selected. If all are reached, it takes the last one. The
// challenge must have at least one tier.
void select_training_challenge(TrainingProfile& profile, const TrainingChallenge& challenge, std::uint64_t now_ms) {
    const auto open = std::ranges::find_if(challenge.tiers, [&](const ChallengeTier& tier) {
        return profile.progress_of(challenge.id, tier.tier).current_streak < tier.streak_target;
    });
    const bool is_done = open == challenge.tiers.end();
    select_tier(profile, challenge, is_done ? challenge.tiers.back() : *open, now_ms);
    // Has to come after select_tier, which resets the state.
    if (is_done) profile.active.state = "completed";
}

// An unassessed attempt counts for the player where it could have decided the match. With a target
// of 2, one success and one unassessed attempt give "unassessed"; with a target of 3 the same is
// "missed" if there were attempts, as even a success would have left one short. No attempts and
// nothing unassessed give "not_triggered".
std::string_view outcome_of(const ChallengeResult& result) {
    const std::uint64_t target =
        training_challenge_or_default(result.challenge_id).tier_or_first(result.tier).success_target;
    const bool is_met = result.successes >= target;
    // The subtraction is unsigned, and the test for an unmet target before it keeps it from going
    // below 0.
    const bool might_be_met = !is_met && result.unassessed > 0 && result.unassessed >= target - result.successes;
    if (result.attempts > 0 && !might_be_met) return is_met ? "completed" : "missed";
    return !is_met && result.unassessed > 0 ? "unassessed" : "not_triggered";
}

// Books one match in three places: the progress of the tier, the recent matches and the weekly
// history. The streak grows with "completed" and falls to 0 with "missed"; "unassessed" and
// "not_triggered" leave it alone, so a streak of 2 survives them.
void settle_challenge_match(TrainingProfile& profile, const ChallengeResult& result, std::uint64_t now_ms) {
    const TrainingChallenge& challenge = training_challenge_or_default(result.challenge_id);
    const ChallengeTier& tier = challenge.tier_or_first(result.tier);
    ChallengeProgress& progress = profile.challenges[challenge.id];
    TierProgress& counted = progress.tiers[tier.tier];
    const std::optional<std::string> match_id = result.match_id.empty() ? std::nullopt : std::optional(result.match_id);
    // The same match reported twice in a row for a tier counts once. A match without an id can't
    // be recognized, so it is booked each time.
    if (match_id && counted.last_match_id == match_id) return;

    const std::string outcome(outcome_of(result));
    if (outcome == "missed") counted.current_streak = 0;
    if (outcome == "completed") {
        count_up(counted.current_streak);
        count_up(counted.completed_matches);
        // Comes after the counting, so that the new streak can be the best one.
        counted.best_streak = std::max(counted.best_streak, counted.current_streak);
    }
    counted.last_match_id = match_id;
    counted.last_match_outcome = outcome;
    counted.last_match_attempts = result.attempts;
    counted.last_match_successes = result.successes;
    counted.updated_at_ms = now_ms;

    auto& matches = progress.recent_matches;
    // The list is shared by all tiers of the challenge, so the match may already stand in it under
    // another one; the new entry replaces it. Without the test for an id, a match that has none
    // would remove all the others that have none.
    if (match_id) std::erase_if(matches, [&](const RecentChallengeMatch& each) { return each.match_id == match_id; });
    const auto records = result.records.items();
    const bool is_completed = result.successes >= tier.success_target;
    // Goes in front, so that cutting the list drops the oldest. The counts and the records are
    // capped at the attempt limit: 5 attempts with a limit of 3 are listed as 3, while the tier's
    // own progress above keeps the 5.
    matches.insert(
        matches.begin(),
        {.match_id = match_id,
         .tier = tier.tier,
         .tier_label = tier.label,
         .outcome = outcome,
         .attempts = std::min(result.attempts, challenge.attempt_limit),
         .successes = std::min(result.successes, challenge.attempt_limit),
         .attempt_limit = challenge.attempt_limit,
         .success_target = tier.success_target,
         .match_completed = is_completed,
         .recorded_at_ms = now_ms,
         .records = Json::Items(records.begin(), records.begin() + static_cast<std::ptrdiff_t>(std::min<std::uint64_t>(
                                                                       records.size(), challenge.attempt_limit)))});
    if (matches.size() > most_recent_matches) matches.resize(most_recent_matches);

    // The weekly history gets the id as it came, so a match without one is passed on with an empty
    // text.
    record_weekly_challenge_match(
        profile.weekly_history,
        {.challenge_id = challenge.id, .match_id = result.match_id, .outcome = outcome, .recorded_at_ms = now_ms},
        training_challenge_ids());
    // Completion is marked here only for the last tier, as there is no next one to move to. A
    // match may also be settled for a tier that isn't selected, and that mustn't touch the state
    // of the current selection.
    const bool is_selected = profile.active.challenge_id == challenge.id && profile.active.tier == tier.tier;
    if (is_completed && is_selected && !challenge.tier_after(tier.tier) && counted.current_streak >= tier.streak_target)
        profile.active.state = "completed";
}

}
