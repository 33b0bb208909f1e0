/*
 * Turns the stored JSON document into a ReminderLibrary and back, one reader and one writer per
 * record. library_from_json goes down through read_deck, read_review_source and read_choices, and
 * the first failure ends the whole read. reminder_library_json builds the nested arrays first and
 * then puts them into the document. A member added to one direction needs its twin in the other,
 * or it is lost at the next save.
 */
#include "coach/reminders/library/library.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_optionals.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::coach {

namespace {

constexpr auto object_or_array = RecordReader::Form::object_or_array;

Result<Deck> read_deck(const Json& record) {
    RecordReader read(record, object_or_array);
    Deck deck;
    deck.id = read.text("id");
    deck.name = read.text("name");
    deck.rules = read.value("rules");
    // A null source counts as none, so deck.source holds either a real value or nothing.
    if (const Json* source = read.find("source"); source && !source->is_null()) deck.source = *source;
    deck.builtins = read.texts_if_any("builtins");
    deck.champion_key = read.find_text("championKey");
    deck.cover_champion = read.find_text("coverChampion");
    deck.rank_preset = read.find_text("rankPreset");
    deck.mastered_rule_ids = read.texts_if_any("masteredRuleIds");
    // The reads above give plain values without a TRY, so a missing or wrong member turns into a
    // failure here. Without this line a half-filled deck would be returned as good.
    TRY(read.result());
    return deck;
}

Result<ReviewSource> read_review_source(const Json& record) {
    RecordReader read(record, object_or_array);
    ReviewSource source;
    source.rule_id = read.text("ruleId");
    source.game_id = read.text("gameId");
    source.account_key = read.text("accountKey");
    source.user_scope_key = read.text("userScopeKey");
    TRY(read.result());
    return source;
}

template <class T>
Result<std::vector<T>> read_records(const Json& list, Result<T> (*read)(const Json&)) {
    // One bad record fails the whole list: with three decks and a broken second, no decks are
    // returned rather than two.
    if (!list.is_array()) return fail("expected an array");
    std::vector<T> records;
    for (const Json& record : list.items()) records.push_back(TRY(read(record)));
    return records;
}

Result<std::map<std::string, std::string, std::less<>>> read_choices(const Json& choices) {
    if (!choices.is_object()) return fail("expected an object");
    std::map<std::string, std::string, std::less<>> read;
    for (const auto& [trigger, choice] : choices.members()) {
        const auto text = choice.as_text();
        if (!text) return fail("expected a text");
        // emplace keeps the first choice if a trigger comes twice.
        read.emplace(trigger, *text);
    }
    return read;
}

Json deck_json(const Deck& deck) {
    Json object = Json::object({{"id", deck.id}, {"name", deck.name}, {"rules", deck.rules}});
    set_if_any(object, "source", deck.source);
    set_if_any(object, "builtins", deck.builtins);
    set_if_any(object, "championKey", deck.champion_key);
    set_if_any(object, "coverChampion", deck.cover_champion);
    set_if_any(object, "rankPreset", deck.rank_preset);
    set_if_any(object, "masteredRuleIds", deck.mastered_rule_ids);
    return object;
}

// Writes all four members even when they are empty, because read_review_source asks for each of
// them.
Json review_source_json(const ReviewSource& source) {
    return Json::object({{"ruleId", source.rule_id},
                         {"gameId", source.game_id},
                         {"accountKey", source.account_key},
                         {"userScopeKey", source.user_scope_key}});
}

}

Result<ReminderLibrary> library_from_json(const Json& document) {
    RecordReader read(document, object_or_array);
    ReminderLibrary library;
    library.schema_version = read.text("schemaVersion");
    library.legacy_fingerprint = read.find_text("legacyFingerprint");
    library.revision = read.u64("revision");
    library.execution_epoch = read.u64("executionEpoch");
    library.applied_deck_ids = read.texts("appliedDeckIds");
    // Without this member the map stays empty, but a null one fails in read_choices, since null is
    // no object.
    if (const Json* choices = read.find("conflictChoices")) library.conflict_choices = TRY(read_choices(*choices));
    library.builtin_overrides = read.texts_if_any("builtinOverrides");
    // The TRY around read_records returns at once, so a bad deck is reported before read.result()
    // gets to speak of other members.
    library.decks = TRY(read_records(read.value("decks"), read_deck));
    // Taken as it stands, even when it is no array; check_rules looks into it when the library is
    // validated.
    library.loose_rules = read.value("looseRules");
    library.favorite_rule_ids = read.texts_if_any("favoriteRuleIds");
    library.favorite_template_ids = read.texts_if_any("favoriteTemplateIds");
    if (const Json* sources = read.find("reviewSources"))
        library.review_sources = TRY(read_records(*sources, read_review_source));
    library.disabled_champion_books = read.texts_if_any("disabledChampionBooks");
    library.disabled_builtin_teaching_cards = read.texts_if_any("disabledBuiltinTeachingCards");
    TRY(read.result());
    return library;
}

// Empty lists such as builtinOverrides and the favorites are still written as empty arrays, while
// the members set after the object is built can be left out.
Json reminder_library_json(const ReminderLibrary& library) {
    Json choices = Json::object(), decks = Json::array(), sources = Json::array();
    for (const auto& [trigger, choice] : library.conflict_choices) choices.set(trigger, choice);
    for (const Deck& deck : library.decks) decks.push(deck_json(deck));
    for (const ReviewSource& source : library.review_sources) sources.push(review_source_json(source));

    Json object = Json::object({{"schemaVersion", library.schema_version},
                                {"revision", library.revision},
                                {"executionEpoch", library.execution_epoch},
                                {"appliedDeckIds", library.applied_deck_ids},
                                {"conflictChoices", std::move(choices)},
                                {"builtinOverrides", library.builtin_overrides},
                                {"decks", std::move(decks)},
                                {"looseRules", library.loose_rules},
                                {"favoriteRuleIds", library.favorite_rule_ids},
                                {"favoriteTemplateIds", library.favorite_template_ids}});
    set_if_any(object, "legacyFingerprint", library.legacy_fingerprint);
    // Leaving the member out when there are no sources loses nothing, as library_from_json then
    // keeps its empty vector.
    if (!sources.empty()) object.set("reviewSources", std::move(sources));
    set_if_any(object, "disabledChampionBooks", library.disabled_champion_books);
    set_if_any(object, "disabledBuiltinTeachingCards", library.disabled_builtin_teaching_cards);
    return object;
}

// The digest is taken over the written text, so a change in how to_text writes a value also
// changes its digest. SHA-256 gives 64 hex digits, the length that the library check asks of a
// digest.
std::string json_content_hash(const Json& value) { return sha256_hex(value.to_text()); }

}
