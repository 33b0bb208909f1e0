#pragma once
#include <cstdint>
#include <deque>
#include <optional>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// "lq-", and two numbers with a hyphen between them: what names a question between the overlay's page and the coach
bool is_live_question_request_id(std::string_view text);

// The last answers to the player's questions that were allowed to be spoken
class LiveAnswerHistory {
public:
    // The decision is what the answer's line is spoken by. Where the service wants to know, it is told once what became
    // of the answer, with the times that working it out has taken.
    void remember(Json decision, bool wants_receipt = false, Json timings = {});

    // "accepted" while the answer may be spoken; else why not: "expired", "not_issued", "decision_changed" or
    // "answer_changed". Pages hand answers back, and what they have changed isn't spoken.
    std::string_view state_of(const Json& decision, std::uint64_t now_ms) const;

    // What to tell the service once a page reports how long the player has waited; none when nothing is to be told.
    std::optional<Json> take_receipt(const Json& report);

private:
    struct Entry {
        Json decision, timings;
        bool wants_receipt = false;
    };
    std::deque<Entry> entries_;  // the oldest first
};

}
