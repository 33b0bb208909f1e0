#include "service/reader/questions/question_words.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/words.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/lane_roles.hpp"
#include "base/game/player_champion.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/people.hpp"

namespace tarnivel::reader {

namespace {

using Sentence = std::vector<Word>;

bool plays(const Json& player, std::string_view champion) {
    return normalize_champion_key(text_of(player["token"])) == normalize_champion_key(champion);
}

// With the names that reminders have for items, too
const Vocabulary& vocabulary() {
    static const Vocabulary read = [] {
        Json words = json_document("questions.json")["words"];
        const Json reminders = json_document("reminders.json");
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
        // "容易" has a champion's nickname in it, and "my cat" needn't be one.
        if (ally == players.end() && (count_characters(word.text) == 1 || word.as("other")))
            std::erase_if(word.meanings, [](const Meaning& meaning) { return meaning.group != "other"; });
        else
            word.meanings = {{is_self ? "self" : ally != players.end() ? "mate" : "stranger", ""}, *champion};
    }
}

}

const Json* player_called(const Word& word, const Json& match) {
    const Meaning *champion = word.as("champion"), *role = word.as("role"), *lane = word.as("enemy_lane");
    const auto in_lane = lane_role_codes(lane ? std::string_view(lane->value) : "");
    // "对面下路" is first of all the carry.
    const std::string_view role_named = role ? std::string_view(role->value) : in_lane.empty() ? "" : in_lane.front();
    const std::string_view side = word.as("foe") ? "enemy" : word.as("mate") ? "ally" : "";
    if (side.empty() || (!champion && role_named.empty())) return nullptr;
    const auto is_him = [&](const Json& player) {
        return text_of(player["side"]) == side &&
               (champion ? plays(player, champion->value) : text_of(player["role"]) == role_named);
    };
    const auto players = match["players"].items();
    const auto found = std::ranges::find_if(players, is_him);
    return found == players.end() ? nullptr : &*found;
}

std::string without_choices(std::string_view text) {
    std::u32string plain;
    bool asks = false;
    for (const char32_t c : characters(text)) {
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
            plain.resize(plain.size() - 3);
            asks = true;
        }
    }
    return from_characters(plain) + (asks ? "？" : "");
}

std::vector<Word> words_of_question(std::string_view text, const Json& match) {
    Sentence sentence = join_people(vocabulary().read(text));
    tell_sides(sentence, match);
    // A question is the same whichever item it names.
    for (Word& word : sentence)
        if (means_any(word, {"item", "category"})) word.meanings.push_back({"goods", ""});
    return sentence;
}

}
