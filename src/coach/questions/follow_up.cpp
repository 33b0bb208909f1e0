/*
 * Keeps those parts of the last plan that a follow-up may lean on, and returns them only for the
 * same match within a minute.
 */
#include "coach/questions/follow_up.hpp"

namespace tarnivel::coach {

Json QuestionFollowUp::previous(std::string_view game_key, std::uint64_t read_at_ms) const {
    constexpr std::uint64_t holds_ms = 60'000;
    // The order check comes before the subtraction, which is unsigned and would wrap for an
    // earlier read.
    const bool holds = !context_.is_null() && game_key_ == game_key && read_at_ms >= read_at_ms_ &&
                       read_at_ms - read_at_ms_ < holds_ms;
    return holds ? context_ : Json();
}

void QuestionFollowUp::remember(std::string_view game_key, std::uint64_t read_at_ms, const Json& plan) {
    game_key_ = game_key;
    read_at_ms_ = read_at_ms;
    // Starts afresh, so nothing of an older plan survives.
    context_ = Json::object();
    for (const char* key :
         {"family", "targetRef", "skills", "objective", "lane", "destination", "duelMode", "_assassinIntent"})
        if (const Json* value = plan.find(key)) context_.set(key, *value);
}

}
