#include "base/game/question_planner.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/words.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel {

namespace {

using sentences::Slot, sentences::Word;
using Sentence = std::vector<Word>;

const Json& table() {
    static const Json read = json_resource("service/questions.json");
    return read;
}

const Word* word_for(const Slot& slot, const Sentence& sentence) {
    const auto found = std::ranges::find_if(sentence, [&](const Word& word) { return slot.in(word) != nullptr; });
    return found == sentence.end() ? nullptr : &*found;
}

const std::string* said(std::string_view group, const Sentence& sentence) {
    const Slot slot(group);
    const Word* word = word_for(slot, sentence);
    return word ? &slot.in(*word)->value : nullptr;
}

// "打不打", "好没好" and "刷了没刷" ask whether: what remains is the word itself, and a question mark.
std::string without_choices(std::string_view text) {
    std::u32string plain;
    bool asks = false;
    for (const char32_t c : characters(text)) {
        const std::size_t size = plain.size();
        const bool is_choice = size > 1 && (plain[size - 1] == U'不' || plain[size - 1] == U'没');
        const bool repeats =
            is_choice && (plain[size - 2] == c || (size > 2 && plain[size - 2] == U'了' && plain[size - 3] == c));
        if (repeats)
            plain.pop_back();
        else
            plain += c;
        asks |= repeats;
    }
    return from_characters(plain) + (asks ? "？" : "");
}

// The words of questions, and the names that reminders have for items, too
Json all_words() {
    Json words = table()["words"];
    const Json reminders = json_resource("service/reminders.json");
    for (const char* group : {"item", "category"}) words.set(group, reminders["words"][group]);
    return words;
}

// "哪双", "几套", "what do i do": a phrase with one of these in it asks, whatever else it says. A lone English word may
// as well join two clauses.
bool has_question_word(const Word& word) {
    const std::string text = ascii_lower(word.text);
    const auto parts = split_white_space(text);
    return std::ranges::any_of(split_white_space(text_of(table()["asking"])), [&](std::string_view asking) {
        return is_ascii(asking) ? parts.size() > 1 && std::ranges::find(parts, asking) != parts.end()
                                : text.contains(asking);
    });
}

// Some words ask something only where a question begins or ends: "is dragon up", "刷了没".
Sentence read_question(const std::string& words) {
    static const sentences::Vocabulary vocabulary = [] {
        sentences::Vocabulary made(all_words());
        made.add_items();
        return made;
    }();
    Sentence sentence = sentences::join_people(vocabulary.read(words));
    for (std::size_t at = 0; at < sentence.size(); ++at) {
        Word& word = sentence[at];
        // "Go baron" is to fight it, "go to baron" to be there. "It" may be anything.
        if (ascii_equal(word.text, "go") && at + 1 < sentence.size() && sentence[at + 1].as("objective"))
            word.meanings = {{"take", ""}};
        if (ascii_equal(word.text, "it")) word.meanings = {{"small_word", ""}};
    }
    // "Yo coach" and a question mark stand around it.
    const auto stands_around = [](const Word& word) { return word.as("stop") || word.as("polite"); };
    const auto first = std::ranges::find_if_not(sentence, stands_around);
    if (first == sentence.end()) return sentence;
    const auto last = std::ranges::find_if_not(sentence.rbegin(), sentence.rend(), stands_around);
    constexpr std::ptrdiff_t few = 5;  // "baron when", "lee is where"
    const bool is_short = last.base() - first <= few;
    if (first->as("auxiliary") || (last->as("tail") && (is_short || !is_ascii(last->text))))
        first->meanings.push_back({"asks", ""});
    for (Word* word : {&*first, &*last})
        if (word->as("leading") && (word == &*first || is_short)) word->meanings.push_back({"when", ""});
    for (Word& word : sentence)
        if (word.as("when") || has_question_word(word)) word.meanings.push_back({"asks", ""});
    return sentence;
}

// Whether it speaks of the match for sure
bool is_about_match(const Sentence& sentence) {
    return word_for(
        Slot("objective|any_objective|champion|role|lane|spell|wave|gank|combo|mana|item|category|opponent|gear|"
             "build_what"),
        sentence);
}

// How much of it isn't understood: a word of English or of two characters is 1 and more.
double unknown_words(const Sentence& sentence) {
    double unknown = 0;
    for (const Word& word : sentence) {
        if (word.as("other")) return sentence.size();
        if (word.meanings.empty()) unknown += is_ascii(word.text) ? 1 : 0.5;
    }
    return unknown;
}

// Whether besides these things it has only small words
bool says_only(const Slot& things, const Sentence& sentence) {
    static const Slot small("small_word|stop|polite|asks|how_about|about_now|tail|self");
    return std::ranges::all_of(sentence, [&](const Word& word) { return small.in(word) || things.in(word); });
}

// By his champion, else by his role
std::optional<std::string> enemy_named(const Sentence& sentence, const Json& facts) {
    const auto called = [&](std::string_view group, auto is_him) -> std::optional<std::string> {
        for (const Word& word : sentence)
            if (const auto* meaning = word.as("foe") ? word.as(group) : nullptr)
                for (const Json& player : facts["players"].items())
                    if (text_of(player["side"]) == "enemy" && is_him(player, meaning->value))
                        return std::string(text_of(player["id"]));
        return {};
    };
    const auto plays = [](const Json& player, std::string_view champion) {
        return normalize_champion_key(text_of(player["token"])) == normalize_champion_key(champion);
    };
    const auto stands_there = [](const Json& player, std::string_view role) { return text_of(player["role"]) == role; };
    auto found = called("champion", plays);
    return found || said("champion", sentence) ? found : called("role", stands_there);
}

// Whom the player means: an enemy that he names, else his own opponent, where that one is "him" or goes without saying.
// The coach wants to know which, as a follow-up may be about the enemy of the question before.
bool add_enemy(Json& plan, const Sentence& sentence, const Json& facts, bool goes_without_saying) {
    const auto named = enemy_named(sentence, facts);
    const Json& opponent = facts["laneOpponent"];
    const bool names_another = !named && said("champion", sentence);
    const bool is_opponent =
        said("him", sentence) || said("opponent", sentence) || (goes_without_saying && unknown_words(sentence) == 0);
    if (!named && (names_another || !opponent.is_text() || !is_opponent)) return false;
    plan.set("targetRef", named ? Json(*named) : opponent);
    plan.set("assassinTargetExplicit", named.has_value());
    return true;
}

bool plays_jungle(const Json& plan, const Json& facts) {
    return std::ranges::any_of(facts["players"].items(), [&](const Json& player) {
        return player["id"] == plan["targetRef"] && text_of(player["role"]) == "JUNGLE";
    });
}

// A great monster, a lane, or the place where they fight
std::optional<std::string> destination_in(const Sentence& sentence) {
    for (std::string_view group : {"objective", "lane"})
        if (const std::string* place = said(group, sentence); place && *place != "self" && *place != "scuttle")
            return *place;
    return said("fight", sentence) ? std::optional<std::string>("fight") : std::nullopt;
}

std::string in_questions(const std::string& objective) { return objective == "voidgrubs" ? "grubs" : objective; }

// Whether the sentence has this part of a plan, which is told then
bool add_part(Json& plan, const Json& part, const Sentence& sentence, const Json& facts) {
    const std::string_view key = text_of(part);
    if (key == "enemy" || key == "opponent") return add_enemy(plan, sentence, facts, key == "opponent");
    if (key == "enemy_jungler") return add_enemy(plan, sentence, facts, false) && plays_jungle(plan, facts);
    std::optional<std::string> name;
    if (key == "destination")
        name = destination_in(sentence);
    else if (key == "objective" || key == "lane") {
        const std::string* value = said(key, sentence);
        if (!value && key == "objective") value = said("any_objective", sentence);
        if (value && *value != "self" && *value != "scuttle") name = *value;
    } else
        return word_for(Slot(key), sentence);
    if (name) plan.set(key, in_questions(*name));
    return name.has_value();
}

// What the sentence asks by one of the plans; null where it doesn't fit
Json plan_by(const Json& candidate, const Sentence& sentence, const Json& facts) {
    Json plan = Json::object({{"family", candidate["family"]}});
    const auto fits = [&](std::string_view part) { return add_part(plan, Json(part), sentence, facts); };
    if (!std::ranges::all_of(split_white_space(text_of(candidate["says"])), fits)) return {};
    if (const auto unless = candidate["unless"].as_text(); unless && word_for(Slot(*unless), sentence)) return {};
    for (const char* only : {"only", "bare"})
        if (const auto things = candidate[only].as_text(); things && !says_only(Slot(*things), sentence)) return {};
    if (candidate["bare"].is_text()) plan.set("isBare", true);
    for (std::string_view part : split_white_space(text_of(candidate["may"]))) fits(part);
    if (const auto about = candidate["about"].as_text()) plan.set("about", *about);
    return plan;
}

}

Json plan_question(std::string_view words, const Json& match_facts) {
    const std::string text = without_choices(words);
    const Sentence sentence = read_question(text);
    // "晚饭吃什么" has words of a fight, too.
    if (is_about_match(sentence) || unknown_words(sentence) <= 1)
        for (const Json& candidate : table()["plans"].items())
            if (Json plan = plan_by(candidate, sentence, match_facts); !plan.is_null()) return plan;
    return Json::object({{"family", "not_question"}});
}

}
