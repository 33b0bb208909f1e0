/*
 * Keeps the charge of a rule's fire open until it is known whether the notice was heard. A
 * registered fire can be confirmed by a receipt, released so that its charge is given back, or
 * dropped when its time runs out, which lets the charge stand. Releasing only marks the entry, so
 * a late receipt can still charge it again. The pending fires, their event keys and the last fire
 * times in the shared state have to change together.
 */
#include "coach/reminders/engine/delivery_limits.hpp"
#include <algorithm>
#include "base/core/numbers.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/reminders/engine/state.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

using Time = std::optional<std::uint64_t>;

// From a time that a fire left behind, over fires that were given back, to the last one that counts.
Time resolve_previous_fire_time(const ReminderEngineState& state, std::string_view rule_id, Time candidate) {
    // Follows previous_fire_ms back through released fires of the rule. Say the fires at 9000
    // (previous 5000) and 5000 (previous 1000) are both released: candidate 5000 leads to 1000,
    // which no released fire has, so 1000 is returned. The number of pending fires bounds the
    // walk, so a circle of times can't keep it going.
    for (std::size_t steps = 0; steps < state.pending_fires.size(); ++steps) {
        if (!candidate) return {};
        const auto released = std::ranges::find_if(state.pending_fires, [&](const auto& entry) {
            const PendingFire& fire = entry.second;
            return fire.rule_id == rule_id && fire.released && fire.fired_ms == *candidate;
        });
        if (released == state.pending_fires.end() || released->second.previous_fire_ms == candidate) return candidate;
        candidate = released->second.previous_fire_ms;
    }
    return {};
}

// Nobody has heard it, so it stands in no other reminder's way.
void forget_fire(ReminderEngineState& state, const PendingFire& fire) {
    const auto is_its = [&](const auto& trace) {
        return trace.rule_id == fire.rule_id && trace.fired_ms == fire.fired_ms;
    };
    std::erase_if(state.topic_fires, is_its);
    std::erase_if(state.claimed_seconds, is_its);
    std::erase_if(state.spoken_lines, is_its);
    std::erase_if(state.claimed_moments, [&](const auto& entry) { return is_its(entry.second); });
}

// Gives the charge back, once. True when it did.
bool release_pending_fire(ReminderEngineState& state, std::string_view fire_id) {
    const auto found = state.pending_fires.find(fire_id);
    if (found == state.pending_fires.end() || found->second.released) return false;
    PendingFire& fire = found->second;
    // The entry stays in the map with this mark, so a second release changes nothing and a receipt
    // that still arrives can find the fire.
    fire.released = true;
    if (const auto count = state.fire_counts.find(fire.rule_id); count != state.fire_counts.end() && count->second > 0)
        --count->second;
    const auto last = state.last_fire_ms.find(fire.rule_id);
    // When the rule has fired again since, the last time belongs to that later fire and stays. If
    // that one is released too, the walk over released fires skips this one.
    if (last == state.last_fire_ms.end() || last->second != fire.fired_ms) return true;
    if (const Time before = resolve_previous_fire_time(state, fire.rule_id, fire.previous_fire_ms))
        last->second = *before;
    else
        state.last_fire_ms.erase(last);
    if (fire.previous_side) state.last_fire_side.insert_or_assign(fire.rule_id, *fire.previous_side);
    return true;
}

void drop_pending_fire(ReminderEngineState& state, std::string_view fire_id) {
    const auto found = state.pending_fires.find(fire_id);
    if (found == state.pending_fires.end()) return;
    const PendingFire fire = std::move(found->second);
    state.pending_fires.erase(found);
    if (fire.event_key) state.pending_fire_keys.erase(*fire.event_key);
    // A released fire that leaves the map can no longer be skipped by the walk, so later fires
    // that point at its time are linked to the one before it. Otherwise their release would
    // restore a time that had been given back.
    if (!fire.released) return;
    const Time before = resolve_previous_fire_time(state, fire.rule_id, fire.previous_fire_ms);
    for (auto& [id, other] : state.pending_fires)
        if (other.rule_id == fire.rule_id && other.previous_fire_ms == fire.fired_ms) other.previous_fire_ms = before;
}

// The pending fire that a notice or its receipt belongs to
std::string_view fire_of_notice(const ReminderEngineState& state, const Json& notice) {
    // Game, rule and event key must all agree, and a notice without a key fits only a fire without
    // one. The view returned points at the map's own key and ends with the entry; an empty one
    // means no match.
    const auto id = notice["fireId"].as_text();
    const auto found = id ? state.pending_fires.find(*id) : state.pending_fires.end();
    if (notice["gameId"].as_text() != state.game_id || found == state.pending_fires.end()) return {};
    const PendingFire& fire = found->second;
    const auto key = notice["eventKey"].as_text();
    const bool is_same_notice = key ? fire.event_key == *key : !fire.event_key;
    return is_same_notice && notice["ruleId"].as_text() == fire.rule_id ? std::string_view(found->first)
                                                                        : std::string_view();
}

void forget_rule(ReminderEngineState& state, const std::string& id) {
    forget_conditions(state, id);
    state.rule_texts.erase(id);
    const auto evidence = state.evidence_fires.find(id);
    if (evidence == state.evidence_fires.end()) return;
    state.evidence_fire_keys.erase(evidence->second.event_key);
    state.evidence_fires.erase(evidence);
}

struct RuleNow {
    bool enabled = false;
    std::string text;
};
// Of two rules with the same id the later one wins, and a rule without an id is left out. The text
// is the whole rule, so a change to its conditions or its delivery makes it another version.
std::map<std::string, RuleNow, std::less<>> index_rules(const Json& rules) {
    std::map<std::string, RuleNow, std::less<>> index;
    for (const Json& rule : rules.items())
        if (const auto id = rule["id"].as_text())
            index.insert_or_assign(std::string(*id), RuleNow{rule["enabled"].as_bool() == true, rule.to_text()});
    return index;
}

}

void forget_conditions(ReminderEngineState& state, const std::string& rule_id) {
    // The keys of one rule lie side by side.
    const auto forget_in = [first = rule_id + ":", end = rule_id + ";"](auto& memory) {
        // The character ';' directly follows ':', so the range holds just the keys that begin with
        // the id and a colon. For r1 it takes r1:0 but leaves r10:0, since '0' sorts before ':'.
        memory.erase(memory.lower_bound(first), memory.lower_bound(end));
    };
    forget_in(state.value_memory);
    forget_in(state.situation_holds);
    forget_in(state.vitals_latches);
    state.last_match.erase(rule_id);
}

bool rule_takes_receipts(const Json& rule) {
    // A missing speak field counts as spoken, but a missing showText field counts as not shown.
    return rule["speak"].as_bool() != false && rule["showText"].as_bool() != true && rule["light"].is_null() &&
           rule["capsule"].is_null() && rule["sound"].is_null() && rule["conditions"].is_array() &&
           !has_condition(rule, {ConditionKind::resource_call});
}

void register_pending_fire(ReminderEngineState& state, std::string fire_id, PendingFire fire) {
    if (state.pending_fires.contains(fire_id)) return;
    if (fire.event_key) {
        // A fire with an event key can still be reported on after its line has ended, so it is
        // kept longer: until 13000 instead of 10000.
        fire.until_ms += receipts_take_ms;
        state.pending_fire_keys.insert_or_assign(*fire.event_key, fire_id);
    }
    state.pending_fires.emplace(std::move(fire_id), std::move(fire));
}

void release_expired_pending_fires(ReminderEngineState& state, std::uint64_t now_ms) {
    // Ids are gathered first because dropping erases from the map being walked. Dropping gives
    // nothing back, so a fire that nobody reported on in time keeps its charge.
    std::vector<std::string> expired;
    for (const auto& [id, fire] : state.pending_fires)
        if (fire.until_ms <= now_ms) expired.push_back(id);
    for (const std::string& id : expired) drop_pending_fire(state, id);
}

void release_notice_fire(ReminderEngineState& state, const Json& notice) {
    if (const std::string_view id = fire_of_notice(state, notice); !id.empty()) release_and_forget_fire(state, id);
}

void settle_notice_fire(ReminderEngineState& state, const Json& notice) {
    drop_pending_fire(state, std::string(fire_of_notice(state, notice)));
}

void release_and_forget_fire(ReminderEngineState& state, std::string_view fire_id) {
    if (release_pending_fire(state, fire_id)) forget_fire(state, state.pending_fires.find(fire_id)->second);
}

void record_delivery_receipt(ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    if (notice["gameId"].as_text() != state.game_id) return;
    // The id is copied because extracting destroys the entry whose key the view points at, and
    // last_speech still needs it.
    if (const std::string id(fire_of_notice(state, notice)); !id.empty()) {
        const PendingFire fire = std::move(state.pending_fires.extract(id).mapped());
        if (fire.event_key) state.pending_fire_keys.erase(*fire.event_key);
        // A released fire had its count taken back, so hearing it after all charges it again. The
        // last fire time also moves to the receipt: a fire at 1000 confirmed at 1800 counts from
        // 1800, unless a later time is already there.
        if (fire.released) ++state.fire_counts[fire.rule_id];
        std::uint64_t& last = state.last_fire_ms[fire.rule_id];
        last = std::max(last, now_ms);
        state.last_speech.insert_or_assign(fire.rule_id, ReminderEngineState::Speech{now_ms, id});
    }
    // This part runs even without a pending fire. Once the key is erased, a later skip of the same
    // notice can't suppress the evidence any more.
    const auto key = state.evidence_fire_keys.find(notice["eventKey"].as_text().value_or(""));
    if (key == state.evidence_fire_keys.end()) return;
    if (const auto fire = state.evidence_fires.find(key->second); fire != state.evidence_fires.end())
        fire->second.suppressed = false;
    state.evidence_fire_keys.erase(key);
}

// The receipt must name this game, the state's last role and its own id: for game g, role r and id
// k only g:r:k passes. So a report made under another role is ignored.
void record_delivery_skip(ReminderEngineState& state, const Json& receipt) {
    const auto id = receipt["receiptId"].as_text();
    if (!id || receipt["gameId"].as_text() != state.game_id ||
        receipt["semanticKey"].as_text() != fmt::format("{}:{}:{}", state.game_id, state.last_role, *id) ||
        !one_of(receipt["phase"], {"failed", "skipped"}))
        return;
    if (const auto fire = state.pending_fire_keys.find(*id); fire != state.pending_fire_keys.end())
        release_and_forget_fire(state, fire->second);
    // A failed line only gives its charge back. A skipped one with one of these reasons also
    // suppresses the evidence fire behind it.
    const bool source_failed =
        one_of(receipt["reason"], {"voice_expired", "stale_at_start", "source_expired", "expired_after_tts",
                                   "source_invalidated", "expired_or_replaced", "voice_source_invalid"});
    if (receipt["phase"].as_text() == "skipped" && source_failed) suppress_evidence_fire(state, state.game_id, *id);
}

void suppress_evidence_fire(ReminderEngineState& state, std::string_view game_id, std::string_view event_key) {
    const auto key = state.evidence_fire_keys.find(event_key);
    if (game_id != state.game_id || key == state.evidence_fire_keys.end()) return;
    // Looked up before the key is erased, because the key's entry names the fire. The redelivered
    // flag lets an evidence fire be suppressed only once; a receipt clears suppressed but leaves
    // redelivered set.
    const auto fire = state.evidence_fires.find(key->second);
    state.evidence_fire_keys.erase(key);
    if (fire != state.evidence_fires.end() && fire->second.event_key == event_key && !fire->second.redelivered)
        fire->second.suppressed = fire->second.redelivered = true;
}

bool speech_gap_allows(const ReminderEngineState& state, const Json& notice, std::uint64_t now_ms) {
    const std::string_view id = notice["fireId"].as_text().value_or("");
    const auto fire = state.pending_fires.find(id);
    if (fire == state.pending_fires.end()) return true;
    const auto last = state.last_speech.find(fire->second.rule_id);
    if (last == state.last_speech.end() || last->second.fire_id == id) return true;
    // The gap runs from the receipt of the rule's last line, not from the time it fired, and uses
    // the cooldown stored with the pending fire.
    return has_passed(last->second.at_ms, now_ms, fire->second.cooldown_ms);
}

void reconcile_rule_state(ReminderEngineState& state, const Json& rules) {
    const auto index = index_rules(rules);
    auto still_same = [&](std::string_view id, std::string_view text) {
        const auto rule = index.find(id);
        return rule != index.end() && rule->second.enabled && rule->second.text == text;
    };

    std::vector<std::string> changed;
    for (const auto& [id, text] : state.rule_texts)
        if (const auto rule = index.find(id); rule == index.end() || rule->second.text != text) changed.push_back(id);
    for (const std::string& id : changed) forget_rule(state, id);

    std::vector<std::string> given_up;
    for (const auto& [id, fire] : state.pending_fires)
        if (!still_same(fire.rule_id, fire.rule_text)) given_up.push_back(id);
    for (const std::string& id : given_up) {
        release_pending_fire(state, id);
        // A fire with an event key stays in the map as released, because a receipt may still come
        // and charge it again. Without a key it is dropped at once.
        if (!state.pending_fires.find(id)->second.event_key) drop_pending_fire(state, id);
    }

    std::erase_if(state.delayed_deliveries,
                  [&](const DelayedNotice& notice) { return !still_same(notice.rule_id, notice.rule_version); });
    // Purchase and opening notices are kept whatever the rules say. Another notice goes as soon as
    // its rule is gone, turned off or of a different version.
    std::erase_if(state.notice_memory, [&](const auto& entry) {
        const Json& notice = entry.second;
        return !one_of(notice["kind"], {"purchase", "opening"}) &&
               !still_same(notice["ruleId"].as_text().value_or(""), notice["ruleVersion"].as_text().value_or(""));
    });
}

}
