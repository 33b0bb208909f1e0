/*
 * Decodes a pack that was passed on and turns it into a deck, or brings an existing deck to a
 * newer revision. Work goes on in a copy of the library: provenance names the pack's source,
 * fill_deck swaps the rules in, and finish stores and reloads the copy before it takes the
 * library's place. A creator's pack of several items runs import_pack for each of them on one
 * outer copy, so a failing item discards those before it as well. The origin written into each
 * rule is what a later update needs to tell the pack's rules from the player's own.
 */
#include "coach/reminders/library/pack_import.hpp"
#include <algorithm>
#include <set>
#include "base/core/codecs.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_loading.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/library/pack_succession.hpp"
#include "coach/reminders/packs/highlight_pack.hpp"
#include "coach/reminders/packs/pack_document.hpp"
#include "coach/reminders/packs/share_codes.hpp"

namespace tarnivel::coach {

namespace {

// What tells later where a deck and its rules came from
struct Provenance {
    // Becomes the deck's source: kind and contentHash, and for a pack that isn't of kind "code"
    // also its ids and revision.
    Json source;
    // Goes into each installed rule. The part before "@" is the same for all revisions of an
    // entry.
    std::string origin;
};

// Without an entryId a pack counts as "code", whatever kind it claims. One that says
// "creator_pack" but has no packId counts as "plaza".
std::string_view kind_of(const Json& pack) {
    const Json& source = pack["source"];
    if (!source["entryId"].is_text()) return "code";
    return text_of(source["kind"]) == "creator_pack" && source["packId"].is_text() ? "creator_pack" : "plaza";
}

// The recording that a player's highlight was made from
std::optional<std::string_view> clip_of(const Json& pack, const Json& request) {
    constexpr std::size_t id_length = 24;
    const std::string_view clip = text_of(request["clipEntryId"]);
    // A highlight is known by its fixed description and its single rule. For other packs, or when
    // the id isn't well formed, the request's clipEntryId is left out and the import still goes
    // on.
    const bool is_highlight =
        text_of(pack["description"]) == highlight_pack_description && pack["rules"].items().size() == 1;
    return is_highlight && is_hex(clip, id_length) ? std::optional(clip) : std::nullopt;
}

Provenance provenance(std::string_view kind, const Json& pack) {
    // The hash covers the whole pack, so import_pack can tell by it that a deck holds this very
    // content already.
    const std::string hash = json_content_hash(pack);
    Json record = Json::object({{"kind", kind}, {"contentHash", hash}});
    // Such a pack has no ids or revision, so the start of its hash stands in the origin, and other
    // content gives another origin.
    if (kind == "code") return {std::move(record), fmt::format("code:{}", hash.substr(0, 8))};

    const Json& source = pack["source"];
    std::string origin(kind);
    // A creator's pack "p1" with entry "e7" at revision 3 gives "creator_pack:p1:e7@3". For
    // "plaza" the packId is skipped, which gives "plaza:e7@3".
    for (const char* id : {"packId", "entryId"}) {
        if (kind == "plaza" && id == std::string_view("packId")) continue;
        record.set(id, source[id]);
        origin += fmt::format(":{}", text_of(source[id]));
    }
    record.set("revision", source["revision"]);
    return {std::move(record), fmt::format("{}@{}", origin, source["revision"].to_text())};
}

// An origin without "@", as "code" packs have, comes back whole, because substr takes npos as "to
// the end".
std::string_view without_revision(std::string_view origin) { return origin.substr(0, origin.find('@')); }

// Puts the pack's rules in the place of those that the deck had from it. True when a running match must take others.
Result<bool> fill_deck(ReminderLibrary& library, std::string_view id, const Json& pack, Provenance from) {
    // The rules get new ids here, which is why the player's choices must be carried over from the
    // old ids further down.
    Json rules = TRY(pack_rules_for_install(pack, from.origin));
    // The id must belong to a deck of this library, as the result is dereferenced at once. Both
    // callers have added or looked up the deck before.
    Deck& deck = *std::ranges::find(library.decks, id, &Deck::id);
    // Read before describe_by_pack overwrites the key: a deck that was for a champion must be
    // reported as a change even if the new revision is for none.
    const bool was_for_champion = deck.champion_key.has_value();
    const auto champion = pack_scope_champion(pack, rules, PackChampion::of_scope_or_rules);
    TRY(describe_by_pack(deck, pack, champion));
    deck.source = std::move(from.source);

    // Going from "plaza:e7@2" to "plaza:e7@3", the rules with the first origin are replaced, and
    // those with any other origin are the player's own and stay.
    Json replaced = Json::array(), own = Json::array();
    for (Json& rule : deck.rules.take_items()) {
        const std::string_view origin = text_of(std::as_const(rule)["origin"]);
        (without_revision(origin) == without_revision(from.origin) ? replaced : own).push(std::move(rule));
    }
    // Must come before the player's own rules join the list, or they would be matched as if they
    // were new rules of the pack. The ids returned are added to those already in the deck.
    std::ranges::move(carry_rule_state(library, replaced, rules, deck.mastered_rule_ids),
                      std::back_inserter(deck.mastered_rule_ids));
    for (Json& rule : own.take_items()) rules.push(std::move(rule));

    // A deck for a champion isn't kept in the list of applied decks.
    if (champion) std::erase(library.applied_deck_ids, id);
    TRY(save_deck_reminders(library, id, std::move(rules), CreatorDecks::editable));
    return was_for_champion || deck_counts_in_matches(library, id);
}

// What was installed is read as if it had been stored: that brings it up to date, and checks all of it.
Result<> finish(ReminderLibrary& library, ReminderLibrary changed, bool matches_change) {
    // The epoch is part of narration_session_key, so raising it makes writes that began under the
    // old key fail.
    if (matches_change) TRY(bump_execution_epoch(changed));
    // The caller's library is assigned only after the load has succeeded; an error leaves it
    // untouched.
    library = TRY(load_reminder_library(reminder_library_json(changed)));
    return {};
}

// Says whether the pack may update this deck. It has to be the same entry with a higher revision,
// and the deck must come from a creator's pack or from "plaza".
Result<> check_update(const Deck& deck, const Json& pack) {
    const Json old = deck.source.value_or(Json()), &source = pack["source"];
    const bool is_creators = deck_is_creator_pack(deck);
    const bool is_its_pack = text_of(source["kind"]) == "creator_pack" && source["packId"] == old["packId"];
    if ((!is_creators && text_of(old["kind"]) != "plaza") || (is_creators && !is_its_pack))
        return fail("invalid_pack_source");
    // A stored revision that is missing counts as 0, so revision 1 is newer than it. Going from 2
    // to 2 fails, and so does a pack without a revision.
    const auto revision = source["revision"].as_u64();
    if (source["entryId"] != old["entryId"] || !revision || *revision <= old["revision"].as_u64().value_or(0))
        return fail("pack_update_not_newer");
    // Two missing ids compare as equal above, so without this a deck and a pack that both lack an
    // entryId would pass as the same entry.
    if (!old["entryId"].is_text()) return fail("invalid_pack_source");
    return {};
}

}

Result<std::string> import_pack(ReminderLibrary& library, const Json& request) {
    const Json pack = TRY(decode_pack_code(request));
    const std::string_view kind = kind_of(pack);
    Provenance from = provenance(kind, pack);
    // Added after the hash was taken, so the clip doesn't change the contentHash.
    if (const auto clip = kind == "code" ? clip_of(pack, request) : std::nullopt) from.source.set("clipEntryId", *clip);

    ReminderLibrary changed = library;
    // Empty for all but creators' packs, so the others get a new deck.
    std::string id = decks_of_pack(library, pack).replaced;
    if (id.empty()) {
        id = random_uuid();
        changed.decks.push_back({.id = id, .rules = Json::array()});
    }
    const auto& known = deck_by_id(changed, id)->source;
    // With the same content the deck isn't filled again, and what the player changed in it stays.
    // This is decided first, because fill_deck moves the provenance away and replaces the source
    // that known refers to.
    const bool is_known = known && (*known)["contentHash"] == std::as_const(from.source)["contentHash"];
    bool matches_change = !is_known && TRY(fill_deck(changed, id, pack, std::move(from)));
    // The wish to switch on is heeded for creators' packs alone. A deck that counts in matches
    // already keeps its place; another goes to the front of the list.
    if (kind == "creator_pack" && request["autoApply"].as_bool() == true && !deck_counts_in_matches(changed, id)) {
        changed.applied_deck_ids.insert(changed.applied_deck_ids.begin(), id);
        matches_change = true;
    }
    TRY(finish(library, std::move(changed), matches_change));
    return id;
}

Result<> update_pack(ReminderLibrary& library, const Json& request) {
    const auto id = request["deckId"].as_text();
    if (!id) return fail("reminder_deck_missing");
    const Json pack = TRY(decode_pack_code(request));
    const Deck* deck = deck_by_id(library, *id);
    if (!deck) return fail("reminder_deck_missing");
    TRY(check_update(*deck, pack));
    ReminderLibrary changed = library;
    // The kind comes from the deck, since the new origin must agree with that of the deck's old
    // rules for fill_deck to replace them. check_update has let no other kinds through.
    const bool matches_change =
        TRY(fill_deck(changed, *id, pack, provenance(deck_is_creator_pack(*deck) ? "creator_pack" : "plaza", pack)));
    return finish(library, std::move(changed), matches_change);
}

Result<> import_creator_pack(ReminderLibrary& library, const Json& request, Branches branches) {
    constexpr std::size_t most_items = 8;
    const Json& pack_id = request["packId"];
    const auto items = request["items"].items();
    if (!is_creator_pack_id(text_of(pack_id))) return fail("invalid_pack_source");
    if (items.empty() || items.size() > most_items) return fail("invalid_pack");

    ReminderLibrary changed = library;
    // Holds views into the request's items, which outlive it.
    std::set<std::string_view> entries;
    for (const Json& item : items) {
        const Json& source = item["source"];
        // All items must name the pack that the request names, and an entryId that comes twice
        // fails the whole import.
        if (kind_of(item) != "creator_pack" || source["packId"] != pack_id ||
            !entries.insert(text_of(source["entryId"])).second)
            return fail("invalid_pack_source");
        if (branches == Branches::paused && has_branched_rules(item)) return fail("multi_reminder_paused");
        // Changes the outer copy alone. If the third item fails, the first two are gone with it.
        TRY(import_pack(changed, Json::object({{"item", item}, {"autoApply", true}})));
    }
    library = std::move(changed);
    return {};
}

// The key alone counts, even when its list is empty.
bool has_branched_rules(const Json& pack) {
    return std::ranges::any_of(pack["rules"].items(), [](const Json& rule) { return rule.contains("branches"); });
}

EarlierDecks decks_of_pack(const ReminderLibrary& library, const Json& pack) {
    const Json& source = pack["source"];
    // The test for a creator's deck must stay ahead of the lines that dereference the deck's
    // source.
    const auto is_replaced = [&](const Deck& deck) {
        return kind_of(pack) == "creator_pack" && deck_is_creator_pack(deck) &&
               (*deck.source)["packId"] == source["packId"] && (*deck.source)["entryId"] == source["entryId"];
    };
    EarlierDecks earlier;
    for (const Deck& deck : library.decks) {
        if (earlier.replaced.empty() && is_replaced(deck)) earlier.replaced = deck.id;
        // The error is used as a plain no. For a creator's deck at revision 2, a pack at revision
        // 3 fills both fields, while one at revision 2 fills just the first.
        if (earlier.updatable.empty() && check_update(deck, pack)) earlier.updatable = deck.id;
    }
    return earlier;
}

}
