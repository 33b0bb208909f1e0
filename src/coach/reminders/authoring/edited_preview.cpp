/*
 * Takes the rule that the client sends back with a confirmation and checks it against the one the
 * pending dialogue showed. Keys that may be edited are taken out of copies of both, and what is
 * left must be equal. Then the edited rule replaces the one with the shown id in a copy of the
 * list, so the shared list stays as it was.
 */
#include "coach/reminders/authoring/edited_preview.hpp"
#include <algorithm>
#include <array>
#include "base/core/json_fields.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_definition.hpp"

namespace tarnivel::coach {

namespace {

constexpr const char* refused = "invalid_reminder_draft_edit";

constexpr std::array<std::string_view, 17> shared_keys{
    "conditions",  "conditionLogic",    "op",       "text",     "name",       "speak",
    "light",       "capsule",           "sound",    "showText", "maxPerGame", "valueSources",
    "cooldownSec", "cooldownByDensity", "delaySec", "tier",     "roles"};

// Works on copies, since it erases keys from both before comparing. A cooldownSec changed from 30
// to 45 passes, a changed id doesn't.
bool are_equal_but_for(Json a, Json b, Words own_keys) {
    for (Json* rule : {&a, &b}) {
        for (std::string_view key : shared_keys) rule->erase(key);
        for (std::string_view key : own_keys) rule->erase(key);
    }
    // A page gives whole numbers back without their fraction.
    return a.is_object() && b.is_object() && json_values_equivalent(a, b);
}

// Branches are compared place by place, so none can be added or removed.
bool are_fit_branches(const Json& edited, const Json& shown) {
    if (!shown.is_array()) return edited.is_null();
    if (edited.size() != shown.size()) return false;
    for (std::size_t i = 0; i < shown.size(); ++i)
        if (!are_equal_but_for(edited[i], shown[i], {"enabled", "topic"})) return false;
    return true;
}

}

Result<SharedRules> accept_edited_rule(const std::optional<PendingDialogue>& dialogue, const AuthoringTurn& turn,
                                       const SharedRules& rules) {
    const Json& request = turn.request;
    if (text_of(request["op"]) != "reminders_confirm" || request["accept"].as_bool() != true ||
        request["_clientDraft"].as_bool() != true || !dialogue || dialogue->draft.action != "create" ||
        is_template_trial(dialogue))
        return fail(refused);
    const Json shown = std::as_const(dialogue->payload)["preview"]["rule"];
    Json edited = request["editedRule"];
    const Json book = std::as_const(edited)["championBook"];
    const bool is_for_others = book != shown["championBook"];
    if (is_for_others) {
        if (text_of(shown["teachingOrigin"]) != "imported" || !shown["branches"].is_array() ||
            !is_valid_champion_book_condition(book))
            return fail(refused);
        // championBook isn't among the exempt keys, so the shown one is put back for the
        // comparison; the new one is merged in once that has passed.
        edited.set("championBook", shown["championBook"]);
    }
    if (!are_fit_branches(std::as_const(edited)["branches"], shown["branches"]) ||
        !are_equal_but_for(edited, shown, {"branches", "matchScope"}))
        return fail(refused);
    if (is_for_others) merge_champion_book(edited, book);
    if (shown["branches"].is_array()) hoist_first_branch_fields(edited);

    Json changed = *rules;
    Json* place = nullptr;
    // Runs to the end even after the place is found: a later rule with the same content is still a
    // duplicate. The edited rule must have its final form by now, hoisting included.
    for (Json& rule : changed.items()) {
        if (std::as_const(rule)["id"] == shown["id"])
            place = &rule;
        else if (same_rule_content(rule, edited))
            return fail("reminder_target_duplicate");
    }
    if (!place) return fail(refused);
    *place = std::move(edited);
    return std::make_shared<const Json>(std::move(changed));
}

}
