#include <algorithm>
#include <cmath>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/map_places.hpp"
#include "coach/facts/company.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/rule_firing.hpp"
#include "coach/reminders/engine/spoken_lines.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/engine/suppression.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/rule_scope.hpp"

namespace tarnivel::coach {

namespace {

void record_skip(FiringPass& pass, const Json& rule, std::string_view reason) {
    record_suppression(pass.state, rule["id"], rule["text"], pass.player.game_time, reason);
}

void record_call(FiringPass& pass, const FiringRule& firing, std::string_view reason, std::string_view status) {
    if (firing.outcome.jungle_call)
        record_jungle_call_event(pass.state,
                                 {*firing.outcome.jungle_call, firing.id, reason, status, pass.player.game_time});
}

bool has_fired(const ReminderEngineState& state, std::string_view rule_id) {
    const auto count = state.fire_counts.find(rule_id);
    return count != state.fire_counts.end() && count->second > 0;
}

// A match begins with a few of them, not with all.
bool opening_is_full(const FiringPass& pass, const FiringRule& firing) {
    constexpr std::ptrdiff_t most_openings = 3;
    return has_condition(firing.rule, {ConditionKind::opening_once}) && !is_players_own(firing.rule) &&
           std::ranges::count_if(pass.pass.rules.items(), [&](const Json& other) {
               return text_of(other["id"]) != firing.id && has_fired(pass.state, text_of(other["id"])) &&
                      has_condition(other, {ConditionKind::opening_once});
           }) >= most_openings;
}

bool is_within_match_limits(FiringPass& pass, const FiringRule& firing) {
    const auto fired = pass.state.fire_counts.find(firing.id);
    const auto most = firing.rule["maxPerGame"].as_u64();
    if (most && (fired == pass.state.fire_counts.end() ? 0 : fired->second) >= *most) return false;
    if (!opening_is_full(pass, firing)) return true;
    const bool is_first_refusal = pass.state.value_memory.emplace(firing.id + ":opening-limit", true).second;
    if (is_first_refusal) record_skip(pass, firing.rule, "opening_limit");
    return false;
}

// Different rules about the same thing don't follow each other at once; branches of one rule may come together, and a
// greater order doesn't wait for a lesser one. A warning waits for nothing.
bool topic_spacing_blocks(FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t topic_spacing_ms = 15'000;
    const std::uint64_t now = pass.pass.now_ms;
    std::erase_if(pass.state.topic_fires,
                  [&](const TopicFire& fire) { return now >= fire.fired_ms + topic_spacing_ms; });
    const auto topic = rule_topic(firing.rule);
    const auto logical = firing.rule["_logicalRuleId"].as_text();
    const auto& order = pass.state.order;
    const bool is_worth_more = order && order->goal < goal_of_rule(firing.rule);
    return topic && sighting_urgency(firing) == 0 && !has_condition(firing.rule, {ConditionKind::jungle_call}) &&
           std::ranges::any_of(pass.state.topic_fires, [&](const TopicFire& fire) {
               const bool is_sibling = logical && fire.logical_rule_id == *logical && fire.fired_ms == now;
               const bool is_outdone = is_worth_more && fire.rule_id == order->rule_id;
               return fire.topic == *topic && fire.rule_id != firing.id && !is_sibling && !is_outdone;
           });
}

// What several reminders say of the enemy jungler is one piece of news. Who is warned needn't hear where he was seen,
// and who has just been told to stay back needn't be warned.
bool sighting_is_told(FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t news_for_ms = 20'000, stays_back_ms = 12'000;
    if (sighting_urgency(firing) > 0 && is_official_rule(firing.rule) &&
        !has_passed(pass.state.told_to_wait_ms, pass.pass.now_ms, stays_back_ms))
        return true;
    return firing.outcome.sighting && firing.rule["origin"].is_text() &&
           std::ranges::any_of(pass.state.told_sightings, [&](const auto& entry) {
               const auto& [rule_id, told] = entry;
               return rule_id != firing.id && !has_passed(told.at_ms, pass.pass.now_ms, news_for_ms) &&
                      told.urgency >= sighting_urgency(firing);
           });
}

// How many seconds the enemy jungler was away when he was seen, where the program warns of him
std::optional<double> jungler_was_away(const FiringRule& firing) {
    const Json& facts = firing.outcome.facts;
    const auto reach = facts["reach_sec"].as_f64();
    if (!reach || sighting_urgency(firing) == 0 || !is_official_rule(firing.rule)) return {};
    return *reach + facts["seen_ago"].as_f64().value_or(0);
}

// Whoever stands beside him is no news any more: he sees that himself.
bool comes_too_late(const FiringRule& firing) {
    constexpr double beside_him = 1.3;
    const auto was_away = jungler_was_away(firing);
    return was_away && *was_away < beside_him;
}

// Who was seen far away may have gone anywhere since.
bool comes_too_early(const FiringRule& firing) {
    constexpr double far_away = 10;
    const auto was_away = jungler_was_away(firing);
    return was_away && *was_away > far_away;
}

// Whether he has turned away while the warning had to wait
bool goes_away(FiringPass& pass, const FiringRule& firing) {
    constexpr double clearly = 0.5;  // seconds of his way
    constexpr std::uint64_t remembered_ms = 5000;
    const auto was_away = jungler_was_away(firing);
    if (!was_away) return false;
    // Not one of the rule's own keys: those are put back as long as it waits.
    Json& way = pass.state.value_memory["way-of-jungler:" + firing.id];
    const std::uint64_t now = pass.pass.now_ms;
    const Json before = has_passed(std::as_const(way)["atMs"].as_u64().value_or(0), now, remembered_ms) ? Json() : way;
    const bool left = before["leaves"].as_bool() == true;
    const double farthest = before["farthest"].as_f64().value_or(*was_away);  // on the way that he went
    const double goes_on = left ? *was_away - farthest : farthest - *was_away;
    const bool leaves = goes_on < -clearly ? !left : left;
    way = Json::object(
        {{"atMs", now}, {"leaves", leaves}, {"farthest", goes_on > 0 || leaves != left ? *was_away : farthest}});
    return leaves;
}

bool is_half(std::string_view side) { return side == "upper" || side == "lower"; }

std::string told_place_key(const FiringRule& firing) { return firing.id + ":told-place"; }

// Somebody far away was spoken of, and now he is here. Nobody needs to hear the same words twice for that.
bool comes_closer(const FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t same_words_after_ms = 20'000;
    const auto told = pass.state.told_sightings.find(firing.id);
    if (told == pass.state.told_sightings.end() || told->second.urgency >= sighting_urgency(firing)) return false;
    const auto place = pass.state.value_memory.find(told_place_key(firing));
    const bool is_same_place = place != pass.state.value_memory.end() && place->second == firing.outcome.facts["place"];
    return !is_same_place || has_passed(told->second.at_ms, pass.pass.now_ms, same_words_after_ms);
}

// He had gone, and now he comes again.
bool comes_again(const FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t pause_ms = 20'000;
    const auto told = pass.state.told_sightings.find(firing.id);
    if (told == pass.state.told_sightings.end() || sighting_urgency(firing) == 0 || !is_official_rule(firing.rule) ||
        !has_passed(told->second.at_ms, pass.pass.now_ms, pause_ms))
        return false;
    const auto line = pass.state.told_lines.find(firing.id);
    return line == pass.state.told_lines.end() || line->second.is_over;
}

// He has only just been spoken of, and may still pass by.
bool repeats_warning(FiringPass& pass, const FiringRule& firing) {
    constexpr double surely_comes = 4.5;  // seconds away
    if (!firing.outcome.sighting || !comes_closer(pass, firing)) return false;
    const std::uint64_t pause_ms = jungler_was_away(firing).value_or(0) > surely_comes ? 20'000 : 6000;
    return !has_passed(pass.state.told_sightings.at(firing.id).at_ms, pass.pass.now_ms, pause_ms);
}

std::string told_player_key(const FiringRule& firing) { return firing.id + ":told-player"; }

// "Who has a finished item": two may have one within seconds, and none of them gets his first one again.
bool is_about_another(const FiringPass& pass, const FiringRule& firing) {
    const LivePlayer* player = firing.outcome.player;
    const auto told = pass.state.value_memory.find(told_player_key(firing));
    return player && told != pass.state.value_memory.end() && told->second != Json(player->champion) &&
           is_players_own(firing.rule) && has_condition(firing.rule, {ConditionKind::item, ConditionKind::stat}) &&
           text_of(firing.rule["text"]).contains("{champion}");
}

// The enemy jungler on the other side of the map is news at any time.
bool cools_down(FiringPass& pass, const FiringRule& firing) {
    const auto last = pass.state.last_fire_ms.find(firing.id);
    if (last == pass.state.last_fire_ms.end()) return false;
    if (has_passed(last->second, pass.pass.now_ms, rule_cooldown_ms(firing.rule)) || is_about_another(pass, firing))
        return false;
    if (has_condition(firing.rule, {ConditionKind::enemy_jungler_seen})) {
        if (comes_closer(pass, firing) || comes_again(pass, firing)) return false;
        const std::string_view now = text_of(firing.outcome.facts["area"]);
        const auto before = pass.state.last_fire_side.find(firing.id);
        const std::string_view then =
            before == pass.state.last_fire_side.end() ? std::string_view() : std::string_view(before->second);
        const bool are_known = is_half(now) && is_half(then);
        if (are_known && now != then) return false;
        record_skip(pass, firing.rule, are_known ? "cooldown_same_side" : "cooldown_side_unknown");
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
    if (key && pass.answered_calls.contains(*key)) return true;
    const auto refusal = jungle_call_gate(pass.state.jungle_calls, *call, pass.pass.now_ms, pass.player.game_time);
    if (!refusal) return true;
    const bool waits =
        *refusal == "jungle_call_spacing" && queue_jungle_follow_up(pass.state.jungle_calls, *call, firing.id);
    record_call(pass, firing, waits ? "jungle_call_follow_up_wait" : *refusal, waits ? "deferred" : "skipped");
    return false;
}

// Whether that to which he was sent last is still to be had
bool order_stands(const ReminderEngineState& state) {
    const auto told = state.told_lines.find(state.order->rule_id);
    return told != state.told_lines.end() && !told->second.is_over;
}

// Nobody is called away from a greater order: a lesser one waits until he has done with that, or can't do it any more.
// What the jungler is called to has been there for a while, so his calls also leave it at an order for something as
// great.
std::optional<MayFire> answer_by_order(const FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t order_lasts_ms = 45'000;
    const ReminderEngineState& state = pass.state;
    const auto& order = state.order;
    if (!order || order->rule_id == firing.id || has_passed(order->fired_ms, pass.pass.now_ms, order_lasts_ms))
        return {};
    const Goal goal = goal_of_rule(firing.rule);
    if (goal == Goal::none || order->goal < goal) return {};
    const bool is_call = firing.outcome.jungle_call;
    if (order->goal == goal) return is_call && order_stands(state) ? std::optional(MayFire::no) : std::nullopt;
    if (is_call) return MayFire::no;
    return order_stands(state) ? std::optional(MayFire::later) : std::nullopt;
}

// Where the great monster is that is there for him
std::optional<MapPoint> monster_to_take(const Json& rule) {
    const auto conditions = rule["conditions"].items();
    const auto monster = std::ranges::find_if(conditions, [](const Json& condition) {
        return condition_kind(condition) == ConditionKind::objective_state && text_of(condition["state"]) == "up";
    });
    return monster == conditions.end() ? std::nullopt : objective_pit_position(text_of((*monster)["objective"]));
}

// While nobody of his is in the middle, whoever isn't seen there needn't have left.
bool is_lane_unwatched(const ReminderPass& pass, const Json& rule) {
    const LivePlayer* ally = pass.match.ally_in(MatchRole::mid);
    return ally && ally->dead == true && is_official_rule(rule) &&
           has_condition(rule, {ConditionKind::enemy_role_unseen});
}

// What has happened is news for a while only; what lasts may wait as long as it does.
MayFire wait_for_moment(FiringPass& pass, const FiringRule& firing) {
    constexpr std::uint64_t news_for_ms = 20'000;
    const auto since = pass.state.waiting_since_ms.try_emplace(firing.id, pass.pass.now_ms).first;
    const Json* call = firing.outcome.jungle_call;
    if (call) hold_jungle_call(pass.state.jungle_calls, *call, firing.id, pass.pass.now_ms);
    const bool lasts = call || !firing.outcome.pulse || firing.outcome.sighting;
    return lasts || !has_passed(since->second, pass.pass.now_ms, news_for_ms) ? MayFire::later : MayFire::no;
}

}

MayFire may_fire(FiringPass& pass, const FiringRule& firing) {
    const bool is_again = firing.outcome.redelivery;  // it was charged the first time
    if (!is_again && (!is_within_match_limits(pass, firing) || is_lane_unwatched(pass.pass, firing.rule) ||
                      sighting_is_told(pass, firing) || comes_too_late(firing) || cools_down(pass, firing)))
        return MayFire::no;
    const auto by_order = is_again ? std::nullopt : answer_by_order(pass, firing);
    if (by_order == MayFire::no) return MayFire::no;
    const bool leaves = goes_away(pass, firing);
    const LineMoment moment{pass.player.game_time, pass.pass.now_ms, pass.pass.now_ms};
    if (by_order == MayFire::later || topic_spacing_blocks(pass, firing) || repeats_warning(pass, firing) ||
        comes_too_early(firing) || leaves || !may_be_sent(pass.pass, firing.rule) ||
        (!is_again && would_be_third_line(pass.state, firing.rule, text_of(firing.rule["text"]), moment)))
        return wait_for_moment(pass, firing);
    return call_may_come(pass, firing) ? MayFire::yes : MayFire::no;
}

bool may_be_sent(const ReminderPass& pass, const Json& rule) {
    const Errand errand = errand_of_official_rule(rule);
    const Json& battlefield = pass.reading("battlefield");
    if (!may_send(errand, battlefield, pass.match)) return false;
    if (errand != Errand::take) return true;
    const auto monster = monster_to_take(rule);
    return monster ? is_within_way(battlefield, *monster) : !is_in_own_base(battlefield, pass.match);
}

int sighting_urgency(const FiringRule& firing) {
    const bool warns = has_condition(firing.rule, {ConditionKind::enemy_jungler_reach});
    return firing.outcome.sighting && warns ? 1 + static_cast<int>(firing.outcome.sighting->approach) : 0;
}

void remember_whom_it_told_of(FiringPass& pass, const FiringRule& firing) {
    if (const LivePlayer* player = firing.outcome.player)
        pass.state.value_memory.insert_or_assign(told_player_key(firing), player->champion);
    if (!firing.outcome.sighting) return;
    pass.state.told_sightings.insert_or_assign(
        firing.id, ReminderEngineState::ToldSighting{pass.pass.now_ms, sighting_urgency(firing)});
    pass.state.value_memory.insert_or_assign(told_place_key(firing), firing.outcome.facts["place"]);
}

std::uint64_t rule_cooldown_ms(const Json& rule) {
    // What comes at intervals keeps its distance by itself. A line that began a little late would cost the next one.
    const bool keeps_distance =
        text_of(rule["op"]) != "or" && std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
            return condition_kind(condition) == ConditionKind::interval &&
                   number_of(condition, "value") >= number_of(rule, "cooldownSec");
        });
    const double ms = keeps_distance ? 0 : std::ceil(number_of(rule, "cooldownSec") * 1000);
    constexpr double most = 1e18;  // for ever
    return ms > 0 ? static_cast<std::uint64_t>(std::min(ms, most)) : 0;
}

std::optional<std::pair<std::string, std::string>> call_release_key(const FiringRule& firing) {
    const auto logical = firing.rule["_logicalRuleId"].as_text();
    const auto event = firing.outcome.jungle_call ? (*firing.outcome.jungle_call)["eventId"].as_text() : std::nullopt;
    if (!logical || !event) return {};
    return std::pair(std::string(*logical), std::string(*event));
}

}
