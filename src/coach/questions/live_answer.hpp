#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

// What the coach answers to a question during a match, whoever worked it out.
namespace tarnivel::coach {

struct AnswerOption {
    std::string action, reason;
};

struct LiveAnswer {
    std::string_view kind;     // "objective_timer", …
    std::string_view copy_id;  // of its wording: "live_question.timer"
    std::string_view stance;   // "timer"; "unknown" where it can't be judged
    std::string_view locale;   // of all its texts
    std::string conclusion;    // in one short sentence, without its full stop
    std::string situation;     // what it rests on
    std::string spoken;        // in full
    std::vector<AnswerOption> options = {};
    std::vector<std::string> unknowns = {};
    Json evidence = Json::object();

    std::string voice_line() const;  // the conclusion alone where the rest is too long to be listened to
    std::string caption() const;
    Json to_json() const;
};

// With the line spoken as "conclusion, detail."
LiveAnswer answer_with_detail(LiveAnswer answer, std::string_view detail);
LiveAnswer cannot_judge(std::string_view kind, std::string_view copy_id, std::string situation,
                        std::vector<std::string> unknowns, std::string_view locale);
LiveAnswer unsupported_question_answer(std::string_view locale);

}
