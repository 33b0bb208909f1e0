/*
 * Installs official packs as decks and supplies the steps that other pack imports share: giving
 * rules their ids and origin, and describing a deck. import_official_pack checks the request
 * against the official entry, builds the deck in a copy of the library and hands the copy over at
 * the end. Seeding calls it once for each general pack and adds the deck to the applied ones, with
 * a copy for each pack, so that one failure doesn't undo the others.
 */
#include "coach/reminders/library/pack_installation.hpp"
#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/reminders/library/library_check.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/library_queries.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/packs/pack_document.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::realtime_coach::reminder_library"};

constexpr std::string_view general_packs[] = {"official-top-general", "official-jungle-general", "official-mid-general",
                                              "official-adc-general", "official-support-general"};

// Points into the library's decks, so the result holds only until that list changes. Null when
// there is no such deck.
const Deck* installed_deck(const ReminderLibrary& library, std::string_view pack_id) {
    const auto found =
        std::ranges::find_if(library.decks, [&](const Deck& deck) { return is_official_deck(deck, pack_id); });
    return found == library.decks.end() ? nullptr : &*found;
}

Result<> seed_pack(ReminderLibrary& library, std::string_view pack_id, std::string_view locale) {
    // The import below may succeed and a later step fail; with this copy the caller's library then
    // has no half-seeded deck.
    ReminderLibrary changed = library;
    const Json& entry = official_pack(official_reminder_packs(), pack_id);
    // The revision is taken from the same entry that the import compares it with, so that check
    // can't refuse it.
    const InstalledPack installed = TRY(import_official_pack(
        changed, Json::object({{"packId", pack_id}, {"locale", locale}, {"expectedRevision", entry["revision"]}})));
    auto& applied = changed.applied_deck_ids;
    // The deck may have been there before and be applied already. Then it isn't listed twice, and
    // the epoch stays.
    if (std::ranges::find(applied, installed.deck_id) == applied.end()) {
        applied.push_back(installed.deck_id);
        TRY(bump_execution_epoch(changed));
    }
    TRY(validate_reminder_library(changed));
    library = std::move(changed);
    return {};
}

}

// The revision isn't looked at: a deck from an older one counts as this pack too.
bool is_official_deck(const Deck& deck, std::string_view pack_id) {
    return deck.source && text_of((*deck.source)["kind"]) == "official" && text_of((*deck.source)["id"]) == pack_id;
}

// The pack must be given as check_pack_document returned it. A later refresh hashes the checked
// document and finds a deck's language by comparing the two hashes.
Json official_source(std::string_view pack_id, const Json& revision, const Json& pack) {
    return Json::object(
        {{"kind", "official"}, {"id", pack_id}, {"revision", revision}, {"contentHash", json_content_hash(pack)}});
}

// Pack "objective-prep" at revision 2 gives "official:objective-prep@2". A refresh compares this
// text whole, revision included.
std::string official_origin(std::string_view pack_id, const Json& revision) {
    return fmt::format("official:{}@{}", pack_id, revision.to_text());
}

Result<Json> pack_rules_for_install(const Json& pack, std::string_view origin) {
    const Json checked = TRY(check_pack_document(pack));
    Json rules = checked["rules"];
    for (Json& rule : rules.items()) {
        // New ids let the same pack be installed more than once without its rules sharing ids.
        rule.set("id", random_uuid());
        // Overrides what the pack says. When a deck is updated, carry_rule_state afterwards
        // switches off again what the player had switched off.
        rule.set("enabled", true);
        rule.set("origin", origin);
        if (std::as_const(rule)["championBook"].is_object()) rule.set("teachingOrigin", "imported");
        // Branches need ids of their own, because the player's choices can name a single branch.
        if (std::as_const(rule)["branches"].is_array())
            for (Json& branch : rule.member("branches").items()) {
                branch.set("id", random_uuid());
                branch.set("origin", origin);
            }
        // These get new ids as well, but no origin.
        if (std::as_const(rule)["unsupportedBranches"].is_array())
            for (Json& branch : rule.member("unsupportedBranches").items()) branch.set("id", random_uuid());
    }
    return rules;
}

Result<> describe_by_pack(Deck& deck, const Json& pack, std::optional<std::string_view> champion) {
    // Comes first, so a bad name leaves the deck as it was.
    deck.name = TRY(validate_deck_name(pack["name"]));
    deck.builtins = texts_of(pack["builtins"]);
    // Makes a text of its own from the view. No champion clears the key that the deck had.
    deck.champion_key = std::optional<std::string>(champion);
    deck.cover_champion = std::optional<std::string>(normalize_champion_key_text(text_of(pack["coverChampion"])));
    return {};
}

Result<InstalledPack> import_official_pack(ReminderLibrary& library, const Json& request) {
    const auto pack_id = request["packId"].as_text();
    const std::string_view locale = text_of(request["locale"]);
    if (!pack_id) return fail("invalid_official_pack");
    if (locale != "zh-CN" && locale != "en-US") return fail("invalid_pack_locale");
    const Json& entry = official_pack(official_reminder_packs(), *pack_id);
    if (entry.is_null()) return fail("official_pack_missing");
    // Checked before looking for an installed deck, so a request for revision 1 fails once the
    // entry is at 2, even if the deck is there.
    if (request["expectedRevision"].as_u64() != entry["revision"].as_u64())
        return fail("official_pack_revision_changed");
    // Neither revision nor language matters here: a deck installed in "zh-CN" is also the answer
    // to a request for "en-US".
    if (const Deck* deck = installed_deck(library, *pack_id)) return InstalledPack{deck->id, true};

    const Json pack = TRY(check_pack_document(entry["locales"][locale]));
    Json rules = TRY(pack_rules_for_install(pack, official_origin(*pack_id, entry["revision"])));
    ReminderLibrary changed = library;
    const std::string deck_id = random_uuid();
    Deck& deck = changed.decks.emplace_back(Deck{.id = deck_id, .rules = Json::array()});
    deck.source = official_source(*pack_id, entry["revision"], pack);
    // No rules are handed over, so the champion can't be derived from them, unlike in the import
    // of shared packs.
    TRY(describe_by_pack(deck, pack, pack_scope_champion(pack, {}, PackChampion::of_scope)));
    TRY(save_deck_reminders(changed, deck_id, std::move(rules)));
    library = std::move(changed);
    return InstalledPack{deck_id};
}

// Goes on after a pack that fails: it is logged, and the decks of the others stay.
void seed_official_general_packs(ReminderLibrary& library, std::string_view locale) {
    for (const std::string_view pack_id : general_packs)
        if (const auto seeded = seed_pack(library, pack_id, locale); !seeded)
            log::warn(target, "official pack was not installed", {{"pack", pack_id}, {"err", seeded.error().text()}});
}

}
