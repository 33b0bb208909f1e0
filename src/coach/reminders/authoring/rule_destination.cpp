/*
 * Checks a changed list of rules and writes it where the player wants it. RuleDestination::of
 * settles the target from the request and the present library, save writes there, and tell adds to
 * the reply what came of it. When something is saved, tell has to come after save, because the
 * message about the library rests on a flag that save sets. The object keeps references to the
 * context and the request, so both must outlive it.
 */
#include "coach/reminders/authoring/rule_destination.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/game_rules.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/reminder_rules_runtime.hpp"
#include "coach/reminders/library/review_identity.hpp"
#include "coach/reminders/library/stored_library.hpp"
#include "coach/reminders/phrases/reply_texts.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/speech/reminder_surface_guard.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

bool is_for_match(const Json& rule) { return rule["sessionOnly"].as_bool() == true; }

// Rules for one match are left out, so that adding one of them doesn't count as a change of the
// library.
Json lasting_rules(const Json& rules) {
    Json::Items lasting(rules.items().begin(), rules.items().end());
    std::erase_if(lasting, is_for_match);
    return lasting;
}

// The only new rule of a list in which all others stay as they were
Result<Json> added_rule(const Json& rules, const Json& seen) {
    // Size and content are both checked. With three rules seen, one edited in place leaves the
    // size at 3; one edited and one added gives 4, but two unknown rules. Both are refused.
    const auto known = seen.items();
    Json::Items added(rules.items().begin(), rules.items().end());
    std::erase_if(added, [&](const Json& rule) { return std::ranges::find(known, rule) != known.end(); });
    if (rules.size() != seen.size() + 1 || added.size() != 1 || is_for_match(added.front()))
        return fail("invalid_reminder_draft_edit");
    return std::move(added.front());
}

}

Result<RuleDestination> RuleDestination::of(const bridge::ServiceContext& context, const Json& request) {
    RuleDestination made(context, request, TRY(current_reminder_library(context)));
    made.key_ = narration_session_key(context);
    made.own_deck_ = primary_applied_deck_id(*made.library_);
    const bool confirms = text_of(request["op"]) == "reminders_confirm";
    if (request.contains("destinationDeckId")) {
        // A deck can be named only while confirming, and only with the revision of the library
        // just read. A request without a revision fails as well.
        if (!confirms || request["_clientDraft"].as_bool() != true ||
            request["expectedLibraryRevision"].as_u64() != made.library_->revision)
            return fail("reminders_changed");
        made.chosen_deck_ = TRY(deck_argument(request, "destinationDeckId"));
    }
    if (request.contains("reviewSource")) {
        const auto rule = request["editedRule"]["id"].as_text();
        if (!confirms || request["accept"].as_bool() != true || !rule) return fail("invalid_review_reminder_source");
        // The source is tied to the id of the edited rule, which save_into compares with the id
        // that the deck gives back.
        made.review_source_ = TRY(reminder_review_source(context.settings, request, *rule));
    }
    return made;
}

// The checks come before the first write, so a refused list changes nothing. The list in seen is
// the one before the change; several checks need it to tell what is new.
Result<> RuleDestination::save(const Json& rules, const Json& seen) {
    TRY(check_reminder_numeric_bounds(rules, seen));
    TRY(validate_reminder_rules(rules));
    if (!settings::reminder_multi_enabled(context_.settings) && adds_branches(rules, seen))
        return fail("multi_reminder_paused");
    if (request_["_restrictedInGame"].as_bool() == true && rules_change_touches_light(seen, rules))
        return fail("ingame_light_reminder");
    // His own plan takes the usual way of writing, even when he chose it by hand.
    if (chosen_deck_ && *chosen_deck_ != DeckId(own_deck_))
        TRY(save_into(*chosen_deck_, rules, seen));
    else
        TRY(write_reminder_rules(context_, rules, seen, key_, review_source_));
    // Reached only after a write that succeeded, and so is the notice to others.
    has_changed_library_ = lasting_rules(rules) != lasting_rules(seen);
    publish_reminder_rules_changed(context_);
    return {};
}

Result<> RuleDestination::save_into(DeckId deck, const Json& rules, const Json& seen) {
    // Changes a copy. When the rule, its id or its source is refused, the copy is dropped and
    // nothing is committed.
    ReminderLibrary changed = *library_;
    const std::string id = TRY(add_rule_to_deck(changed, deck, TRY(added_rule(rules, seen))));
    if (review_source_) {
        if (id != review_source_->rule_id) return fail("reminder_target_duplicate");
        TRY(add_review_source(changed, *review_source_));
    }
    TRY(commit_reminder_library(context_, std::move(changed), *library_));
    return {};
}

void RuleDestination::tell(Json& reply) const {
    const Json& shown = std::as_const(reply)["preview"]["rule"];
    if (text_of(std::as_const(reply)["kind"]) == "preview" && !is_for_match(shown)) {
        // Without a deck of his own, or when it isn't found, the preview names the library
        // instead.
        const Deck* deck = own_deck_ ? deck_by_id(*library_, *own_deck_) : nullptr;
        reply.member("preview").set("destination", deck ? deck->name : authoring_text("in_library"));
    }
    if (!own_deck_ && !chosen_deck_ && has_changed_library_) reply.set("message", authoring_text("library_updated"));
}

}
