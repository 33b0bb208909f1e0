#include "base/game/question_planner.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel {

namespace {

using sentences::Slot, sentences::Word;
using Sentence = std::vector<Word>;

const Word* word_for(const Slot& slot, const Sentence& sentence) {
    const auto found = std::ranges::find_if(sentence, [&](const Word& word) { return slot.in(word) != nullptr; });
    return found == sentence.end() ? nullptr : &*found;
}

const std::string* said(std::string_view group, const Sentence& sentence) {
    const Slot slot(group);
    const Word* word = word_for(slot, sentence);
    return word ? &slot.in(*word)->value : nullptr;
}

// Whether besides these things it has only small words
bool says_only(const Slot& things, const Sentence& sentence) {
    static const Slot small("small_word|stop|polite|asks|how_about|about_now|tail|self");
    return std::ranges::all_of(sentence, [&](const Word& word) { return small.in(word) || things.in(word); });
}

bool plays(const Json& player, std::string_view champion) {
    return normalize_champion_key(text_of(player["token"])) == normalize_champion_key(champion);
}

// A champion is on the side of who plays him: Garen may be a friend, and Syndra the player himself.
void tell_sides(Sentence& sentence, const Json& facts) {
    const auto& players = facts["players"].items();
    for (Word& word : sentence) {
        const auto* champion = word.as("champion");
        if (!champion || players.empty()) continue;
        const auto plays_him = [&](std::string_view side) {
            return std::ranges::find_if(players, [&](const Json& player) {
                return text_of(player["side"]) == side && plays(player, champion->value);
            });
        };
        if (plays_him("enemy") != players.end()) continue;
        const auto ally = plays_him("ally");
        const bool is_self = ally != players.end() && (*ally)["self"] == Json(true);
        // "容易" has a champion's nickname in it.
        if (ally == players.end() && count_characters(word.text) == 1)
            word.meanings.clear();
        else
            word.meanings = {{is_self ? "self" : ally != players.end() ? "mate" : "stranger", ""}, *champion};
    }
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
        said("him", sentence) || said("opponent", sentence) || (goes_without_saying && count_unknown(sentence) == 0);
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
    for (std::string_view group : {"objective", "lane", "went_to"})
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

// Whether it says more than this kind of answer is about: "when do minions spawn" has a wave in it, yet asks for no
// advice on pushing. No answer is better than one to another question.
bool is_doubtful(const Json& plan, const Sentence& sentence) {
    const auto has = [&](std::string_view part) { return word_for(Slot(part), sentence) != nullptr; };
    return std::ranges::any_of(sentences::question_table()["doubts"].items(), [&](const Json& doubt) {
        const auto families = split_white_space(text_of(doubt["families"]));
        const auto unless = doubt["unless"].as_text();
        return std::ranges::find(families, text_of(plan["family"])) != families.end() &&
               std::ranges::all_of(split_white_space(text_of(doubt["says"])), has) && !(unless && has(*unless));
    });
}

// What the sentence asks by one of the plans; null where it doesn't fit
Json plan_by(const Json& candidate, const Sentence& sentence, const Json& facts) {
    Json plan = Json::object({{"family", candidate["family"]}});
    const auto fits = [&](std::string_view part) { return add_part(plan, Json(part), sentence, facts); };
    if (!std::ranges::all_of(split_white_space(text_of(candidate["says"])), fits)) return {};
    if (const auto unless = candidate["unless"].as_text(); unless && word_for(Slot(*unless), sentence)) return {};
    if (candidate["isPlain"] == Json(true) && sentences::count_unknown(sentence) > 0) return {};
    for (const char* only : {"only", "bare"})
        if (const auto things = candidate[only].as_text(); things && !says_only(Slot(*things), sentence)) return {};
    if (candidate["bare"].is_text()) plan.set("isBare", true);
    for (std::string_view part : split_white_space(text_of(candidate["may"]))) fits(part);
    if (const auto about = candidate["about"].as_text()) plan.set("about", *about);
    return plan;
}

}

Json plan_question(std::string_view words, const Json& match_facts) {
    const std::string text = sentences::without_choices(words);
    Sentence sentence = sentences::read_question(text);
    tell_sides(sentence, match_facts);
    const Json none = Json::object({{"family", "not_question"}});
    if (sentence.empty()) return none;
    for (const Json& candidate : sentences::question_table()["plans"].items())
        if (Json plan = plan_by(candidate, sentence, match_facts); !plan.is_null())
            return is_doubtful(plan, sentence) ? none : plan;
    return none;
}

}
