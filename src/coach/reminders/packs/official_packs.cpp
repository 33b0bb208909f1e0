#include "coach/reminders/packs/official_packs.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "coach/reminders/packs/pack_rules.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/decision_sources.hpp"
#include "coach/reminders/texts/place_names.hpp"

namespace tarnivel::coach {

namespace {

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
    if (value.size() == 2 && value.contains("zh") && value.contains("en")) return value[language];
    Json object = Json::object();
    for (const auto& [key, member] : value.members()) object.set(key, in_language(member, language));
    return object;
}

constexpr std::string_view origin_of_official = "official:";
constexpr std::string_view errand_key = "sends";  // for this program alone: no pack has it

Json rules_of(const Json& pack) {
    Json rules = Json::array();
    for (const Json& written : pack["rules"].items()) {
        Json& rule = rules.push(Json::object({{"op", "and"}, {"delaySec", 0}, {"speak", true}}));
        for (const Json* members : {&pack["each"], &written})
            for (const auto& [key, value] : members->members())
                if (key != errand_key) rule.set(key, value);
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

Json catalogue(std::string_view file) {
    const Json document = json_resource(file);
    Json packs = Json::array();
    for (const Json& pack : document["packs"].items()) {
        const Json rules = rules_of(pack);
        Json locales = Json::object();
        for (const Language& language : languages) locales.set(language.locale, pack_document(pack, rules, language));
        packs.push(Json::object({{"id", pack["id"]}, {"revision", pack["revision"]}, {"locales", std::move(locales)}}));
    }
    return Json::object({{"schemaVersion", "official_reminder_packs_v1"}, {"packs", std::move(packs)}});
}

Errand errand_named(std::string_view name) {
    constexpr std::pair<std::string_view, Errand> errands[] = {
        {"hear", Errand::hear}, {"outside", Errand::outside}, {"home", Errand::home},
        {"take", Errand::take}, {"end", Errand::end},         {"wait", Errand::wait},
        {"join", Errand::join}, {"retreat", Errand::retreat}, {"beware", Errand::beware}};
    const auto* found = std::ranges::find(errands, name, &std::pair<std::string_view, Errand>::first);
    return found == std::end(errands) ? Errand::none : found->second;
}

// By what tells a rule from the others of its pack: its names, and what it waits for. The player may have changed
// either.
using Errands = std::map<std::string, Errand, std::less<>>;
std::string errand_key_of(std::string_view pack_id, std::string_view mark) {
    return fmt::format("{}:{}", pack_id, mark);
}

void add_errands(Errands& errands, std::string_view file) {
    const Json document = json_resource(file);
    for (const Json& pack : document["packs"].items()) {
        const Json rules = rules_of(pack);
        for (std::size_t i = 0; i < rules.size(); ++i) {
            const Errand errand = errand_named(text_of(pack["rules"][i][errand_key]));
            if (errand == Errand::none) continue;
            const std::string_view id = text_of(pack["id"]);
            for (const Language& language : languages)
                errands.emplace(errand_key_of(id, text_of(rules[i]["name"][language.key])), errand);
            errands.emplace(errand_key_of(id, rule_condition_signature(rules[i])), errand);
        }
    }
}

bool is_rule_for(const Json& rule, const Json& call) {
    return std::ranges::any_of(rule["conditions"].items(), [&](const Json& condition) {
        return condition["kind"] == call["kind"] && condition["call"] == call["call"];
    });
}

}

const Json& official_reminder_packs() {
    static const Json packs = catalogue("reminders/official_packs.json");
    return packs;
}

const Json& earlier_official_reminder_packs() {
    static const Json packs = catalogue("reminders/earlier_packs.json");
    return packs;
}

const Json& official_pack(const Json& catalogue, std::string_view id) { return record_by_id(catalogue["packs"], id); }

bool is_official_rule(const Json& rule) { return text_of(rule["origin"]).starts_with(origin_of_official); }

bool is_jungler_watch_rule(const Json& rule) {
    return text_of(rule["origin"]).starts_with("official:enemy-jungler-watch@");
}

Errand errand_of_official_rule(const Json& rule) {
    static const Errands errands = [] {
        Errands all;
        for (const char* file : {"reminders/official_packs.json", "reminders/earlier_packs.json"})
            add_errands(all, file);
        return all;
    }();
    if (!is_official_rule(rule)) return Errand::none;
    std::string_view origin = text_of(rule["origin"]).substr(origin_of_official.size());
    origin = origin.substr(0, origin.rfind('@'));
    auto found = errands.find(errand_key_of(origin, text_of(rule["name"])));
    if (found == errands.end()) found = errands.find(errand_key_of(origin, rule_condition_signature(rule)));
    return found == errands.end() ? Errand::none : found->second;
}

std::vector<std::string> jungler_watch_places(const Json& rules, std::string_view locale) {
    const Json& pack = official_pack(official_reminder_packs(), "enemy-jungler-watch");
    std::vector<std::string_view> templates;
    for (const Language& language : languages)
        for (const Json& rule : pack["locales"][language.locale]["rules"].items())
            if (text_of(rule["text"]).contains("{place}")) {
                templates.push_back(text_of(rule["text"]));
                break;
            }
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
    for (const Json& pack : official_reminder_packs()["packs"].items())
        for (const Json& rule : pack["locales"]["zh-CN"]["rules"].items()) {
            if (!is_rule_for(rule, call)) continue;
            if (rule["cooldownSec"].as_f64() != 0 || rule.contains("cooldownByDensity")) return false;
            is_known = true;
        }
    return is_known;
}

}
