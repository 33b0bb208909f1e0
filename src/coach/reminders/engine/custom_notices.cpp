/*
 * Takes a fired rule through to a finished notice, at once or after its delay. `fire_custom_rule`
 * logs the fire and either builds the notice or puts it in `delayed_deliveries`. On later passes
 * `flush_pending_custom_notices` sends, keeps or drops what waits there. Both ways end in
 * `custom_phase_notice`, which remembers the notice and ties its event key to the pending fire, so
 * the fire id must stay the same throughout.
 */
#include "coach/reminders/engine/custom_notices.hpp"
#include <algorithm>
#include <atomic>
#include "base/core/text.hpp"
#include "coach/reminders/engine/delivery_limits.hpp"
#include "coach/reminders/engine/notice_record.hpp"
#include "coach/reminders/engine/spoken_lines.hpp"
#include "coach/reminders/engine/state.hpp"

namespace tarnivel::coach {

namespace {

constexpr const char* delivery_fields[] = {"speak", "light", "capsule", "sound", "showText"};

// One sentence of a longer text that is being taught, in time with the match
bool is_timed_sentence(const Json& rule, std::string_view text, bool is_phase) {
    // The text must be the whole source text, unchanged, with 49 to 120 characters. Phase
    // reminders never count, as they don't run in time with the match.
    const std::uint64_t sentence = rule["sourceSentence"].as_u64().value_or(0);
    const std::size_t length = count_characters(text);
    return !is_phase && sentence >= 1 && sentence <= 1200 && rule["sourceText"].as_text() == text && length >= 49 &&
           length <= 120;
}

Json fire_log_entry(const ReminderEngineState& state, const Json& rule, const DelayedNotice& fired) {
    Json entry = Json::object({{"fireId", fired.fire_id},
                               {"gameId", state.game_id},
                               {"ruleId", rule["id"]},
                               {"triggeredAtMs", fired.triggered_at_ms},
                               {"scheduledForMs", fired.scheduled_for_ms}});
    // The two ids are logged together or not at all.
    if (rule["_logicalRuleId"].is_text() && rule["_branchId"].is_text()) {
        entry.set("logicalRuleId", rule["_logicalRuleId"]);
        entry.set("branchId", rule["_branchId"]);
    }
    return entry;
}

// The rule as it was when it fired, if it still stands
const Json* rule_in_force(const Json& rules, const DelayedNotice& notice) {
    // The whole rule is compared as text, so changing even its light or sound while a notice waits
    // makes that notice void.
    const auto found = std::ranges::find_if(rules.items(), [&](const Json& rule) {
        return rule["id"].as_text() == notice.rule_id && rule["enabled"].as_bool() == true &&
               rule.to_text() == notice.rule_version;
    });
    return found == rules.items().end() ? nullptr : &*found;
}

bool shows_something(const Json& delivery) {
    return !delivery["light"].is_null() || !delivery["sound"].is_null() || delivery["showText"].as_bool() == true ||
           delivery["capsule"].is_object();
}

enum class Due { not_yet, now, missed };
Due due_of(const ReminderEngineState& state, const DelayedNotice& notice, const Firing& firing) {
    constexpr std::uint64_t window_ms = 3000;
    // A phase that has ended can't be waited for, so this comes before the time is looked at.
    if (notice.phase && *notice.phase != state.current_phase) return Due::missed;
    // A pass handles only its own kind, phase or match. Returning before the scheduled time also
    // keeps the unsigned subtraction below from wrapping round.
    if (notice.phase.has_value() != firing.is_phase || firing.now_ms < notice.scheduled_for_ms) return Due::not_yet;
    // A notice scheduled for 10000 ms is due through 12999 and missed from 13000 on.
    return firing.now_ms - notice.scheduled_for_ms >= window_ms ? Due::missed : Due::now;
}

// The notice's own receipts settle the fire from here on.
void attach_notice_to_fire(ReminderEngineState& state, std::string_view fire_id, std::string_view event_key,
                           std::uint64_t deadline_ms) {
    const auto fire = state.pending_fires.find(fire_id);
    // A fire takes only its first notice; a later one must not replace the key under which its
    // receipts are found.
    if (fire == state.pending_fires.end() || fire->second.event_key) return;
    fire->second.event_key = event_key;
    // Receipts may come in for a while after the notice itself has run out.
    fire->second.until_ms = deadline_ms + receipts_take_ms;
    state.pending_fire_keys.insert_or_assign(std::string(event_key), std::string(fire_id));
}

}

void fire_custom_rule(ReminderEngineState& state, const Json& rule, const Json& delivery, std::string_view text,
                      const Firing& firing, std::vector<Json>& notices) {
    // The counter is shared by all engine states of the process, so fire ids don't repeat while it
    // runs.
    static std::atomic<std::uint64_t> fires = 0;
    DelayedNotice fired{.fire_id = fmt::format("fire-{}", fires++),
                        .rule_id = std::string(rule["id"].as_text().value_or("")),
                        .text = std::string(text),
                        .triggered_at_ms = firing.now_ms,
                        .scheduled_for_ms = firing.now_ms + rule["delaySec"].as_u64().value_or(0) * 1000,
                        .delivery = delivery};
    // Counted and logged when the rule fires, not when its notice goes out, so a delayed fire
    // counts from the start.
    ++state.fire_counts[fired.rule_id];
    state.session_fires.push_back(fire_log_entry(state, rule, fired));
    if (is_timed_sentence(rule, text, firing.is_phase)) fired.delivery.set("sourceSentence", rule["sourceSentence"]);
    // Without a delay the notice belongs to this very pass, with the same time as trigger and
    // schedule.
    if (fired.scheduled_for_ms == firing.now_ms) {
        notices.push_back(custom_phase_notice(
            state, {fired.rule_id, fired.fire_id, text, firing.now_ms, firing.now_ms, fired.delivery}, firing));
        return;
    }
    // Only phase fires carry a phase; `due_of` tells the two kinds apart by whether it is set.
    if (firing.is_phase) fired.phase = state.current_phase;
    // Kept for `rule_in_force`, which compares it with the rule as it stands at delivery.
    fired.rule_version = rule.to_text();
    state.delayed_deliveries.push_back(std::move(fired));
}

void rule_delivery_fields(ReminderEngineState& state, const Json& rule, std::string_view text, const Firing& firing,
                          std::vector<Json>& notices) {
    Json delivery = Json::object();
    // Fields that the rule leaves null are copied as well; `custom_phase_notice` skips them later.
    for (const char* field : delivery_fields) delivery.set(field, rule[field]);
    fire_custom_rule(state, rule, delivery, text, firing, notices);
}

Json custom_phase_notice(ReminderEngineState& state, const FiredNotice& fired, const Firing& firing) {
    const auto sentence = fired.delivery["sourceSentence"].as_u64();
    // The first case that fits decides, so a timed sentence has its 45 seconds whatever its
    // length. Otherwise, in a match, 48 characters give 22 seconds and 49 give 32.
    const std::uint64_t lives_ms = sentence                            ? 45'000
                                   : firing.is_phase                   ? 15'000
                                   : count_characters(fired.text) < 49 ? 22'000
                                                                       : 32'000;
    Json notice = notice_record(state, {.kind = firing.is_phase ? "custom_phase" : "custom",
                                        .key_part = fired.rule_id,
                                        .text = fired.text,
                                        .observed_at_ms = firing.now_ms,
                                        .game_time = firing.game_time,
                                        .lives_ms = lives_ms});
    if (sentence) {
        notice.set("sourceSentence", *sentence);
        // A timed sentence has to begin within 15 seconds, well before its life ends.
        notice.set("startBeforeMs", firing.now_ms + 15'000);
    }
    const auto version = state.rule_texts.find(fired.rule_id);
    notice.set("ruleId", fired.rule_id);
    notice.set("fireId", fired.fire_id);
    // Null when the engine holds no text for the rule.
    notice.set("ruleVersion", version == state.rule_texts.end() ? Json() : Json(version->second));
    notice.set("triggeredAtMs", fired.triggered_at_ms);
    notice.set("scheduledForMs", fired.scheduled_for_ms);
    for (const char* field : delivery_fields)
        if (!fired.delivery[field].is_null()) notice.set(field, fired.delivery[field]);
    if (firing.is_phase) {
        notice.set("schemaVersion", "coach_phase_notice_v1");
        notice.set("phase", state.current_phase);
        notice.set("generatedAtMs", firing.now_ms);
        notice.set("receiptId", notice["eventKey"]);
    }
    remember_notice(state, notice);
    // The deadline is the end of the notice's life, to which `attach_notice_to_fire` adds the time
    // for receipts.
    attach_notice_to_fire(state, fired.fire_id, *notice["eventKey"].as_text(), firing.now_ms + lives_ms);
    return notice;
}

void flush_pending_custom_notices(ReminderEngineState& state, const Json& rules, const Firing& firing,
                                  std::vector<Json>& notices) {
    // The list is taken out whole, so notices that must wait longer can be put back during the
    // loop without disturbing it.
    for (DelayedNotice& notice : std::exchange(state.delayed_deliveries, {})) {
        // Those of a phase wait for its own pass, as long as it lasts.
        const bool is_others = notice.phase == state.current_phase && !firing.is_phase;
        const Json* rule = is_others ? nullptr : rule_in_force(rules, notice);
        // A phase notice met in a match pass waits without its rule being looked up. For the
        // others, a rule that was changed, disabled or removed means that the notice is missed.
        const Due due = is_others ? Due::not_yet : rule ? due_of(state, notice, firing) : Due::missed;
        if (due == Due::not_yet) {
            state.delayed_deliveries.push_back(std::move(notice));
            continue;
        }
        const LineMoment moment{firing.game_time, firing.now_ms, notice.triggered_at_ms};
        // Speech is the default: only an explicit false turns it off, and phase passes skip the
        // check for repeated lines.
        const bool may_speak = !firing.is_phase && notice.delivery["speak"].as_bool() != false;
        // `Due::now` comes only from `due_of`, which runs only when the rule was found, so `rule`
        // isn't null where it is dereferenced here.
        const bool is_silenced =
            due == Due::now && may_speak && check_spoken_duplicate(state, *rule, notice.text, moment);
        // A repeated line is dropped only if it would leave nothing to see or hear. The fire is
        // released too, as no notice will come to settle it.
        if (due == Due::missed || (is_silenced && !shows_something(notice.delivery))) {
            release_and_forget_fire(state, notice.fire_id);
            continue;
        }
        // The light, sound, text or capsule still goes out, just without the voice.
        if (is_silenced) notice.delivery.set("speak", false);
        notices.push_back(custom_phase_notice(state,
                                              {notice.rule_id, notice.fire_id, notice.text, notice.triggered_at_ms,
                                               notice.scheduled_for_ms, notice.delivery},
                                              firing));
        // Only lines sent to be spoken are remembered here; a silenced repeat leaves the record of
        // the earlier one as it was.
        if (may_speak && !is_silenced) remember_spoken_line(state, *rule, notice.text, moment);
    }
}

}
