/*
 * Turns a deck into a pack document, has it checked, and returns it with a share code, or without
 * one for a private sync. The request's metadata can replace much of what the deck provides. A
 * single imported lesson takes a detour: it is put into a library of its own and sent through
 * export_pack again.
 */
#include "coach/reminders/library/pack_export.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/pack_engines.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

constexpr std::uint64_t engine_with_opponents = 7, engine_with_cover = 10;

bool is_imported_teaching_rule(const Json& rule, std::string_view id) {
    return rule["id"].as_text() == id && text_of(rule["teachingOrigin"]) == "imported";
}

Result<Json> export_teaching_rule(const ReminderLibrary& library, std::string_view id, const Json& metadata) {
    const auto rules = library.loose_rules.items();
    const auto rule = std::ranges::find_if(rules, [&](const Json& r) { return is_imported_teaching_rule(r, id); });
    if (rule == rules.end()) return fail("reminder_source_missing");
    // A separate library holding just this rule lets the usual path do the work and leaves the
    // caller's library alone.
    ReminderLibrary alone = TRY(upgrade_library_v3({}));
    TRY(save_deck_reminders(alone, default_deck_id, Json::array({*rule})));
    // The new request has no looseTeachingId, so this doesn't come back here. It is always a
    // private sync, so the answer has an item but no code.
    return export_pack(alone,
                       Json::object({{"deckId", default_deck_id}, {"metadata", metadata}, {"privateSync", true}}));
}

Json pack_scope(const Deck& deck, const Json& metadata) {
    Json champions = Json::array();
    if (deck.champion_key) champions.push(*deck.champion_key);
    const Json* given = metadata.find("scope");
    if (!given) return Json::object({{"championKeys", std::move(champions)}, {"positions", Json::array()}});
    Json scope = *given;
    // A scope that isn't an object is passed on unchanged, for check_pack_document to judge.
    if (!scope.is_object()) return scope;
    const Json& keys = (*given)["championKeys"];
    // An empty list is filled with the deck's champion; a list that names someone is kept.
    if (keys.is_array() && keys.empty()) scope.set("championKeys", std::move(champions));
    const Json& opponents = (*given)["opponentKeys"];
    // An empty list of opponents must go, since its mere presence would raise the engine in
    // pack_of_deck.
    if (!opponents.is_array() || opponents.empty()) scope.erase("opponentKeys");
    return scope;
}

// The plan that everybody has is called something else in each language.
std::string_view name_for_others(const Deck& deck, const Json& metadata) {
    const std::string_view english = native_text_in_english(stored_texts, deck.name);
    const bool is_english = text_of(metadata["locale"]) == "en-US" && !english.empty();
    // Trimmed after cutting, because the cut may fall right behind a space.
    return trim(first_characters(is_english ? english : deck.name, longest_pack_name));
}

Json pack_of_deck(const Deck& deck, const Json& metadata) {
    Json entries = export_pack_entries(deck.rules);
    Json scope = pack_scope(deck, metadata);
    // Cover from the metadata wins even when blank, which removes the deck's own. It is copied
    // into a string at once, as the fallback is a temporary.
    const std::string cover(trim(metadata["coverChampion"].as_text().value_or(deck.cover_champion.value_or(""))));
    // The engine is the highest that any part asks for: entries that need 3 stay at 3 alone,
    // become 7 with opponents, and 10 with a cover.
    std::uint64_t engine = minimal_pack_engine(entries);
    if (scope.is_object() && scope.find("opponentKeys")) engine = std::max(engine, engine_with_opponents);
    if (!cover.empty()) engine = std::max(engine, engine_with_cover);

    Json document = Json::object({{"fmt", "tarnivel_plaza_item_v1"},
                                  {"kind", "reminder_pack"},
                                  {"engine", engine},
                                  {"locale", "zh-CN"},
                                  {"name", name_for_others(deck, metadata)},
                                  {"description", ""},
                                  {"scope", std::move(scope)},
                                  {"builtins", deck.builtins},
                                  {"rules", std::move(entries)}});
    if (!cover.empty()) document.set("coverChampion", cover);
    // Given values replace the defaults as they are, so a name from the metadata is neither cut
    // nor trimmed here.
    for (const char* key : {"locale", "name", "description", "builtins"})
        if (const Json* value = metadata.find(key)) document.set(key, *value);
    // A pack of the plaza stays the same one when it is passed on.
    if (deck.source) {
        const Json& source = *deck.source;
        if (text_of(source["kind"]) == "plaza")
            document.set("source", Json::object({{"entryId", source["entryId"]}, {"revision", source["revision"]}}));
    }
    return document;
}

}

Result<Json> export_pack(const ReminderLibrary& library, const Json& request) {
    const Json& metadata = request["metadata"];
    // Goes before the deck, so a request with both ids exports the lesson.
    if (const auto id = request["looseTeachingId"].as_text()) return export_teaching_rule(library, *id, metadata);
    const auto deck_id = request["deckId"].as_text();
    const Deck* deck = deck_id ? deck_by_id(library, *deck_id) : nullptr;
    // Unlike in find_library_deck, a missing id doesn't mean the loose rules; it fails like an
    // unknown one.
    if (!deck) return fail("reminder_deck_missing");
    if (deck_is_creator_pack(*deck)) return fail("creator_pack_export_forbidden");

    // The code is made from the checked item, and that same item is returned, so the two agree.
    Json item = TRY(check_pack_document(pack_of_deck(*deck, metadata)));
    if (request["privateSync"].as_bool() == true) return Json::object({{"item", std::move(item)}});
    // Must be encoded before the item is moved into the answer.
    std::string code = TRY(encode_pack_code(item));
    return Json::object({{"code", std::move(code)}, {"item", std::move(item)}});
}

}
