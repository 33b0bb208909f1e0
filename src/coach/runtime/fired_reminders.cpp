/*
 * Turns the notices that fired in a tick into JSON records and passes each to keep_decision_event.
 * record_fired_reminders reads the reminder library once for the whole batch, then builds a record
 * per notice and marks whether its rule came from one of this user's reviews. Only a notice that
 * was admitted to a surface also has its rule kept and, if the rule was made from a clip, is told
 * to the main window. The rule behind a notice is found by matched_rule, for the record and again
 * for keeping the rule.
 */
#include "coach/runtime/fired_reminders.hpp"
#include <cmath>
#include <map>
#include <set>
#include <string>
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "coach/context/match_record.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/recording/moments/highlight_kind.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

// Conditions beyond this are dropped in rule order: of 15 conditions with a text kind, the first
// 12 are labelled.
constexpr std::size_t max_condition_labels = 12;

// Where reminders come from, by rule
struct ReminderOrigins {
    // Logical rule id to clip entry id. The transparent comparator here and below allows lookups
    // with a string_view.
    std::map<std::string, std::string, std::less<>> clip_entries;
    std::set<std::string, std::less<>> reviews;  // of this user's matches
};

// A deck of one rule that was made from a clip
const Json* clip_rule(const Deck& deck) {
    // The clip entry is named for the deck as a whole, so it can be pinned to a rule only if there
    // is exactly one.
    if (!deck.source || !(*deck.source)["clipEntryId"].is_text() || deck.rules.size() != 1) return nullptr;
    const Json& rule = deck.rules[0];
    return rule["id"].is_text() ? &rule : nullptr;
}

ReminderOrigins reminder_origins(const bridge::ServiceContext& context) {
    ReminderOrigins origins;
    const auto library = current_reminder_library(context);
    // Without a library both collections stay empty: records are still kept, but none is from a
    // review and no clip is told.
    if (!library) return origins;
    // If two decks carry the same rule id, emplace keeps the entry of the first.
    for (const Deck& deck : (*library)->decks)
        if (const Json* rule = clip_rule(deck))
            origins.clip_entries.emplace(text_of((*rule)["id"]), text_of((*deck.source)["clipEntryId"]));
    const std::string scope = settings::current_user_scope_key(), account = settings::current_account_key();
    for (const ReviewSource& source : (*library)->review_sources)
        if (source.user_scope_key == scope && source.account_key == account) origins.reviews.insert(source.rule_id);
    return origins;
}

// An exact id wins wherever it stands; the first rule with the same logical id is only remembered
// as second choice. With logical id L and rule id R wanted, a list of (A, L) and (R, M) gives the
// second rule. The result points into rules, or is null.
const Json* matched_rule(const Json& rules, const Json& notice) {
    const Json* by_logical_id = nullptr;
    const auto logical_id = notice["logicalRuleId"].as_text();
    for (const Json& rule : rules.items()) {
        if (rule["id"].is_text() && rule["id"] == notice["ruleId"]) return &rule;
        if (!by_logical_id && logical_id && rule["_logicalRuleId"].as_text() == logical_id) by_logical_id = &rule;
    }
    return by_logical_id;
}

// The notice's own logical id comes before the rule's, and the plain rule id is the last resort.
// The result is a view, so both arguments must outlive it.
std::string_view logical_rule_id(const Json& notice, const Json& rule) {
    for (const Json* id : {&notice["logicalRuleId"], &rule["_logicalRuleId"]})
        if (id->is_text()) return text_of(*id);
    return text_of(notice["ruleId"]);
}

// A missing detail gets a placeholder: a roam condition without a position becomes
// "enemy_role_unseen:roam:ANY", an area condition without an area "self_area:unknown".
std::string condition_label(const Json& condition) {
    const ConditionKind kind = condition_kind(condition);
    if (kind == ConditionKind::self_area)
        return fmt::format("self_area:{}", condition["area"].as_text().value_or("unknown"));
    if (kind != ConditionKind::enemy_role_unseen) return std::string(text_of(condition["kind"]));
    return fmt::format("enemy_role_unseen:{}{}", condition["mode"].as_text() == "roam" ? "roam:" : "",
                       condition["position"].as_text().value_or("ANY"));
}

Json condition_kinds(const Json& rule) {
    Json labels = Json::array();
    for (const Json& condition : rule["conditions"].items())
        if (condition["kind"].is_text() && labels.size() < max_condition_labels)
            labels.push(condition_label(condition));
    return labels;
}

// Without live bubbles only ids with the opening book prefix go on. Then a missing "speak" counts
// as yes, while "showText" must be true outright, so a silent notice needs shown text or a sound.
bool is_surface_admitted(const Json& notice, bool live_bubbles) {
    if (!live_bubbles && !text_of(notice["ruleId"]).starts_with("opening-book-")) return false;
    return notice["speak"].as_bool() != false || notice["showText"].as_bool() == true || notice["sound"].is_text();
}

}

Json fired_reminder_record(const TickView& tick, const RulesInForce& in_force, const Json& notice) {
    const Json* matched = matched_rule(in_force.rules, notice);
    // With no matching rule an empty value takes its place, so the condition list is empty and the
    // logical id comes from the notice alone.
    const Json none, &rule = matched ? *matched : none;
    return Json::object({{"schemaVersion", "coach_reminder_fired_v1"},
                         {"eventKind", "reminder_fired"},
                         {"gameId", parse_u64(tick.game_key)},
                         {"role", match_role_label(tick.role)},
                         {"gameTimeMs", rounded_i64(tick.game_time * 1000)},
                         {"capturedAtUnixMs", tick.now_ms},
                         {"ruleId", notice["ruleId"]},
                         {"logicalRuleId", logical_rule_id(notice, rule)},
                         {"fireId", text_of(notice["fireId"])},
                         {"kind", notice["kind"].as_text().value_or("custom")},
                         {"surfaceAdmitted", is_surface_admitted(notice, in_force.live_bubbles)},
                         {"conditionKinds", condition_kinds(rule)},
                         {"clipTarget", recording::highlight_kind_for_conditions(rule)},
                         {"delivery", Json::object({{"speak", notice["speak"].as_bool() != false},
                                                    {"showText", notice["showText"].as_bool() == true},
                                                    {"sound", notice["sound"].as_text()}})}});
}

void record_fired_reminders(const CoachServices& services, const TickView& tick, const RulesInForce& in_force,
                            const std::vector<Json>& fired) {
    const std::uint64_t game_id = parse_u64(tick.game_key).value_or(0);
    // A game key that can't be parsed has become 0 and is refused here with a real 0. The time
    // must be finite before it is scaled and rounded for the record.
    if (fired.empty() || !std::isfinite(tick.game_time) || tick.game_time < 0 || game_id == 0) return;

    const ReminderOrigins origins = reminder_origins(services);
    for (const Json& notice : fired) {
        const std::string_view rule_id = text_of(notice["ruleId"]);
        if (rule_id.empty()) continue;
        Json record = fired_reminder_record(tick, in_force, notice);
        // Copied, because setting a field below changes the record that a view would point into.
        const std::string logical_id(text_of(record["logicalRuleId"]));
        // Either id may be the one that the review named.
        record.set("fromReview", origins.reviews.contains(logical_id) || origins.reviews.contains(rule_id));
        if (record["surfaceAdmitted"] == Json(true)) {
            if (const Json* rule = matched_rule(in_force.rules, notice))
                keep_reminder_rule(services, static_cast<std::int64_t>(game_id), notice, *rule);
            if (const auto clip = origins.clip_entries.find(logical_id); clip != origins.clip_entries.end())
                bridge::emit_if_open(services.application, "main", "clip-rule-fired",
                                     Json::object({{"entryId", clip->second}}));
        }
        // Kept even if not admitted; the record's "surfaceAdmitted" tells the two cases apart. It
        // is moved away, so this comes last.
        keep_decision_event(services, std::move(record));
    }
}

}
