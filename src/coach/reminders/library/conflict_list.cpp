/*
 * Lists where the enabled rules of the requested decks get in each other's way or repeat a
 * built-in reminder. conflicts_in gathers the rules in deck order, and ConflictSearch compares
 * each with those before it through indexes of content, trigger, moment and text. A rule thus
 * yields at most one record against an earlier rule, and perhaps one more for a built-in family.
 * For a pack that isn't taken over yet, find_deck_conflicts imports it into a copy of the library
 * and searches there.
 */
#include "coach/reminders/library/conflict_list.hpp"
#include <algorithm>
#include <unordered_map>
#include "base/core/json_fields.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/library/deck_conflicts.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/pack_import.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/packs/share_codes.hpp"
#include "coach/reminders/rules/rule_definition.hpp"

namespace tarnivel::coach {

namespace {

// The two texts are computed from the rule once, as the indexes use them as keys. The base is
// initialised before these members, so the rule is ready by then.
struct Entry : DeckRule {
    using DeckRule::DeckRule;
    std::string content = rule_definition_text(rule), trigger = rule_condition_signature(rule);
};

// Earlier rules under what they could be confused by, so that each is compared with few.
class EarlierRules {
public:
    // Keeps a pointer, so the entry must not move or go away while the index is in use.
    void add(const std::string& key, const Entry& entry) { by_key_[key].push_back(&entry); }

    // Collects the rules under all the keys before testing. A rule filed under two of them can
    // turn up twice among the candidates, which doesn't change whether one is found.
    template <class Test>
    const Entry* first(const std::vector<std::string>& keys, Test test) const {
        std::vector<const Entry*> candidates;
        for (const std::string& key : keys)
            if (const auto found = by_key_.find(key); found != by_key_.end())
                candidates.insert(candidates.end(), found->second.begin(), found->second.end());
        return first_conflicting_candidate(candidates, test);
    }

private:
    std::unordered_map<std::string, std::vector<const Entry*>> by_key_;
};

// SimilarTexts answers with numbers, which are used as positions in entries_. Both lists must
// therefore grow together, and an entry that doesn't speak is left out of both.
class EarlierTexts {
public:
    void add(const Entry& entry) {
        if (!entry.speaks) return;
        texts_.add(entry.text);
        entries_.push_back(&entry);
    }

    const Entry* first_like(const Entry& entry) {
        if (!entry.speaks) return nullptr;
        std::vector<const Entry*> candidates;
        for (const std::uint32_t number : texts_.candidates(entry.text)) candidates.push_back(entries_[number]);
        return first_conflicting_candidate(candidates, [&](const Entry& other) { return rules_similar(entry, other); });
    }

private:
    SimilarTexts texts_;
    std::vector<const Entry*> entries_;
};

Json conflict_record(const Entry& entry, std::string_view kind, std::string_view message) {
    const Json& rule = entry.rule;
    return Json::object({{"kind", kind},
                         {"triggerKey", entry.trigger},
                         {"rule", rule["id"]},
                         {"ruleName", rule["name"]},
                         {"ruleText", rule["text"]},
                         {"conditions", rule["conditions"]},
                         {"deck", entry.deck.id},
                         {"deckName", entry.deck.name},
                         {"message", message}});
}

Json pair_record(const ReminderLibrary& library, const Entry& entry, const Entry& other, std::string_view kind,
                 std::string_view message) {
    // The later rule fills the plain fields and the earlier one the "other" fields. The player's
    // choice is looked up by the later rule's trigger and is null where he has made none.
    Json record = conflict_record(entry, kind, message);
    record.set("otherRuleId", other.rule["id"]);
    record.set("otherRuleName", other.rule["name"]);
    record.set("otherRuleText", other.rule["text"]);
    record.set("otherDeckId", other.deck.id);
    record.set("otherDeckName", other.deck.name);
    record.set("sameDeck", entry.deck.id == other.deck.id);
    record.set("semanticDuplicate", kind == "semantic" || is_semantic_duplicate(entry.text, other.text));
    const auto choice = library.conflict_choices.find(entry.trigger);
    record.set("choice", choice == library.conflict_choices.end() ? Json() : Json(choice->second));
    if (const Json* logic = entry.rule.find("conditionLogic")) {
        record.set("conditionLogic", *logic);
        record.set("op", entry.rule["op"]);
    }
    // "merges" is set for the kinds "semantic" and "similar" alone; identical rules and shared
    // triggers go without it. For "similar" it depends on the kind of condition.
    if (kind == "semantic") record.set("merges", true);
    if (kind == "similar") {
        const Json& condition = only_condition(entry.rule);
        record.set("merges", one_of(condition_kind(condition),
                                    {ConditionKind::objective_spawn, ConditionKind::item, ConditionKind::event,
                                     ConditionKind::at_time, ConditionKind::interval, ConditionKind::jungle_call,
                                     ConditionKind::resource_call}));
        if (condition_kind(condition) == ConditionKind::objective_spawn)
            record.set("objective", condition["objective"]);
    }
    return record;
}

// Holds the rules seen so far. Call next once per rule, in the order of the decks, because that
// order decides which of two rules is the earlier.
class ConflictSearch {
public:
    explicit ConflictSearch(const ReminderLibrary& library) : library_(library) {}

    // Nothing when the rule repeats no earlier one.
    std::optional<Json> next(const Entry& entry) {
        // The comparison comes before the rule is filed, or it would find itself.
        std::optional<Json> record = compare(entry);
        contents_.add(entry.content, entry);
        if (entry.from_pack) triggers_.add(entry.trigger, entry);
        // Filed under its own moment but looked up under the neighbouring ones as well, so rules
        // close to each other meet without being filed several times.
        if (has_rivals(entry))
            for (const std::string& key : rule_moment_keys(entry.rule, MomentReach::own)) moments_.add(key, entry);
        texts_.add(entry);
        return record;
    }

private:
    // Others never get into another rule's way by their moment alone.
    static bool has_rivals(const Entry& entry) { return entry.from_pack || entry.is_jungle_call; }

    // Runs from the strictest likeness to the loosest and stops at the first hit, so rules with
    // the same content are reported as "identical" and not again as "trigger" or "similar".
    std::optional<Json> compare(const Entry& entry) {
        const auto meets = [&](const Entry& other) { return rules_can_meet(entry, other); };
        const auto meets_elsewhere = [&](const Entry& other) { return entry.deck.id != other.deck.id && meets(other); };
        const auto same_moment = [&](const Entry& other) { return rules_same_moment(entry, other); };
        if (const Entry* other = contents_.first({entry.content}, meets))
            return pair_record(library_, entry, *other, "identical", "相同提醒只响一次");
        // A shared trigger matters between packs in different decks. Rules from elsewhere aren't
        // in this index and don't ask it either.
        if (const Entry* other = entry.from_pack ? triggers_.first({entry.trigger}, meets_elsewhere) : nullptr)
            return pair_record(library_, entry, *other, "trigger", "同一触发，请选择要念的提醒");
        if (const Entry* other = texts_.first_like(entry))
            return pair_record(library_, entry, *other, "semantic", "提醒内容相近，局内60秒内只念排在前面的一条");
        if (!has_rivals(entry)) return {};
        if (const Entry* other = moments_.first(rule_moment_keys(entry.rule, MomentReach::neighbours), same_moment))
            return pair_record(library_, entry, *other, "similar", "提醒条件相近");
        return {};
    }

    const ReminderLibrary& library_;
    EarlierRules contents_, triggers_, moments_;
    EarlierTexts texts_;
};

// The previewed deck comes behind those that are named.
Result<std::vector<const Deck*>> requested_decks(const ReminderLibrary& library, const Json& request,
                                                 std::string_view previewed) {
    // The order built here carries through to the conflicts: named decks, then "deckId", then the
    // previewed one, then champion decks. The pointers lead into library.decks and hold as long as
    // that list isn't changed.
    std::vector<const Deck*> decks;
    const auto add = [&](std::string_view id) -> Result<> {
        const Deck* deck = deck_by_id(library, id);
        if (!deck) return fail("reminder_deck_missing");
        // A deck named twice is taken once, at its first place; otherwise its rules would conflict
        // with themselves.
        if (std::ranges::find(decks, deck) == decks.end()) decks.push_back(deck);
        return {};
    };
    const Json& ids = request["deckIds"];
    for (const Json& id : ids.items()) {
        if (!id.is_text()) return fail("invalid_reminder_deck");
        TRY(add(text_of(id)));
    }
    if (const auto id = request["deckId"].as_text()) TRY(add(*id));
    if (!previewed.empty()) TRY(add(previewed));
    // A list of ids, even an empty one, is taken as complete, so no champion decks are added to
    // it.
    if (ids.is_array()) return decks;

    // Without a champion in the request, the decks of all champions are added, save those whose
    // books are switched off.
    const std::string wanted = champion_key_from_alias(text_of(request["championKey"]));
    for (const Deck& deck : library.decks) {
        const auto champion = deck_champion_key(deck);
        if (champion && (wanted.empty() || *champion == wanted) &&
            std::ranges::find(library.disabled_champion_books, *champion) == library.disabled_champion_books.end())
            TRY(add(deck.id));
    }
    return decks;
}

using Families = std::span<const std::string_view>;

Result<Json> conflicts_in(const ReminderLibrary& library, const Json& request, std::string_view previewed,
                          Families disabled) {
    // Filled completely before the search starts: the indexes keep pointers to the entries, and a
    // growing vector would move them.
    std::vector<Entry> entries;
    for (const Deck* deck : TRY(requested_decks(library, request, previewed)))
        for (const Json& rule : deck->rules.items())
            if (rule["enabled"].as_bool() == true) entries.emplace_back(*deck, rule);

    Json conflicts = Json::array();
    ConflictSearch search(library);
    const auto& overrides = library.builtin_overrides;
    for (const Entry& entry : entries) {
        const auto family = builtin_family_of_rule(entry.rule);
        // This is separate from the search, so one rule can have a "builtin" record and a pair
        // record. Here "choice" is a plain yes or no: whether the player lets the rule sound in
        // spite of the built-in one.
        if (family && std::ranges::find(disabled, *family) == disabled.end()) {
            Json& record = conflicts.push(conflict_record(entry, "builtin", "默认提醒已经会说，这条默认不响"));
            record.set("builtin", *family);
            record.set("choice", std::ranges::find(overrides, text_of(entry.rule["id"])) != overrides.end());
        }
        if (auto record = search.next(entry)) conflicts.push(*std::move(record));
    }
    return conflicts;
}

// What the player should know before he takes a pack over
Json preview_of(const ReminderLibrary& library, Json pack) {
    // The pack is read here before it is moved into the result below.
    const EarlierDecks earlier = decks_of_pack(library, pack);
    const auto id_or_null = [](const std::string& id) { return id.empty() ? Json() : Json(id); };
    // An empty id means that there is no such deck, and becomes null.
    return Json::object({{"pack", std::move(pack)},
                         {"replacesDeckId", id_or_null(earlier.replaced)},
                         {"updatesDeckId", id_or_null(earlier.updatable)}});
}

}

Result<Json> find_deck_conflicts(const ReminderLibrary& library, const Json& request, Families disabled) {
    Json choices = Json::object();
    for (const auto& [trigger, choice] : library.conflict_choices) choices.set(trigger, choice);
    Json found =
        Json::object({{"conflictChoices", std::move(choices)}, {"builtinOverrides", library.builtin_overrides}});
    // Without an "item" the request concerns just the decks that the library has already.
    if (!request.contains("item")) {
        found.set("conflicts", TRY(conflicts_in(library, request, {}, disabled)));
        return found;
    }
    // The import works on this copy, so the caller's library stays as it was. A failed import or
    // an unreadable code ends the call with that error.
    ReminderLibrary with_pack = library;
    const std::string deck = TRY(import_pack(with_pack, request));
    found.set("conflicts", TRY(conflicts_in(with_pack, request, deck, disabled)));
    // Asks the original library: in the copy the pack has already been imported, so the decks it
    // would replace or update couldn't be told from it reliably.
    found.set("preview", preview_of(library, TRY(decode_pack_code(request))));
    return found;
}

}
