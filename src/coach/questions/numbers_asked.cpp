#include "coach/questions/numbers_asked.hpp"
#include <algorithm>
#include <array>
#include <map>
#include <stdexcept>
#include <vector>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/sentences/question_sentence.hpp"
#include "coach/questions/combos/combo_phrases.hpp"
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
const Json& advice_questions() {
    static const Json document = json_resource("game/advice_questions.json");
    return document;
}
const Json& map_questions() {
    static const Json document = json_resource("game/map_questions.json");
    return document;
}

// "咱们 AD 太多" for "我们AD太多": letters and digits with blanks around them are told from those of a longer word, and
// "we" doesn't begin with the sign for "I". What means the same is the same word.
std::string letters_apart(std::string_view said) {
    const std::string text = replace_all(replace_all(std::string(trim(said)), "我们", "咱们"), "啥时候", "什么时候");
    std::string spaced = " ";
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto is_letter = [&](std::size_t at) {
            const auto character = static_cast<unsigned char>(text[at]);
            return is_ascii_letter(character) || is_ascii_digit(character);
        };
        if (i > 0 && is_letter(i) != is_letter(i - 1) && text[i] != ' ' && text[i - 1] != ' ') spaced += ' ';
        spaced += text[i];
    }
    spaced += ' ';
    for (const Phrase ultimate : phrases::ultimate)
        spaced = replace_all(std::move(spaced), fmt::format(" {} ", ultimate), " R ");
    return spaced;
}

// English words count as whole ones.
using PhraseLists = std::map<std::string, std::vector<std::string>, std::less<>>;
PhraseLists read_phrases(const Json& lists) {
    PhraseLists read;
    for (const auto& [name, phrases] : lists.members())
        for (const Json& phrase : phrases.items()) {
            const std::string apart = letters_apart(QuestionWords(text_of(phrase)).all);
            read[name].push_back(is_ascii(apart) ? apart : std::string(trim(apart)));
        }
    return read;
}

// Of all documents, whose questions use each other's lists. One name for two lists, or for none, is a slip in them that
// would change what other questions mean.
const PhraseLists& phrase_lists() {
    static const PhraseLists all = [] {
        const std::array documents{&plain_questions(), &advice_questions(), &map_questions()};
        PhraseLists lists;
        for (const Json* document : documents)
            for (auto& [name, phrases] : read_phrases((*document)["words"]))
                if (!lists.emplace(name, std::move(phrases)).second)
                    throw std::logic_error("two lists of phrases named " + name);
        for (const Json* document : documents)
            for (const Json& question : (*document)["questions"].items())
                for (const char* key : {"says", "not"})
                    for (const Json& list : question[key].items())
                        if (!lists.contains(text_of(list)))
                            throw std::logic_error("no list of phrases named " + std::string(text_of(list)));
        return lists;
    }();
    return all;
}

bool contains_any(std::string_view text, const std::vector<std::string>& phrases) {
    return std::ranges::any_of(phrases, [&](const std::string& phrase) { return text.contains(phrase); });
}

// What he says of the document's words
class Said {
public:
    Said(std::string_view question, const Json& facts)
        : words(sentences::without_champions(question, facts)), spaced_(letters_apart(words.all)) {}

    bool one_of(std::string_view list) const {
        const auto found = phrase_lists().find(list);
        if (found == phrase_lists().end()) throw std::logic_error("no list of phrases named " + std::string(list));
        return contains_any(spaced_, found->second);
    }
    // What he names of a kind, as a "measure": the one with the longest of its phrases; empty for nothing
    std::string_view named(std::string_view kind) const {
        static const auto kinds = [] {
            std::map<std::string, PhraseLists, std::less<>> read;
            for (const auto& [name, lists] : plain_questions()["named"].members()) read[name] = read_phrases(lists);
            return read;
        }();
        std::string_view longest, found;
        for (const auto& [name, phrases] : kinds.at(std::string(kind)))
            for (const std::string& phrase : phrases)
                if (phrase.size() > longest.size() && spaced_.contains(phrase)) {
                    longest = phrase;
                    found = name;
                }
        return found;
    }

    const QuestionWords words;

private:
    const std::string spaced_;
};

// "Our jungler", and not "jungler" or "our mid", which may be the lane
bool says_whose(const sentences::Word& word) {
    return word.as("role") && !word.as("unsided") && !word.as("lane") && !word.as("short_lane") &&
           !word.text.ends_with("ap");
}

// All but himself whom he names by their champions, or by their roles; with `by_role` also where he leaves open whose
// they are
std::vector<const Json*> players_named(std::string_view words, const Json& facts, bool by_role = false) {
    const std::string text = sentences::without_choices(words);
    std::vector<const Json*> named;
    for (const auto& word : sentences::read_question(text, facts))
        if (const Json* player =
                by_role || word.as("champion") || says_whose(word) ? sentences::player_called(word, facts) : nullptr;
            player && (*player)["self"] != Json(true))
            named.push_back(player);
    return named;
}

const Json* find_player(const Json& facts, auto is_him) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find_if(players, is_him);
    return found == players.end() ? nullptr : &*found;
}
const Json* himself(const Json& facts) {
    return find_player(facts, [](const Json& player) { return player["self"] == Json(true); });
}
Json own_id(const Json& facts) {
    const Json* own = himself(facts);
    return own ? (*own)["id"] : Json();
}

// But for himself
const Json* player_in_role(const Json& role, std::string_view side, const Json& facts) {
    return find_player(facts, [&](const Json& player) {
        return player["side"] == Json(side) && player["role"] == role && player["self"] != Json(true);
    });
}
// The player's own team has him where nothing else is said: "adc keeps dying".
const Json* friend_in_role(const Json& role, const Json& facts) { return player_in_role(role, "ally", facts); }

const Json* counterpart_of(const Json& player, const Json& facts) {
    return player_in_role(player["role"], player["side"] == Json("enemy") ? "ally" : "enemy", facts);
}

// "Am I", "do they have": phrases with one of these in it
bool has_part(const sentences::Word& word, Words parts) {
    return std::ranges::any_of(split_white_space(ascii_lower(word.text)),
                               [&](std::string_view part) { return tarnivel::one_of(part, parts); });
}

// Those about whom he asks, in the order in which he names them, himself as well: "who is better late, me or Jinx?"
struct PeopleAsked {
    std::vector<const Json*> named;
    bool is_about_team = false, has_things = false;  // "do we have enough CC?", "does Jhin's arrow stun?"
    bool is_against_team = false;                    // "can Malphite engage on us?"
    bool is_asked = false;                           // "does Jhin …?", and not "Jhin hooked me, how come?"
    bool has_own_name = false;                       // he names himself by his champion
    bool has_own_part = false;                       // "out of my stun", and not "can Maokai root me?"
};
PeopleAsked people_asked_about(std::string_view words, const Json& facts) {
    const Words asks{"is", "does", "has", "can", "could", "do", "am", "are", "have"};
    const Words tells{"tell", "let", "give", "for", "帮", "给", "告诉"};  // "tell me whether Jinx has a dash"
    const std::string text = sentences::without_choices(words);
    PeopleAsked people;
    const Json* opponent = nullptr;  // as "he"
    std::string_view before;
    for (const auto& word : sentences::read_question(text, facts)) {
        const Json* player = sentences::player_called(word, facts);
        const bool is_role = player && !word.as("champion");
        const std::string_view rest = trim(std::string_view(word.text.end(), text.data() + text.size()));
        // "More AP or AD?", "strong mid game?"
        if (is_role && (has_part(word, {"ad", "ap"}) || word.text.ends_with("ap") || rest.starts_with("game")))
            player = nullptr;
        if (player && is_role && word.as("unsided"))
            if (const Json* mate = friend_in_role((*player)["role"], facts)) player = mate;
        // "My support" is somebody else, and so is "my team".
        const bool is_himself =
            !player && !has_part(word, {"team"}) && (word.as("self") || has_part(word, {"i", "im", "i'm", "me", "my"}));
        if (is_himself && !tarnivel::one_of(ascii_lower(before), tells) && !has_part(word, tells))
            player = himself(facts);
        people.has_own_part |= is_himself && !has_part(word, {"me"});
        people.has_own_name |= word.as("self") && word.as("champion");
        people.has_things |= has_part(word, {"his", "her", "its"}) || word.text.ends_with("'s") ||
                             (word.as("champion") && (rest.starts_with("'s ") || rest.starts_with("s ")));
        if (!player && !has_part(word, {"it", "its"}) && (word.as("him") || word.as("opponent")))
            player = opponent = find_player(facts, [&](const Json& one) { return one["id"] == facts["laneOpponent"]; });
        const bool is_team =
            !player && (word.as("we") || word.as("side") || has_part(word, {"they", "we", "them", "us"}));
        const bool is_object = !people.named.empty() && (has_part(word, {"them", "us"}) || rest.starts_with("吗"));
        people.is_about_team |= is_team && !is_object;
        people.is_against_team |= is_team && is_object;
        if (player && std::ranges::find(people.named, player) == people.named.end()) people.named.push_back(player);
        people.is_asked |=
            player && (!is_ascii(text) || tarnivel::one_of(ascii_lower(before), asks) || has_part(word, asks));
        before = word.text;
    }
    // "Has she got a dash, Maokai?"
    const bool names_another = std::ranges::any_of(
        people.named, [&](const Json* player) { return player != opponent && player != himself(facts); });
    if (opponent && names_another) std::erase(people.named, opponent);
    return people;
}

// Where he names a single one
std::string_view lane_named(const QuestionWords& said) {
    const auto lanes = lanes_named(said);
    return lanes.size() == 1 ? lanes.front() : std::string_view();
}

std::vector<const Json*> players_of(std::string_view lane, std::string_view side, const Json& facts) {
    std::vector<const Json*> players;
    for (const std::string_view role : lane_role_codes(lane))
        if (const Json* player = player_in_role(Json(role), side, facts)) players.push_back(player);
    return players;
}

// "Their bot lane", "我们下路": who plays there. Nobody where he names somebody by his champion.
std::vector<const Json*> players_of_lane_named(std::string_view words, const Json& facts) {
    const std::string text = sentences::without_choices(words);
    std::vector<const Json*> players;
    for (const auto& word : sentences::read_question(text, facts)) {
        if (word.as("champion")) return {};
        if (const auto* lane = word.as("enemy_lane"))
            players = players_of(lane->value, "enemy", facts);
        else if (const auto* own = word.as("my_lane"))
            players = players_of(own->value, "ally", facts);
    }
    return players;
}

void set_players(Json& plan, const std::vector<const Json*>& players) {
    Json& ids = plan.set("players", Json::array());
    for (const Json* player : players) ids.push((*player)["id"]);
}

// Whether there are any. Who is stronger, and when, can be asked of two; what somebody has is asked of the first, "can
// Rell peel for Corki?", and who asks who has it wants to hear of all.
bool add_people(Json& plan, const Said& said, std::string_view words, const Json& facts) {
    for (const char* key : {"allyRef", "targetRef", "players"}) plan.erase(key);
    const PeopleAsked asked = people_asked_about(words, facts);
    auto people = asked.named;
    const Json& known = plan;
    const Json* own = himself(facts);
    const bool compares = one_of(known["about"], {"scaling", "spike", "comparison"});
    const auto are_opponents = [&] {
        return people.size() == 2 && (*people.front())["side"] != (*people.back())["side"];
    };
    // "May I ask how much armor Darius has?", "I want to invade, does Vi beat Lee early?"
    const bool may_be_himself = said.one_of(compares ? "compares them" : "of mine") && people.size() < 3;
    if (people.size() > 1 && known["about"] != Json("trait") && !may_be_himself)
        std::erase_if(people, [&](const Json* one) { return (one == own) != asked.has_own_name; });
    const bool is_choice = compares && people.size() == 2 && (said.one_of("who") || said.one_of("or"));
    if (const auto lane = compares ? std::vector<const Json*>() : players_of_lane_named(words, facts); !lane.empty()) {
        set_players(plan, lane);
        return true;
    }
    const bool is_about_team = asked.is_about_team || (compares && asked.is_against_team);
    if (!is_choice && (is_about_team || said.one_of("who")) && !(compares && are_opponents())) return false;
    // "They have Volibear and Ezreal late, can we stall?"
    if (compares && people.size() > 1 && !are_opponents() && !said.one_of("compares them")) return false;
    // "Do I wait for Volibear to engage?"
    if (one_of(known["about"], {"trait", "damage_kind"}) && !people.empty() && people.front() == own &&
        !asked.has_own_name && !said.one_of("am i") && !said.one_of("can i") && !said.one_of("own damage"))
        return false;
    if (!compares && people.size() > 1) people.resize(1);
    // "What's my AD?" names no carry.
    if (own && known["figure"] == Json("attack_damage") && said.one_of("i")) people = {own};
    if (people.size() == 1) {
        const Json& player = *people.front();
        plan.set(player["side"] == Json("enemy") ? "targetRef" : "allyRef", player["id"]);
    } else if (!people.empty()) {
        set_players(plan, people);
    }
    return !people.empty();
}

// Whether he asks what somebody has, and not how one's abilities work on another: "can Gangplank get out of my stun?"
bool asks_about_them(const Said& said, std::string_view words, const Json& facts) {
    const PeopleAsked people = people_asked_about(words, facts);
    const bool is_himself = !people.named.empty() && people.named.front() == himself(facts);
    return people.is_asked && !people.has_things &&
           (is_himself ? people.named.size() == 1 && (people.has_own_name || said.one_of("am i"))
                       : !people.named.empty() && people.named.size() < 3 && !people.has_own_part);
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

// The first friend of whom this holds: what stands before him, and how he is called
template <class Test>
const Json* friend_called(std::string_view words, const Json& facts, Test test) {
    const std::string text = sentences::without_choices(words);
    for (const auto& word : sentences::read_question(text, facts)) {
        const Json* player = sentences::player_called(word, facts);
        if (player && (*player)["side"] == Json("ally") && (*player)["self"] != Json(true) &&
            test(fmt::format(" {} ", ascii_lower(trim(std::string_view(text.data(), word.text.begin())))),
                 fmt::format(" {}", ascii_lower(word.text))))
            return player;
    }
    return nullptr;
}
constexpr Phrase own_words[] = {" our ", " my ", "我们", "我家", "咱们", "咱"};

// "Our jungler", "我家打野"
const Json* own_friend(std::string_view words, const Json& facts) {
    return friend_called(words, facts, [](std::string_view before, std::string_view name) {
        return std::ranges::any_of(own_words, [&](Phrase own) {
            return trim(before).ends_with(trim(own)) || trim(name).starts_with(is_ascii(own) ? own.substr(1) : own);
        });
    });
}

// "Wait for our Kayle", "跟着尼菈": who is named right behind one of these
const Json* friend_behind(std::string_view words, const Json& facts, Phrases phrases) {
    return friend_called(words, facts, [&](std::string before, std::string_view) {
        for (const Phrase own : own_words)
            if (before.ends_with(own)) before.resize(before.size() - own.size());
        return std::ranges::any_of(phrases,
                                   [&](Phrase phrase) { return fmt::format(" {}", trim(before)).ends_with(phrase); });
    });
}
constexpr Phrase awaits[] = {" wait for", " waiting for", " wait on", " waiting on", " wait till", " wait until", "等"};
constexpr Phrase accompanies[] = {
    " stay with", " staying with", " stick with", " sticking with", " follow", " peel for", " play around", " sit with",
    "跟",         "跟着",          "陪",          "陪着",           "保",      "守着"};

Json items_named(std::string_view words, const Json& facts) {
    Json items = Json::array();
    const std::string text = sentences::without_choices(words);
    for (const auto& word : sentences::read_question(text, facts))
        if (std::string item = sentences::item_called(word); !item.empty()) items.push(std::move(item));
    return items;
}

// What the question names besides; false where it lacks what has to be there
bool add_named(Json& plan, const Json& wanted, const Said& said, std::string_view words, const Json& facts) {
    for (const Json& each : wanted.items()) {
        const std::string_view kind = text_of(each);
        if (one_of(kind, {"monster?", "any enemy?", "any friend?", "own jungler?"})) {
            Json with_it = plan;
            if (add_named(with_it, Json::array({kind.substr(0, kind.size() - 1)}), said, words, facts))
                plan = std::move(with_it);
        } else if (one_of(kind, {"measure", "figure", "trait", "stage", "item_effect"})) {
            const std::string_view named = said.named(kind);
            if (named.empty()) return false;
            plan.set(std::string(kind), named);
        } else if (kind == "no more words") {  // "Quinn MR?", "大树没魔抗吧"
            constexpr std::size_t most = 3, most_characters = 6;
            const std::string& core = said.words.core;
            if (said.words.is_chinese ? count_characters(core) > most_characters
                                      : split_white_space(core).size() > most)
                return false;
        } else if (kind == "monster") {
            const auto monsters = monsters_named(words, facts);
            if (monsters.size() != 1) return false;
            plan.set("objective", monsters.front());
        } else if (kind == "a dragon") {
            if (monsters_named(words, facts) != std::vector<std::string>{"dragon"}) return false;
        } else if (kind == "nobody") {  // "does our Nilah win late?" is about her, and not about how long to play
            if (!players_named(words, facts).empty()) return false;
        } else if (kind == "friend who comes") {
            const Json* coming = friend_who_comes(words, facts);
            if (!coming) return false;
            plan.set("targetRef", (*coming)["id"]);
            if (const std::string_view lane = lane_named(said.words); !lane.empty()) plan.set("destination", lane);
        } else if (kind == "friend in danger") {  // where he is, and where their jungler
            const auto players = players_named(words, facts, true);
            const Json* jungler = player_in_role(Json("JUNGLE"), "enemy", facts);
            if (players.size() != 1 || (*players.front())["side"] != Json("ally") || !jungler) return false;
            set_players(plan, {jungler, players.front()});
        } else if (kind == "friend") {
            const auto players = players_named(words, facts, true);
            const Json* mate = players.empty() ? nullptr : players.front();
            if (mate && players_named(words, facts).empty() && !said.one_of("they"))
                mate = friend_in_role((*mate)["role"], facts);
            if (!mate || (*mate)["side"] != Json("ally")) return false;
            plan.set("allyRef", (*mate)["id"]);
        } else if (one_of(kind, {"people", "whoever is asked about"})) {
            if (kind == "whoever is asked about" && !asks_about_them(said, words, facts)) return false;
            if (!add_people(plan, said, words, facts)) return false;
        } else if (one_of(kind, {"friend awaited", "friend accompanied", "own friend"})) {
            const Json* mate = kind == "own friend"       ? own_friend(words, facts)
                               : kind == "friend awaited" ? friend_behind(words, facts, awaits)
                                                          : friend_behind(words, facts, accompanies);
            if (!mate) return false;
            plan.set("allyRef", (*mate)["id"]);
        } else if (one_of(kind, {"any friend", "any enemy", "friend by name"})) {  // whomever else he names
            const bool is_friend = kind != "any enemy";
            const auto players = players_named(words, facts, kind != "friend by name");
            const auto found = std::ranges::find_if(
                players, [&](const Json* one) { return (*one)["side"] == Json(is_friend ? "ally" : "enemy"); });
            const Json* player = found == players.end() ? nullptr : *found;
            // "Support keeps roaming"
            if (!player && kind == "any friend" && players.size() == 1 && players_named(words, facts).empty())
                player = friend_in_role((*players.front())["role"], facts);
            if (!player) return false;
            plan.set(is_friend ? "allyRef" : "targetRef", (*player)["id"]);
        } else if (kind == "himself by name") {
            const std::string text = sentences::without_choices(words);
            if (std::ranges::none_of(sentences::read_question(text, facts),
                                     [](const auto& word) { return word.as("champion") && word.as("self"); }))
                return false;
        } else if (kind == "enemies?") {
            Json ids = Json::array();
            for (const Json* player : players_named(words, facts))
                if ((*player)["side"] == Json("enemy")) ids.push((*player)["id"]);
            if (ids.size() > 1) plan.set("players", std::move(ids));
        } else if (one_of(kind, {"friends?", "two friends"})) {  // between whom he chooses, himself among them
            Json ids = Json::array();
            for (const Json* player : players_named(words, facts, true))
                if ((*player)["side"] == Json("ally")) ids.push((*player)["id"]);
            if (ids.size() == 1 && kind == "friends?" && said.one_of("me")) ids.push(own_id(facts));
            if (ids.size() < 2 && kind == "two friends") return false;
            if (ids.size() > 1) plan.set("players", std::move(ids));
        } else if (kind == "item") {
            const Json items = items_named(words, facts);
            if (items.empty()) return false;
            plan.set("item", items[0]);
        } else if (kind == "level?") {
            if (const auto level = level_said(said.words)) plan.set("level", *level);
        } else if (kind == "own jungler") {
            const Json* jungler = friend_in_role("JUNGLE", facts);
            if (!jungler) return false;
            plan.set("allyRef", (*jungler)["id"]);
        } else if (kind == "enemy jungler") {
            const Json* jungler = find_player(facts, [](const Json& player) {
                return player["side"] == Json("enemy") && player["role"] == Json("JUNGLE");
            });
            if (!jungler) return false;
            plan.set("targetRef", (*jungler)["id"]);
            plan.set("assassinTargetExplicit", true);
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
    const bool is_at_us = said.one_of("at us"), is_own = said.one_of("we") && !is_at_us;  // "who can engage on us?"
    if (is_own != (said.one_of("they") || is_at_us))
        plan.set("side", is_own ? "ally" : "enemy");
    else if (usual.is_text())
        plan.set("side", usual);
}

// The first of these questions of which he says all that it takes. Some take the place of certain others alone,
// "not_question" or "scoreboard health", whether or not these are open to it. "Anything" that is open has no purchases,
// and the time of a great monster besides.
Json question_among(const Json& questions, const Said& said, std::string_view words, const Json& facts,
                    const Json& known, bool is_open) {
    const std::string_view family = text_of(known["family"]);
    const std::string whole = fmt::format("{} {}", family, text_of(known["about"]));
    const auto is_said = [&](const Json& list) { return said.one_of(text_of(list)); };
    for (const Json& question : questions.items()) {
        const auto families = question["instead_of"].items();
        const bool is_any = (is_open && family != "next_item") || family == "objective_timer";
        const bool fits = families.empty() ? is_open : std::ranges::any_of(families, [&](const Json& one) {
            return text_of(one) == family || text_of(one) == whole || (one == Json("anything") && is_any);
        });
        if (!fits || !std::ranges::all_of(question["says"].items(), is_said) ||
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

// "Is Corki strong mid game?", "who's better early, Caitlyn or Ezreal?"
void add_stage(Json& plan, const Said& said, std::string_view words, const Json& facts) {
    const bool says_both = said.one_of("early") && said.one_of("late");  // "is Lillia an early or a late champion?"
    const std::string_view stage = says_both ? "" : said.named("stage");
    const Json& about = std::as_const(plan)["about"];
    if (about == Json("comparison") && stage.empty()) return;
    const bool has_people = add_people(plan, said, words, facts);
    plan.erase("isAboutOtherTime");
    if (!stage.empty()) plan.set("stage", stage);
    if (!has_people && stage == "early")
        plan.set("about", "lead");
    else if (about == Json("scaling") && stage.empty() && has_people && said.one_of("any use"))
        plan.set("about", "comparison");  // "is Veigar useless?" is about now
    else if (says_both && has_people && !plan.contains("players"))
        plan.set("about", "spike");
    else if (about == Json("comparison") || (about == Json("spike") && !stage.empty() && !said.one_of("spike")))
        plan.set("about", "scaling");
}

// "Can Maokai's saplings check Baron?" is neither about Maokai nor about Baron: who names an ability, its traps or pets
// mostly asks how they work. Not so where he wants to know whether it's ready or kills, or what to do about it.
bool asks_how_it_works(const Json& plan, const Said& said) {
    const bool is_of_abilities =
        one_of(plan["family"], {"combat_budget", "mana_budget", "flash_state", "fight_assessment"}) ||
        one_of(plan["about"], {"cooldown", "spells", "level", "trait", "dragons", "next_dragon", "plates"});
    return plan["mayBeLesson"] == Json(true) && !is_of_abilities && said.one_of("thing of an ability") &&
           !said.one_of("wants advice");
}

// More of what he asks, where it was understood what that is; a plain question has whom it is about already.
void add_details(Json& plan, const Said& said, std::string_view words, const Json& facts, bool is_plain) {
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
    if (about == "kill_score" && said.named("measure") == "deaths" && !add_people(plan, said, words, facts))
        if (const auto lane = lane_role_codes(lane_named(said.words)); !lane.empty() && !said.one_of("they"))
            if (const Json* mate = friend_in_role(Json(lane.front()), facts)) plan.set("allyRef", (*mate)["id"]);
    // "Is Vayne winning her lane?" is about hers.
    if (const auto players = about == "lanes" ? players_named(words, facts) : std::vector<const Json*>();
        !players.empty())
        plan.set("targetRef", (*players.front())["id"]);
    const bool asks_for_tank = about == "strongest" && known["wish"] == Json("tank");
    if (!is_plain && (one_of(about, {"trait", "damage_kind"}) || asks_for_tank) &&
        !one_of(known["wish"], {"enough", "without"}) && add_people(plan, said, words, facts) && asks_for_tank) {
        plan.set("about", "trait");
        plan.set("trait", "tank");
    }
    if (one_of(about, {"scaling", "spike", "comparison"})) add_stage(plan, said, words, facts);
    if (about == "level" && known["wish"] != Json("all") && said.one_of("until"))
        if (const auto level = level_said(said.words)) {
            plan.set("wish", "until");
            plan.set("level", *level);
            const bool is_his = !players_named(words, facts).empty() || said.one_of("him");
            for (const char* key : {"allyRef", "targetRef"}) plan.erase(key);
            if (Json of_named = plan; is_his && add_people(of_named, said, words, facts)) plan = std::move(of_named);
        }
    // "Is their jungler better than ours?"
    if (about == "comparison" && known["about"] == Json("comparison")) {
        const auto people = people_asked_about(words, facts).named;
        const Json* first = people.empty() ? nullptr : people.front();
        const Json* second = people.size() == 2                       ? people.back()
                             : first && said.one_of("ours or theirs") ? counterpart_of(*first, facts)
                                                                      : nullptr;
        if (second && (*first)["side"] != (*second)["side"])
            for (const Json* player : {first, second})
                plan.set((*player)["side"] == Json("enemy") ? "targetRef" : "allyRef", (*player)["id"]);
    }
    // "Can Veigar one-shot Ezreal?"
    if (about == "comparison" && known["targetRef"].is_text() && known["allyRef"].is_text() &&
        known["allyRef"] != own_id(facts) && said.one_of("combo"))
        plan.set("wish", "combo");
    // "How much gold do they have?"
    if (about == "gold" && !known["targetRef"].is_text() && said.one_of("they")) {
        plan.set("about", "lead");
        plan.set("wish", "gold");
    }
    if (about == "towers" && known["lane"].is_text() && !known["tier"].is_text() && said.words.say(stands))
        plan.set("wish", "stands");
    if (about == "items" && known["targetRef"].is_text() && said.words.say(better_items))
        plan.set("about", "comparison");
    const bool is_of_team = one_of(about, {"trait", "damage_kind", "items", "spells"});
    if (about == "trait" && said.one_of("at us")) plan.erase("side");
    if (is_of_team && !known["side"].is_text()) add_side(plan, Json(), said);
    if (known["trait"] == Json("mobile") && said.words.say(none)) plan.set("wish", "without");
}

}

Json plan_with_number(std::string_view words, Json plan, const Json& facts) {
    const Said said(words, facts);
    if (asks_how_it_works(plan, said)) plan = Json::object({{"family", "not_question"}});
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
    // "Can Jhin afford Infinity Edge?": what others haven't spent yet nobody sees.
    if (known["about"] == Json("price") && known["wish"] != Json("price") && !said.one_of("i") &&
        !said.one_of("against one") && !players_named(words, facts).empty())
        return Json::object({{"family", "scoreboard"},
                             {"about", "figure"},
                             {"figure", "gold"},
                             {"targetRef", (*players_named(words, facts).front())["id"]}});
    // What is known of friends' Flash is who took it.
    if (family == "flash_state" && said.one_of("who") && said.one_of("we") && !said.one_of("they"))
        return Json::object({{"family", "scoreboard"}, {"about", "spells"}, {"spell", "flash"}, {"side", "ally"}});
    // "Do they have Flash bot?", "where did their bot lane go?"
    const bool is_of_spells = family == "flash_state" || known["about"] == Json("spells");
    if (is_of_spells || family == "whereabouts" ||
        one_of(known["about"], {"items", "farm", "kill_score", "level", "missing"})) {
        auto lane = players_of_lane_named(words, facts);
        // "Who is diving our bot lane?" asks for no friend.
        const bool asks_for_place = family == "whereabouts" || known["about"] == Json("missing");
        if (asks_for_place && !lane.empty() && (*lane.front())["side"] == Json("ally")) lane.clear();
        if (lane.empty() && is_of_spells && players_named(words, facts).empty())
            lane = players_of(lane_named(said.words), said.one_of("we") ? "ally" : "enemy", facts);
        if (known["about"] == Json("missing") && !lane.empty()) plan = Json::object({{"family", "whereabouts"}});
        if (!lane.empty()) {
            for (const char* key : {"targetRef", "allyRef"}) plan.erase(key);
            set_players(plan, lane);
            return plan;
        }
    }
    if (family == "objective_timer" && said.one_of("is it needed")) plan.set("wish", "needed");
    const bool is_duel = family == "fight_assessment" && !known["about"].is_text();
    if (is_duel && said.one_of("late") && !said.one_of("at once")) {
        return Json::object({{"family", "scoreboard"},
                             {"about", "scaling"},
                             {"targetRef", known["targetRef"]},
                             {"allyRef", own_id(facts)}});
    }
    const bool is_open =
        one_of(family, {"scoreboard", "not_question", "team_plan", "flash_state"}) ||
        known["isDoubtful"] == Json(true) || (is_duel && said.one_of("why")) ||
        (family == "participation_brief" && said.one_of("does badly") && said.one_of("follows")) ||
        (one_of(family, {"participation_brief", "whereabouts", "gank_risk"}) && friend_who_comes(words, facts));
    const bool chooses_one = one_of(known["wish"], {"kill", "protect"}) && !said.one_of("they choose") &&
                             !said.one_of("no ultimate") &&
                             !said.one_of("asks of a team");  // "whom do I kill, who has the most gold?"
    if (chooses_one || known.contains("voiceLine")) return plan;
    Json plain = question_among(plain_questions()["questions"], said, words, facts, known, is_open);
    const bool is_plain = !plain.is_null();
    if (!is_plain && !is_open) return plan;
    if (!is_plain) plain = std::move(plan);
    add_details(plain, said, words, facts, is_plain);
    return plain;
}

namespace {

std::optional<int> count_to_buy(const Json& item, std::string_view words, const Json& facts) {
    const std::string text = sentences::without_choices(words);
    for (const auto& word : sentences::read_question(text, facts))
        if (item.is_text() && sentences::item_called(word) == text_of(item)) return count_said(text, word.text);
    return {};
}

// How many, between which two, and whether against one kind of damage alone
Json with_things_to_buy(Json plan, const Said& said, std::string_view words, const Json& facts) {
    if (const auto count = count_to_buy(std::as_const(plan)["item"], words, facts);
        count && std::as_const(plan)["about"] == Json("price"))
        plan.set("count", *count);
    const bool is_magic = said.one_of("magic resist"), is_physical = said.one_of("armor");
    if (is_magic != is_physical) plan.set("resists", is_magic ? "magic" : "physical");
    if (said.one_of("buys first") && !std::as_const(plan)["about"].is_text()) plan.set("wish", "first");
    if (Json items = items_named(words, facts); items.size() > 1) plan.set("items", std::move(items));
    // "Rumble is fed, do I need magic resist?"
    if (const auto players = players_named(words, facts);
        players.size() == 1 && (*players.front())["side"] == Json("enemy"))
        plan.set("targetRef", (*players.front())["id"]);
    return plan;
}

}

Json plan_with_advice(std::string_view words, Json plan, const Json& facts) {
    const Json& known = plan;
    if (known.contains("voiceLine")) return plan;
    const auto options = known["options"].items();  // "grubs or dragon?" has them
    const auto is_monster = [](const Json& option) { return option["family"] == Json("objective_fight"); };
    if (!options.empty() && std::ranges::all_of(options, is_monster)) return plan;
    // What can be told in numbers, and what somebody does, is mostly no advice.
    const std::string family(text_of(known["family"]));
    const bool is_open =
        !one_of(family, {"objective_timer", "flash_state", "mana_budget", "combat_budget", "whereabouts"});
    const Said said(words, facts);
    if (known["family"] == Json("objective_fight") && said.one_of("gives away")) plan.set("wish", "give");
    Json advice = question_among(map_questions()["questions"], said, words, facts, known, is_open);
    if (advice.is_null()) advice = question_among(advice_questions()["questions"], said, words, facts, known, is_open);
    // "How do we win this fight at drake?"
    if (const auto monsters = monsters_named(words, facts);
        advice.is_null() && known["about"] == Json("win") && monsters.size() == 1)
        plan.set("objective", monsters.front());
    if (const Json& bought = advice.is_null() ? known : advice; bought["family"] == Json("next_item"))
        return with_things_to_buy(advice.is_null() ? std::move(plan) : std::move(advice), said, words, facts);
    return advice.is_null() ? plan : advice;
}

}
