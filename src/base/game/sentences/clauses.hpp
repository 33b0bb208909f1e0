#pragma once
#include "base/game/sentences/words.hpp"

namespace tarnivel::sentences {

// Who does what in a question, for which single words don't suffice

// Whom one calls or helps is a "mate": "叫打野来下路".
void tell_called_friends(std::vector<Word>& sentence);

// "Can they take baron", "对面会打大龙吗": who "enemy_does" something, of which the coach knows little
void tell_enemies_doing(std::vector<Word>& sentence);

// "Should I gank bot" is about going there, not about being ganked.
void tell_own_ganks(std::vector<Word>& sentence);

// "She has no Flash, can I kill her" doesn't ask for her Flash: what a player tells before he asks only says whom and
// what it is about, and so does a condition after the question. The question then comes first.
void leave_names_of_news(std::vector<Word>& sentence);

}
