#pragma once
#include <cstdint>
#include <string_view>
#include "base/core/result.hpp"
#include "base/core/shared_json.hpp"
#include "coach/facts/coach_live_context.hpp"

namespace tarnivel::coach {

// What an answer may rest on. Each kind of question, its family, has a function that answers it: see the table in
// answer_families.cpp.
struct QuestionInputs {
    const CoachLiveContext& context;
    const Json& plan;   // what the question is about: family, objective, lane, destination, …
    const Json& facts;  // of the match, with what the service was told besides
    std::string_view snapshot_id;
    std::string_view locale;
    int plan_version = 1;
    std::uint64_t now_ms = 0;
    SharedJson tasks = {};  // "quest_runtime_state_v1"
    Json purchase = {};     // what the match's item plan says of the next one
};

// {kind, voiceLine, caption, evidence}, and `unknowns` where there are some; where the coach has worked it out himself,
// also the caption's parts: `conclusion`, `situation`, `options`. Fails with "question_invalid" for what can't be
// answered.
Result<Json> answer_question(const QuestionInputs& inputs);

// Where the player named nobody that is known, his own opponent was taken: then the answer says so.
Json name_assumed_target(const QuestionInputs& inputs, Json answer);

// Where the player may have asked something else, the answer begins with what was understood: "If you mean who wins: …"
Json tell_what_was_understood(const QuestionInputs& inputs, Json answer);

}
