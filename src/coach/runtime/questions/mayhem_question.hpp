#pragma once
#include <cstdint>
#include <string>
#include "coach/context/tick_view.hpp"
#include "coach/questions/question_phrase.hpp"
#include "coach/runtime/live_state_lock.hpp"

// The two questions of the Mayhem mode: coach/questions/mayhem_answers.hpp with what is known at the moment.
namespace tarnivel::coach {

struct MayhemQuestion {
    QuestionPhrase phrase = QuestionPhrase::other;
    std::string game_key;
    std::uint64_t identity = 0;  // generation of the account's binding
};
Result<Json> answer_mayhem_question(const CoachServices& services, GuardedLiveState& live, const Scope& scope,
                                    const Json& request, const MayhemQuestion& question);

// Whether such an answer may still be spoken
bool mayhem_answer_holds(const CoachServices& services, const GuardedLiveState& live, const Json& decision);

// The overlay's word on the best augments. False when no question waits for it.
bool take_mayhem_choice(GuardedLiveState& live, const Json& reply);

}
