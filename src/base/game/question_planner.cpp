#include "base/game/question_planner.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/game/sentences/learned_meanings.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "base/game/sentences/sentence_traits.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel {

namespace {

using sentences::Slot, sentences::Word;
using Sentence = std::vector<Word>;

constexpr std::string_view not_question = "not_question", push_wave = "push_wave", scoreboard = "scoreboard";

// What is learned as a meaning of its own and belongs to another family of questions
struct Special {
    std::string_view meaning, family, about;
};
constexpr Special specials[] = {{"recall", push_wave, "recall"},
                                {"group_fight", "fight_assessment", "group"},
                                {"gank_lane", "participation_brief", "gank"},
                                {"end_match", "team_plan", "end"}};

const sentences::LearnedMeanings& learned() {
    static const sentences::LearnedMeanings read(resource("service/questions.learned"));
    return read;
}

// The player of a side whom the question is about, if it names him: "can I kill Ahri before Lee comes" names another
// one, too.
const Json* player_meant(const Sentence& sentence, const Json& facts, std::string_view side) {
    const Json* meant = nullptr;
    double most = 0.5;
    for (const Word& word : sentence) {
        const Json* player = sentences::player_called(word, facts);
        if (!player || text_of((*player)["side"]) != side) continue;
        const auto [answer, sureness] = learned().guess("is_meant", sentences::traits_of(sentence, &word));
        if (answer != "yes" || sureness < most) continue;
        meant = player;
        most = sureness;
    }
    return meant;
}

const Json* first_called(const Sentence& sentence, const Json& facts, std::string_view side) {
    for (const Word& word : sentence)
        if (const Json* player = sentences::player_called(word, facts); player && text_of((*player)["side"]) == side)
            return player;
    return nullptr;
}

bool says_opponent(const Sentence& sentence) {
    static const Slot opponent("him|opponent");
    return opponent.is_in(sentence);
}

// Whom the player means: an enemy that he names, else his own opponent; where somebody is can be asked of teammates,
// too. The coach wants to know which, as a follow-up may be about the enemy of the question before.
bool add_player(Json& plan, const Sentence& sentence, const Json& facts) {
    static const Slot another("mate|stranger");
    const Json* named = player_meant(sentence, facts, "enemy");
    if (!named && plan["family"] == Json("whereabouts")) named = player_meant(sentence, facts, "ally");
    const bool is_said = says_opponent(sentence);
    if (!named && !is_said && plan["family"] == Json("whereabouts")) named = first_called(sentence, facts, "enemy");
    if (!named && !is_said && another.is_in(sentence)) return false;
    // "Who has Flash" is about all of them.
    if (!named && !is_said && plan["family"] == Json("flash_state")) return true;
    if (!named && !facts["laneOpponent"].is_text()) return false;
    plan.set("targetRef", named ? (*named)["id"] : facts["laneOpponent"]);
    plan.set("assassinTargetExplicit", named != nullptr);
    return true;
}

// An enemy and a teammate may be compared; who names nobody means himself or his opponent, as the topic has it.
void add_compared(Json& plan, const Sentence& sentence, const Json& facts) {
    const bool is_comparison = plan["about"] == Json("comparison");
    const Json* enemy = player_meant(sentence, facts, "enemy");
    const Json* mate = is_comparison ? first_called(sentence, facts, "ally") : player_meant(sentence, facts, "ally");
    if (mate) plan.set("allyRef", (*mate)["id"]);
    if (enemy)
        plan.set("targetRef", (*enemy)["id"]);
    else if (!mate && says_opponent(sentence))
        plan.set("targetRef", facts["laneOpponent"]);
}

// All who are named in "me and Jinx against Caitlyn and Lux"; who names enemies alone stands against them by himself,
// unless he says "we".
void add_fighters(Json& plan, const Sentence& sentence, const Json& facts) {
    static const Slot we("we");
    Json ids = Json::array();
    for (const Word& word : sentence)
        if (const Json* player = sentences::player_called(word, facts)) ids.push((*player)["id"]);
    if (ids.size() > 0 && !we.is_in(sentence))
        for (const Json& player : facts["players"].items())
            if (player["self"] == Json(true)) ids.push(player["id"]);
    plan.set("players", std::move(ids));
}

// The first thing of each kind that is named
void add_things(Json& plan, const Sentence& sentence) {
    const auto add = [&](const char* kind, std::string_view value) {
        if (!value.empty() && !plan.contains(kind)) plan.set(kind, value);
    };
    for (const Word& word : sentence) {
        add("item", sentences::item_called(word));
        for (const char* kind : {"category", "spell"})
            if (const auto* thing = word.as(kind)) add(kind, thing->value);
    }
}

// The great monster, where one alone is named
std::optional<std::string_view> named_objective(const Sentence& sentence) {
    std::optional<std::string_view> named;
    for (const Word& word : sentence) {
        const auto* objective = word.as("objective");
        if (!objective || objective->value == "scuttle") continue;
        const std::string_view name = objective->value == "voidgrubs" ? "grubs" : std::string_view(objective->value);
        if (named && named != name) return {};
        named = name;
    }
    return named;
}

// What is asked about; "not_question" where that is doubtful
std::string_view family_of(const Sentence& sentence, std::string_view text, std::span<const std::uint32_t> traits) {
    constexpr double sure_enough = 0.5;  // likelier than all other meanings together
    if (!sentences::asks_something(sentence, text)) return not_question;
    const auto [family, sureness] = learned().guess("family", traits);
    return sureness < sure_enough ? not_question : family;
}

bool names_alone(const Sentence& sentence) {
    static const Slot names("objective|any_objective|lane|foe"),
        little("objective|any_objective|lane|foe|small_word|stop|polite|particle|how_about|tail");
    return names.is_in(sentence) &&
           std::ranges::all_of(sentence, [](const Word& word) { return little.in(word) != nullptr; });
}

}

Json plan_question(std::string_view words, const Json& match_facts) {
    const std::string text = sentences::without_choices(words);
    const Sentence sentence = sentences::read_question(text, match_facts);
    const auto traits = sentences::traits_of(sentence);
    Json plan = Json::object({{"family", not_question}});
    const std::string_view family = family_of(sentence, text, traits);
    if (family == not_question) return plan;

    const auto guess = [&](std::string_view aspect) { return learned().guess(aspect, traits); };

    const auto* special = std::ranges::find(specials, family, &Special::meaning);
    const bool is_special = special != std::end(specials);
    Json made = Json::object({{"family", is_special ? special->family : family}});
    if (is_special) made.set("about", special->about);
    if (family == "group_fight") add_fighters(made, sentence, match_facts);
    if (family == scoreboard) {
        made.set("about", guess("topic").value);
        add_compared(made, sentence, match_facts);
    }
    if (one_of(family, {scoreboard, "next_item"})) add_things(made, sentence);
    if (family.starts_with("objective"))
        made.set("objective", named_objective(sentence).value_or(guess("objective").value));
    static const Slot any_lane("lane|short_lane");
    if (family == push_wave && any_lane.is_in(sentence))
        if (const auto lane = guess("lane").value; lane != "any") made.set("lane", lane);
    if (family == "participation_brief") {
        std::string_view place = guess("destination").value;
        if (place == "his") place = sentences::lane_of_named(sentence, match_facts);
        made.set("destination", place == "fight" ? named_objective(sentence).value_or(place) : place);
    }
    if (names_alone(sentence)) made.set("isBare", true);
    const bool is_about_player = one_of(family, {"flash_state", "whereabouts", "fight_assessment", "combat_budget"});
    return is_about_player && !add_player(made, sentence, match_facts) ? plan : made;
}

bool is_mere_name(std::string_view words, const Json& match_facts) {
    const std::string text = sentences::without_choices(words);
    return names_alone(sentences::read_question(text, match_facts));
}

bool is_for_coach(std::string_view words) {
    const std::string text = sentences::without_choices(words);
    const Sentence sentence = sentences::read_question(text, {});
    return family_of(sentence, text, sentences::traits_of(sentence)) != not_question;
}

}
