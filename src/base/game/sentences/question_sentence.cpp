/*
 * Reads a question about the match into words with meanings, and finds out from them who or which
 * item is named and whether anything is asked. without_choices() comes first and makes the text
 * that read_question() looks up; there people are joined and champions sorted by side. The lookups
 * of players then compare those words with the "players" of the match facts. Functions that take
 * both a sentence and a text need the text from which the sentence was read.
 */
#include "base/game/sentences/question_sentence.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/words.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "base/game/sentences/people.hpp"
#include "base/game/sentences/slots.hpp"

namespace tarnivel::sentences {

namespace {

using Sentence = std::vector<Word>;

const Json& table() {
    static const Json read = json_resource("service/questions.json");
    return read;
}

// With the names that reminders have for items, too
const Vocabulary& vocabulary() {
    // Changes a copy of the questions' words, not table() itself. Built once, and also used by
    // item_called().
    static const Vocabulary read = [] {
        Json words = table()["words"];
        const Json reminders = json_resource("service/reminders.json");
        for (const char* group : {"item", "category"}) words.set(group, reminders["words"][group]);
        Vocabulary made(words);
        made.add_items();
        return made;
    }();
    return read;
}

// A champion is on the side of who plays him: Garen may be a friend, and Syndra the player himself.
void tell_sides(Sentence& sentence, const Json& facts) {
    const auto& players = facts["players"].items();
    for (Word& word : sentence) {
        // Without players no side can be told, and the words stay as they were read.
        const auto* champion = word.as("champion");
        if (!champion || players.empty()) continue;
        const auto plays_him = [&](std::string_view side) {
            return std::ranges::find_if(players, [&](const Json& player) {
                return text_of(player["side"]) == side && plays(player, champion->value);
            });
        };
        // Enemies are looked for first and keep their meanings: a champion whom both teams play
        // stays as he was read.
        if (plays_him("enemy") != players.end()) continue;
        const auto ally = plays_him("ally");
        // What is left is the player himself, a teammate, or somebody who isn't in this match. For
        // the last, a single character or a word that has another meaning loses the champion
        // altogether; a clearer name becomes a "stranger".
        const bool is_self = ally != players.end() && (*ally)["self"] == Json(true);
        // "容易" has a champion's nickname in it, and "my cat" needn't be one.
        if (ally == players.end() && (count_characters(word.text) == 1 || word.as("other")))
            std::erase_if(word.meanings, [](const Meaning& meaning) { return meaning.group != "other"; });
        else
            word.meanings = {{is_self ? "self" : ally != players.end() ? "mate" : "stranger", ""}, *champion};
    }
}

// "哪双", "几套", "how much": a phrase with one of these in it asks, whatever else it says. A lone English word may as
// well join two clauses.
bool has_question_word(const Word& word) {
    static const auto all = split_white_space(text_of(table()["asking"]));
    const std::string text = ascii_lower(word.text);
    const auto parts = split_white_space(text);
    return std::ranges::any_of(all, [&](std::string_view asking) {
        // "How much" has two parts, so "how" in it counts; "how" alone has one and doesn't.
        // Chinese has no spaces to go by, so there the asking word may stand anywhere within the
        // text.
        return is_ascii(asking) ? parts.size() > 1 && std::ranges::find(parts, asking) != parts.end()
                                : text.contains(asking);
    });
}

}

bool plays(const Json& player, std::string_view champion) {
    return normalize_champion_key(text_of(player["token"])) == normalize_champion_key(champion);
}

// A champion whom nobody plays is passed over. The first one found decides, even if his role has
// no lane: the answer is then "fight", and later names aren't looked at.
std::string_view lane_of_named(const std::vector<Word>& sentence, const Json& match_facts) {
    for (const Word& word : sentence)
        if (const auto* champion = word.as("champion"))
            for (const Json& player : match_facts["players"].items())
                if (plays(player, champion->value)) return role_lane_word(text_of(player["role"])).value_or("fight");
    return "fight";
}

const Json* player_called(const Word& word, const Json& match_facts) {
    const Meaning *champion = word.as("champion"), *role = word.as("role"), *lane = word.as("enemy_lane");
    const auto in_lane = lane_role_codes(lane ? std::string_view(lane->value) : "");
    // "对面下路" is first of all the carry.
    const std::string_view role_named = role ? std::string_view(role->value) : in_lane.empty() ? "" : in_lane.front();
    // Both teams have the same roles, so a word that tells no side names nobody.
    const std::string_view side = word.as("foe") ? "enemy" : word.as("mate") ? "ally" : "";
    if (side.empty() || (!champion && role_named.empty())) return nullptr;
    // A champion outweighs a role in the same word; the role is compared only where no champion is
    // named.
    const auto is_him = [&](const Json& player) {
        return text_of(player["side"]) == side &&
               (champion ? plays(player, champion->value) : text_of(player["role"]) == role_named);
    };
    const auto& players = match_facts["players"].items();
    const auto found = std::ranges::find_if(players, is_him);
    return found == players.end() ? nullptr : &*found;
}

bool is_role_of_another(const Word& word, std::span<const Word> sentence, const Json& facts) {
    const auto* role = word.as("role");
    if (!role || word.as("champion")) return false;
    return std::ranges::any_of(sentence, [&](const Word& named) {
        // Compares addresses, not letters: what follows one word, without blanks, must begin
        // exactly where the other does. In "Teemo support" the rest after "Teemo" starts at
        // "support". Both orders are tried. It works only while all words point into one text.
        const bool stands_beside =
            trim(std::string_view(named.text.end(), sentence.back().text.end())).data() == word.text.data() ||
            trim(std::string_view(word.text.end(), sentence.back().text.end())).data() == named.text.data();
        const Json* player = named.as("champion") && stands_beside ? player_called(named, facts) : nullptr;
        return player && (*player)["role"] == Json(role->value);
    });
}

bool is_of_whoever_is_named(std::string_view topic) {
    return one_of(topic, {"damage_kind", "scaling", "spike", "bounty", "damage", "cc", "engage", "peel", "poke", "tank",
                          "mobile", "immobile"});
}

std::string item_called(const Word& word) {
    // An item's own id goes first. The name of a kind is read as if it had been said, and counts
    // only if it gives a single word that is an item; a kind without a namesake gives an empty
    // string.
    if (const auto* item = word.as("item")) return item->value;
    const auto* kind = word.as("category");
    const auto namesake = kind ? vocabulary().read(kind->value) : Sentence();
    return namesake.size() == 1 && namesake[0].as("item") ? namesake[0].as("item")->value : "";
}

// Builds the text character by character and takes a repetition back as soon as it is complete.
// For "打不打" the second 打 finds 不 before it and 打 before that: 不 is removed, 打 isn't added, and
// "打？" results. "刷了没刷" looks one further back, over 了, and becomes "刷了？". However many choices
// there are, one question mark is added.
std::string without_choices(std::string_view text) {
    std::u32string plain;
    bool asks = false;
    for (const char32_t c : characters(text)) {
        // Counts back from the end, 1 being the last character; a blank stands for what lies
        // before the beginning.
        const auto before = [&](std::size_t count) {
            return plain.size() < count ? U' ' : plain[plain.size() - count];
        };
        const bool is_choice = before(1) == U'不' || before(1) == U'没';
        const bool repeats =
            is_choice && (before(2) == c || (before(2) == U'了' && before(3) == c && before(4) != U'没'));
        if (repeats)
            plain.pop_back();
        else
            plain += c;
        asks |= repeats;
        // "合适不合适"
        if (plain.size() >= 5 && before(5) == before(2) && before(4) == before(1) && before(3) == U'不') {
            // Five characters are there and the last two repeat the first two around 不: the last
            // three go, and "合适" remains.
            plain.resize(plain.size() - 3);
            asks = true;
        }
    }
    return from_characters(plain) + (asks ? "？" : "");
}

std::vector<Word> read_question(std::string_view text, const Json& match_facts) {
    // Sides are told on the joined words, and "goods" is added afterwards, because tell_sides()
    // may replace all meanings of a word. The item stays beside "goods", so item_called() still
    // finds it.
    Sentence sentence = join_people(vocabulary().read(text));
    tell_sides(sentence, match_facts);
    // A question is the same whichever item it names.
    for (Word& word : sentence)
        if (means_any(word, {"item", "category"})) word.meanings.push_back({"goods", ""});
    return sentence;
}

std::string without_champions(std::string_view text, const Sentence& sentence) {
    std::string rest(text);
    if (is_ascii(text)) return rest;
    for (const Word& word : sentence) {
        const auto* champion = word.as("champion");
        // The longest alias within the word is taken, so that a shorter one doesn't leave part of
        // the name behind.
        if (!champion || word.as("stranger")) continue;  // 石头人 is a camp, too
        std::string_view name;                           // without the "对面" before it
        for (const std::string& alias : champion_aliases(champion->value))
            if (!is_ascii(alias) && alias.size() > name.size() && word.text.contains(alias)) name = alias;
        // The name is replaced throughout the text, so a single character is left alone: it may be
        // part of other words.
        if (count_characters(name) > 1) rest = replace_all(std::move(rest), name, "·");
    }
    return rest;
}

bool asks_something(const Sentence& sentence, std::string_view text) {
    if (text.contains('?') || text.contains("？")) return true;
    constexpr std::ptrdiff_t few = 5;  // "baron when", "lee is where"
    // A polite word that may also end a question isn't skipped, or the last word could no longer
    // show that something is asked.
    const auto stands_around = [](const Word& word) {
        return word.as("stop") || word.as("particle") || (word.as("polite") && !word.as("tail"));
    };
    // Some words ask something only where a sentence begins or ends: "is dragon up", "刷了没". What "yo coach" says
    // before it doesn't count.
    const auto first = std::ranges::find_if_not(sentence, stands_around);
    // An order asks nothing, even with a question word in it. If nothing but such surrounding
    // words was said, there is no first word to look at.
    if (first == sentence.end() || first->as("order")) return false;
    const auto last = std::ranges::find_if_not(sentence.rbegin(), sentence.rend(), stands_around);
    // base() lies one behind the last word, so both ends count: "yo coach, baron when" is 2 words
    // long once the address is skipped.
    const bool is_short = last.base() - first <= few;
    if (first->as("auxiliary") || first->as("leading") || (last->as("leading") && is_short)) return true;
    // "Buy what?" asks, "he knows what to do" doesn't.
    const bool has_subject = first->as("self") || first->as("him") || first->as("side") || first->as("foe");
    const auto has = [&](Words groups) { return says_any(sentence, groups); };
    // The weaker signs need a short sentence: a "wh" word, and an English tail. A Chinese tail
    // counts at any length, and the groups after it count wherever they stand.
    return (is_short && !has_subject && has({"wh"})) || (last->as("tail") && (is_short || !is_ascii(last->text))) ||
           has({"asks", "when", "build_what"}) || std::ranges::any_of(sentence, has_question_word);
}

}
