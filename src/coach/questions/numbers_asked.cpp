#include "coach/questions/numbers_asked.hpp"
#include <algorithm>
#include <map>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/options_asked.hpp"
#include "coach/questions/question_words.hpp"
#include "coach/questions/said_numbers.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

const Json& plain_questions() {
    static const Json document = json_resource("game/plain_questions.json");
    return document;
}

// "咱们 AD 太多" for "我们AD太多": letters with blanks around them are told from those of a longer word, and "we"
// doesn't begin with the sign for "I".
std::string letters_apart(std::string_view said) {
    const std::string text = replace_all(std::string(said), "我们", "咱们");
    std::string spaced;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto is_letter = [&](std::size_t at) { return is_ascii_letter(static_cast<unsigned char>(text[at])); };
        if (i > 0 && is_letter(i) != is_letter(i - 1) && text[i] != ' ' && text[i - 1] != ' ') spaced += ' ';
        spaced += text[i];
    }
    return spaced;
}

// English words count as whole ones.
using PhraseLists = std::map<std::string, std::vector<std::string>, std::less<>>;
PhraseLists read_phrases(const Json& lists) {
    PhraseLists read;
    for (const auto& [name, phrases] : lists.members())
        for (const Json& phrase : phrases.items())
            read[name].push_back(
                fmt::format(fmt::runtime(is_ascii(text_of(phrase)) ? " {} " : "{}"), letters_apart(text_of(phrase))));
    return read;
}

bool contains_any(std::string_view text, const std::vector<std::string>& phrases) {
    return std::ranges::any_of(phrases, [&](const std::string& phrase) { return text.contains(phrase); });
}

// What he says of the document's words
class Said {
public:
    explicit Said(std::string_view question)
        : words(question), spaced_(fmt::format(" {} ", letters_apart(replace_all(words.all, "啥时候", "什么时候")))) {}

    bool one_of(std::string_view list) const {
        static const PhraseLists lists = read_phrases(plain_questions()["words"]);
        const auto found = lists.find(list);
        return found != lists.end() && contains_any(spaced_, found->second);
    }
    // What of a player is to be counted; empty for nothing
    std::string_view measure() const {
        static const PhraseLists measures = read_phrases(plain_questions()["measures"]);
        const auto found =
            std::ranges::find_if(measures, [&](const auto& list) { return contains_any(spaced_, list.second); });
        return found == measures.end() ? std::string_view() : found->first;
    }

    const QuestionWords words;

private:
    const std::string spaced_;
};

// All but himself whom he names by their champions, or by their roles as well
std::vector<const Json*> players_named(std::string_view words, const Json& facts, bool by_role = false) {
    const std::string text = sentences::without_choices(words);
    std::vector<const Json*> named;
    for (const auto& word : sentences::read_question(text, facts))
        if (const Json* player = by_role || word.as("champion") ? sentences::player_called(word, facts) : nullptr;
            player && (*player)["self"] != Json(true))
            named.push_back(player);
    return named;
}

Json own_id(const Json& facts) {
    const auto players = facts["players"].items();
    const auto own = std::ranges::find(players, Json(true), [](const Json& player) { return player["self"]; });
    return own == players.end() ? Json() : (*own)["id"];
}

bool names_himself(std::string_view words, const Json& facts) {
    const std::string text = sentences::without_choices(words);
    return std::ranges::any_of(sentences::read_question(text, facts),
                               [](const auto& word) { return word.as("champion") && word.as("self"); });
}

// The player's own team has him where nothing else is said: "adc keeps dying".
const Json* friend_in_role(const Json& role, const Json& facts) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find_if(
        players, [&](const Json& player) { return player["side"] == Json("ally") && player["role"] == role; });
    return found == players.end() ? nullptr : &*found;
}

// "Can Lee come bot?", "瞎子能来吗"; none where it is he himself who would go
const Json* friend_who_comes(std::string_view words, const Json& facts) {
    constexpr Phrase asking[] = {"is", "can", "could", "will", "would", "our", "my"};
    constexpr Phrase coming[] = {" come",    " coming", " help",    " gank",  " get to", " get here",
                                 " make it", " reach",  " join us", "能来",   "会来",    "能不能来",
                                 "会不会来", "来不来",  "过来",     "能过来", "能赶",    "赶得",
                                 "来得及",   "能帮",    "来帮",     "能支援", "来支援",  "什么时候来"};
    const std::string text = sentences::without_choices(words);
    const auto sentence = sentences::read_question(text, facts);
    for (const auto& word : sentence) {
        const Json* player = sentences::player_called(word, facts);
        if (!player || (*player)["side"] != Json("ally") || (*player)["self"] == Json(true)) continue;
        const std::string before = ascii_lower(trim(std::string_view(text.data(), word.text.begin()))),
                          after = ascii_lower(std::string_view(word.text.end(), text.data() + text.size()));
        const bool is_asked = !is_ascii(text) || std::ranges::any_of(asking, [&](Phrase verb) {
            return before == verb || before.ends_with(fmt::format(" {}", verb));
        });
        if (is_asked && std::ranges::any_of(coming, [&](Phrase verb) { return after.starts_with(verb); }))
            return player;
    }
    return nullptr;
}

// Where he names a single one
std::string_view lane_named(const QuestionWords& said) {
    const auto lanes = lanes_named(said);
    return lanes.size() == 1 ? lanes.front() : std::string_view();
}

// What the question names besides; false where it lacks what has to be there
bool add_named(Json& plan, const Json& wanted, const Said& said, std::string_view words, const Json& facts) {
    for (const Json& each : wanted.items()) {
        const std::string_view kind = text_of(each);
        if (kind == "measure") {
            if (said.measure().empty()) return false;
            plan.set("measure", said.measure());
        } else if (kind == "monster") {
            const auto monsters = monsters_named(words, facts);
            if (monsters.size() != 1) return false;
            plan.set("objective", monsters.front());
        } else if (kind == "nobody") {  // "does our Nilah win late?" is about her, and not about how long to play
            if (!players_named(words, facts).empty()) return false;
        } else if (kind == "friend who comes") {
            const Json* coming = friend_who_comes(words, facts);
            if (!coming) return false;
            plan.set("targetRef", (*coming)["id"]);
            if (const std::string_view lane = lane_named(said.words); !lane.empty()) plan.set("destination", lane);
        } else if (kind == "friend") {
            const auto players = players_named(words, facts, true);
            const Json* mate = players.empty() ? nullptr : players.front();
            if (mate && players_named(words, facts).empty() && !said.one_of("they"))
                mate = friend_in_role((*mate)["role"], facts);
            if (!mate || (*mate)["side"] != Json("ally")) return false;
            plan.set("allyRef", (*mate)["id"]);
        } else if (kind == "himself") {
            plan.set("allyRef", own_id(facts));
        } else if (one_of(kind, {"he and I", "friend and I"})) {
            const auto players = players_named(words, facts);
            if (players.size() != 1 || (kind == "friend and I" && (*players.front())["side"] != Json("ally")))
                return false;
            plan.set("players", Json::array({own_id(facts), (*players.front())["id"]}));
        } else if (kind == "opponent") {
            const auto players = players_named(words, facts);
            const bool is_named = !players.empty() && (*players.front())["side"] == Json("enemy");
            if (!is_named && !facts["laneOpponent"].is_text()) return false;
            plan.set("targetRef", is_named ? (*players.front())["id"] : facts["laneOpponent"]);
            plan.set("assassinTargetExplicit", is_named);
        } else if (kind == "junglers") {
            for (const Json& player : facts["players"].items())
                if (player["role"] == Json("JUNGLE"))
                    plan.set(player["side"] == Json("enemy") ? "targetRef" : "allyRef", player["id"]);
        } else if (kind.starts_with("lane")) {
            const std::string_view lane = lane_named(said.words);
            if (lane.empty() && kind == "lane!") return false;
            if (!lane.empty()) plan.set("lane", lane);
        } else {
            const auto players = players_named(words, facts);
            const bool is_enemy = !players.empty() && (*players.front())["side"] == Json("enemy");
            if (kind != "player?" && (players.empty() || (kind == "enemy" && !is_enemy))) return false;
            if (!players.empty()) plan.set(is_enemy ? "targetRef" : "allyRef", (*players.front())["id"]);
        }
    }
    return true;
}

void add_side(Json& plan, const Json& usual, const Said& said) {
    if (plan.contains("side")) return;
    const bool is_own = said.one_of("we");
    if (is_own != said.one_of("they"))
        plan.set("side", is_own ? "ally" : "enemy");
    else if (usual.is_text())
        plan.set("side", usual);
}

Json plain_question(const Said& said, std::string_view words, const Json& facts) {
    const auto is_said = [&](const Json& list) { return said.one_of(text_of(list)); };
    for (const Json& question : plain_questions()["questions"].items()) {
        if (!std::ranges::all_of(question["says"].items(), is_said) ||
            std::ranges::any_of(question["not"].items(), is_said))
            continue;
        Json plan = question["plan"];
        if (!add_named(plan, question["with"], said, words, facts)) continue;
        add_side(plan, question["side"], said);
        return plan;
    }
    return {};
}

// "Has she Flash or Ignite?" wants to hear both.
bool names_two_spells(const QuestionWords& said) {
    constexpr Phrase spells[][3] = {
        {" FLASH ", "闪现", "闪"},       {" IGNITE ", "点燃", "引燃"},  {" TP ", " TELEPORT ", "传送"},
        {" HEAL ", "治疗", "治疗术"},    {" EXHAUST ", "虚弱", "虚弱"}, {" CLEANSE ", "净化", "净化"},
        {" BARRIER ", "屏障", "护盾术"}, {" GHOST ", "疾跑", "疾步"},   {" SMITE ", "惩戒", "惩戒"}};
    constexpr Phrase joining[] = {" OR ", " AND ", "还是", "或", "和"};
    return said.say(joining) && std::ranges::count_if(spells, [&](Phrases names) { return said.say(names); }) > 1;
}

// How many go for a great monster, where he says so; 0 where he doesn't
std::size_t party_said(const QuestionWords& said, std::string_view words, const Json& facts) {
    constexpr Phrase alone[] = {" BY MYSELF ", " ON MY OWN ", "我一个人", "我自己打"},
                     two[] = {" TWO OF US ", " 2 OF US ", " US TWO ", "我俩", "咱俩", "我们俩"},
                     // of whomever he speaks: "two of them are dead"
        perhaps_alone[] = {" SOLO ", " ALONE ", "单吃", "单刷"},
                     perhaps_two[] = {" 2 MAN ", " TWO MAN ", " DUO ", "两个人", "2个人"},
                     with_me[] = {" ME AND ", " AND ME ", " AND I ", "我和", "我跟"};
    if (said.say(with_me)) {
        const auto mates = std::ranges::count_if(players_named(words, facts),
                                                 [](const Json* player) { return (*player)["side"] == Json("ally"); });
        return mates > 0 ? static_cast<std::size_t>(mates) + 1 : 0;
    }
    const bool is_about_him = !said.say(the_enemies);
    return said.say(two) || (is_about_him && said.say(perhaps_two))       ? 2
           : said.say(alone) || (is_about_him && said.say(perhaps_alone)) ? 1
                                                                          : 0;
}

// More of what he asks, where it was understood what that is
void add_details(Json& plan, const Said& said, std::string_view words, const Json& facts) {
    constexpr Phrase stands[] = {" STILL ", " HAVE ", " UP ", " DOWN ", " GONE ", " FALLEN ",
                                 "还在",    "在吗",   "没了", "掉了",   "破了",   "在不在"};
    constexpr Phrase better_items[] = {" BETTER ITEMS ", " MORE ITEMS ", "装备更好", "装备好", "装备领先"};
    constexpr Phrase none[] = {" NO ", " WITHOUT ", " LACK ", " LACKS ", "没"};
    const Json& known = plan;
    const std::string about(text_of(known["about"]));
    if (about == "approach" && !known["wish"].is_text()) {
        if (said.one_of("ganks") && said.one_of("avoids"))  // or he ganks himself
            plan.set("wish", "ganks");
        else if (said.one_of("we"))
            plan.set("wish", "team");
    }
    if (about == "farm" && said.one_of("should"))
        plan.set("wish", "goal");
    else if (about == "farm" && !known["targetRef"].is_text() && said.one_of("good or bad") && !said.one_of("than"))
        plan.set("wish", "good");
    if (const auto creeps = creeps_said(said.words); creeps && known["wish"] == Json("good"))
        plan.set("creeps", *creeps);
    // "Top died again, how often is that?"
    if (const auto lane = lane_role_codes(lane_named(said.words));
        about == "kill_score" && !lane.empty() && said.measure() == "deaths" && !said.one_of("i") &&
        !said.one_of("they") && players_named(words, facts).empty())
        if (const Json* mate = friend_in_role(Json(lane.front()), facts)) {
            plan.set("allyRef", (*mate)["id"]);
            plan.erase("targetRef");
        }
    // "Is Corki AP or AD?", asked by Corki
    if (about == "damage_kind" && !known["allyRef"].is_text() && !known["targetRef"].is_text() &&
        !known["wish"].is_text() && !said.one_of("they") && !said.one_of("we") &&
        (said.one_of("am i") || said.one_of("own damage") || names_himself(words, facts)))
        plan.set("allyRef", own_id(facts));
    // "Do I outscale Nilah?"
    if (about == "scaling" && !known["allyRef"].is_text() && said.one_of("me") && !said.one_of("we"))
        plan.set("allyRef", own_id(facts));
    if (about == "towers" && known["lane"].is_text() && !known["tier"].is_text() && said.words.say(stands))
        plan.set("wish", "stands");
    if (about == "items" && known["targetRef"].is_text() && said.words.say(better_items))
        plan.set("about", "comparison");
    const bool is_of_team = one_of(about, {"trait", "damage_kind", "items", "spells"});
    if (is_of_team && !known["side"].is_text()) add_side(plan, Json(), said);
    if (known["trait"] == Json("mobile") && said.words.say(none)) plan.set("wish", "without");
}

}

Json plan_with_number(std::string_view words, Json plan, const Json& facts) {
    const Said said(words);
    const Json& known = plan;
    const std::string family(text_of(known["family"]));
    if (family == "objective_fight")
        if (const std::size_t party = party_said(said.words, words, facts); party > 0) plan.set("party", party);
    if (one_of(family, {"flash_state", "scoreboard"}) && names_two_spells(said.words)) {
        plan.set("family", "scoreboard");
        plan.set("about", "spells");
        plan.erase("spell");
        plan.erase("isDoubtful");
        return plan;
    }
    if (family == "objective_timer" && said.one_of("is it needed")) plan.set("wish", "needed");
    // "Rumble is fed, do I need magic resist?"
    if (known["about"] == Json("resistance"))
        if (const auto players = players_named(words, facts);
            players.size() == 1 && (*players.front())["side"] == Json("enemy"))
            plan.set("targetRef", (*players.front())["id"]);
    const bool is_duel = family == "fight_assessment" && !known["about"].is_text();
    if (is_duel && said.one_of("late") && !said.one_of("at once")) {
        return Json::object({{"family", "scoreboard"},
                             {"about", "scaling"},
                             {"targetRef", known["targetRef"]},
                             {"allyRef", own_id(facts)}});
    }
    if (known["about"] == Json("scaling") && said.one_of("early") && !said.one_of("late"))
        plan.set("about", known.contains("targetRef") || known.contains("allyRef") ? "spike" : "lead");
    // "Who wins if it goes to 40 minutes?" is about nobody.
    if (known["about"] == Json("scaling") && !said.one_of("me") && !said.one_of("him") &&
        players_named(words, facts, true).empty())
        plan.erase("targetRef");
    const bool is_open =
        one_of(family, {"scoreboard", "not_question", "team_plan", "flash_state"}) ||
        known["isDoubtful"] == Json(true) || (is_duel && said.one_of("why")) ||
        (family == "participation_brief" && said.one_of("does badly") && said.one_of("follows")) ||
        (one_of(family, {"participation_brief", "whereabouts", "gank_risk"}) && friend_who_comes(words, facts));
    const bool chooses_one = one_of(known["wish"], {"kill", "protect"}) && !said.one_of("they choose") &&
                             !said.one_of("no ultimate");  // "whom do I kill, who has the most gold?"
    if (!is_open || chooses_one || known.contains("voiceLine")) return plan;
    Json plain = plain_question(said, words, facts);
    if (plain.is_null()) plain = std::move(plan);
    add_details(plain, said, words, facts);
    return plain;
}

}
