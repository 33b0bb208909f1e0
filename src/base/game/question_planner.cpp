#include "base/game/question_planner.hpp"
#include <algorithm>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/words.hpp"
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
                                {"end_match", "team_plan", "end"},
                                {"which_lane", push_wave, "which"},
                                {"defend", push_wave, "defend"},
                                {"roam", push_wave, "roam"}};

// What is learned as a topic of its own and stands in a plan as one of another with something more
struct Topic {
    std::string_view name, family, about, wish, trait = "";
};
constexpr Topic topics[] = {{"position", scoreboard, "strongest", "front"},
                            {"tank", scoreboard, "strongest", "tank"},
                            {"follow", scoreboard, "strongest", "follow"},
                            {"next_tower", scoreboard, "next_tower", ""},
                            {"invade", "team_plan", "jungle", "invade"},
                            {"gank_or_farm", "team_plan", "jungle", "gank"},
                            {"death_timer", scoreboard, "respawn", "length"},
                            {"farm_goal", scoreboard, "farm", ""},
                            {"cc", scoreboard, "trait", "", "cc"},
                            {"engage", scoreboard, "trait", "", "engage"},
                            {"peel", scoreboard, "trait", "", "peel"},
                            {"poke", scoreboard, "trait", "", "poke"},
                            {"mobile", scoreboard, "trait", "", "mobile"},
                            {"immobile", scoreboard, "trait", "without", "mobile"}};

void add_topic(Json& plan, std::string_view name) {
    const auto* topic = std::ranges::find(topics, name, &Topic::name);
    if (topic == std::end(topics)) return plan.set("about", name), void();
    plan.set("family", topic->family);
    plan.set("about", topic->about);
    if (!topic->wish.empty()) plan.set("wish", topic->wish);
    if (!topic->trait.empty()) plan.set("trait", topic->trait);
}

const sentences::LearnedMeanings& learned() {
    static const sentences::LearnedMeanings read(resource("service/questions.learned"));
    return read;
}

// What stands before a word of the sentence
std::string said_before(const Word& word, const Sentence& sentence) {
    return ascii_lower(trim(std::string_view(sentence.front().text.begin(), word.text.begin())));
}

// Chinese has no spaces between words.
bool ends_in_word(std::string_view said, std::string_view word) {
    return said.ends_with(word) &&
           (!is_ascii(word) || said.size() == word.size() || said[said.size() - word.size() - 1] == ' ');
}

// The player of a side whom the question is about, if it names him: "can I kill Ahri before Lee comes" names another
// one, too.
const Json* player_meant(const Sentence& sentence, const Json& facts, std::string_view side, double most = 0.5) {
    const Json* meant = nullptr;
    for (const Word& word : sentence) {
        const Json* player = sentences::player_called(word, facts);
        if (!player || text_of((*player)["side"]) != side || sentences::is_role_of_another(word, sentence, facts))
            continue;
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

// The same by his champion: "is Corki AP or AD" names no carry.
const Json* first_champion(const Sentence& sentence, const Json& facts, std::string_view side) {
    const auto excepts = [&](const Word& word) {
        constexpr std::string_view before[] = {"except", "besides", "beside", "than", "除了"};
        const std::string said = said_before(word, sentence);
        return std::ranges::any_of(before, [&](std::string_view phrase) { return said.ends_with(phrase); });
    };
    for (const Word& word : sentence)
        if (const Json* player =
                word.as("champion") && !excepts(word) ? sentences::player_called(word, facts) : nullptr;
            player && text_of((*player)["side"]) == side)
            return player;
    return nullptr;
}

bool says_opponent(const Sentence& sentence) {
    static const Slot opponent("him|opponent");
    return opponent.is_in(sentence);
}

// Whether he names somebody of that side, and doesn't speak of his opponent before
bool names_before_opponent(const Sentence& sentence, const Json& facts, std::string_view side) {
    static const Slot opponent("him|opponent");
    for (const Word& word : sentence) {
        if (opponent.in(word)) return false;
        if (const Json* player = sentences::player_called(word, facts); player && text_of((*player)["side"]) == side)
            return true;
    }
    return false;
}

// "If Lillia comes can I fight her?", "why won't my jungler come, what's he doing?": whoever was spoken of first, where
// nobody else is named.
const Json* first_spoken_of(const Sentence& sentence, const Json& facts, bool may_be_friend) {
    static const Slot opponent("him|opponent");
    constexpr std::string_view conditions[] = {"if", "when", "once", "要是", "如果", "万一"};
    const Json* first = nullptr;
    bool is_condition = false;
    for (const Word& word : sentence) {
        const bool is_lane = !word.as("champion") && (word.as("lane") || word.as("short_lane"));
        const Json* player = is_lane ? nullptr : sentences::player_called(word, facts);
        if (!player && !first && opponent.in(word)) return nullptr;
        if (!player || player == first) continue;
        if (first) return nullptr;
        first = player;
        const std::string said = said_before(word, sentence);
        is_condition =
            std::ranges::any_of(conditions, [&](std::string_view phrase) { return ends_in_word(said, phrase); });
    }
    const bool is_enemy = first && text_of((*first)["side"]) != "ally";
    return may_be_friend || (is_enemy && is_condition) ? first : nullptr;
}

// Whom the player means: an enemy that he names, else his own opponent; where somebody is can be asked of teammates,
// too. The coach wants to know which, as a follow-up may be about the enemy of the question before.
bool add_player(Json& plan, const Sentence& sentence, const Json& facts) {
    static const Slot another("mate|stranger|teammates");
    // Whom he names only after "her" is mostly somebody else: "can I kill her before Lee comes".
    constexpr double likely_meant = 0.5, surely_meant = 0.9;
    const bool is_said = says_opponent(sentence);
    const bool is_said_first = is_said && !names_before_opponent(sentence, facts, "enemy");
    const Json* named = player_meant(sentence, facts, "enemy", is_said_first ? surely_meant : likely_meant);
    if (!named && plan["family"] == Json("whereabouts")) named = player_meant(sentence, facts, "ally");
    if (!named && !is_said && plan["family"] == Json("whereabouts")) named = first_called(sentence, facts, "enemy");
    // Where he has said a name and nobody else, or only "him" after it, that one is meant, unless it's unlikely: "Brand
    // is so annoying, can I jump him".
    constexpr double possible = 0.1, possible_before_him = 0.4;
    for (const std::string_view side : {"enemy", "ally"}) {
        const bool can_be_asked = side == "enemy" || plan["family"] == Json("whereabouts");
        if (!named && can_be_asked && names_before_opponent(sentence, facts, side))
            named = player_meant(sentence, facts, side, is_said ? possible_before_him : possible);
    }
    if (!named && is_said) named = first_spoken_of(sentence, facts, plan["family"] == Json("whereabouts"));
    if (!named && !is_said && another.is_in(sentence)) return false;
    // "Who has Flash" is about all of them, "has Syndra Flash" about the player himself.
    const auto is_himself = [](const Word& word) { return word.as("champion") && word.as("self"); };
    if (!named && !is_said && plan["family"] == Json("flash_state")) return std::ranges::none_of(sentence, is_himself);
    // Where all are in one lane, whom he means is found by who lives.
    if (!named && !facts["laneOpponent"].is_text()) return facts["isOneLane"] == Json(true);
    plan.set("targetRef", named ? (*named)["id"] : facts["laneOpponent"]);
    plan.set("assassinTargetExplicit", named != nullptr);
    return true;
}

// "Corki's farm against Jhin's", "飞机补刀比烬少多少"
bool compares(const Sentence& sentence) {
    const Words comparing{"than", "vs", "versus", "against", "compared", "behind", "ahead", "or", "比", "跟", "还是"};
    return std::ranges::any_of(sentence, [&](const Word& word) {
        return std::ranges::any_of(split_white_space(ascii_lower(word.text)),
                                   [&](std::string_view part) { return one_of(part, comparing); });
    });
}

// An enemy and a teammate may be compared; who names nobody means himself or his opponent, as the topic has it.
void add_compared(Json& plan, const Sentence& sentence, const Json& facts, std::string_view topic) {
    const Json *enemy = first_champion(sentence, facts, "enemy"), *mate = first_champion(sentence, facts, "ally");
    const bool has_both = enemy && mate && one_of(topic, {"farm", "level", "kill_score"}) && compares(sentence);
    if (has_both) plan.set("about", "comparison");
    if (!has_both && !sentences::is_of_whoever_is_named(topic)) {
        const bool is_comparison = topic == "comparison";
        enemy = player_meant(sentence, facts, "enemy");
        if (!enemy && is_comparison) enemy = first_called(sentence, facts, "enemy");
        mate = is_comparison ? first_called(sentence, facts, "ally") : player_meant(sentence, facts, "ally");
    }
    if (mate) plan.set("allyRef", (*mate)["id"]);
    // "Do we win if it goes late?" is about nobody.
    static const Slot we("we");
    const bool is_about_teams = topic == "scaling" && we.is_in(sentence);
    if (enemy)
        plan.set("targetRef", (*enemy)["id"]);
    else if (!mate && says_opponent(sentence) && !is_about_teams)
        plan.set("targetRef", facts["laneOpponent"]);
}

// "Azir's soldiers", "morganas shield", "霞的羽毛": what he names is a thing of that player, and not the player.
bool names_thing_of(const Sentence& sentence, const Json& player, const Json& facts) {
    for (const Word& word : sentence) {
        const auto* champion = word.as("champion");
        if (!champion || sentences::player_called(word, facts) != &player) continue;
        const std::string said = ascii_lower(word.text), name = ascii_lower(champion->value),
                          goes_on = ascii_lower(std::string_view(word.text.end(), sentence.back().text.end()));
        const bool is_possessive = goes_on.starts_with("'s ") || goes_on.starts_with("' ") ||
                                   goes_on.starts_with("的") || said.ends_with("'s") ||
                                   (said.ends_with('s') && !name.ends_with('s') && goes_on.starts_with(' '));
        if (is_possessive) return true;
    }
    return false;
}

// What stands between two words of a sentence
std::string between(const Word& one, const Word& other) {
    return ascii_lower(trim(std::string_view(one.text.end(), other.text.begin())));
}

// "跟大树一起": what stands before the first who is named joins him to the player.
bool is_joined_by(std::string_view before) {
    return std::ranges::any_of(std::initializer_list<std::string_view>{"跟", "和", "带着"},
                               [&](std::string_view word) { return before.ends_with(word); });
}

// "Corki and Rell are on me", "me and Garen on Darius": it takes more than two to this fight.
bool joins_fighters(const Sentence& sentence, const Json& facts) {
    const Words joined{"and", "&", "+", "n", "plus", "with", "跟", "和", "、", "与", "带着", "加"};
    const auto side_of = [&](const Word& word) -> std::string_view {
        if (word.as("self") && !word.as("champion")) return "ally";
        const Json* player = sentences::player_called(word, facts);
        return player ? text_of((*player)["side"]) : "";
    };
    const Word* last = nullptr;
    for (const Word& word : sentence) {
        const std::string_view side = side_of(word);
        if (side.empty()) continue;
        const std::string before = said_before(word, sentence);
        if (side == "ally" && !word.as("self") && (before.ends_with(" with") || (!last && is_joined_by(before))))
            return true;  // "dive Ahri with Sejuani"
        if (last && side_of(*last) == side && one_of(between(*last, word), joined)) return true;
        last = &word;
    }
    return false;
}

// "Kayle's on the other side of the map", "船长还在上路带线", by what follows the name. "Can we kill him?" would be
// about that very one.
bool is_elsewhere(std::string_view goes_on) {
    constexpr std::size_t soon = 16;  // or it's said of somebody else
    constexpr std::string_view places[] = {"other side of", "across the map", "splitting", "split pushing",
                                           "带线",          "没过来",         "过不来",    "赶不到"};
    return std::ranges::any_of(places, [&](std::string_view place) { return goes_on.find(place) <= soon; });
}

// "No Garen", "盖伦不在": he is named because he won't be there.
bool is_said_absent(const Sentence& sentence, const Word& player) {
    constexpr std::string_view before[] = {"no", "without", "minus", "没",     "没有",
                                           "少", "少个",    "少了",  "少了个", "缺"},
                               after[] = {"isnt", "isn't", "aint", "afk",  "not",
                                          "不在", "没来",  "挂机", "掉线", "没到"};
    const std::string said = said_before(player, sentence),
                      goes_on = ascii_lower(trim(std::string_view(player.text.end(), sentence.back().text.end())));
    return std::ranges::any_of(before, [&](std::string_view word) { return ends_in_word(said, word); }) ||
           std::ranges::any_of(after, [&](std::string_view word) { return goes_on.starts_with(word); }) ||
           (!says_opponent(sentence) && is_elsewhere(goes_on));
}

const Json* player_where(const Json& facts, auto is_him) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find_if(players, is_him);
    return found == players.end() ? nullptr : &*found;
}

// "Can Garen beat Darius?", "can my jungler kill him?": the two about whom he asks, without himself; else nobody.
std::vector<const Json*> duel_of_others(const Sentence& sentence, const Json& facts) {
    constexpr std::string_view beats[] = {"beat", "1v1",    "win",    "kill", "one shot", "oneshot", "burst",  "dive",
                                          "越",   "manage", "handle", "solo", "against",  "打得过",  "打不过", "单杀",
                                          "杀",   "打过",   "单挑",   "赢",   "秒",       "带走"};
    static const Slot with_me("self|we"), opponent("him|opponent");
    struct Named {
        const Word* word;
        const Json* player;
    };
    std::vector<Named> named;
    for (const Word& word : sentence) {
        if (with_me.in(word) && !word.as("champion")) return {};
        const Json* player = sentences::player_called(word, facts);
        if (!player && opponent.in(word))
            player = player_where(facts, [&](const Json& one) { return one["id"] == facts["laneOpponent"]; });
        if (player) named.push_back({&word, player});
    }
    if (named.size() != 2 || is_joined_by(said_before(*named[0].word, sentence))) return {};
    // "Can jungler kill Ahri?" leaves open whose he is, which is told by the other one.
    for (std::size_t i = 0; i < named.size(); ++i) {
        const Json &one = *named[i].player, &other = *named[1 - i].player;
        if (!named[i].word->as("unsided") || named[i].word->as("champion") || one["side"] != other["side"]) continue;
        named[i].player = player_where(facts, [&](const Json& player) {
            return player["role"] == one["role"] && player["side"] != other["side"] && player["self"] != Json(true);
        });
        if (!named[i].player) return {};
    }
    // "Vi went to kill Darius, can we take the drake?"
    const bool has_happened = std::string_view(named[1].word->text.end(), sentence.back().text.end()).starts_with("了");
    const std::string said = between(*named[0].word, *named[1].word);
    const bool is_about_goods = std::ranges::any_of(std::initializer_list<std::string_view>{"need", "buy", "build"},
                                                    [&](std::string_view word) { return said.contains(word); });
    const bool is_duel = !has_happened && !is_about_goods && (*named[0].player)["side"] != (*named[1].player)["side"] &&
                         std::ranges::any_of(beats, [&](std::string_view word) { return said.contains(word); });
    return is_duel ? std::vector{named[0].player, named[1].player} : std::vector<const Json*>();
}

// "Can Veigar one-shot Ezreal?" asks for nothing else, however it's said; "did he" asks what has happened.
bool asks_whether_he_can(std::string_view text) {
    constexpr std::string_view can[] = {"can ", "could ", "would ", "will ", "does ", "能", "打得过", "打不过", "得掉"};
    const std::string lower = ascii_lower(replace_all(std::string(text), "技能", ""));
    return std::ranges::any_of(
        can, [&](std::string_view word) { return is_ascii(word) ? lower.starts_with(word) : lower.contains(word); });
}

bool says_dive(std::string_view text) { return ascii_lower(text).contains(" dive ") || text.contains("越塔"); }

// Whether one of them may kill the other under his tower
Json dive_of_others(const std::vector<const Json*>& duel) {
    const bool is_by_enemy = text_of((*duel[0])["side"]) == "enemy";
    return Json::object({{"family", "fight_assessment"},
                         {"about", "dive"},
                         {"by", is_by_enemy ? "enemy" : "ally"},
                         {"targetRef", (*duel[is_by_enemy ? 0 : 1])["id"]},
                         {"allyRef", (*duel[is_by_enemy ? 1 : 0])["id"]},
                         {"assassinTargetExplicit", true}});
}

// All who are named in "me and Jinx against Caitlyn and Lux"; who names enemies alone stands against them by himself,
// unless he says "we". "Can Garen and Vi kill Darius?" is about a fight of others.
void add_fighters(Json& plan, const Sentence& sentence, const Json& facts) {
    static const Slot we("we"), with_me("self|we");
    Json ids = Json::array(), absent = Json::array();
    const Json* first = nullptr;
    for (const Word& word : sentence)
        if (const Json* player = sentences::player_called(word, facts)) {
            (is_said_absent(sentence, word) ? absent : ids).push((*player)["id"]);
            if (!first) first = player;
        }
    const bool is_of_others =
        first && (*first)["side"] == Json("ally") && !with_me.is_in(sentence) && absent.size() == 0 &&
        asks_whether_he_can(std::string_view(sentence.front().text.begin(), sentence.back().text.end()));
    if (absent.size() > 0) plan.set("absent", std::move(absent));
    if (is_of_others) plan.set("isOfOthers", true);
    if (ids.size() > 0 && !we.is_in(sentence) && !is_of_others)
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

std::vector<std::uint32_t> traits_of_question(const Sentence& sentence) {
    auto traits = sentences::traits_of(sentence);
    for (const std::uint32_t word : sentences::strange_words(sentence))
        if (!learned().knows(word)) traits.push_back(sentences::never_seen());
    return traits;
}

// Of questions that were never learned from. Who asks for something that nobody here can know would rather hear that
// than an answer to something else, so a fair chance of it is enough.
constexpr double likely = 0.5, sure = 0.6, beyond_doubt = 0.85, may_be_none = 0.3, may_be_lesson = 0.1,
                 is_lesson = 0.45;

struct FamilyMeant {
    std::string_view family;
    double sureness = 0;
    double chance_of_none = 0;  // that nobody here can know it
};

// What is asked about; "not_question" where that is mere guesswork
FamilyMeant family_of(std::span<const std::uint32_t> traits) {
    const auto families = learned().values("family");
    const std::vector<double> chances = learned().chances("family", traits);
    FamilyMeant best;
    for (std::size_t i = 0; i < families.size(); ++i) {
        if (families[i] == not_question)
            best.chance_of_none = chances[i];
        else if (chances[i] > best.sureness)
            best = {families[i], chances[i], best.chance_of_none};
    }
    const bool is_none = best.sureness < likely || best.chance_of_none > may_be_none;
    return is_none ? FamilyMeant{not_question, 1, best.chance_of_none} : best;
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
    Json plan = Json::object({{"family", not_question}});
    if (!sentences::asks_something(sentence, text)) return plan;
    const auto traits = traits_of_question(sentence);
    auto [family, sureness, chance_of_none] = family_of(traits);
    if (chance_of_none > is_lesson) plan.set("isLesson", true);
    const auto others = duel_of_others(sentence, match_facts);
    if (!others.empty() && says_dive(text)) return dive_of_others(others);
    const bool may_be_duel =
        one_of(family, {not_question, scoreboard, "fight_assessment", "group_fight", "combat_budget"});
    const bool is_plain_duel = !others.empty() && may_be_duel && asks_whether_he_can(text);
    if (family == not_question && !is_plain_duel) return plan;
    // "Do Ezreal and Brand beat Caitlyn?"
    const bool may_be_of_others = family == scoreboard && asks_whether_he_can(text) &&
                                  first_champion(sentence, match_facts, "enemy") &&
                                  first_champion(sentence, match_facts, "ally");
    if ((may_be_of_others || family == "fight_assessment") && joins_fighters(sentence, match_facts))
        family = "group_fight";
    const bool is_about_others =
        is_plain_duel || (!others.empty() && may_be_duel && !one_of(family, {not_question, scoreboard}));
    if (is_about_others) family = scoreboard;
    if (is_plain_duel) sureness = 1;

    const auto guess = [&](std::string_view aspect) { return learned().guess(aspect, traits); };

    const auto* special = std::ranges::find(specials, family, &Special::meaning);
    const bool is_special = special != std::end(specials);
    Json made = Json::object({{"family", is_special ? special->family : family}});
    if (is_special) made.set("about", special->about);
    if (family == "group_fight") add_fighters(made, sentence, match_facts);
    if (family == scoreboard) {
        const auto topic = is_about_others ? sentences::LearnedMeanings::Guess{"comparison", 1} : guess("topic");
        add_topic(made, topic.value);
        sureness *= topic.sureness;
        if (is_about_others)
            for (const Json* player : others)
                made.set((*player)["side"] == Json("enemy") ? "targetRef" : "allyRef", (*player)["id"]);
        else
            add_compared(made, sentence, match_facts, topic.value);
    }
    if (family == "team_plan") {
        const auto topic = guess("plan");
        sureness *= topic.sureness;
        if (topic.value != "now") add_topic(made, topic.value);
    }
    if (family == "defend" || made["about"] == Json("approach"))
        if (const Json* enemy = first_called(sentence, match_facts, "enemy")) {
            if (made["about"] == Json("approach") && names_thing_of(sentence, *enemy, match_facts)) return plan;
            made.set("targetRef", (*enemy)["id"]);
        }
    if (one_of(family, {scoreboard, "next_item"})) add_things(made, sentence);
    if (family.starts_with("objective"))
        made.set("objective", named_objective(sentence).value_or(guess("objective").value));
    static const Slot any_lane("lane|short_lane");
    if (one_of(family, {push_wave, "defend"}) && any_lane.is_in(sentence))
        if (const auto lane = guess("lane").value; lane != "any") made.set("lane", lane);
    if (family == "participation_brief") {
        std::string_view place = guess("destination").value;
        if (place == "his") place = sentences::lane_of_named(sentence, match_facts);
        made.set("destination", place == "fight" ? named_objective(sentence).value_or(place) : place);
    }
    if (sureness < likely) return plan;
    if (names_alone(sentence)) made.set("isBare", true);
    if (sureness < sure)
        made.set("isDoubtful", true);
    else if (sureness < beyond_doubt)
        made.set("isLikely", true);
    if (chance_of_none > may_be_lesson && !is_about_others) made.set("mayBeLesson", true);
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
    if (!sentences::asks_something(sentence, text)) return false;
    const auto [family, sureness, chance_of_none] = family_of(traits_of_question(sentence));
    return family != not_question && sureness >= sure;
}

}
