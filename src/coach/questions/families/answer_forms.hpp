#pragma once
#include <string>
#include <string_view>
#include "coach/questions/answer_families.hpp"
#include "coach/questions/live_answer.hpp"

// How answers of all families are written, and what any of them has to say of this very moment
namespace tarnivel::coach::families {

Error invalid();  // for what can't be answered
Json answer_json(std::string_view kind, std::string_view voice_line, std::string_view caption, Json evidence);
// An answer of the coach's own, in the form that pages get
Json written(const LiveAnswer& answer, std::string_view family);

bool is_on_rift(const CoachLiveContext& context);

// He can't but go home first.
bool is_too_low(const QuestionInputs& in);
// How long he is dead yet
LiveAnswer with_respawn(const QuestionInputs& in, LiveAnswer answer);
// That he has to leave those who are on him; nothing where he would beat them, or nobody is
std::string danger_here(const QuestionInputs& in);
// Whoever asks about more than this moment still has to know what it wants of him first.
LiveAnswer with_moment(const QuestionInputs& in, LiveAnswer answer);
// "Do we fight now?" is about those who are here, wherever there are any.
LiveAnswer with_fight_here(const QuestionInputs& in, LiveAnswer of_all);

}
