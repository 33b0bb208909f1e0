#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Words that answers have in common
namespace tarnivel::coach {

std::string_view monster_phrase(std::string_view objective, std::string_view locale);
inline bool is_many(std::string_view objective) { return objective == "grubs"; }  // for English verbs
std::string allies_in_english(std::size_t count);                                 // "1 ally", "3 allies"
std::string enemies_in_english(std::size_t count);
std::string_view lane_phrase(std::string_view lane, std::string_view locale);  // of "top", "mid" and "bot"
std::string_view role_words(std::string_view role, std::string_view locale);   // of "TOP" … "SUPPORT"

// The champion of a player of the match's facts, whatever language the game speaks; none where only its own name for it
// is known.
std::optional<std::string> champion_in(const Json& player, std::string_view locale);

std::int64_t whole_seconds(double seconds);                          // never below 0; 0 for what isn't finite
std::string timing_phrase(double seconds, std::string_view locale);  // "89s", "1 min 30s"

// When and where the enemy jungler showed himself, as a lane sees it
struct JunglerSighting {
    enum class Kind : std::uint8_t { dead, seen, unseen, unknown };
    enum class Relation : std::uint8_t { other_side, this_side, unknown };

    Kind kind = Kind::unknown;
    std::string_view half;  // "upper", "lower" or "mid"; empty where it isn't known
    Relation relation = Relation::unknown;
    std::optional<double> seconds;  // since he was seen, or for how long he hasn't been
};
std::string jungler_sighting_phrase(const JunglerSighting& sighting, std::string_view locale);

// As a sentence begins: in English with a capital
std::string begin_sentence(std::string_view text, std::string_view locale);
// The text without its full stops and the white space around, as a sentence begins. None when nothing is left.
std::optional<std::string> trim_sentence_piece(std::string_view text, std::string_view locale);

}
