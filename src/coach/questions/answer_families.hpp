#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/result.hpp"
#include "coach/facts/coach_live_context.hpp"

namespace tarnivel::coach {

// What an answer may rest on. Each kind of question, its family, has a function that answers it: see families/.
struct QuestionInputs {
    const CoachLiveContext& context;
    const Json& plan;   // what the question is about: family, objective, lane, destination, …
    const Json& facts;  // of the match, with what the service was told besides
    std::string_view snapshot_id;
    std::string_view locale;
    int plan_version = 1;
    std::uint64_t now_ms = 0;
};

// {kind, voiceLine, caption, evidence}, and `unknowns` where there are some. Fails with "question_invalid" for what
// can't be answered.
Result<Json> answer_question(const QuestionInputs& inputs);

}
