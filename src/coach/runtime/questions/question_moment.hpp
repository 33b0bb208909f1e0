#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "coach/context/tick_view.hpp"
#include "coach/runtime/live_state_lock.hpp"
#include "services/live_client/recording_live_client.hpp"

namespace tarnivel::coach {

// Why a question isn't answered although everything works
inline constexpr std::string_view question_stale = "question_stale_or_invalid",
                                  question_malformed = "invalid_live_question",
                                  no_live_client = "live_client_unavailable", speech_unavailable = "speech_unavailable";

// What held when a question was asked. Working it out takes seconds; when one of these has changed, the answer is for
// something else.
struct QuestionMoment {
    std::string game_key;  // empty outside a match
    std::uint64_t connection = 0, visual_settings = 0;
    bool is_smooth = false;

    static QuestionMoment now(const CoachServices& services);
    bool is_same_game(const CoachServices& services) const;
    bool has_same_settings(const CoachServices& services) const;
};

bool are_questions_answered(const CoachServices& services);  // the player wants it
std::string_view question_locale(const CoachServices& services);

// By when the answer must begin: five seconds after the player began to ask
std::uint64_t question_deadline_ms(const Json& request, std::uint64_t now_ms);

// The running match as the game tells it now. Fails with `no_live_client`, or with `question_stale` when it isn't the
// question's match any more.
Result<live_client::SharedSnapshot> read_match_for_question(const CoachServices& services, const Scope& scope,
                                                            const std::string& game_key);

// The card by which an answer is spoken. Fails with `speech_unavailable` where the voice wouldn't take it.
Result<Json> speakable_answer(const CoachServices& services, Json decision);

// The replies that pages get
Json not_answered(std::string_view reason);
Json answers_are_off();
Json answered(Json card, Json answer);

}
