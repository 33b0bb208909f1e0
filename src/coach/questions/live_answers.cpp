/*
 * Answers each receipt query with "not_issued", whatever the history, decision or time, and hands
 * both Mayhem calls to missing<> under a common label.
 */
#include "coach/questions/live_answers.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::coach {

std::string_view live_answer_receipt(const LiveAnswerHistory&, const Json&, std::uint64_t) {
    missing<"questions: answers">();
    return "not_issued";
}

bool mayhem_question_state(const CoachServices&, const Json&) { return missing<"questions: Mayhem", bool>(); }

bool publish_mayhem_answer(const CoachServices&, const Json&) { return missing<"questions: Mayhem", bool>(); }

}
