/*
 * Looks up a page's request by name in a table and runs the matching function on the library in
 * place. Each of these functions checks its own part of the request and answers with an Effect or
 * an error code. apply_library_action then raises the execution epoch if running matches are
 * affected, prunes references and validates the whole library. The functions can therefore leave
 * stale ids behind, but not skip their own checks of what the request asks for.
 */
#include "coach/reminders/library/library_actions.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/library/builtin_templates.hpp"
#include "coach/reminders/library/library_check.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_check.hpp"

namespace tarnivel::coach {

namespace {

// Whether a running match must take other rules
enum class Effect { shown_only, on_matches };
using Action = Result<Effect> (*)(ReminderLibrary& library, const Json& request);

Effect effect_if(bool matches_change) { return matches_change ? Effect::on_matches : Effect::shown_only; }

using Texts = std::vector<std::string>;
bool holds(const Texts& list, std::string_view text) { return std::ranges::find(list, text) != list.end(); }

// True when the list has changed.
bool set_listed(Texts& list, std::string_view text, bool is_listed) {
    // A list already in the wanted state is left alone, so marking twice adds no second copy and
    // reports no change.
    if (holds(list, text) == is_listed) return false;
    if (is_listed)
        list.emplace_back(text);
    else
        std::erase(list, text);
    return true;
}

Result<Texts> only_texts(const Json& list, const char* code) {
    const auto is_text = [](const Json& value) { return value.is_text(); };
    if (!list.is_array() || !std::ranges::all_of(list.items(), is_text)) return fail(code);
    return texts_of(list);
}

// The view points into the request's text, not into the library, so it stays good when decks are
// erased.
Result<std::string_view> deck_id(const Json& request) {
    const auto id = request["deckId"].as_text();
    return id ? Result<std::string_view>(*id) : fail("reminder_deck_missing");
}

// The pointer leads into library.decks and is good until a deck is added or removed.
Result<Deck*> deck_with_id(ReminderLibrary& library, std::string_view id) {
    const auto deck = std::ranges::find(library.decks, id, &Deck::id);
    return deck == library.decks.end() ? Result<Deck*>(fail("reminder_deck_missing")) : &*deck;
}

// Of a creator's deck its author decides more than the player.
Result<Deck*> own_deck(ReminderLibrary& library, const Json& request) {
    Deck* deck = TRY(deck_with_id(library, TRY(deck_id(request))));
    // Renaming and changing the cover or champion come through here. delete_deck and
    // set_rule_mastered call deck_with_id instead, so they work on a creator's deck too.
    return deck_is_creator_pack(*deck) ? Result<Deck*>(fail("creator_pack_read_only")) : deck;
}

Result<std::optional<std::string>> champion_named(const Json& name) {
    // Null or blank text means no champion, which is how a page clears one; it is not an error.
    if (name.is_null() || (name.is_text() && trim(text_of(name)).empty())) return std::nullopt;
    const auto champion = normalize_champion_key_text(text_of(name));
    if (!champion) return fail("invalid_reminder_deck");
    // The normalized key is stored because is_absent_or_canonical accepts a champion only if it
    // normalizes to itself.
    return std::string(*champion);
}

// Decks

Result<Effect> apply_deck(ReminderLibrary& library, const Json& request) {
    const Json& id = request["deckId"];
    // A null id takes all decks off at once. exchange hands back the old list, so matches are
    // affected only if something was applied.
    if (id.is_null()) return effect_if(!std::exchange(library.applied_deck_ids, {}).empty());
    if (!id.is_text()) return fail("invalid_reminder_deck");
    TRY(deck_with_id(library, text_of(id)));
    // A missing "enabled" differs from false and so means on: a request with just a deckId applies
    // the deck, and only an explicit false takes it off.
    return effect_if(set_listed(library.applied_deck_ids, text_of(id), request["enabled"].as_bool() != false));
}

Result<Effect> create_deck(ReminderLibrary& library, const Json& request) {
    const std::string_view id = text_of(request["deckId"]);
    // An id that is already taken is refused here, before anything is added.
    if (!is_rule_id(id) || deck_by_id(library, id)) return fail("invalid_reminder_deck");
    auto champion = TRY(champion_named(request["championKey"]));
    // The default deck can't belong to a champion; is_deck holds the same rule for the stored
    // library.
    if (champion && id == default_deck_id) return fail("invalid_reminder_deck");
    auto cover = TRY(champion_named(request["coverChampion"]));
    std::string name = TRY(validate_deck_name(request["name"]));
    Deck deck{.id = std::string(id), .name = std::move(name), .rules = Json::array()};
    deck.champion_key = std::move(champion);
    deck.cover_champion = std::move(cover);
    library.decks.push_back(std::move(deck));
    // A new deck has no rules and isn't put into applied_deck_ids, so a running match has nothing
    // to take over.
    return Effect::shown_only;
}

Result<Effect> rename_deck(ReminderLibrary& library, const Json& request) {
    Deck* deck = TRY(own_deck(library, request));
    deck->name = TRY(validate_deck_name(request["name"]));
    return Effect::shown_only;
}

Result<Effect> delete_deck(ReminderLibrary& library, const Json& request) {
    const std::string_view id = TRY(deck_id(request));
    // Deleting a deck that doesn't exist is an error, not a silent success.
    TRY(deck_with_id(library, id));
    // Asked while the deck is still there and still listed, because the next two lines change what
    // the answer is based on.
    const Effect effect = effect_if(deck_counts_in_matches(library, id));
    set_listed(library.applied_deck_ids, id, false);
    std::erase_if(library.decks, [&](const Deck& deck) { return deck.id == id; });
    return effect;
}

Result<Effect> reorder_decks(ReminderLibrary& library, const Json& request) {
    Texts order = TRY(only_texts(request["deckIds"], "invalid_reminder_deck_order"));
    // The new order must hold the same ids as the old one. With a and b applied, [b, a] passes,
    // while [a] or [a, b, c] fails, so reordering can neither add nor drop a deck.
    if (!std::ranges::is_permutation(order, library.applied_deck_ids)) return fail("invalid_reminder_deck_order");
    const Effect effect = effect_if(order != library.applied_deck_ids);
    library.applied_deck_ids = std::move(order);
    return effect;
}

Result<Effect> set_deck_cover(ReminderLibrary& library, const Json& request) {
    Deck* deck = TRY(own_deck(library, request));
    deck->cover_champion = TRY(champion_named(request["coverChampion"]));
    return Effect::shown_only;
}

Result<Effect> set_deck_champion(ReminderLibrary& library, const Json& request) {
    Deck* deck = TRY(own_deck(library, request));
    auto champion = TRY(champion_named(request["championKey"]));
    if (champion && deck->id == default_deck_id) return fail("invalid_reminder_deck");
    // Returning here keeps the deck applied and the epoch unchanged when the same champion is set
    // again.
    if (champion == deck->champion_key) return Effect::shown_only;
    // A deck given to a champion leaves the applied list. Clearing the champion later doesn't put
    // it back.
    if (champion) set_listed(library.applied_deck_ids, deck->id, false);
    deck->champion_key = std::move(champion);
    return Effect::on_matches;
}

Result<Effect> set_deck_preset(ReminderLibrary& library, const Json& request) {
    const std::string_view id = TRY(deck_id(request));
    const Json& preset = request["rankPreset"];
    // Null and an empty text both clear the preset.
    const bool has_preset = !preset.is_null() && preset != Json("");
    if (has_preset && !is_rank_preset(text_of(preset))) return fail("invalid_reminder_deck");
    const Json* rules = request.find("rules");
    if (rules) TRY(save_deck_reminders(library, id, *rules));

    // Looked up after save_deck_reminders, so that no pointer into the decks is held while that
    // call changes the library. If the request has no rules, this is also where a missing deck is
    // found.
    Deck* deck = TRY(deck_with_id(library, id));
    deck->rank_preset = has_preset ? std::optional(std::string(text_of(preset))) : std::nullopt;
    if (const Json* mastered = request.find("masteredRuleIds"))
        deck->mastered_rule_ids = TRY(only_texts(*mastered, "invalid_reminder_deck"));
    // A new preset or mastered list alone doesn't touch matches; saved rules do, if the deck
    // counts there.
    return effect_if(rules && deck_counts_in_matches(library, id));
}

// What the player marks and chooses

Result<Effect> favor_rule(ReminderLibrary& library, const Json& request) {
    const auto id = request["ruleId"].as_text();
    const auto favorite = request["favorite"].as_bool();
    if (!id || !favorite) return fail("invalid_reminder_favorite");
    // This also applies when a mark is taken away: the rule must still be in the library.
    if (!library_rule_ids(library).contains(*id)) return fail("reminder_source_missing");
    set_listed(library.favorite_rule_ids, *id, *favorite);
    return Effect::shown_only;
}

Result<Effect> favor_template(ReminderLibrary& library, const Json& request) {
    const std::string_view id = text_of(request["templateId"]);
    const auto favorite = request["favorite"].as_bool();
    if (!template_exists(id) || !favorite) return fail("invalid_reminder_favorite");
    set_listed(library.favorite_template_ids, id, *favorite);
    return Effect::shown_only;
}

Result<Effect> set_rule_mastered(ReminderLibrary& library, const Json& request) {
    const std::string_view deck_name = TRY(deck_id(request))
    , id = text_of(request["ruleId"]);
    const auto mastered = request["mastered"].as_bool();
    if (id.empty() || !mastered) return fail("invalid_reminder");
    Deck* deck = TRY(deck_with_id(library, deck_name));
    if (!deck->rules.is_array()) return fail("invalid_reminders");
    const auto rules = deck->rules.items();
    // A rule whose id is missing or no text compares unequal and is passed over.
    const auto rule = std::ranges::find_if(rules, [&](const Json& each) { return each["id"].as_text() == id; });
    if (rule == rules.end()) return fail("reminder_source_missing");
    // Mastering a rule switches it off, and taking the mark away switches it on. The flag and
    // mastered_rule_ids must change together, or the two would disagree.
    rule->set("enabled", !*mastered);
    set_listed(deck->mastered_rule_ids, id, *mastered);
    // Judged by the deck, not by whether the mark changed, so repeating a mark on a deck that
    // counts still gives on_matches.
    return effect_if(deck_counts_in_matches(library, deck_name));
}

Result<Effect> choose_in_conflicts(ReminderLibrary& library, const Json& request) {
    constexpr const char* invalid = "invalid_pack_conflict_choice";
    // Either member may be absent, and what it stands for then stays as it was. A given one
    // replaces the old choices as a whole, so a page must send those it wants to keep.
    if (const Json* choices = request.find("choices")) {
        if (!choices->is_object()) return fail(invalid);
        library.conflict_choices.clear();
        for (const auto& [trigger, choice] : choices->members()) {
            if (!choice.is_text()) return fail(invalid);
            library.conflict_choices.emplace(trigger, text_of(choice));
        }
    }
    if (const Json* overrides = request.find("builtinOverrides"))
        library.builtin_overrides = TRY(only_texts(*overrides, invalid));
    return Effect::on_matches;
}

// Lessons about champions

// Changes one of the player's own lessons in its list of rules.
template <class Edit>
Result<Effect> edit_lesson(ReminderLibrary& library, const Json& request, Edit edit) {
    const Json& deck = request["deckId"];
    // Null is let through and reaches find_library_deck as an empty optional; other values that
    // are no text are refused.
    if (!deck.is_null() && !deck.is_text()) return fail("reminder_deck_missing");
    Json rules = TRY(find_library_deck(library, deck.as_text()));
    if (!rules.is_array()) return fail("invalid_saved_reminders");
    Json::Items lessons = rules.take_items();
    const auto lesson = std::ranges::find_if(lessons, [&](const Json& rule) {
        // Both the id and the origin must match, so a rule that wasn't imported is reported as
        // missing even if its id is right.
        return rule["id"] == request["ruleId"] && text_of(rule["teachingOrigin"]) == "imported";
    });
    if (lesson == lessons.end()) return fail("reminder_source_missing");
    // The edit may erase the lesson, as delete_teaching_card does, so the iterator must not be
    // used after this. If the edit fails, the list isn't saved.
    TRY(edit(lessons, lesson));
    TRY(save_deck_reminders(library, deck.as_text(), std::move(lessons)));
    return Effect::shown_only;
}

template <class Edit>
Result<Effect> edit_own_lesson(ReminderLibrary& library, const Json& request, Edit edit) {
    // set_teaching_card_enabled goes past this check by calling edit_lesson directly, so a lesson
    // in a creator's deck can be switched but not rewritten, moved or deleted.
    if (library_deck_is_creator_pack(library, request["deckId"].as_text())) return fail("creator_pack_read_only");
    return edit_lesson(library, request, edit);
}

Result<> move_lesson(Json& lesson, const Json& book) {
    // Checked before merging, because the library check refuses an imported lesson whose book
    // condition is invalid.
    if (!is_valid_champion_book_condition(book)) return fail("invalid_teaching_book");
    merge_champion_book(lesson, book);
    return {};
}

Result<Effect> edit_teaching_card(ReminderLibrary& library, const Json& request) {
    return edit_own_lesson(library, request, [&](Json::Items&, auto lesson) -> Result<> {
        TRY(move_lesson(*lesson, request["championBook"]));
        TRY(apply_teaching_line_edits(*lesson, request["lines"]));
        // Comes last so that it works on the new book and the edited lines, not on the old ones.
        hoist_first_branch_fields(*lesson);
        return {};
    });
}

Result<Effect> set_teaching_card_book(ReminderLibrary& library, const Json& request) {
    return edit_own_lesson(library, request, [&](Json::Items&, auto lesson) -> Result<> {
        TRY(move_lesson(*lesson, request["championBook"]));
        hoist_first_branch_fields(*lesson);
        return {};
    });
}

Result<Effect> delete_teaching_card(ReminderLibrary& library, const Json& request) {
    return edit_own_lesson(library, request, [](Json::Items& lessons, auto lesson) -> Result<> {
        lessons.erase(lesson);
        return {};
    });
}

Result<Effect> set_teaching_card_enabled(ReminderLibrary& library, const Json& request) {
    return edit_lesson(library, request, [&](Json::Items&, auto lesson) -> Result<> {
        const auto enabled = request["enabled"].as_bool();
        if (!enabled) return fail("invalid_teaching_book");
        lesson->set("enabled", *enabled);
        // Set whichever way the lesson is switched, on as well as off.
        lesson->set("bookIndependent", true);
        return {};
    });
}

// What isn't listed is on.
Result<Effect> set_enabled(Texts& disabled, std::string_view id, const Json& enabled) {
    // Callers rely on the refusal of an empty id to turn down names that they can't resolve.
    if (id.empty() || !enabled.as_bool()) return fail("invalid_teaching_book");
    // The list holds what is off, hence the negation: enabled false adds the id and enabled true
    // removes it.
    const bool has_changed = set_listed(disabled, id, !*enabled.as_bool());
    // Keeps the stored order independent of the order of clicks: switching off b and then a gives
    // [a, b].
    std::ranges::sort(disabled);
    return effect_if(has_changed);
}

Result<Effect> set_champion_book_enabled(ReminderLibrary& library, const Json& request) {
    const std::string_view id = text_of(request["bookId"]);
    // "general" is no champion and must not go through the alias lookup. Other names are stored as
    // their key, so that two aliases of one champion switch the same entry.
    return set_enabled(library.disabled_champion_books, id == "general" ? std::string(id) : champion_key_from_alias(id),
                       request["enabled"]);
}

Result<Effect> set_builtin_teaching_enabled(ReminderLibrary& library, const Json& request) {
    const std::string_view id = text_of(request["cardId"]);
    // A malformed card id is passed on as empty, which makes set_enabled refuse it with its usual
    // error.
    return set_enabled(library.disabled_builtin_teaching_cards, is_teaching_card_id(id) ? id : "", request["enabled"]);
}

struct NamedAction {
    std::string_view name;
    Action run;
};
// The names are what requests carry in "action", so renaming one breaks the pages that send it.
// The first match wins, so a name must not be used twice.
constexpr NamedAction actions[] = {
    {"apply", apply_deck},
    {"create", create_deck},
    {"rename", rename_deck},
    {"delete", delete_deck},
    {"reorder", reorder_decks},
    {"set_deck_cover", set_deck_cover},
    {"set_deck_champion", set_deck_champion},
    {"set_deck_preset", set_deck_preset},
    {"favorite_rule", favor_rule},
    {"favorite_template", favor_template},
    {"set_rule_mastered", set_rule_mastered},
    {"conflict_choices", choose_in_conflicts},
    {"edit_teaching_card", edit_teaching_card},
    {"set_teaching_card_book", set_teaching_card_book},
    {"delete_teaching_card", delete_teaching_card},
    {"set_teaching_card_enabled", set_teaching_card_enabled},
    {"set_champion_book_enabled", set_champion_book_enabled},
    {"set_builtin_teaching_enabled", set_builtin_teaching_enabled},
};

}

Result<> apply_library_action(ReminderLibrary& library, const Json& request) {
    const auto action = std::ranges::find(actions, text_of(request["action"]), &NamedAction::name);
    if (action == std::end(actions)) return fail("invalid_reminder_library_action");
    if (TRY(action->run(library, request)) == Effect::on_matches) TRY(bump_execution_epoch(library));
    // Must come before the validation. Deleting a deck, for example, can leave its rules' ids
    // among the favorites, and validate_reminder_library refuses ids that it can't find.
    prune_library_references(library);
    return validate_reminder_library(library);
}

}
