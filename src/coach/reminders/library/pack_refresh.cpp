#include <algorithm>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "coach/reminders/library/library_edits.hpp"
#include "coach/reminders/library/pack_installation.hpp"
#include "coach/reminders/packs/official_packs.hpp"
#include "coach/reminders/packs/pack_document.hpp"

namespace tarnivel::coach {

namespace {

// A pack as it was installed, and as it is now, in the deck's language
struct Revisions {
    Json old, current;
};

std::optional<Revisions> installed_revisions(const Json& source, const Json& entry) {
    for (const Json& earlier : earlier_official_reminder_packs()["packs"].items()) {
        if (earlier["id"] != source["id"] || earlier["revision"] != source["revision"]) continue;
        for (const char* locale : {"zh-CN", "en-US"}) {
            auto old = check_pack_document(earlier["locales"][locale]),
                 current = check_pack_document(entry["locales"][locale]);
            if (old && current && json_content_hash(*old) == text_of(source["contentHash"]))
                return Revisions{*std::move(old), *std::move(current)};
        }
    }
    return {};
}

// The rule that takes this one's place in another revision; null when there is none. One name may stand for several
// roles.
const Json& counterpart(const Json& rules, const Json& rule) {
    const auto items = rules.items();
    const auto is_same = [&](const Json& each) {
        return each["name"] == rule["name"] && each["roles"] == rule["roles"];
    };
    return rules[std::ranges::find_if(items, is_same) - items.begin()];
}

bool has_rule(const Json& pack, const Json& rule) {
    const Json form = export_pack_entry(rule);
    return std::ranges::any_of(pack["rules"].items(), [&](const Json& each) { return each == form; });
}

// A library that isn't stored yet is read again and again, so a new rule has the same id each time.
std::string id_of_new_rule(const Deck& deck, const Json& rule) {
    return json_content_hash(Json::array({deck.id, rule["name"], rule["roles"]}));
}

// What the player left as it was gives way to the current rule. What he has changed or added stays, and
// what he has deleted doesn't come back.
Result<Json> current_rules(const Deck& deck, const Revisions& pack, std::string_view old_origin,
                           std::string_view origin) {
    Json from_pack = Json::array(), own = Json::array();
    for (const Json& rule : deck.rules.items()) (rule["origin"].as_text() == old_origin ? from_pack : own).push(rule);

    Json rules = Json::array();
    const auto keep_changed = [&](const Json& rule) {
        Json& kept = rules.push(rule);
        kept.set("origin", origin);
        kept.set("sourceEdited", true);
    };
    const Json current = TRY(pack_rules_for_install(pack.current, origin));
    for (const Json& wanted : current.items()) {
        const Json& before = counterpart(from_pack, wanted);
        const bool was_there = !counterpart(pack.old["rules"], wanted).is_null();
        if (before.is_null() && was_there) continue;
        if (!before.is_null() && !has_rule(pack.old, before)) {
            keep_changed(before);
            continue;
        }
        Json& rule = rules.push(wanted);
        rule.set("id", before.is_null() ? Json(id_of_new_rule(deck, wanted)) : before["id"]);
        if (before["enabled"].as_bool() == false) rule.set("enabled", false);
    }
    for (const Json& rule : from_pack.items())
        if (!has_rule(pack.old, rule) && record_by_id(rules, rule["id"]).is_null()) keep_changed(rule);
    for (Json& rule : own.take_items()) rules.push(std::move(rule));
    return rules;
}

}

Result<bool> refresh_official_decks(ReminderLibrary& library, std::string_view pack_id) {
    const Json &entry = official_pack(official_reminder_packs(), pack_id), &revision = entry["revision"];
    bool has_changed = false;
    for (Deck& deck : library.decks) {
        if (!is_official_deck(deck, pack_id) || std::as_const(*deck.source)["revision"] == revision) continue;
        const auto pack = installed_revisions(*deck.source, entry);
        if (!pack) continue;
        if (!deck.rules.is_array()) return fail("invalid_reminders");
        deck.rules = TRY(current_rules(deck, *pack, official_origin(pack_id, std::as_const(*deck.source)["revision"]),
                                       official_origin(pack_id, revision)));
        deck.source = official_source(pack_id, revision, pack->current);
        has_changed = true;
    }
    if (has_changed) prune_library_references(library);
    return has_changed;
}

}
