#pragma once
#include <optional>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/system/speech.hpp"
#include "platform/web_view/schemes.hpp"

namespace tarnivel::overlays {

// The voices that the player can choose from, by their ids
std::optional<Speaker> speaker_of_voice(std::string_view id);

// Pages get the sound of a line from "/speech/LOCALE?voice=...&text=...", beside the overlays' files.
bool is_spoken_line(const SchemeRequest& request);
void serve_spoken_line(TaskPool& tasks, SchemeRequest request, SchemeResponder responder);

}
