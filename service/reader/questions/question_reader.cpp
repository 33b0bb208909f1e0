#include "service/reader/questions/question_reader.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/learned_meanings.hpp"
#include "service/reader/language/sentence_traits.hpp"
#include "service/reader/language/spelling.hpp"
#include "service/reader/questions/question_words.hpp"

namespace tarnivel::reader {

namespace {

constexpr std::string_view not_question = "not_question", push_wave = "push_wave", objective_fight = "objective_fight";

Json plan_of(std::string_view family) { return Json::object({{"family", family}}); }

const LearnedMeanings& learned() {
    static const LearnedMeanings read(document("questions.learned"));
    return read;
}

class Question {
public:
    Question(std::string text, const Json& match)
        : text_(std::move(text)), match_(match), words_(words_of_question(text_, match)), traits_(traits_of(words_)) {
        for (const std::uint32_t word : strange_words(words_))
            if (!learned().knows(word)) traits_.push_back(never_seen());
    }

    Json plan() const {
        const std::string_view family = this->family();
        if (family == "what_now") return plan_for_now();
        if (family == "whereabouts") return plan_of(asks_for_jungler() ? "gank_risk" : not_question);
        Json plan = plan_of(family);
        if (family.starts_with("objective")) plan.set("objective", monster().value_or(guess("objective")));
        if (family == push_wave && says({"lane", "short_lane"}))
            if (const auto lane = guess("lane"); lane != "any") plan.set("lane", lane);
        if (family == "participation_brief") plan.set("destination", destination());
        if (one_of(family, {"combat_budget", "mana_budget"})) add_skills(plan);
        if (one_of(family, {"combat_budget", "fight_assessment"})) add_target(plan);
        return plan;
    }

    // "And Baron?", "那盲僧呢": it names one of these and asks nothing itself.
    bool names_alone(Words groups) const {
        const Words joins{"and", "then", "or", "also", "the", "with", "now", "那", "那么", "还有", "和", "跟"};
        return says(groups) && std::ranges::all_of(words_, [&](const Word& word) {
                   return means_any(word, groups) || means_any(word, {"stop", "polite", "particle", "how_about"}) ||
                          one_of(ascii_lower(word.text), joins);
               });
    }

private:
    bool says(Words groups) const { return says_any(words_, groups); }
    std::string_view guess(std::string_view aspect) const { return learned().guess(aspect, traits_).value; }

    // Who asks for something that nobody here can know would rather hear that than an answer to something else, so a
    // fair chance of it is enough.
    std::string_view family() const {
        // "辛德拉到六别让我换血" asks for a reminder, and "you can trade" would be the opposite.
        const std::string said = ascii_lower(text_);
        if (std::ranges::any_of(Words{"dont let me", "don't let me", "don’t let me", "别让我"},
                                [&](std::string_view wish) { return said.contains(wish); }))
            return not_question;
        constexpr double likely = 0.45, may_be_none = 0.4;
        const auto families = learned().values("family");
        const std::vector<double> chances = learned().chances("family", traits_);
        const auto none = std::ranges::find(families, not_question) - families.begin();
        const auto best = std::ranges::max_element(chances) - chances.begin();
        const auto at = [](auto place) { return static_cast<std::size_t>(place); };
        return chances[at(best)] < likely || chances[at(none)] > may_be_none ? not_question
                                                                             : std::string_view(families[at(best)]);
    }

    // "What now?" is about the monster that is there or soon will be, else about his lane.
    Json plan_for_now() const {
        constexpr double soon = 60;
        const auto is_near = [](const Json& monster) {
            return monster["gone"] != Json(true) && monster["spawnInSec"].as_f64().value_or(soon + 1) <= soon;
        };
        const bool has_lane = match_["laneOpponent"].is_text() && match_["you"]["role"] != Json("JUNGLE");
        const auto monsters = match_["objectives"].items();
        const auto near = std::ranges::find_if(monsters, is_near);
        if (near == monsters.end() && has_lane) return plan_of(push_wave);
        Json plan = plan_of(objective_fight);
        plan.set("objective", near == monsters.end() ? Json("next") : (*near)["objective"]);
        return plan;
    }

    const Json* first_called(std::string_view side) const {
        for (const Word& word : words_)
            if (const Json* player = player_called(word, match_); player && text_of((*player)["side"]) == side)
                return player;
        return nullptr;
    }

    // Where their jungler is, the answer about ganks tells.
    bool asks_for_jungler() const {
        const Json* enemy = first_called("enemy");
        return enemy ? (*enemy)["role"] == Json("JUNGLE") : says({"jungler"});
    }

    // The great monster, where one alone is named
    std::optional<std::string_view> monster() const {
        std::optional<std::string_view> named;
        for (const Word& word : words_) {
            const auto* objective = word.as("objective");
            if (!objective || objective->value == "scuttle") continue;
            const std::string_view name =
                objective->value == "voidgrubs" ? "grubs" : std::string_view(objective->value);
            if (named && named != name) return {};
            named = name;
        }
        return named;
    }

    std::string_view destination() const {
        const std::string_view place = guess("destination");
        // "Garen wants me there": nobody has named a place.
        const bool is_his = place != "fight" && (place == "his" || !says({"lane", "short_lane", "objective"}));
        const Json* friend_named = is_his ? first_called("ally") : nullptr;
        if (friend_named) return text_of((*friend_named)["id"]);
        return one_of(place, {"fight", "his"}) ? monster().value_or("fight") : place;
    }

    // Without any all four are counted.
    void add_skills(Json& plan) const {
        Json skills = Json::array();
        for (const Word& word : words_)
            if (const auto* skill = word.as("skill")) skills.push(skill->value);
        if (skills.size() > 0) plan.set("skills", std::move(skills));
    }

    // The enemy whom he means: "can I kill Ahri before Lee comes" names another one, too.
    const Json* enemy_meant() const {
        const Json* meant = nullptr;
        double most = 0;
        for (const Word& word : words_) {
            const Json* player = player_called(word, match_);
            if (!player || text_of((*player)["side"]) != "enemy") continue;
            const auto [answer, sureness] = learned().guess("is_meant", traits_of(words_, &word));
            const double chance = answer == "yes" ? sureness : 1 - sureness;
            if (chance > most) meant = player;
            most = std::max(most, chance);
        }
        // Whom he names only after "her" is mostly somebody else.
        constexpr double at_all = 0.1, rather = 0.5;
        return most > (says({"him", "opponent"}) ? rather : at_all) ? meant : nullptr;
    }

    void add_target(Json& plan) const {
        const Json* named = enemy_meant();
        const Json& target = named ? (*named)["id"] : match_["laneOpponent"];
        plan.set("assassinTargetExplicit", named != nullptr);
        if (first_called("ally") && !says({"self", "we"})) {
            plan.set("family", "fight_assessment");
            plan.set("assassinDamageRecipient", "other");
            plan.set("targetEvidence", Json::object({{"reason", "other_damage_recipient"}}));
            return;
        }
        if (!target.is_text() || (!named && says({"stranger"})))
            plan.set("targetEvidence", Json::object({{"reason", "opponent_unresolved"}}));
        else
            plan.set("targetRef", target);
        if (says({"hurts_me"})) plan.set("assassinDamageRecipient", "self");
        if (says({"trades"})) plan.set("duelMode", "trade");
    }

    const std::string text_;
    const Json& match_;
    const std::vector<Word> words_;
    std::vector<std::uint32_t> traits_;
};

// With a name of these groups, these ask a question of the family.
struct Beginning {
    std::string_view family, english, chinese, about, or_about;
};
constexpr Beginning beginnings[] = {
    {"objective_timer", "when is", "什么时候刷新", "objective", "any_objective"},
    {objective_fight, "can we take", "能打吗", "objective", "any_objective"},
    {push_wave, "should i push", "推线吗", "lane", "lane"},
    {"participation_brief", "should i join", "要去支援吗", "objective", "lane"},
    {"fight_assessment", "can i beat", "打得过吗", "foe", "foe"},
    {"combat_budget", "how much damage to", "一套多少伤害", "foe", "foe"},
    {"gank_risk", "where is", "在哪", "foe", "foe"},
};

}

Json read_question(std::string_view said, const Json& match, const Json& previous) {
    const std::string text = without_choices(in_simplified_characters(said));
    const Question question(text, match);
    const auto* beginning = std::ranges::find(beginnings, text_of(previous["family"]), &Beginning::family);
    if (beginning == std::end(beginnings) || !question.names_alone({beginning->about, beginning->or_about}))
        return question.plan();
    return Question(is_ascii(text) ? fmt::format("{} {}", beginning->english, text)
                                   : fmt::format("{}{}", text, beginning->chinese),
                    match)
        .plan();
}

}
