/*
 * Keeps a lesson's `championBook` and the conditions of its branches in step. Lessons without a
 * book get one derived from roster conditions that name a single champion; once the book says whom
 * the lesson is for, conditions that repeat it are taken out of the sentences. The same removal
 * runs when a sentence becomes a rule and when the lesson gets another book. Apart from this, the
 * player's edits are applied to the branches, built-in sentences become rules, and books get a
 * digest to tell them apart.
 */
#include "coach/reminders/rules/reminder_books.hpp"
#include <algorithm>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/condition_kinds.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/rules/condition_fields.hpp"
#include "coach/reminders/rules/spoken_text.hpp"
#include "coach/reminders/rules/stored_texts.hpp"

namespace tarnivel::coach {

namespace {

// Whom a condition expects in a team, when it asks for nothing else; else empty
std::string roster_condition_champion(const Json& condition, std::string_view team) {
    // The list of keys matters: a condition with a further one, such as `minLevel`, asks for more
    // than the champion's presence and must not be taken for a mere name. A missing `count` means
    // the same as 1.
    const bool is_plain = only_keys(condition, {"kind", "team", "count", "compare", "position", "championKey"}) &&
                          condition_kind(condition) == ConditionKind::roster &&
                          text_of(condition["position"]) == "any" && text_of(condition["compare"]) == "gte" &&
                          text_of(condition["team"]) == team &&
                          (!condition.contains("count") || condition["count"].as_u64() == 1);
    return is_plain ? champion_key_from_alias(text_of(condition["championKey"])) : std::string();
}

// Gives a champion only if the branches agree. Two branches that name the same one and a third
// that names none still give it; two different champions give nothing. Branches joined by "or" or
// by logic of their own are passed over, as a condition there need not hold.
std::optional<std::string> only_champion(const Json& branches, std::string_view team) {
    std::set<std::string> champions;
    for (const Json& branch : branches.items()) {
        if (text_of(branch["op"]) != "and" || branch.contains("conditionLogic")) continue;
        for (const Json& condition : branch["conditions"].items())
            champions.insert(roster_condition_champion(condition, team));
    }
    champions.erase("");
    return champions.size() == 1 ? std::optional(*champions.begin()) : std::nullopt;
}

// Leaves out the conditions that only name the book's own champions; what is left must ask for something.
void strip_book_identity_conditions(Json& rule, const Json& book) {
    // In an "or" rule, a condition that is already met would decide the whole, so dropping it
    // would change the rule. Clauses of a `conditionLogic` point at conditions by position, and a
    // removal would shift them.
    if (text_of(std::as_const(rule)["op"]) != "and" || rule.contains("conditionLogic")) return;
    const auto repeats = [&](const Json& condition, const char* team, const char* whom) {
        const std::string champion = roster_condition_champion(condition, team);
        // Without the test for empty, a condition that isn't a plain roster one would match a book
        // that names no champion, and be removed.
        return !champion.empty() && champion == champion_key_from_alias(text_of(book[whom]));
    };
    Json::Items conditions = rule.member("conditions").take_items();
    std::erase_if(conditions, [&](const Json& condition) {
        return repeats(condition, "my", "ownChampion") || repeats(condition, "enemy", "laneOpponent");
    });
    // A rule with no conditions fits no role and would be refused as a branch.
    if (conditions.empty())
        conditions.push_back(
            Json::object({{"kind", "opening_once"}, {"team", "my"}, {"position", "self"}, {"compare", "gte"}}));
    rule.set("conditions", Json(std::move(conditions)));
}

Json known_champion(const Json& name) {
    std::string key = champion_key_from_alias(text_of(name));
    return key.empty() ? Json() : Json(std::move(key));
}

// The line as the player may have it spoken; null for one that is only shown. What he left as it was needs no check.
Result<Json> spoken_line(const Json& branch, const Json& spoken) {
    const Json& current = branch["speak"].as_bool() == false ? Json() : branch["text"];
    if (spoken.is_null() || spoken == current) return spoken;
    // Whatever the reason for refusing the line, the caller sees the same error.
    auto line = speakable_rule_text(spoken, branch["conditions"]);
    if (!line) return fail("invalid_teaching_book");
    return Json(*std::move(line));
}

// All checks come before the first change, so a refused line leaves its branch as it was. A branch
// that is only for the teaching panel is accepted unchanged, whatever the line says.
Result<> edit_line(Json& branch, const Json& line) {
    constexpr std::size_t longest_subtitle = 180;
    if (std::as_const(branch)["id"] != line["id"]) return fail("reminders_changed");
    if (std::as_const(branch)["teachingPanelOnly"].as_bool() == true) return {};
    const std::string_view subtitle = trim(text_of(line["subtitle"]));
    if (subtitle.empty() || count_characters(subtitle) > longest_subtitle) return fail("invalid_teaching_book");
    Json spoken = TRY(spoken_line(branch, line["spoken"]));
    // Taken before `spoken` is moved away below. A line that isn't spoken uses its subtitle as
    // `text`.
    const bool is_spoken = !spoken.is_null();
    branch.set("teachingSubtitle", subtitle);
    branch.set("text", is_spoken ? std::move(spoken) : Json(subtitle));
    branch.set("speak", is_spoken);
    branch.set("showText", true);
    if (is_spoken)
        branch.erase("teachingMuteReason");
    else
        branch.set("teachingMuteReason", stored_text("subtitle_by_player"));
    return {};
}

bool is_sentence(const Json& branch) { return branch["sourceSentence"].as_u64() && branch["sourceText"].is_text(); }

}

void parse_champion_book(Json& rule) {
    const Json& given = rule;
    const Json& branches = given["branches"];
    const bool has_sentences = !branches.items().empty() && std::ranges::all_of(branches.items(), is_sentence);
    const bool has_source = given["teachingCardSource"].is_text();
    // Running this again changes nothing, because a rule that went through once has a book, even
    // if an empty one.
    if (rule.contains("championBook") || (!has_sentences && !has_source)) return;

    Json book = Json::object();
    // An opponent is looked for only when the own champion is known, and one equal to it isn't
    // taken. The book stays empty when the branches disagree about the own champion.
    if (const auto own = only_champion(branches, "my")) {
        book.set("ownChampion", *own);
        if (const auto opponent = only_champion(branches, "enemy"); opponent && opponent != own)
            book.set("laneOpponent", *opponent);
    }
    if (!has_source) {
        std::vector<std::string> sentences;
        // Without a source of its own the rule got here through its sentences, so each branch has
        // a `sourceText` to join.
        for (const Json& branch : branches.items()) sentences.emplace_back(text_of(branch["sourceText"]));
        rule.set("teachingCardSource", join(sentences, "\n"));
    }
    rule.set("championBook", std::move(book));
    rule.set("teachingOrigin", "imported");
}

void import_champion_book(Json& sentence, const Json& lesson) {
    for (const char* key : {"championBook", "teachingOrigin"})
        if (const Json* value = lesson.find(key)) sentence.set(key, *value);
    // The book must be on the sentence before its conditions are dropped, or nothing would say any
    // more whom it is for. Sentences of other origins keep their conditions.
    if (text_of(std::as_const(sentence)["teachingOrigin"]) == "imported")
        strip_book_identity_conditions(sentence, lesson["championBook"]);
}

void merge_champion_book(Json& lesson, Json book) {
    if (std::as_const(lesson)["branches"].is_array()) {
        // The old book decides what is removed. A branch that still asked for the old champion
        // would stay silent for the new one.
        const Json replaced = std::as_const(lesson)["championBook"];
        for (Json& branch : lesson.member("branches").items()) strip_book_identity_conditions(branch, replaced);
    }
    lesson.set("championBook", std::move(book));
}

Result<> apply_teaching_line_edits(Json& lesson, const Json& lines) {
    const Json& branches = std::as_const(lesson)["branches"];
    if (!branches.is_array() || !lines.is_array() || branches.size() != lines.size())
        return fail("invalid_teaching_book");
    // Lines and branches are paired by position, and `edit_line` compares the ids. Edits are made
    // in place: if the third line fails, the first two branches are already changed, so a caller
    // that needs the old lesson must pass a copy.
    for (std::size_t i = 0; i < lines.size(); ++i) TRY(edit_line(lesson.member("branches").item(i), lines[i]));
    return {};
}

std::optional<Json> expand_book_branch(const Json& lesson, const Json& branch) {
    if (!branch["id"].is_text()) return {};
    Json rule = branch;
    rule.set("_logicalRuleId", lesson["id"]);
    rule.set("_branchId", branch["id"]);
    for (const char* key : {"championBook", "teachingOrigin"})
        if (const Json* value = lesson.find(key)) rule.set(key, *value);
    if (text_of(lesson["teachingOrigin"]) == "builtin_opening") rule.set("sourceText", branch["text"]);
    return rule;
}

std::string book_identity_digest(std::string_view base_text, const Json& book) {
    // Without an "@" the whole text counts; "abc@1" and "abc@2" give the same digest. Unknown
    // champions become null but keep their place, so own champion and opponent can't be confused.
    // Changing the order here changes the digests.
    return sha256_hex(Json::array({base_text.substr(0, base_text.find('@')), known_champion(book["ownChampion"]),
                                   known_champion(book["laneOpponent"]), book["opponentClass"]})
                          .to_text());
}

}
