/*
 * Carries a page's request to save reminder rules into the library and the running session. An
 * edited deck is first compared with what the session holds now, so a page that worked from an
 * outdated list is refused; then save_session_reminders gets it, with a callback that commits the
 * library. After a match, chosen rules are instead added one at a time, each with its own commit
 * and status. Both ways hand the commit the library they built upon as its old state.
 */
#include "coach/reminders/library/rule_saving.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/native_texts.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/review_identity.hpp"
#include "coach/reminders/library/session_saving.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// A rule of a review comes alone, and new, to those that the player saw.
Result<std::optional<ReviewSource>> review_source_of(const settings::Settings& settings, const Json& request) {
    const Json *source = request.find("reviewSource"), &rules = request["rules"], &expected = request["expectedRules"];
    // An ordinary edit names no source; that gives nullopt and isn't an error.
    if (!source) return std::nullopt;
    const Json& id = (*source)["ruleId"];
    // Old rules are compared whole, so one that was edited or dropped is refused. With two
    // expected rules the list must hold three: the same two, and one whose id wasn't there before.
    const bool others_stay = std::ranges::all_of(expected.items(), [&](const Json& rule) {
        return std::ranges::find(rules.items(), rule) != rules.items().end();
    });
    const Json& added = record_by_id(rules, id);
    // A rule for one match alone is refused too: a source lives in the library and stays only as
    // long as the library has its rule.
    if (!id.is_text() || !expected.is_array() || rules.size() != expected.size() + 1 || !others_stay ||
        !record_by_id(expected, id).is_null() || added.is_null() || added["sessionOnly"].as_bool() == true)
        return fail("invalid_review_reminder_source");
    return TRY(reminder_review_source(settings, request, text_of(id)));
}

// Refuses an empty selection, entries that texts_of leaves out, and duplicates: "a", "a" gives two
// chosen but one distinct.
Result<std::vector<std::string>> chosen_rules(const Json& ids) {
    const std::vector<std::string> chosen = texts_of(ids);
    const std::set<std::string_view> distinct(chosen.begin(), chosen.end());
    if (chosen.empty() || chosen.size() != ids.size() || distinct.size() != chosen.size())
        return fail("invalid_reminder_selection");
    return chosen;
}

// Adds the rule to a copy, so a failed commit leaves the given library as it was.
Result<SharedLibrary> keep_rule(const bridge::ServiceContext& context, const ReminderLibrary& library, DeckId deck,
                                const Json& rule, std::string_view session_id) {
    ReminderLibrary changed = library;
    const std::string saved_id = TRY(add_rule_to_deck(changed, deck, rule));
    SharedLibrary stored = TRY(commit_reminder_library(context, std::move(changed), library));
    // The session is locked and marked only once the library is stored. If another session has
    // begun by then, the rule stays saved and the new session is left alone.
    const auto session = lock_reminder_session(context);
    if (check_session(*session, session_id))
        mark_session_rule_saved(*session, text_of(rule["id"]), std::optional<std::string>(deck), saved_id);
    return stored;
}

}

bool is_end_of_match(const bridge::ServiceContext& context) {
    const GamePhase phase = bridge::current_gameflow_phase(context.bridge);
    return phase == GamePhase::end_of_game || phase == GamePhase::pre_end_of_game ||
           phase == GamePhase::waiting_for_stats;
}

Result<DeckId> deck_argument(const Json& request, std::string_view key) {
    const Json* deck = request.find(key);
    // A missing key fails while an explicit null passes, so rules can't land among the loose ones
    // just because the deck was left out.
    if (!deck || !(deck->is_null() || deck->is_text())) return fail("reminder_deck_missing");
    return deck->as_text();
}

Result<> save_edited_rules(const bridge::ServiceContext& context, const ReminderLibrary& library, const Json& request) {
    // Read before all else and compared again below, so a change of it during the checks refuses
    // the save.
    const std::string key = narration_session_key(context);
    const DeckId deck = TRY(deck_argument(request));
    const Json stored = TRY(find_library_deck(library, deck))
    , &rules = request["rules"];
    // Only adding branches is refused while they are switched off; a deck that has some already
    // can still be edited.
    if (!settings::reminder_multi_enabled(context.settings) && adds_branches(rules, stored))
        return fail("multi_reminder_paused");
    const auto review_source = TRY(review_source_of(context.settings, request));

    const bool in_game = reminder_runtime_active(context);
    std::string id;
    Json current;
    {
        // Id and rules are copied under one lock, so they belong together. The block ends the lock
        // before save_session_reminders takes the session's lock itself.
        const auto session = lock_reminder_session(context);
        id = session_id(*session);
        current = session_rules_with_base(*session, stored);
    }
    // A page gives whole numbers back without their fraction.
    if (id != text_of(request["sessionId"]) || !json_values_equivalent(current, request["expectedRules"]) ||
        narration_session_key(context) != key)
        return fail("reminders_changed");
    TRY(check_reminder_numeric_bounds(rules, current));
    TRY(validate_reminder_rules(rules));
    return save_session_reminders(context.application.managed().get<ReminderRuntime>().session, rules,
                                  {.session_id = std::move(id),
                                   .in_game = in_game,
                                   .deck_id = std::optional<std::string>(deck),
                                   .review_source = review_source,
                                   .library = library,
                                   .store = [&](ReminderLibrary changed) -> Result<> {
                                       // The same library serves as the base of the edit and as
                                       // the old state, from which the commit derives the next
                                       // revision.
                                       TRY(commit_reminder_library(context, std::move(changed), library));
                                       return {};
                                   }});
}

Result<Json> batch_save_session_reminders(const bridge::ServiceContext& context, SharedLibrary library,
                                          const Json& request) {
    const auto ids = TRY(chosen_rules(request["ids"]));
    const auto session_id = request["sessionId"].as_text();
    if (!session_id) return fail("reminder_session_expired");
    const DeckId deck = TRY(deck_argument(request));
    // The deck itself isn't needed here; an unknown one fails the whole request before the first
    // rule is stored.
    TRY(find_library_deck(*library, deck));

    const std::string_view locale = settings::client_locale_from_settings(context.settings);
    Json items = Json::array();
    const auto report = [&](const std::string& id, std::string_view status) {
        Json& item = items.push(Json::object({{"id", id}, {"status", status}}));
        if (status == "failed") item.set("message", native_text(locale, "saving.failed"));
    };
    for (const std::string& id : ids) {
        // Asked anew for each rule, as the phase can move on during the loop. The session's lock
        // lasts only for this statement, because keep_rule takes it again.
        const auto rule = is_end_of_match(context)
                              ? pending_session_rule(*lock_reminder_session(context), *session_id, id)
                              : fail("reminder_session_expired");
        // An expired session ends the loop, since the other rules would meet the same. A single
        // missing rule is only reported as failed, and the next one is tried.
        if (!rule && rule.error().cause() != "reminder_session_missing") break;
        if (rule && !*rule) {
            report(id, "already_saved");
            continue;
        }
        auto stored = rule ? keep_rule(context, *library, deck, **rule, *session_id) : fail("reminder_session_missing");
        report(id, stored ? "saved" : "failed");
        // The next rule builds on the library just stored; with the former one, its commit would
        // drop the rule saved before it.
        if (stored) library = *std::move(stored);
    }
    // Each handled id has one item, so with three ids and a break at the second, one item is left
    // and stopped is true.
    const bool stopped = items.size() < ids.size();
    return Json::object({{"items", std::move(items)}, {"stopped", stopped}});
}

}
