/*
 * Decides whether a rule that holds may fire now. may_fire asks in turn about the limits of the
 * match, the spacing of topics, the rule's own cooldown and the pacing of the jungler's calls, and
 * stops at the first refusal. The answers rest on what earlier fires left in the state, such as
 * last_fire_ms and topic_fires. Asking isn't free of effects: refusals may be recorded, old topic
 * fires are dropped, and a call may be queued.
 */
#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/rule_firing.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/engine/suppression.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

// Without a line there was nothing to say anyway.
void record_skip(FiringPass& pass, const FiringRule& firing, std::string_view reason) {
    if (firing.line) record_suppression(pass.state, firing.id, *firing.line, pass.player.game_time, reason);
}

void record_call(FiringPass& pass, const FiringRule& firing, std::string_view reason, std::string_view status) {
    if (firing.outcome.jungle_call)
        record_jungle_call_event(pass.state,
                                 {*firing.outcome.jungle_call, firing.id, reason, status, pass.player.game_time});
}

// An entry with a count of zero is the same as no entry.
bool has_fired(const ReminderEngineState& state, std::string_view rule_id) {
    const auto count = state.fire_counts.find(rule_id);
    return count != state.fire_counts.end() && count->second > 0;
}

// A match begins with a few of them, not with all.
bool opening_is_full(const FiringPass& pass, const FiringRule& firing) {
    constexpr std::ptrdiff_t most_openings = 3;
    // The rule itself isn't counted, so one that has already fired doesn't take up a place against
    // itself. With three others fired, a fourth is refused.
    return has_condition(firing.rule, {ConditionKind::opening_once}) &&
           std::ranges::count_if(pass.pass.rules.items(), [&](const Json& other) {
               return text_of(other["id"]) != firing.id && has_fired(pass.state, text_of(other["id"])) &&
                      has_condition(other, {ConditionKind::opening_once});
           }) >= most_openings;
}

bool is_within_match_limits(FiringPass& pass, const FiringRule& firing) {
    const auto fired = pass.state.fire_counts.find(firing.id);
    const auto most = firing.rule["maxPerGame"].as_u64();
    // Without maxPerGame there is no limit, while a limit of 0 refuses even the first fire.
    if (most && (fired == pass.state.fire_counts.end() ? 0 : fired->second) >= *most) return false;
    if (!opening_is_full(pass, firing)) return true;
    // emplace succeeds only while the mark is missing, so a refusal that repeats in every pass is
    // recorded once.
    const bool is_first_refusal = pass.state.value_memory.emplace(firing.id + ":opening-limit", true).second;
    if (is_first_refusal) record_skip(pass, firing, "opening_limit");
    return false;
}

// Different rules about the same thing don't follow each other at once; branches of one rule may come together.
bool topic_spacing_blocks(FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t topic_spacing_ms = 15'000;
    const std::uint64_t now = pass.pass.now_ms;
    // Adding to the older time avoids an unsigned difference that could wrap. A fire at 100,000 ms
    // stops counting at 115,000.
    std::erase_if(pass.state.topic_fires,
                  [&](const TopicFire& fire) { return now >= fire.fired_ms + topic_spacing_ms; });
    const auto topic = rule_topic(firing.rule);
    const auto logical = firing.rule["_logicalRuleId"].as_text();
    return topic && !has_condition(firing.rule, {ConditionKind::jungle_call}) &&
           std::ranges::any_of(pass.state.topic_fires, [&](const TopicFire& fire) {
               // Branches are let through only within the same pass, which the equal time shows; a
               // branch that comes later is spaced like any other rule.
               const bool is_sibling = logical && fire.logical_rule_id == *logical && fire.fired_ms == now;
               return fire.topic == *topic && fire.rule_id != firing.id && !is_sibling;
           });
}

bool is_half(std::string_view side) { return side == "upper" || side == "lower"; }

// The enemy jungler on the other side of the map is news at any time.
bool cools_down(FiringPass& pass, const FiringRule& firing) {
    const auto last = pass.state.last_fire_ms.find(firing.id);
    if (last == pass.state.last_fire_ms.end()) return false;
    if (has_passed(last->second, pass.pass.now_ms, rule_cooldown_ms(firing.rule))) return false;
    if (has_condition(firing.rule, {ConditionKind::enemy_jungler_seen})) {
        const std::string_view now = text_of(firing.outcome.facts["area"]);
        const auto before = pass.state.last_fire_side.find(firing.id);
        const std::string_view then =
            before == pass.state.last_fire_side.end() ? std::string_view() : std::string_view(before->second);
        // From "upper" to "lower" the cooldown is lifted. With "mid" or no side on either end
        // nothing proves a change, so it goes on running.
        const bool are_known = is_half(now) && is_half(then);
        if (are_known && now != then) return false;
        record_skip(pass, firing, are_known ? "cooldown_same_side" : "cooldown_side_unknown");
    }
    record_call(pass, firing, "jungle_call_rule_limit", "skipped");
    return true;
}

// A follow-up that comes too early waits; this rule says it then.
bool call_may_come(FiringPass& pass, const FiringRule& firing) {
    const Json* call = firing.outcome.jungle_call;
    if (!call) return true;
    if (!(*call)["eventId"].is_text()) return false;
    const auto key = call_release_key(firing);
    // A branch joins the call that its sibling has answered in this pass, without being held to
    // the distance from that same call.
    if (key && pass.answered_calls.contains(*key)) return true;
    const auto refusal = jungle_call_gate(pass.state.jungle_calls, *call, pass.pass.now_ms, pass.player.game_time);
    if (!refusal) return true;
    // Only a refusal for spacing can turn into waiting, and only if the queue accepts the call;
    // otherwise it is skipped.
    const bool waits =
        *refusal == "jungle_call_spacing" && queue_jungle_follow_up(pass.state.jungle_calls, *call, firing.id);
    record_call(pass, firing, waits ? "jungle_call_follow_up_wait" : *refusal, waits ? "deferred" : "skipped");
    return false;
}

}

bool may_fire(FiringPass& pass, const FiringRule& firing) {
    const bool is_again = firing.outcome.redelivery;  // it was charged the first time
    // call_may_come() stands last because it can queue the call, which should happen only when
    // nothing else is in the way. A repeat is spared the limits and the cooldown, but not the
    // spacing of topics.
    return (is_again || is_within_match_limits(pass, firing)) && !topic_spacing_blocks(pass, firing) &&
           (is_again || !cools_down(pass, firing)) && call_may_come(pass, firing);
}

std::uint64_t rule_cooldown_ms(const Json& rule) {
    // What comes at intervals keeps its distance by itself. A line that began a little late would cost the next one.
    const bool keeps_distance =
        text_of(rule["op"]) != "or" && std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
            // An interval of 60 s with a cooldown of 45 s needs no cooldown, while one of 30 s
            // keeps it. Under "or" another condition could fire in between, so there the cooldown
            // stays.
            return condition_kind(condition) == ConditionKind::interval &&
                   number_of(condition, "value") >= number_of(rule, "cooldownSec");
        });
    const double ms = keeps_distance ? 0 : std::ceil(number_of(rule, "cooldownSec") * 1000);
    // Converting a double beyond the range of the integer would be undefined, so it is capped
    // first. The cap also leaves room to add a time to it.
    constexpr double most = 1e18;  // for ever
    return ms > 0 ? static_cast<std::uint64_t>(std::min(ms, most)) : 0;
}

// Both parts are needed: without a logical rule there are no branches to share a call with, and
// without an event no call to share.
std::optional<std::pair<std::string, std::string>> call_release_key(const FiringRule& firing) {
    const auto logical = firing.rule["_logicalRuleId"].as_text();
    const auto event = firing.outcome.jungle_call ? (*firing.outcome.jungle_call)["eventId"].as_text() : std::nullopt;
    if (!logical || !event) return {};
    return std::pair(std::string(*logical), std::string(*event));
}

}
