/*
 * Turns a reminder pack into its normal form, and stored rules into pack entries.
 * check_pack_document tests the head, then compiles the rules one by one: members that a plain
 * rule doesn't have are taken out, the rest is checked and normalized, and the taken ones are put
 * back before the whole rule is validated. A branch goes through check_pack_document again as a
 * pack with one rule, which ends there because a branch may not have branches. The compiled rules
 * leave through export_pack_entries, so checking and exporting give the same form. The first
 * failure ends the check with its code.
 */
#include "coach/reminders/packs/pack_document.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/json_size.hpp"
#include "base/core/text.hpp"
#include "coach/reminders/packs/pack_engines.hpp"
#include "coach/reminders/packs/pack_texts.hpp"
#include "coach/reminders/rules/champion_books.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/placeholder_names.hpp"
#include "coach/reminders/rules/rule_bounds.hpp"
#include "coach/reminders/rules/rule_branches.hpp"
#include "coach/reminders/rules/rule_check.hpp"
#include "coach/reminders/rules/rule_normalisation.hpp"
#include "services/settings/setting_readers.hpp"

namespace tarnivel::coach {

namespace {

// most_early_entries has to agree with usual_entries in pack_engines.cpp: minimal_pack_engine asks
// for engine 5 from 21 entries on, and check_head refuses that many below it.
constexpr std::size_t largest_pack = 131'072, most_scope_entries = 200, most_builtins = 6, most_early_entries = 20;
constexpr std::size_t longest_description = 300, longest_rule_name = 120, longest_text = 200, longest_subtitle = 180,
                      longest_reason = 200;

// The check and the export share this list: check_own_fields refuses an entry with another member,
// and export_pack_entry copies these before it adds branches and teaching. A new rule field has to
// be added here, and to engine_of_delivery if older engines don't know it.
constexpr std::string_view rule_fields[] = {
    "name",           "text",         "op",    "cooldownSec", "cooldownByDensity", "delaySec", "conditions",
    "conditionLogic", "valueSources", "speak", "light",       "capsule",           "sound",    "showText",
    "maxPerGame",     "tier",         "roles", "topic"};
// A branch may have these when its rule has teaching; in other branches they are left in place and
// fail as unknown fields.
constexpr std::string_view teaching_fields[] = {"teachingSubtitle", "sourceSentence", "teachingPanelOnly",
                                                "teachingMuteReason"};

Result<> require(bool holds, const char* code) {
    if (!holds) return fail(code);
    return {};
}

// Takes the member out of the object; nothing when there is none.
std::optional<Json> take(Json& object, std::string_view key) {
    // value points into the object, so it is copied before erase removes what it points to.
    const Json* value = object.find(key);
    if (!value) return {};
    Json taken = *value;
    object.erase(key);
    return taken;
}

// Letters alone: "LeeSin" passes, "Lee Sin" and an empty text don't.
bool is_champion_name(std::string_view text) {
    return !text.empty() && text.size() <= 40 && std::ranges::all_of(text, is_ascii_letter);
}

// An empty list passes, a missing one doesn't. seen holds views into the list's own texts, and a
// second "MID" fails because insert reports that it was there already.
template <class Test>
bool are_distinct(const Json& list, std::size_t most, Test test) {
    std::set<std::string_view> seen;
    return list.is_array() && list.size() <= most && std::ranges::all_of(list.items(), [&](const Json& item) {
               return item.is_text() && test(text_of(item)) && seen.insert(text_of(item)).second;
           });
}

// championKeys and positions have to be there, even if empty. opponentKeys may be missing, and
// needs engine 7 when it isn't.
bool is_scope(const Json& scope, std::uint64_t engine) {
    const auto names_champions = [&](const char* key) {
        return are_distinct(scope[key], most_scope_entries, is_champion_name);
    };
    const bool has_opponents = scope.contains("opponentKeys");
    return scope.is_object() && only_keys(scope, {"championKeys", "positions", "opponentKeys"}) &&
           names_champions("championKeys") &&
           are_distinct(scope["positions"], most_scope_entries, is_match_role_label) &&
           (!has_opponents || (engine >= 7 && names_champions("opponentKeys")));
}

bool is_builtin(std::string_view name) {
    const auto known = settings::system_reminder_ids();
    return std::ranges::find(known, name) != known.end();
}

// Without a kind, or with "plaza", there must be no packId; with "creator_pack" there must be a
// valid one. A missing revision counts as 0 and is refused.
bool is_source(const Json& source) {
    const std::string_view kind = text_of(source["kind"]);
    const bool is_creators = kind == "creator_pack";
    return source.is_object() && only_keys(source, {"entryId", "revision", "kind", "packId"}) &&
           is_rule_id(text_of(source["entryId"])) && source["revision"].as_u64().value_or(0) >= 1 &&
           (!source.contains("kind") || is_creators || kind == "plaza") &&
           (is_creators ? is_creator_pack_id(text_of(source["packId"])) : !source.contains("packId"));
}

Result<> check_text_member(const Json& text, std::size_t longest, const char* missing_code,
                           EmptyText empty = EmptyText::refused) {
    TRY(require(text.is_text(), missing_code));
    return check_pack_text(text_of(text), longest, empty);
}

Result<> check_source_text(const Json& text) {
    TRY(require(text.is_text(), "invalid_pack_text"));
    return check_pack_multiline_text(text_of(text));
}

// What a branch's own check needs of the pack around it
Json head_of(const Json& pack) {
    Json head = Json::object();
    for (const auto& [key, value] : pack.members())
        if (key != "rules" && key != "source") head.set(key, value);
    // check_head needs an array here. An empty one will do, because the branch itself keeps the
    // pack from being empty.
    head.set("builtins", Json::array());
    return head;
}

// Everything but the rules
Result<std::uint64_t> check_head(const Json& pack) {
    TRY(require(json_text_size(pack) <= largest_pack, "pack_too_large"));
    TRY(require(pack.is_object(), "invalid_pack"));
    TRY(require(text_of(pack["fmt"]) == "tarnivel_plaza_item_v1", "unsupported_pack_format"));
    TRY(require(text_of(pack["kind"]) == "reminder_pack", "pack_requires_update"));
    const auto engine = pack["engine"].as_u64();
    TRY(require(engine.has_value(), "invalid_pack_engine"));
    // Tested before the members are looked at, so that a pack for engine 14 with members unknown
    // here asks for an update instead of being called invalid. Engine 0 gets past this line and
    // fails at the next.
    TRY(require(*engine <= newest_pack_engine, "pack_requires_update"));
    const bool has_cover = pack.contains("coverChampion");
    TRY(require(*engine > 0 &&
                    only_keys(pack, {"fmt", "kind", "engine", "locale", "name", "description", "scope", "builtins",
                                     "rules", "source", "coverChampion"}) &&
                    (!has_cover || (*engine >= 10 && is_champion_name(text_of(pack["coverChampion"])))),
                "invalid_pack"));
    TRY(check_text_member(pack["name"], longest_pack_name, "invalid_pack_name"));
    TRY(check_text_member(pack["description"], longest_description, "invalid_pack_description", EmptyText::allowed));
    TRY(require(one_of(pack["locale"], {"zh-CN", "en-US"}), "invalid_pack_locale"));
    TRY(require(is_scope(pack["scope"], *engine), "invalid_pack_scope"));
    TRY(require(are_distinct(pack["builtins"], most_builtins, is_builtin), "invalid_pack_builtins"));
    // A pack may consist of builtins alone, but not of nothing.
    TRY(require(pack["rules"].is_array() && !(pack["rules"].empty() && pack["builtins"].empty()),
                "invalid_pack_rules"));
    TRY(require(*engine >= 5 || pack["rules"].size() <= most_early_entries, "pack_requires_update"));
    return *engine;
}

bool has_known_placeholders(const Json& entry) {
    // A text that is neither spoken nor shown may hold unknown placeholders. A missing speak
    // counts as spoken, a missing showText as not shown.
    const bool is_unheard = entry["speak"].as_bool() == false && entry["showText"].as_bool() != true;
    return is_unheard || std::ranges::all_of(placeholders_in(text_of(entry["text"])), [](std::string_view name) {
               return placeholder_engine(name) || is_numbered_value(name);
           });
}

// Older programs would misread a member that they don't know there.
bool have_known_sides(const Json& list) {
    return std::ranges::all_of(list.items(), [](const Json& item) {
        return std::ranges::all_of(std::array{"my", "enemy"}, [&](const char* side) {
            return std::ranges::all_of(item[side].items(), [](const Json& term) {
                return term.is_object() && only_keys(term, {"position", "weight"});
            });
        });
    });
}

bool are_value_sources(const Json& sources) {
    return std::ranges::all_of(sources.items(), [](const Json& source) {
        return source.is_object() && only_keys(source, {"name", "metric", "my", "enemy"});
    });
}

// The members that a rule has of its own, without branches and teaching
Result<> check_own_fields(const Json& entry, std::uint64_t engine) {
    // Stands for contents beyond the declared engine and for unknown members in conditions and
    // value sources. An unknown field of the rule itself is invalid instead.
    constexpr const char* newer = "pack_requires_update";
    TRY(require(engine_of_entry(entry) <= engine, newer));
    TRY(require(std::ranges::all_of(entry.members(),
                                    [](const Json::Member& member) {
                                        return std::ranges::find(rule_fields, member.key) != std::end(rule_fields);
                                    }),
                "invalid_pack_rule_fields"));
    TRY(require(!has_newer_condition_members(entry["conditions"], engine) && have_known_sides(entry["conditions"]) &&
                    have_known_sides(entry["valueSources"]) && are_value_sources(entry["valueSources"]),
                newer));
    TRY(check_pack_value_texts(entry));
    // A name of 41 to 120 characters passes with the newest engine alone, which is why
    // minimal_pack_engine asks for that one when it finds such a name.
    if (const Json* name = entry.find("name"))
        TRY(check_text_member(*name, engine == newest_pack_engine ? longest_rule_name : longest_pack_name,
                              "invalid_pack_name"));
    // An entry that isn't spoken may have an empty text, but the member must still be there.
    TRY(check_text_member(entry["text"], longest_text, "invalid_pack_text",
                          entry["speak"].as_bool() == false ? EmptyText::allowed : EmptyText::refused));
    // engine_of_entry doesn't notice an unknown kind, as its 0 is lost in the maximum, so kinds
    // are tested by themselves.
    return require(!has_newer_condition_kinds(entry["conditions"], engine), newer);
}

struct Teaching {
    std::optional<Json> book, source;
    bool is_there() const { return book || source; }
};

// Book and source go together: a source without a book fails at the book, and a book without a
// source fails because the null in its place isn't text. compile_pack_entry relies on this when it
// dereferences both.
Result<> check_teaching(const Teaching& teaching, bool has_branches, std::uint64_t engine) {
    if (!teaching.is_there()) return {};
    TRY(require(engine >= newest_pack_engine, "pack_requires_update"));
    TRY(require(teaching.book && has_branches && is_valid_champion_book_condition(*teaching.book),
                "invalid_teaching_book"));
    return check_source_text(teaching.source.value_or(Json()));
}

Result<> check_branch_teaching(const Json& branch) {
    // Each of the four may be missing. sourceSentence is a whole number from 1 to 1200, and a
    // subtitle or mute reason that is there must not be empty.
    TRY(require(absent_or(branch, "sourceSentence", [](const Json& number) { return whole_within(number, 1, 1200); }) &&
                    absent_or(branch, "teachingPanelOnly", [](const Json& flag) { return flag.as_bool().has_value(); }),
                "invalid_pack_rule_fields"));
    for (const char* key : {"teachingSubtitle", "teachingMuteReason"})
        if (const Json* text = branch.find(key)) TRY(check_text_member(*text, longest_subtitle, "invalid_pack_text"));
    return {};
}

// A branch is checked as the only rule of a pack with the same head.
Result<Json> compile_branch(Json branch, const Json& head, bool teaches) {
    TRY(require(branch.is_object(), "invalid_pack_rule"));
    // Keeps the recursion through check_pack_document one level deep.
    TRY(require(has_none(branch, {"branches", "unsupportedBranches"}), "invalid_pack_rule_fields"));
    const auto enabled = take(branch, "enabled");
    // as_bool gives an optional, so this asks whether there is a boolean, not whether it is true:
    // a branch with enabled set to false passes and stays so.
    TRY(require(enabled && enabled->as_bool(), "invalid_pack_rule"));
    // None of what is kept here is in rule_fields. It waits outside while the rest is checked, and
    // is set on the result afterwards.
    Json kept = Json::object({{"enabled", *enabled}});
    if (teaches) {
        TRY(check_branch_teaching(branch));
        for (const std::string_view key : teaching_fields)
            if (auto value = take(branch, key)) kept.set(key, std::move(*value));
    }
    if (auto source = take(branch, "sourceText")) {
        TRY(check_source_text(*source));
        kept.set("sourceText", std::move(*source));
    }
    Json alone = head;
    alone.set("rules", Json::array({std::move(branch)}));
    // The inner check counts its rules from one again, so what it refuses in a branch of the third
    // rule is reported with "pack_rule_3:pack_rule_1:" before the code.
    const Json checked = TRY(check_pack_document(alone));
    Json compiled = checked["rules"][0];
    for (const Json::Member& member : kept.members()) compiled.set(member.key, member.value);
    return compiled;
}

Result<Json> compile_branches(const Json& branches, const Json& head, bool teaches) {
    TRY(require(!branches.items().empty(), "invalid_pack_rules"));
    Json compiled = Json::array();
    for (const Json& branch : branches.items()) {
        Json& added = compiled.push(TRY(compile_branch(branch, head, teaches)));
        // The branch has been pushed already, hence the 1 taken off: the first is "pack-branch-0".
        // Ids set in this way serve the check and aren't exported.
        added.set("id", fmt::format("pack-branch-{}", compiled.size() - 1));
    }
    return compiled;
}

Result<Json> compile_unsupported(const Json& notes) {
    TRY(require(notes.is_array(), "invalid_pack_rule"));
    Json compiled = Json::array();
    for (const Json& note : notes.items()) {
        TRY(require(note.is_object(), "invalid_pack_rule"));
        TRY(require(only_keys(note, {"reason", "sourceText"}), "invalid_pack_rule_fields"));
        TRY(check_source_text(note["sourceText"]));
        TRY(check_text_member(note["reason"], longest_reason, "invalid_pack_text"));
        Json& added = compiled.push(note);
        added.set("id", fmt::format("pack-unsupported-{}", compiled.size() - 1));
    }
    return compiled;
}

Result<Json> normalized_rule(Json rule) {
    // The shared checks take lists, so the rule goes through them as a list of one. Bounds are
    // tested first, on the numbers as the pack gave them.
    const Json rules = Json::array({std::move(rule)});
    TRY(check_reminder_numeric_bounds(rules, Json::array()));
    const Json normalized = TRY(normalize_reminder_rules(rules));
    return normalized[0];
}

Result<Json> compile_pack_entry(const Json& given, std::uint64_t engine, std::size_t index, const Json& head) {
    TRY(require(has_known_placeholders(given), "pack_unknown_variable"));
    const std::uint64_t needed = engine_of_entry(given);
    // needed includes the branches. With engine 4, an entry that needs 9 stops here, while one
    // that needs 6 goes on and is refused by a later check with a code of its own or the same one.
    TRY(require(needed < 7 || needed <= engine, "pack_requires_update"));
    TRY(require(given.is_object(), "invalid_pack_rule"));

    Json entry = given;
    // These and the teaching members have to be out before check_own_fields, which would refuse
    // them as unknown fields.
    const auto branches = take(entry, "branches"), unsupported = take(entry, "unsupportedBranches");
    TRY(require(engine >= 5 || !(branches || unsupported), "pack_requires_update"));
    TRY(require(branches || !unsupported, "invalid_pack_rule_fields"));
    const Teaching teaching{take(entry, "championBook"), take(entry, "teachingCardSource")};
    TRY(check_teaching(teaching, branches.has_value(), engine));
    TRY(check_own_fields(entry, engine));

    // Set after check_own_fields, because a pack entry may bring neither; export_pack_entry leaves
    // both out again.
    entry.set("id", fmt::format("pack-check-{}", index));
    entry.set("enabled", true);
    Json rule = TRY(normalized_rule(std::move(entry)));
    // The branches have been normalized by their own check, so they join the rule after
    // normalization.
    if (branches) rule.set("branches", TRY(compile_branches(*branches, head, teaching.is_there())));
    if (teaching.is_there()) {
        rule.set("championBook", *teaching.book);
        rule.set("teachingCardSource", *teaching.source);
    }
    if (unsupported) rule.set("unsupportedBranches", TRY(compile_unsupported(*unsupported)));
    // The parts have passed one by one; this looks at the rule with its branches and teaching in
    // place.
    TRY(validate_reminder_rules(Json::array({rule})));
    return rule;
}

Json export_branch(const Json& branch, bool teaches) {
    Json entry = export_pack_entry(branch);
    // export_pack_entry leaves enabled out, but compile_branch demands it of a branch.
    entry.set("enabled", branch["enabled"]);
    if (teaches)
        for (const std::string_view key : teaching_fields)
            if (const Json* value = branch.find(key)) entry.set(key, *value);
    if (const Json* source = branch.find("sourceText")) entry.set("sourceText", *source);
    return entry;
}

void export_branches(const Json& rule, Json& entry) {
    // One of the two members is enough for the branches to keep their teaching fields.
    const bool teaches = !has_none(rule, {"championBook", "teachingCardSource"});
    if (teaches)
        for (const char* key : {"championBook", "teachingCardSource"}) entry.set(key, rule[key]);
    Json& branches = entry.set("branches", Json::array());
    for (const Json& branch : rule["branches"].items()) branches.push(export_branch(branch, teaches));
    if (!rule["unsupportedBranches"].is_array()) return;
    Json& notes = entry.set("unsupportedBranches", Json::array());
    // Built anew from two members, since compile_unsupported adds an id to its notes and refuses a
    // note that comes with one.
    for (const Json& note : rule["unsupportedBranches"].items())
        notes.push(Json::object({{"sourceText", note["sourceText"]}, {"reason", note["reason"]}}));
}

}

Result<Json> check_pack_document(const Json& document) {
    const std::uint64_t engine = TRY(check_head(document));
    const Json head = head_of(document);
    Json rules = Json::array();
    for (const Json& entry : document["rules"].items()) {
        // The entries before this one have all been pushed, so rules.size() is its index: the
        // third is "pack-check-2" inside and "pack_rule_3" in the error.
        auto rule = compile_pack_entry(entry, engine, rules.size(), head);
        if (!rule) return fail(fmt::format("pack_rule_{}:{}", rules.size() + 1, rule.error().message()));
        rules.push(std::move(*rule));
    }
    TRY(require(!document.contains("source") || is_source(document["source"]), "invalid_pack_source"));
    // Members other than the rules go back as they came.
    Json checked = document;
    checked.set("rules", export_pack_entries(rules));
    return checked;
}

Json export_pack_entry(const Json& given) {
    Json rule = given;
    // Done on the copy, as hoisting changes the rule that it is given.
    hoist_first_branch_fields(rule);
    Json entry = Json::object();
    for (const std::string_view field : rule_fields)
        if (const Json* value = rule.find(field)) entry.set(field, *value);
    // Text alone is rewritten, so an entry without a name doesn't get one here.
    for (const char* field : {"name", "text"})
        if (const auto text = std::as_const(entry)[field].as_text()) entry.set(field, in_one_line(std::string(*text)));
    if (std::as_const(rule)["branches"].is_array()) export_branches(rule, entry);
    return entry;
}

Json export_pack_entries(const Json& rules) {
    Json entries = Json::array();
    // A rule without sessionOnly is exported like one where it is false.
    for (const Json& rule : rules.items())
        if (rule["sessionOnly"].as_bool() != true) entries.push(export_pack_entry(rule));
    return entries;
}

// "my_pack-1" passes; "My_pack" fails for its capital and "ab" for its length.
bool is_creator_pack_id(std::string_view id) {
    return id.size() >= 3 && id.size() <= 48 && std::ranges::all_of(id, [](char c) {
               return (c >= 'a' && c <= 'z') || is_ascii_digit(static_cast<unsigned char>(c)) || c == '_' || c == '-';
           });
}

}
