#pragma once
#include <optional>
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
    std::string stance;        // "timer"; "unknown" where it can't be judged
    std::string_view locale;   // of all its texts
    std::string conclusion;    // in one short sentence, without its full stop
    std::string situation;     // what it rests on; empty where that goes without saying
    std::string spoken;        // in full
    std::vector<AnswerOption> options = {};
    std::vector<std::string> unknowns = {};
    Json evidence = Json::object();
    std::optional<bool> affirms = {};  // yes or no, to who asks whether it is so: see yes_or_no.hpp

    std::string voice_line() const;  // the conclusion alone where the rest is too long to be listened to
    std::size_t longest_line() const;
    std::string caption() const;
    Json options_json() const;
    Json to_json() const;
};

// One sentence says it all.
LiveAnswer plain_answer(std::string_view kind, std::string_view stance, std::string conclusion,
                        std::string_view locale);
// With the line spoken as "conclusion, detail."
LiveAnswer answer_with_detail(LiveAnswer answer, std::string_view detail);
// With what he should know besides: spoken as well where both are short enough, else only shown
LiveAnswer answer_with_second(LiveAnswer answer, std::string second);
LiveAnswer cannot_judge(std::string_view kind, std::string_view copy_id, std::string situation,
                        std::vector<std::string> unknowns, std::string_view locale);
LiveAnswer unsupported_question_answer(std::string_view locale);
// About a great monster that isn't to come, as far as the match goes now
LiveAnswer not_due_answer(std::string_view objective, std::string_view locale);

}
