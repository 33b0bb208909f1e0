/*
 * Builds the program's own reminder packs from a bundled resource, in two languages. rules_of lays
 * the layers of a rule over one another, pack_document picks one language, and catalogue does this
 * for the current or the first revision; both results are built at first use and kept.
 * jungler_watch_places and call_rule_skips_cooldown compare what they are given with the current
 * catalogue.
 */
#include "coach/reminders/packs/official_packs.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "coach/reminders/texts/place_names.hpp"

namespace tarnivel::coach {

namespace {

enum class Revision { current, first };

struct Language {
    const char *locale, *key;
};
constexpr Language languages[] = {{"zh-CN", "zh"}, {"en-US", "en"}};

// What is written in both languages, {zh, en}, in one of them
Json in_language(const Json& value, const char* language) {
    if (value.is_array()) {
        Json list = Json::array();
        for (const Json& item : value.items()) list.push(in_language(item, language));
        return list;
    }
    if (!value.is_object()) return value;
    // Only an object with exactly these two members counts as a text in two languages: {text: {zh:
    // a, en: b}} becomes {text: b} for en. With a third member it is an ordinary object and is
    // walked through.
    if (value.size() == 2 && value.contains("zh") && value.contains("en")) return value[language];
    Json object = Json::object();
    for (const auto& [key, member] : value.members()) object.set(key, in_language(member, language));
    return object;
}

// Lays members over a rule. A null takes the member away, so a later layer can also undo what an
// earlier one set.
void change(Json& rule, const Json& members) {
    for (const auto& [key, value] : members.members()) {
        if (value.is_null())
            rule.erase(key);
        else
            rule.set(key, value);
    }
}

Json rules_of(const Json& pack, Revision revision) {
    Json rules = Json::array();
    for (const Json& written : pack["rules"].items()) {
        // The index before the push, as text: the first rule finds its changes under "0".
        const std::string place = std::to_string(rules.size());
        Json& rule = rules.push(Json::object({{"op", "and"}, {"delaySec", 0}, {"speak", true}}));
        // The order decides: the pack's common members replace the defaults above, the rule's own
        // replace those, and the first revision's changes come last.
        change(rule, pack["each"]);
        change(rule, written);
        if (revision == Revision::first) change(rule, pack["firstRevision"][place]);
    }
    return rules;
}

Json pack_document(const Json& pack, const Json& rules, const Language& language) {
    return Json::object({{"fmt", "tarnivel_plaza_item_v1"},
                         {"kind", "reminder_pack"},
                         {"engine", pack["engine"]},
                         {"locale", language.locale},
                         {"name", pack["name"][language.key]},
                         {"description", pack["description"][language.key]},
                         {"scope", Json::object({{"championKeys", Json::array()}, {"positions", pack["positions"]}})},
                         {"builtins", pack["builtins"]},
                         {"rules", in_language(rules, language.key)}});
}

Json catalogue(Revision revision) {
    const Json document = json_resource("reminders/official_packs.json");
    Json packs = Json::array();
    for (const Json& pack : document["packs"].items()) {
        // A pack without this member has no place in the first catalogue; the others are listed
        // there as revision 1.
        if (revision == Revision::first && !pack.contains("firstRevision")) continue;
        const Json rules = rules_of(pack, revision);
        Json locales = Json::object();
        for (const Language& language : languages) locales.set(language.locale, pack_document(pack, rules, language));
        packs.push(Json::object({{"id", pack["id"]},
                                 {"revision", revision == Revision::first ? Json(1) : pack["revision"]},
                                 {"locales", std::move(locales)}}));
    }
    return Json::object({{"schemaVersion", "official_reminder_packs_v1"}, {"packs", std::move(packs)}});
}

bool is_rule_for(const Json& rule, const Json& call) {
    return std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
        return condition["kind"] == call["kind"] && condition["call"] == call["call"];
    });
}

}

const Json& official_reminder_packs() {
    // Built once, on the first call, even with several threads. jungler_watch_places keeps views
    // into it while it works.
    static const Json packs = catalogue(Revision::current);
    return packs;
}

const Json& first_official_reminder_packs() {
    static const Json packs = catalogue(Revision::first);
    return packs;
}

const Json& official_pack(const Json& catalogue, std::string_view id) { return record_by_id(catalogue["packs"], id); }

bool is_jungler_watch_rule(const Json& rule) {
    return one_of(rule["origin"], {"official:enemy-jungler-watch@1", "official:enemy-jungler-watch@2"});
}

std::vector<std::string> jungler_watch_places(const Json& rules, std::string_view locale) {
    const Json& pack = official_pack(official_reminder_packs(), "enemy-jungler-watch");
    // One text per language, from the first rule with a {place} in it. A player's rule must match
    // one of them exactly, so an edited text yields no places.
    std::vector<std::string_view> templates;
    for (const Language& language : languages)
        for (const Json& rule : pack["locales"][language.locale]["rules"].items())
            if (text_of(rule["text"]).contains("{place}")) {
                templates.push_back(text_of(rule["text"]));
                break;
            }
    // A missing speak counts as spoken, while a missing enabled counts as off.
    for (const Json& rule : rules.items())
        if (rule["enabled"].as_bool() == true && rule["speak"].as_bool() != false && is_jungler_watch_rule(rule) &&
            std::ranges::find(templates, text_of(rule["text"])) != templates.end())
            return expand_place_variants(text_of(rule["text"]), locale == "en-US");
    return {};
}

bool call_rule_skips_cooldown(const Json& call) {
    const std::string_view kind = text_of(call["kind"]);
    if (!call["call"].is_text() || decision_source_delivers_state(kind) ||
        decision_source(kind)["eventRepetition"].as_text() != "deduplicated_by_source")
        return false;
    bool is_known = false;
    // One language is enough, as both are made from the same rules.
    for (const Json& pack : official_reminder_packs()["packs"].items())
        for (const Json& rule : pack["locales"]["zh-CN"]["rules"].items()) {
            if (!is_rule_for(rule, call)) continue;
            // A single official rule for this call with another cooldown, none stated, or one by
            // density is enough for a no. A call that no pack has also gives false.
            if (rule["cooldownSec"].as_f64() != 0 || rule.contains("cooldownByDensity")) return false;
            is_known = true;
        }
    return is_known;
}

}
