/*
 * Replays one reminder rule on the recording of one match and judges whether it would have fired
 * in time for a chosen moment. The request is checked and its rule split into branches, the
 * recording is loaded with a minimap where there is one, and the firing times are held against a
 * short window before the moment. Errors are returned only for requests that don't pass the
 * checks; later obstacles become ordinary answers with `available` false. The current player is
 * compared once more at the end, ahead of any result.
 */
#include "coach/reminder_review/practice_trial.hpp"
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/reminder_review/minimap_frames.hpp"
#include "coach/reminder_review/rule_replay.hpp"
#include "coach/reminders/conditions/situation.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"
#include "services/recording/documents/recording_paths.hpp"
#include "services/settings/account_identity.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

struct Practice {
    recording::RecordedMatch match;
    Json rules;                    // the reminder, or each of its branches
    std::optional<double> moment;  // of the match, in seconds
};

Result<Practice> read_practice(const settings::Settings& settings, const Json& request) {
    // Six hours: 6 * 3600 * 1000 ms.
    constexpr std::uint64_t longest_match_ms = 21'600'000;
    if (!settings::runtime_auth_token(settings)) return fail("authentication_required");
    const auto game_id = positive(json_i64_or_text(request["gameId"]));
    if (!game_id) return fail("invalid_game_id");
    if (!request["rule"].is_object()) return fail("invalid_rule");
    // Validation and normalisation work on lists, so the single rule is wrapped in one. Validation
    // comes first, and normalisation gets only rules that passed it.
    Json rules = Json::array({request["rule"]});
    TRY(validate_reminder_rules(rules));
    rules = TRY(normalize_reminder_rules(std::move(rules)));

    Practice practice{.match = recording::match_of_current_player(*game_id)};
    // A null anchor leaves `moment` empty; the rule is then replayed without being judged. An
    // anchor of 90'500 ms becomes 90.5 seconds.
    if (const Json& anchor = request["anchorTimeMs"]; !anchor.is_null()) {
        const auto ms = anchor.as_u64();
        if (!ms || *ms < 1 || *ms > longest_match_ms) return fail("invalid_anchor_time");
        practice.moment = static_cast<double>(*ms) / 1000;
    }
    // A rule that is off never fires, yet the player may try one. It is switched on before the
    // split, so that the branches are made from the enabled rule.
    rules.item(0).set("enabled", true);
    practice.rules = Json(expand_rule_branches(std::as_const(rules)[0]));
    return practice;
}

// Carries the same names as a judged match, with null for the times, so that "unknown" can't be
// mistaken for "never fired". judge adds anchorWindowCovered where the window is the reason.
Json outcome_without_times(const Practice& practice, std::string_view reason, std::string_view source) {
    return Json::object({{"gameId", std::to_string(practice.match.game_id)},
                         {"available", false},
                         {"unavailableReason", reason},
                         {"visualSource", source},
                         {"anchorTimeSec", practice.moment},
                         {"gameTimes", nullptr},
                         {"totalTriggers", nullptr},
                         {"leadAlertSec", nullptr},
                         {"leadSec", nullptr}});
}

// All times of a reminder's branches, or why none can be told
Result<std::vector<double>> times_of(const Json& entries) {
    // A reason counts only if no branch has a time: with {120, 300} from one branch and none from
    // another, the result is 120 and 300. If nothing fired and a branch gave a reason, the last
    // such reason is the error. Empty lists without a reason are a success: the rule simply never
    // fired.
    std::vector<double> times;
    std::string_view reason;
    for (const Json& entry : entries.items()) {
        if (!entry["gameTimes"].is_array()) reason = text_of(entry["unavailableReason"]);
        for (const Json& time : entry["gameTimes"].items()) times.push_back(time.as_f64().value_or(0));
    }
    if (times.empty() && !reason.empty()) return fail(std::string(reason));
    // judge relies on this order to find the latest time within its window.
    std::ranges::sort(times);
    return times;
}

// When a reminder helps with what happens at a moment: early enough to act on it, and not long forgotten
struct HelpfulTime {
    // A moment at 600 gives 565 to 597, one at 20 gives 0 to 17. At 2 the end is -1, before the
    // start, so the window contains nothing.
    explicit HelpfulTime(double moment) : first(std::max(moment - 35, 0.0)), last(moment - 3) {}
    bool contains(double time) const { return time >= first && time <= last; }
    double first, last;
};

// One or two stray frames with a minimap don't make the window seen; it takes three of them inside
// it.
bool is_seen_during(const ReviewedMatch& match, const HelpfulTime& window) {
    constexpr std::ptrdiff_t fewest_frames = 3;
    return std::ranges::count_if(match.frames, [&](const ReviewFrame& frame) {
               return window.contains(frame.game_time) && shows_minimap(frame);
           }) >= fewest_frames;
}

Result<Json> judge(const Practice& practice, const ReviewedMatch& match, std::string_view source, const Scope& scope) {
    const TriedRules tried{.density = "standard", .rules = practice.rules};
    const std::vector<Json> results = TRY(replay_rules(match, {&tried, 1}, scope));
    const auto times = times_of(results.front()["rules"]);
    if (!times) return outcome_without_times(practice, times.error().text(), source);

    std::optional<bool> is_covered;
    std::optional<double> alert, lead;
    if (practice.moment) {
        const HelpfulTime window(*practice.moment);
        // The times ascend, so the last match kept is the latest. For a moment at 600 and times
        // 570, 590 and 610, the alert is 590 and the lead 10 seconds.
        for (const double time : *times)
            if (window.contains(time)) alert = time;
        // Covered when there is no window to look into (a moment before 3 seconds), when the rules
        // don't need the map, or when the map was seen often enough.
        is_covered = window.last < 0 || !rules_use_map_state(practice.rules) || is_seen_during(match, window);
        if (alert) lead = to_tenths(*practice.moment - *alert);
    }
    // Silence proves nothing if the map wasn't seen in the window. A firing anywhere in the match
    // keeps the normal answer, which then reports the window as uncovered. Without a moment
    // is_covered is unset, and that doesn't equal false.
    if (is_covered == false && times->empty()) {
        Json outcome = outcome_without_times(practice, "anchor_window_uncovered", source);
        outcome.set("anchorWindowCovered", false);
        return outcome;
    }
    return Json::object({{"gameId", match.game_id},
                         {"available", true},
                         {"unavailableReason", nullptr},
                         {"visualSource", source},
                         {"gameTimes", Json(*times)},
                         {"totalTriggers", times->size()},
                         {"anchorTimeSec", practice.moment},
                         {"anchorWindowCovered", is_covered},
                         {"leadAlertSec", alert},
                         {"leadSec", lead}});
}

Result<Json> try_on_recording(const Practice& practice, const Scope& scope) {
    const auto& player = practice.match;
    if (!settings::is_known_player(player.account, player.user_scope))
        return outcome_without_times(practice, "no_recording", "none");
    const auto sources = recording::reminder_sources_for_game(player, recording::recording_root_directories());
    if (!sources.all_sessions_finished || sources.live_client_sample_paths.empty())
        return outcome_without_times(practice, "no_recording", "none");
    ReviewedMatch match = read_match_with_minimap(sources, player.account, scope);
    // Reading may have stopped at the time limit, and a match read in part must not be judged.
    TRY(scope.check());
    if (!match.can_be_replayed())
        return outcome_without_times(practice, match.rows ? "recording_inputs_unavailable" : "no_recording", "none");
    // The video is consulted only for rules that use the map. This may change the match's frames,
    // so it has to come before is_seen and the judgement.
    const bool is_from_video = rules_use_map_state(practice.rules) && take_minimap_of_video(match, sources);
    const bool is_seen = std::ranges::any_of(match.frames, shows_minimap);
    return judge(practice, match,
                 is_from_video             ? "postgame_video_minimap"
                 : match.has_minimap_track ? "minimap_track"
                 : is_seen                 ? "live_samples"
                                           : "none",
                 scope);
}

}

Result<Json> try_rule_on_match(const settings::Settings& settings, const Json& request, const Scope& scope) {
    const Practice practice = TRY(read_practice(settings, request));
    // The result is kept without TRY, so that the player is compared even after a failure; an
    // error left after that is told as timed_out.
    auto outcome = try_on_recording(practice, scope.within(10s));
    if (recording::match_of_current_player(practice.match.game_id) != practice.match)
        return Json::object(
            {{"error", "account_changed"}, {"gameId", std::to_string(practice.match.game_id)}, {"available", false}});
    return outcome ? *std::move(outcome) : outcome_without_times(practice, "timed_out", "none");
}

}
