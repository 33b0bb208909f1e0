#include "coach/reminders/rules/reminder_books.hpp"
#include <algorithm>
#include <set>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "coach/reminders/rules/condition_fields.hpp"

namespace tarnivel::coach {

namespace {

// Whom a condition expects in a team, when it asks for nothing else; else empty
std::string roster_condition_champion(const Json& condition, std::string_view team) {
    const bool is_plain = only_keys(condition, {"kind", "team", "count", "compare", "position", "championKey"}) &&
                          text_of(condition["kind"]) == "roster" && text_of(condition["position"]) == "any" &&
                          text_of(condition["compare"]) == "gte" && text_of(condition["team"]) == team &&
                          (!condition.contains("count") || condition["count"].as_u64() == 1);
    return is_plain ? champion_key_from_alias(text_of(condition["championKey"])) : std::string();
}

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
    if (text_of(std::as_const(rule)["op"]) != "and" || rule.contains("conditionLogic")) return;
    const auto repeats = [&](const Json& condition, const char* team, const char* whom) {
        const std::string champion = roster_condition_champion(condition, team);
        return !champion.empty() && champion == champion_key_from_alias(text_of(book[whom]));
    };
    Json::Items conditions = rule.member("conditions").take_items();
    std::erase_if(conditions, [&](const Json& condition) {
        return repeats(condition, "my", "ownChampion") || repeats(condition, "enemy", "laneOpponent");
    });
    if (conditions.empty())
        conditions.push_back(
            Json::object({{"kind", "opening_once"}, {"team", "my"}, {"position", "self"}, {"compare", "gte"}}));
    rule.set("conditions", Json(std::move(conditions)));
}

bool is_sentence(const Json& branch) { return branch["sourceSentence"].as_u64() && branch["sourceText"].is_text(); }

}

void parse_champion_book(Json& rule) {
    const Json& given = rule;
    const Json& branches = given["branches"];
    const bool has_sentences = !branches.items().empty() && std::ranges::all_of(branches.items(), is_sentence);
    const bool has_source = given["teachingCardSource"].is_text();
    if (rule.contains("championBook") || (!has_sentences && !has_source)) return;

    Json book = Json::object();
    if (const auto own = only_champion(branches, "my")) {
        book.set("ownChampion", *own);
        if (const auto opponent = only_champion(branches, "enemy"); opponent && opponent != own)
            book.set("laneOpponent", *opponent);
    }
    if (!has_source) {
        std::vector<std::string> sentences;
        for (const Json& branch : branches.items()) sentences.emplace_back(text_of(branch["sourceText"]));
        rule.set("teachingCardSource", join(sentences, "\n"));
    }
    rule.set("championBook", std::move(book));
    rule.set("teachingOrigin", "imported");
}

void import_champion_book(Json& sentence, const Json& lesson) {
    for (const char* key : {"championBook", "teachingOrigin"})
        if (const Json* value = lesson.find(key)) sentence.set(key, *value);
    if (text_of(std::as_const(sentence)["teachingOrigin"]) == "imported")
        strip_book_identity_conditions(sentence, lesson["championBook"]);
}

}
