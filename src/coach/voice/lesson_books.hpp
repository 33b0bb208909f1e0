#pragma once
#include "coach/voice/voice_call.hpp"

namespace tarnivel::backend {
class Service;
}

namespace tarnivel::coach {

// For the page of lessons: "catalog" gives all there are, the player's and the program's own, "preview" which of them
// would be told in a match-up. Without the backend the player's own are there all the same, with `catalogUnavailable`.
Result<Json> read_lesson_books(const VoiceCall& call, backend::Service& backend);

}
