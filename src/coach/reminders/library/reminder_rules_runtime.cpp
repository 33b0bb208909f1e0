/*
 * Gives pages the rules they edit and takes back what they changed. A replacement runs under one
 * lock: it compares the rules the page started from with the current ones, checks the new ones,
 * writes them and then publishes them to the runtime and to all pages. The session key, made of
 * game, user and library epoch, is taken at the start and compared again on writing, so an edit
 * begun in another situation is refused. Where the rules come from depends on whether a deck is
 * applied.
 */
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/reminder_session_runtime.hpp"
#include "coach/reminders/library/session_saving.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/runtime_auth.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// What each rule is now, so that pages can tell which ones have changed
Json rule_versions(const Json& rules) {
    // The version is the rule's whole JSON text, so any change in it shows. Rules without a text
    // id are left out.
    Json versions = Json::object();
    for (const Json& rule : rules.items())
        if (const auto id = rule["id"].as_text()) versions.set(*id, rule.to_text());
    return versions;
}

// Keeps loose rules that the page couldn't know of. If it saw a and b and sends only a, while the
// library has a, b and c, the result is a and c: b was deleted by the page, c came later.
Json with_unseen_rules(const Json& rules, const Json& seen, const ReminderLibrary& library) {
    Json all = rules;
    for (const Json& loose : library.loose_rules.items())
        if (record_by_id(rules, loose["id"]).is_null() && record_by_id(seen, loose["id"]).is_null()) all.push(loose);
    return all;
}

}

std::vector<std::string> enemy_jungler_warmup_places(const bridge::ServiceContext& context, std::string_view locale) {
    if (!reminder_runtime_active(context)) return {};
    return jungler_watch_places(*load_game_reminder_rules(context), locale);
}

void publish_reminder_rules_changed(const bridge::ServiceContext& context) {
    auto* runtime = context.application.managed().find<ReminderRuntime>();
    if (!runtime) return;
    // During a match the rules that fit the game are sent, otherwise those of the library.
    const SharedRules rules = reminder_runtime_active(context)
                                  ? load_game_reminder_rules(context)
                                  : std::make_shared<const Json>(library_rules_without_context(context));
    // The runtime gets the rules before the pages hear of the change.
    runtime->take_rules(*rules);
    bridge::emit_to_all(context.application, "coach-reminder-rules-changed",
                        Json::object({{"versions", rule_versions(*rules)}}));
}

Json edited_reminder_rules(const bridge::ServiceContext& context) {
    const auto library = current_reminder_library(context);
    // With an applied deck, or when the library can't be read, the library's rules are what is
    // edited. Otherwise they are the session's rules on the basis of the loose ones.
    if (!library || primary_applied_deck_id(**library)) return library_rules_without_context(context);
    return session_rules_with_base(*lock_reminder_session(context), (*library)->loose_rules);
}

// Counts a rule with branches as added when it has no id, or one that current doesn't hold. So
// rules that exist already can still be saved while branches are paused.
bool adds_branches(const Json& rules, const Json& current) {
    return std::ranges::any_of(rules.items(), [&](const Json& rule) {
        return rule.contains("branches") && (!rule["id"].is_text() || record_by_id(current, rule["id"]).is_null());
    });
}

Result<Json> replace_reminder_rules(const bridge::ServiceContext& context, const Json& rules,
                                    const std::optional<Json>& expected) {
    auto* runtime = context.application.managed().find<ReminderRuntime>();
    if (!runtime) return fail("runtime_unavailable");
    // Held until the end, so no other command that takes this lock comes between the comparison
    // and the write.
    const std::lock_guard one(runtime->library_command_lock);
    // Taken before the rules are read: if game, user or epoch changes after that,
    // write_reminder_rules notices.
    const std::string key = narration_session_key(context);
    const Json current = edited_reminder_rules(context);
    // A page gives whole numbers back without their fraction.
    if (expected && !json_values_equivalent(*expected, current)) return fail("reminders_changed");
    if (!settings::reminder_multi_enabled(context.settings) && adds_branches(rules, current))
        return fail("multi_reminder_paused");
    TRY(check_reminder_numeric_bounds(rules, current));
    TRY(validate_reminder_rules(rules));
    // Without expected rules nothing counts as seen, so when no deck is applied, loose rules that
    // are missing from the new list are kept.
    TRY(write_reminder_rules(context, rules, expected.value_or(Json()), key, {}));
    publish_reminder_rules_changed(context);
    // Read anew, so the page gets what is stored now and not what it sent.
    return edited_reminder_rules(context);
}

std::string narration_session_key(const bridge::ServiceContext& context) {
    const auto library = current_reminder_library(context);
    // A user hash that is no number counts as 0.
    const auto user = parse_u64(settings::auth_token_scope_hash(context.settings)).value_or(0);
    // Without a library the epoch is -1.
    const auto epoch = library ? static_cast<std::int64_t>((*library)->execution_epoch) : -1;
    // The hash is written as a signed number, so one above the signed range comes out negative:
    // 18446744073709551615 becomes -1.
    return fmt::format("{}:{}:{}", bridge::current_game_id_text(context.bridge), static_cast<std::int64_t>(user),
                       epoch);
}

Result<> write_reminder_rules(const bridge::ServiceContext& context, const Json& rules, const Json& seen,
                              std::string_view session_key, const std::optional<ReviewSource>& review_source) {
    // Ends the write before anything is stored if the situation is no longer the one in which the
    // edit began.
    if (narration_session_key(context) != session_key) return fail("reminders_changed");
    // The deck, the unseen rules and the commit below all work from this one snapshot.
    const SharedLibrary library = TRY(current_reminder_library(context));
    const auto deck = primary_applied_deck_id(*library);
    const bool in_game = reminder_runtime_active(context);
    // Copied out in a statement of its own, so that the session is let go before the call below
    // receives it.
    std::string id = session_id(*lock_reminder_session(context));
    return save_session_reminders(context.application.managed().get<ReminderRuntime>().session,
                                  deck ? rules : with_unseen_rules(rules, seen, *library),
                                  {.session_id = std::move(id),
                                   .in_game = in_game,
                                   .deck_id = deck,
                                   .review_source = review_source,
                                   .library = *library,
                                   .store = [&](ReminderLibrary changed) -> Result<> {
                                       // The snapshot goes along with the changed library. The
                                       // lambda refers to locals, so it must not be kept beyond
                                       // this call.
                                       TRY(commit_reminder_library(context, std::move(changed), *library));
                                       return {};
                                   }});
}

}
