/*
 * Makes a checked library from a stored document or from what older settings held. `read_library`
 * takes the first version or the later form, and `complete` refreshes official content, parses
 * champion books and checks the result. `upgrade_library_v3` starts from the newest older
 * document, or from plain custom rules, and adds a fingerprint of those settings.
 * `library_as_v2_document` goes the other way and gives nothing when the library doesn't fit.
 */
#include "coach/reminders/library/library_loading.hpp"
#include <algorithm>
#include <limits>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/effective_rules.hpp"
#include "coach/reminders/library/library_check.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/rules/reminder_books.hpp"
#include "coach/reminders/rules/rule_density.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

// What version 2 of the document could hold
constexpr std::size_t most_decks_v2 = 20, most_applied_v2 = 6, most_choices_v2 = 1000, most_rules_v2 = 50;

// Puts all the rules into one default deck and applies it, so they stay in force.
Result<ReminderLibrary> new_library(Json rules) {
    rules = TRY(normalize_reminder_rules(std::move(rules)));
    ReminderLibrary library{.schema_version = std::string(library_v2)};
    library.decks.push_back({.id = std::string(default_deck_id),
                             .name = std::string(stored_text("default_plan")),
                             .rules = std::move(rules)});
    library.applied_deck_ids = {std::string(default_deck_id)};
    library.loose_rules = Json::array();
    return library;
}

// The first version knew one applied deck.
Result<ReminderLibrary> library_from_v1(Json document) {
    const Json* applied = document.find("appliedDeckId");
    if (!applied || !(applied->is_null() || applied->is_text())) return fail("no applied deck");
    // One applied deck "a" becomes the list ["a"], and null becomes an empty list. A missing field
    // or one of another type has failed above, which `read_library` reports as an invalid library.
    document.set("appliedDeckIds", applied->is_null() ? Json::array() : Json::array({*applied}));
    document.set("schemaVersion", library_v2);
    return library_from_json(document);
}

Result<ReminderLibrary> read_library(const Json& document) {
    const bool is_v1 = text_of(document["schemaVersion"]) == library_v1;
    auto library = is_v1 ? library_from_v1(document) : library_from_json(document);
    if (!library) return fail("invalid_reminder_library");
    return library;
}

// Reaches the rules of all decks, applied or not, and the loose ones.
template <class Step>
void change_library_rules(ReminderLibrary& library, Step step) {
    for (Deck& deck : library.decks) std::ranges::for_each(deck.rules.items(), step);
    std::ranges::for_each(library.loose_rules.items(), step);
}

// An urgent call of the jungler is never held back. Older versions let the player limit them.
bool free_urgent_rules(ReminderLibrary& library) {
    bool has_changed = false;
    change_library_rules(library, [&](Json& rule) {
        const Json& given = rule;
        // A rule without `cooldownSec` isn't free yet and gets an explicit 0. Rules that are free
        // already don't count as a change, so loading them again raises no numbers.
        const bool is_free = given["cooldownSec"].as_f64() == 0.0 && !rule.contains("cooldownByDensity");
        if (!is_official_urgent_rule(rule) || is_free) return;
        rule.set("cooldownSec", 0);
        rule.erase("cooldownByDensity");
        has_changed = true;
    });
    return has_changed;
}

Result<> bring_up_to_date(ReminderLibrary& library) {
    // Freed rules are counted together with the first pack. If rules were freed and only the
    // second pack was refreshed, epoch and revision rise by two; if both happened with the first
    // pack, by one. With nothing changed they stay.
    bool has_changed = free_urgent_rules(library);
    for (const char* pack_id : {"jungle-recommended", "objective-prep", "enemy-jungler-watch"}) {
        const bool has_refreshed = TRY(refresh_official_decks(library, pack_id));
        if (has_changed || has_refreshed) {
            TRY(bump_execution_epoch(library));
            TRY(bump_revision(library));
        }
        has_changed = false;
    }
    return {};
}

Result<ReminderLibrary> complete(ReminderLibrary library) {
    // The check comes last so that it covers what the refresh and the parsing have made of the
    // rules.
    TRY(bring_up_to_date(library));
    change_library_rules(library, parse_champion_book);
    TRY(validate_reminder_library(library));
    return library;
}

Result<ReminderLibrary> first_library(const LegacyReminders& legacy) {
    // The newer document wins. If it is there but can't be loaded, its error is returned; the
    // older one and the custom rules aren't tried instead.
    for (const Json* document : {&legacy.library_v2, &legacy.library_v1})
        if (!document->is_null()) return load_reminder_library(*document);
    return complete(TRY(new_library(legacy.custom_rules.is_null() ? Json::array() : legacy.custom_rules)));
}

// Rules with branches or condition logic don't fit the older form.
bool fits_v2(const Json& rules) {
    return rules.is_array() && rules.size() <= most_rules_v2 &&
           std::ranges::none_of(rules.items(), [](const Json& rule) {
               return rule.contains("branches") || rule.contains("conditionLogic");
           });
}

}

Result<ReminderLibrary> load_reminder_library(const Json& document) { return complete(TRY(read_library(document))); }

Result<ReminderLibrary> upgrade_library_v3(const LegacyReminders& legacy) {
    ReminderLibrary library = TRY(first_library(legacy));
    // Set after loading, whatever version the library was read from.
    library.schema_version = library_v3;
    library.legacy_fingerprint = legacy_library_fingerprint(legacy);
    return library;
}

// Settings that are missing go in as null, so one that appears later changes the hash as much as
// an edited one.
std::string legacy_library_fingerprint(const LegacyReminders& legacy) {
    return json_content_hash(
        Json::object({{"v2", legacy.library_v2}, {"v1", legacy.library_v1}, {"custom", legacy.custom_rules}}));
}

std::string legacy_library_fingerprint_v3(const LegacyReminders& legacy) {
    return json_content_hash(Json::object({{"v3", legacy.library_v3},
                                           {"v2", legacy.library_v2},
                                           {"v1", legacy.library_v1},
                                           {"custom", legacy.custom_rules}}));
}

std::optional<Json> library_as_v2_document(const ReminderLibrary& library) {
    const bool fits =
        library.decks.size() <= most_decks_v2 && library.applied_deck_ids.size() <= most_applied_v2 &&
        library.conflict_choices.size() <= most_choices_v2 && library.builtin_overrides.size() <= most_choices_v2 &&
        library.disabled_champion_books.empty() && library.disabled_builtin_teaching_cards.empty() &&
        fits_v2(library.loose_rules) &&
        std::ranges::all_of(library.decks, [](const Deck& deck) { return !deck.champion_key && fits_v2(deck.rules); });
    // Lists that fit one by one can still be too many together: two applied decks of 30 rules may
    // give 60 in force, more than 50. They are counted at the "detailed" density.
    if (!fits || resolve_effective_rules(library, {.density = "detailed"}).size() > most_rules_v2) return {};
    Json document = reminder_library_json(library);
    document.set("schemaVersion", library_v2);
    document.erase("legacyFingerprint");
    return document;
}

}
