#pragma once
#include <cstddef>
#include <memory>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "coach/questions/answer_history.hpp"
#include "coach/questions/follow_up.hpp"

namespace tarnivel::coach {

// The question about augments that waits for the overlay's word
struct PendingMayhemQuestion {
    std::string request_id;
    std::uint64_t publish_seq = 0;
    std::size_t slots = 0;
    Queue<std::vector<std::size_t>> best{1};  // closed when another question takes its place
};

// What the coach remembers of the player's questions
struct QuestionsState {
    LiveAnswerHistory answers;
    QuestionFollowUp follow_up;
    std::shared_ptr<PendingMayhemQuestion> mayhem;  // at most one
};

}
