#pragma once
#include <span>
#include "base/core/json.hpp"
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// "打不打", "好没好" and "刷了没刷" ask whether: what remains is the word itself, and a question mark.
std::string without_choices(std::string_view text);

bool plays(const Json& player, std::string_view champion);

// The lane of the first player who is named by his champion: "top", "mid" or "bot"; "fight" where he has none
std::string_view lane_of_named(const std::vector<Word>& sentence, const Json& match_facts);

// The enemy or teammate of this match that the word names by his champion or his role; null for any other word
const Json* player_called(const Word& word, const Json& match_facts);

// "Teemo support", "提莫辅助": that role tells what he plays, and is nobody else.
bool is_role_of_another(const Word& word, std::span<const Word> sentence, const Json& match_facts);

// The id of the item that the word names, also by a kind of items that has its name: "zhonyas". Empty for none
std::string item_called(const Word& word);

// "Is Corki AP?", "does Garen scale?": whoever is named is meant, and needn't be told from others.
bool is_of_whoever_is_named(std::string_view topic);

// The words of a question about the match, with people joined and told apart: a champion is a "mate", the player
// himself ("self"), a "stranger" to this match, or else an enemy. The text comes from without_choices() and outlasts
// the words; the facts name the "players".
std::vector<Word> read_question(std::string_view text, const Json& match_facts);

// A Chinese question with a dot for each champion whom its sentence names: 吸血鬼 is no word for health (血), 大眼 none
// for a ward (眼). English names are words of their own.
std::string without_champions(std::string_view text, const std::vector<Word>& sentence);

// What players say to each other while the coach listens asks nothing of him. With a question mark everything asks.
bool asks_something(const std::vector<Word>& sentence, std::string_view text);

}
