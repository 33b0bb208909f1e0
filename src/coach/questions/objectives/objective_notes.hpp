#pragma once
#include <string>
#include "coach/questions/objectives/objective_question.hpp"

namespace tarnivel::coach {

// The sentences that say on what an answer about a great monster rests, and which of that is weak
class ObjectiveNotes {
public:
    explicit ObjectiveNotes(const ObjectiveQuestion& question);
    void add(std::string_view sentence);
    const std::string& text() const { return text_; }

private:
    const std::string_view locale_;
    std::string text_;
};

// The same as figures
Json objective_evidence(const ObjectiveQuestion& question);

}
