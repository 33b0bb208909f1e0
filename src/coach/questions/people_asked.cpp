/*
 * Finds out whom a question is about by matching the words of a parsed sentence with the players
 * in the facts. people_asked_about walks the sentence once and collects players and flags;
 * add_people turns these into allyRef, targetRef or players of a plan, and asks_about_them into a
 * yes or no. Smaller lookups serve single patterns, such as a friend awaited or an enemy's
 * ability. Players are handed round as pointers into the facts and compared by address, so the
 * facts must outlive the results and stay unchanged meanwhile. Null or an empty list stands for
 * nobody.
 */
#include "coach/questions/people_asked.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/sentences/question_sentence.hpp"

namespace tarnivel::coach {

namespace {

using Phrase = std::string_view;

// "Our jungler", and not "jungler" or "our mid", which may be the lane
bool says_whose(const sentences::Word& word) {
    // A role given as "ap" is left out as well, since those letters may mean the kind of damage.
    return word.as("role") && !word.as("unsided") && !word.as("lane") && !word.as("short_lane") &&
           !ascii_lower(word.text).ends_with("ap");
}

// "吗？", "不": nothing more is said
bool are_particles(std::string_view text) {
    // True for an empty text, too, which is the usual case of a word at the very end of the
    // question.
    constexpr std::u32string_view particles = U"吗么嘛不没呢吧啊呀了的哦？?！!。.，,~ ";
    return std::ranges::all_of(characters(text), [&](char32_t c) { return particles.contains(c); });
}

const Json* find_player(const Json& facts, auto is_him) {
    const auto players = facts["players"].items();
    const auto found = std::ranges::find_if(players, is_him);
    return found == players.end() ? nullptr : &*found;
}

// "Am I", "do they have": phrases with one of these in it
bool has_part(const sentences::Word& word, Words parts) {
    // Compares whole words between blanks, so "it" isn't found in "with".
    return std::ranges::any_of(split_white_space(ascii_lower(word.text)),
                               [&](std::string_view part) { return tarnivel::one_of(part, parts); });
}

// The first friend of whom this holds: what stands before him, and how he is called
template <class Test>
const Json* friend_called(const Said& said, Test test) {
    // The test gets lowered texts with blanks added: one on both sides of what stands before, one
    // in front of the name. Phrases that begin with a blank therefore match at the start of a
    // sentence, too. The player himself is passed over, though he is on the allies' side.
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        if (player && (*player)["side"] == Json("ally") && (*player)["self"] != Json(true) &&
            test(fmt::format(" {} ", ascii_lower(trim(said.before(word)))), fmt::format(" {}", ascii_lower(word.text))))
            return player;
    }
    return nullptr;
}
constexpr Phrase own_words[] = {" our ", " my ", "我们", "我家", "咱们", "咱"};

// "Wait for our Kayle", "跟着尼菈": who is named right behind one of these
const Json* friend_behind(const Said& said, Phrases phrases) {
    // The text comes by value because it is cut. For "wait for our Kayle" it is " wait for our ",
    // loses " our " and ends with " wait for". The blank put back in front lets a phrase match
    // that opens the sentence, while its own leading blank keeps it from matching the tail of a
    // longer word.
    return friend_called(said, [&](std::string before, std::string_view) {
        for (const Phrase own : own_words)
            if (before.ends_with(own)) before.resize(before.size() - own.size());
        return std::ranges::any_of(phrases,
                                   [&](Phrase phrase) { return fmt::format(" {}", trim(before)).ends_with(phrase); });
    });
}

}

// Keeps the order of the sentence, and a player named twice is listed twice. A champion's name
// counts in either mode; a role needs NamedBy::role or words that say whose it is.
std::vector<const Json*> players_named(const Said& said, NamedBy by) {
    const auto is_name = [&](const sentences::Word& word) {
        return word.as("champion") || by == NamedBy::role || says_whose(word);
    };
    std::vector<const Json*> named;
    for (const auto& word : said.sentence)
        if (const Json* player = is_name(word) ? sentences::player_called(word, said.facts) : nullptr;
            player && (*player)["self"] != Json(true))
            named.push_back(player);
    return named;
}

const Json* himself(const Json& facts) {
    return find_player(facts, [](const Json& player) { return player["self"] == Json(true); });
}
// Null when no player in the facts is marked as himself.
Json own_id(const Json& facts) {
    const Json* own = himself(facts);
    return own ? (*own)["id"] : Json();
}

// Leaves out the player himself, so asking for an ally in his own role finds nobody.
const Json* player_in_role(const Json& role, std::string_view side, const Json& facts) {
    return find_player(facts, [&](const Json& player) {
        return player["side"] == Json(side) && player["role"] == role && player["self"] != Json(true);
    });
}
const Json* friend_in_role(const Json& role, const Json& facts) { return player_in_role(role, "ally", facts); }

// For an enemy in the player's own role this is null and not the player, as player_in_role passes
// him over.
const Json* counterpart_of(const Json& player, const Json& facts) {
    return player_in_role(player["role"], player["side"] == Json("enemy") ? "ally" : "enemy", facts);
}

// The order within the loop matters: a word is first tried as a named player, then as himself,
// then as "he", and as a team if it is none of these. A later step acts only while the earlier
// ones have found no player.
PeopleAsked people_asked_about(const Said& said) {
    const Words asks{"is", "does", "has", "can", "could", "do", "am", "are", "have"};
    const Words tells{"tell", "let", "give", "for", "帮", "给", "告诉"};  // "tell me whether Jinx has a dash"
    PeopleAsked people;
    const Json* opponent = nullptr;  // as "he"
    std::string_view before;
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        const bool is_role = player && !word.as("champion");
        // The skip also leaves before unchanged, so the next word is judged by the one ahead of
        // this role.
        if (sentences::is_role_of_another(word, said.sentence, said.facts)) continue;
        const std::string_view rest = trim(said.behind(word));
        // "More AP or AD?", "strong mid game?"
        if (is_role &&
            (has_part(word, {"ad", "ap"}) || ascii_lower(word.text).ends_with("ap") || rest.starts_with("game")))
            player = nullptr;
        // A role without a side means the friend in it if there is one; otherwise the player first
        // found stays.
        if (player && is_role && word.as("unsided"))
            if (const Json* mate = friend_in_role((*player)["role"], said.facts)) player = mate;
        // "My support" is somebody else, and so is "my team".
        const bool is_himself =
            !player && !has_part(word, {"team"}) && (word.as("self") || has_part(word, {"i", "im", "i'm", "me", "my"}));
        // In "tell me" or "for me" he is the one spoken to and not the one asked about, so he
        // isn't added.
        if (is_himself && !tarnivel::one_of(ascii_lower(before), tells) && !has_part(word, tells))
            player = himself(said.facts);
        people.has_own_part |= is_himself && !has_part(word, {"me"});
        people.has_own_name |= word.as("self") && word.as("champion");
        people.has_things |= has_part(word, {"his", "her", "its"}) || word.text.ends_with("'s") ||
                             (word.as("champion") && (rest.starts_with("'s ") || rest.starts_with("s ")));
        // "He" is taken for the lane opponent. He is remembered apart, because a name later in the
        // sentence may show that somebody else was meant.
        if (!player && !has_part(word, {"it", "its"}) && (word.as("him") || word.as("opponent")))
            player = opponent =
                find_player(said.facts, [&](const Json& one) { return one["id"] == said.facts["laneOpponent"]; });
        const bool is_team =
            !player && (word.as("we") || word.as("side") || has_part(word, {"they", "we", "them", "us"}));
        // "泰坦能不能控住我们"
        const bool is_object =
            !people.named.empty() && (has_part(word, {"them", "us"}) || (!is_ascii(said.text) && are_particles(rest)));
        people.is_about_team |= is_team && !is_object;
        people.is_against_team |= is_team && is_object;
        // The same player by name and by role is kept once.
        if (player && std::ranges::find(people.named, player) == people.named.end()) people.named.push_back(player);
        // In a question with other than ASCII letters any player found counts as asked about. In
        // English a verb such as "is" or "does" must be the word just before or part of the phrase
        // itself.
        people.is_asked |=
            player && (!is_ascii(said.text) || tarnivel::one_of(ascii_lower(before), asks) || has_part(word, asks));
        before = word.text;
    }
    // "Has she got a dash, Maokai?"
    const bool names_another = std::ranges::any_of(
        people.named, [&](const Json* player) { return player != opponent && player != himself(said.facts); });
    // In "Has she got a dash, Maokai?" the "she" brought in the lane opponent, who now gives way
    // to Maokai. If Maokai is the lane opponent, both are one pointer and he stays.
    if (opponent && names_another) std::erase(people.named, opponent);
    return people;
}

// Empty for two lanes as well as for none, so a caller needn't choose between them.
std::string_view lane_named(const QuestionWords& said) {
    const auto lanes = lanes_named(said);
    return lanes.size() == 1 ? lanes.front() : std::string_view();
}

// A lane may have several roles; those without a player in the facts are left out.
std::vector<const Json*> players_of(std::string_view lane, std::string_view side, const Json& facts) {
    std::vector<const Json*> players;
    for (const std::string_view role : lane_role_codes(lane))
        if (const Json* player = player_in_role(Json(role), side, facts)) players.push_back(player);
    return players;
}

// A champion anywhere in the sentence empties the result, even behind a lane, as the name is more
// exact. Of several lanes the last one counts.
std::vector<const Json*> players_of_lane_named(const Said& said) {
    std::vector<const Json*> players;
    for (const auto& word : said.sentence) {
        if (word.as("champion")) return {};
        if (const auto* lane = word.as("enemy_lane"))
            players = players_of(lane->value, "enemy", said.facts);
        else if (const auto* own = word.as("my_lane"))
            players = players_of(own->value, "ally", said.facts);
    }
    return players;
}

// Replaces an earlier list, and stores ids so that the plan doesn't depend on pointers.
void set_players(Json& plan, const std::vector<const Json*>& players) {
    Json& ids = plan.set("players", Json::array());
    for (const Json* player : players) ids.push((*player)["id"]);
}

// Clears old references first, so a plan that gets false back names nobody, even if it did before.
// The checks then narrow the list step by step and rely on that order.
bool add_people(Json& plan, const Said& said) {
    for (const char* key : {"allyRef", "targetRef", "players"}) plan.erase(key);
    const PeopleAsked asked = people_asked_about(said);
    auto people = asked.named;
    const Json& known = plan;
    const Json* own = himself(said.facts);
    const bool compares = one_of(known["about"], {"scaling", "spike", "comparison"});
    const auto are_opponents = [&] {
        return people.size() == 2 && (*people.front())["side"] != (*people.back())["side"];
    };
    // "May I ask how much armor Darius has?", "I want to invade, does Vi beat Lee early?"
    const bool may_be_himself = said.one_of(compares ? "compares them" : "of mine") && people.size() < 3;
    // With two or more people either he or the others go. For himself and Darius, without his own
    // champion's name, he is dropped and Darius stays; with it, he alone stays.
    if (people.size() > 1 && known["about"] != Json("trait") && !may_be_himself)
        std::erase_if(people, [&](const Json* one) { return (one == own) != asked.has_own_name; });
    // "Who scales better, Jinx or Vayne?" has a "who" but names its two candidates, so the return
    // for teams and for "who" below must not catch it.
    const bool is_choice = compares && people.size() == 2 && (said.one_of("who") || said.one_of("or"));
    // A lane named without a champion settles it at once. Comparisons don't take this way.
    if (const auto lane = compares ? std::vector<const Json*>() : players_of_lane_named(said); !lane.empty()) {
        set_players(plan, lane);
        return true;
    }
    const bool is_about_team = asked.is_about_team || (compares && asked.is_against_team);
    // The answer would be about a team or an open "who", so no single player is set, except where
    // two opponents are compared.
    if (!is_choice && (is_about_team || said.one_of("who")) && !(compares && are_opponents())) return false;
    // "They have Volibear and Ezreal late, can we stall?"
    if (compares && people.size() > 1 && !are_opponents() && !said.one_of("compares them")) return false;
    // "Do I wait for Volibear to engage?"
    if (one_of(known["about"], {"trait", "damage_kind"}) && !people.empty() && people.front() == own &&
        !asked.has_own_name && !said.one_of("am i") && !said.one_of("can i") && !said.one_of("own damage"))
        return false;
    // Outside comparisons the first one left is the subject.
    if (!compares && people.size() > 1) people.resize(1);
    // "What's my AD?" names no carry.
    if (own && known["figure"] == Json("attack_damage") && said.one_of("i")) people = {own};
    // One player goes into targetRef or allyRef by his side, several go into players, so the two
    // forms never stand together.
    if (people.size() == 1) {
        const Json& player = *people.front();
        plan.set(player["side"] == Json("enemy") ? "targetRef" : "allyRef", player["id"]);
    } else if (!people.empty()) {
        set_players(plan, people);
    }
    return !people.empty();
}

// For himself he must be the one person named and be meant clearly, by his champion's name or "am
// i". For others up to two are allowed, and no word about himself. Words such as "his" or "'s" ask
// about a thing and rule out both.
bool asks_about_them(const Said& said) {
    const PeopleAsked people = people_asked_about(said);
    const bool is_himself = !people.named.empty() && people.named.front() == himself(said.facts);
    return people.is_asked && !people.has_things &&
           (is_himself ? people.named.size() == 1 && (people.has_own_name || said.one_of("am i"))
                       : !people.named.empty() && people.named.size() < 3 && !people.has_own_part);
}

// Looks at what stands right before and right behind an ally's name and returns the first that
// fits. "Can Viego come" fits by asking and coming, "calling Viego top" by calling and here.
const Json* friend_who_comes(const Said& said) {
    constexpr Phrase asking[] = {"is", "can", "could", "will", "would", "our", "my"};
    constexpr Phrase coming[] = {" come",         " coming",        " help",         " gank",
                                 " get to",       " get here",      " make it",      " reach",
                                 " join us",      " free to come",  " able to come", " able to gank",
                                 " able to help", " able to get",   " able to make", " able to reach",
                                 " able to join", " going to roam", " gonna roam",   " going to be there",
                                 "能来",          "会来",           "能不能来",      "会不会来",
                                 "来不来",        "过来",           "能过来",        "能赶",
                                 "赶得",          "来得及",         "能帮",          "来帮",
                                 "能支援",        "来支援",         "什么时候来",    "来一趟"};
    // "Is it worth calling Viego top?"
    constexpr Phrase calling[] = {"call", "calling", "ask", "asking", "ping", "pinging"};
    constexpr Phrase here[] = {" to gank",  " to come", " to help", " for a gank", " for gank",
                               " for help", " top",     " mid",     " bot",        " over"};
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        if (!player || (*player)["side"] != Json("ally") || (*player)["self"] == Json(true)) continue;
        const std::string before = ascii_lower(trim(said.before(word))), after = ascii_lower(said.behind(word));
        // Takes the verb as a whole word: "is" fits at the end of "where is" but not of "this".
        const auto stands_before = [&](Phrase verb) {
            return before == verb || before.ends_with(fmt::format(" {}", verb));
        };
        const auto follows = [&](Phrase phrase) { return after.starts_with(phrase); };
        // Chinese needs no verb in front, since its coming phrases already hold the question.
        const bool is_asked = !is_ascii(said.text) || std::ranges::any_of(asking, stands_before);
        if ((is_asked && std::ranges::any_of(coming, follows)) ||
            (std::ranges::any_of(calling, stands_before) && std::ranges::any_of(here, follows)))
            return player;
    }
    return nullptr;
}

// The first enemy with an ability or combo named right behind him is returned, with true for a
// combo. Without one the result is default-built.
EnemysAbility enemys_ability(const Said& said) {
    constexpr Phrase abilities[] = {"q", "w", "e", "r", "ult", "ulti", "ultimate", "大招"},
                     combos[] = {"combo", "full combo"},
                     at_him[] = {"to", "on", "at", "against", "vs", "kill", "kills", "hit", "burst", "oneshot"},
                     at_him_in_chinese[] = {"对", "打", "杀", "秒", "给", "用"};
    for (const auto& word : said.sentence) {
        const Json* player = sentences::player_called(word, said.facts);
        if (!player || (*player)["side"] != Json("enemy")) continue;
        const std::string before = fmt::format(" {}", ascii_lower(trim(said.before(word))));
        // Behind "on" or "kill" the enemy is the target, so a spell named next to him needn't be
        // his.
        if (std::ranges::any_of(at_him, [&](Phrase verb) { return before.ends_with(fmt::format(" {}", verb)); }) ||
            std::ranges::any_of(at_him_in_chinese, [&](Phrase verb) { return before.ends_with(verb); }))
            continue;
        std::string after = ascii_lower(said.behind(word));
        // Takes off the possessive, so that "Zed's ult" and "Zed ult" go the same way.
        for (const Phrase own : {"'s ", "s ", "的"})
            if (after.starts_with(own)) after.erase(0, own.size());
        const std::string_view rest = trim(after);
        const auto comes_next = [&](Phrase thing) {
            // A single letter must not be the start of a word: "e damage" fits "e", "engage"
            // doesn't.
            return rest.starts_with(thing) &&
                   (rest.size() == thing.size() || !is_ascii_letter(static_cast<unsigned char>(rest[thing.size()])));
        };
        if (std::ranges::any_of(combos, comes_next)) return {player, true};
        if (std::ranges::any_of(abilities, comes_next)) return {player, false};
    }
    return {};
}

// The "our" may stand before the name or be part of the phrase, as in "our jungler", so both
// places are checked. Each own word is kept with a leading blank in English, which is cut off for
// the second check.
const Json* own_friend(const Said& said) {
    return friend_called(said, [](std::string_view before, std::string_view name) {
        return std::ranges::any_of(own_words, [&](Phrase own) {
            return trim(before).ends_with(trim(own)) || trim(name).starts_with(is_ascii(own) ? own.substr(1) : own);
        });
    });
}

const Json* friend_awaited(const Said& said) {
    constexpr Phrase awaits[] = {" wait for",  " waiting for", " wait on", " waiting on",
                                 " wait till", " wait until",  "等"};
    return friend_behind(said, awaits);
}
// Differs from friend_awaited in the phrases alone; the friend must be named right behind one of
// them, apart from an "our" or "my" between.
const Json* friend_accompanied(const Said& said) {
    constexpr Phrase accompanies[] = {" stay with", " staying with", " stick with",  " sticking with",
                                      " follow",    " peel for",     " play around", " sit with",
                                      "跟",         "跟着",          "陪",           "陪着",
                                      "保",         "守着",          "围着",         "围绕"};
    return friend_behind(said, accompanies);
}

}
