#pragma once
#include <optional>
#include <span>
#include <string_view>
#include <vector>
#include "service/reader/language/words.hpp"

// Who has more than whom, and by how much
namespace tarnivel::reader {

// Whether the player's side is said to have more than the other: "I'm lower than Ahri", "比对面高". Nothing where that
// isn't plain
std::optional<bool> player_has_more(std::span<const Word> when);

// "Their jungler is 2 levels above ours", "我方辅助补刀比对面少": the kind of moment that compares two players of whom
// neither is the player himself
std::optional<std::string_view> kind_comparing_mates(std::span<const Word> when);

// Names these two for the phrases that compare them, as "our_one" and "their_one".
void name_compared(std::vector<Word>& when);

// "Two kills up", "他人头比我多两个", "输十个人头"; but "more than 5 kills" compares nobody.
std::optional<bool> has_more_kills(std::span<const Word> when);

// "All of us are alive" is no news.
bool compares_numbers(std::span<const Word> when);

// "We have two more alive", "对面少一个人", "the enemy | has numbers"; nothing where that isn't plain
std::optional<bool> we_are_more(std::span<const Word> when);

// Nobody compares kills, but each is worth so much gold: of his own, and of a whole team.
void tell_worth_of_kills(std::vector<Word>& when);

// "3 kills | ahead | of my laner": parted there, the halves would say something else.
bool is_inside_comparison(std::span<const Word> when, std::size_t at);

}
