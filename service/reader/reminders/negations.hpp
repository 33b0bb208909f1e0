#pragma once
#include <span>
#include <string>
#include <string_view>
#include "service/reader/language/words.hpp"

namespace tarnivel::reader {

// What the player is to hear, for the words that a reader found in his sentence. They keep the "no" that he put on
// them: in "don't let me fight" and "别让我在残血的时候接团" he wants to hear "don't fight" and "别接团". Whatever
// reads a reminder, its words come through here, so that none can tell him the opposite.
std::string with_its_no(std::span<const Word> sentence, std::string_view wanted);

// "I always chase, remind me not to": what he does and shouldn't, as something to hear. Nothing where he says no such
// thing.
std::string broken_habit(std::string_view said);

// "If I have wards and | don't place them | bug me": what he leaves undone then is what he wants to hear.
std::string_view left_undone(std::string_view wanted, std::span<const Word> sentence);

// "If I walk out of base without spending my gold, stop me", "stop me if I chase", "我追过河道就拦着我": what he
// forbids is all that he says of the moment. Nothing where that is no deed of his.
std::string forbidden_deed(std::span<const Word> sentence);

// "Don't tell me about dragon", "remove the one for dragon": he wants no new reminder.
bool wants_silence(std::span<const Word> sentence);

}
