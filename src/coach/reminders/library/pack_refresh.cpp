/*
 * Moves decks from revision 1 of an official pack to revision 2 in place, keeping the ids of their
 * rules. The deck's content hash tells in which language it was installed; then each rule that
 * still has the old origin is looked up in the old pack and takes the new wording or limits from
 * the same position in the new one. So both revisions must list their rules in the same order. The
 * deck's source changes last, and a second run passes the deck over.
 */
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/packs/pack_document.hpp"

namespace tarnivel::coach {

namespace {

// Both revisions in the language in which a deck was installed
struct Revisions {
    Json first, second;
};

std::optional<Revisions> installed_revisions(std::string_view pack_id, const Json& content_hash) {
    const Json &first = official_pack(first_official_reminder_packs(), pack_id),
               &second = official_pack(official_reminder_packs(), pack_id);
    // The steps below fit the change from 1 to 2 alone, so any other current revision leaves the
    // decks as they are.
    if (second["revision"].as_u64() != 2) return {};
    for (const char* locale : {"zh-CN", "en-US"}) {
        auto old = check_pack_document(first["locales"][locale]),
             current = check_pack_document(second["locales"][locale]);
        // Both documents are checked before use, as the stored hash was also made from a checked
        // one. If neither language matches, the deck isn't refreshed.
        if (old && current && json_content_hash(*old) == text_of(content_hash))
            return Revisions{*std::move(old), *std::move(current)};
    }
    return {};
}

// Gives a position instead of the rule, because the callers use it to index the other revision.
template <class Test>
std::optional<std::size_t> first_index(const Json& rules, Test test) {
    const auto found = std::ranges::find_if(rules.items(), test);
    return found == rules.items().end() ? std::nullopt : std::optional<std::size_t>(found - rules.items().begin());
}

// Brings a library rule into the form that a pack holds, so that it can be compared with the
// pack's rules by ==.
Json pack_form(const Json& rule) { return export_pack_entries(Json::array({rule}))[0]; }

void copy_or_erase(Json& rule, const Json& from, std::string_view key) {
    // A key that the new revision no longer has is removed, or the old limit would stay in force.
    if (const Json* value = from.find(key))
        rule.set(key, *value);
    else
        rule.erase(key);
}

// The mark is either true or absent; false isn't written.
void mark_edited(Json& rule, bool is_edited) {
    if (is_edited)
        rule.set("sourceEdited", true);
    else
        rule.erase("sourceEdited");
}

// The new revision says the same with other words.
void follow_texts(Json& rule, const Json& old, const Json& current) {
    // Text and conditions are enough here, so a rule whose cooldown the player changed still gets
    // the new wording.
    const auto index = first_index(old, [&](const Json& each) {
        return each["text"] == std::as_const(rule)["text"] && each["conditions"] == std::as_const(rule)["conditions"];
    });
    // If the conditions differ between the revisions, the new words may not fit the rule's old
    // conditions, and its text stays.
    if (index && old[*index]["conditions"] == current[*index]["conditions"]) rule.set("text", current[*index]["text"]);
    // Taken after the text was replaced, since it is compared with the new revision: a rule that
    // equals none there counts as edited.
    const Json form = pack_form(rule);
    mark_edited(rule, !first_index(current, [&](const Json& each) { return each == form; }));
}

// The new revision comes more or less often. A rule that the player has changed keeps his limits.
void follow_limits(Json& rule, const Json& old, const Json& current, Keys limits) {
    const Json form = pack_form(rule);
    // Here the whole rule must equal one of the old revision. With a changed text it gets no new
    // limits and is marked as edited.
    const auto index = first_index(old, [&](const Json& each) { return each == form; });
    if (index)
        for (const std::string_view key : limits) copy_or_erase(rule, current[*index], key);
    mark_edited(rule, !index);
}

// Chooses by pack what its second revision changed: words in one, two limits in another, and three
// limits in all the rest.
void follow(std::string_view pack_id, Json& rule, const Json& old, const Json& current) {
    if (pack_id == "objective-prep") return follow_texts(rule, old, current);
    if (pack_id == "jungle-recommended") return follow_limits(rule, old, current, {"cooldownSec", "cooldownByDensity"});
    follow_limits(rule, old, current, {"cooldownSec", "cooldownByDensity", "maxPerGame"});
}

}

Result<bool> refresh_official_decks(ReminderLibrary& library, std::string_view pack_id) {
    const std::string old_origin = official_origin(pack_id, 1), new_origin = official_origin(pack_id, 2);
    bool has_changed = false;
    for (Deck& deck : library.decks) {
        if (!is_official_deck(deck, pack_id)) continue;
        const Json& source = std::as_const(*deck.source);
        if (source["revision"].as_u64() != 1) continue;
        const auto revisions = installed_revisions(pack_id, source["contentHash"]);
        if (!revisions) continue;
        if (!deck.rules.is_array()) return fail("invalid_reminders");
        for (Json& rule : deck.rules.items()) {
            // Leaves out the player's own rules and those from elsewhere.
            if (std::as_const(rule)["origin"].as_text() != old_origin) continue;
            rule.set("origin", new_origin);
            follow(pack_id, rule, revisions->first["rules"], revisions->second["rules"]);
        }
        // Records the new revision and the hash of its text in the same language.
        deck.source = official_source(pack_id, 2, revisions->second);
        has_changed = true;
    }
    return has_changed;
}

}
