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

constexpr std::string_view not_question = "not_question", push_wave = "push_wave", recall = "recall";

const sentences::LearnedMeanings& learned() {
    static const sentences::LearnedMeanings read(resource("service/questions.learned"));
    return read;
}

// The enemy whom the question is about, if it names him: "can I kill Ahri before Lee comes" names another one, too.
const Json* enemy_meant(const Sentence& sentence, const Json& facts) {
    const Json* meant = nullptr;
    double most = 0.5;
    for (const Word& word : sentence) {
        const Json* enemy = sentences::enemy_called(word, facts);
        if (!enemy) continue;
        const auto [answer, sureness] = learned().guess("is_meant", sentences::traits_of(sentence, &word));
        if (answer != "yes" || sureness < most) continue;
        meant = enemy;
        most = sureness;
    }
    return meant;
}

// Whom the player means: an enemy that he names, else his own opponent. The coach wants to know which, as a follow-up
// may be about the enemy of the question before.
bool add_enemy(Json& plan, const Sentence& sentence, const Json& facts) {
    static const Slot opponent("him|opponent"), another("mate|stranger");
    const Json* named = enemy_meant(sentence, facts);
    const bool is_said = opponent.is_in(sentence);
    if (!named && !is_said && another.is_in(sentence)) return false;
    // "Who has Flash" is about all of them.
    if (!named && !is_said && plan["family"] == Json("flash_state")) return true;
    if (!named && !facts["laneOpponent"].is_text()) return false;
    plan.set("targetRef", named ? (*named)["id"] : facts["laneOpponent"]);
    plan.set("assassinTargetExplicit", named != nullptr);
    return true;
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
    constexpr double sure_enough = 0.6;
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

    Json made = Json::object({{"family", family == recall ? push_wave : family}});
    if (family == recall) made.set("about", recall);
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
    const bool is_about_enemy = one_of(family, {"flash_state", "whereabouts", "fight_assessment", "combat_budget"});
    return is_about_enemy && !add_enemy(made, sentence, match_facts) ? plan : made;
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
