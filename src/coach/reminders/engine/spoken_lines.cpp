/*
 * Keeps a short list of the lines that pack and session reminders have spoken, and refuses a new
 * one that resembles a recent line of another rule or would be the third at one moment. Checking
 * and remembering are separate calls, so that a line which passes the check but isn't spoken
 * leaves no trace in the list.
 */
#include "coach/reminders/engine/spoken_lines.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/engine/suppression.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t near_ms = 60'000, same_moment_ms = 5000;
constexpr double near_secs = 65, opening_ends = 100;

bool takes_part(const Json& rule, std::string_view line) {
    return rule["speak"].as_bool() != false && !trim(line).empty() && rule["_packBoth"].as_bool() != true &&
           (rule["_packDeckId"].is_text() || rule["sessionOnly"].as_bool() == true);
}

void record_line(ReminderEngineState& state, const Json& rule, std::string_view line, const SpokenLine& other,
                 const LineMoment& moment, std::string_view reason) {
    Json& record = record_suppression(state, rule["id"], line, moment.game_time, reason);
    record.set("otherRuleId", other.rule_id);
    record.set("otherText", other.text);
    if (reason == "merged_with_similar") record.set("semanticDuplicate", true);
}

}

bool check_spoken_duplicate(ReminderEngineState& state, const Json& rule, std::string_view line,
                            const LineMoment& moment) {
    // Calls aren't refused here, but they are remembered, so a later line can still be found too
    // similar to one.
    if (!takes_part(rule, line) || has_condition(rule, {ConditionKind::resource_call, ConditionKind::jungle_call}))
        return false;
    const std::string_view id = text_of(rule["id"]);
    const auto logical_id = rule["_logicalRuleId"].as_text();
    const bool is_opening = has_condition(rule, {ConditionKind::opening_once});
    std::vector<SpokenLine>& lines = state.spoken_lines;
    // Lines of the opening outlive the minute until game second 100, since they are compared with
    // each other however far apart they are.
    std::erase_if(lines, [&](const SpokenLine& spoken) {
        return has_passed(spoken.spoken_at_ms, moment.now_ms, near_ms) &&
               !(spoken.is_opening && moment.game_time <= opening_ends);
    });

    const SimilarityProfile profile = build_similarity_profile(line);
    const auto same = std::ranges::find_if(lines, [&](const SpokenLine& spoken) {
        // Otherwise both clocks must agree: a line from game second 300 isn't near one at 370,
        // even if less than a minute has really passed.
        const bool is_near =
            (is_opening && spoken.is_opening) || (!has_passed(spoken.spoken_at_ms, moment.now_ms, near_ms) &&
                                                  std::abs(spoken.game_time - moment.game_time) <= near_secs);
        return spoken.rule_id != id && is_near && is_semantic_duplicate(spoken.profile, profile);
    });
    if (same != lines.end()) {
        record_line(state, rule, line, *same, moment, "merged_with_similar");
        return true;
    }
    if (is_opening) return false;

    const SpokenLine* last = nullptr;
    int at_this_moment = 0;
    for (const SpokenLine& spoken : lines) {
        const bool is_sibling = logical_id && spoken.logical_rule_id == *logical_id;
        // Lines of the opening, calls, and branches of the same logical rule don't use up a place
        // at this moment.
        if (spoken.rule_id == id || spoken.is_opening || spoken.is_call || is_sibling ||
            has_passed(spoken.spoken_at_ms, moment.now_ms, same_moment_ms))
            continue;
        ++at_this_moment;
        last = &spoken;
    }
    // Two lines of others within five seconds are accepted and the third is refused. As the list
    // runs from old to new, last is the latest of them.
    if (at_this_moment < 2) return false;
    record_line(state, rule, line, *last, moment, "same_moment_limit");
    return true;
}

void remember_spoken_line(ReminderEngineState& state, const Json& rule, std::string_view line,
                          const LineMoment& moment) {
    constexpr std::size_t most_lines = 64;
    if (!takes_part(rule, line)) return;
    SpokenLine spoken{.rule_id = std::string(text_of(rule["id"])),
                      .text = std::string(line),
                      .profile = build_similarity_profile(line),
                      .game_time = moment.game_time,
                      .spoken_at_ms = moment.now_ms,
                      .fired_ms = moment.fired_ms,
                      .is_opening = has_condition(rule, {ConditionKind::opening_once}),
                      .is_call = has_condition(rule, {ConditionKind::resource_call, ConditionKind::jungle_call})};
    if (const auto logical_id = rule["_logicalRuleId"].as_text()) spoken.logical_rule_id = std::string(*logical_id);
    state.spoken_lines.push_back(std::move(spoken));
    // One line is added at a time, so removing the oldest one is enough to stay at 64.
    if (state.spoken_lines.size() > most_lines) state.spoken_lines.erase(state.spoken_lines.begin());
}

}
