#pragma once
#include <optional>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What became of the coach's explanations, as the page tells it that shows and speaks them: each paragraph begun, put
// off or delivered, and each pause that the player made. `archive` is the record of the match (teaching_archive.hpp).
namespace tarnivel::coach {

// Adds one report, of a line's sound too, or fails with why it is refused. One that is there already is accepted.
Result<> append_teaching_event(Json& archive, const Json& report);

// Whether the report ends a pause that is still open. That may come after the match was left.
bool pause_end_matches_open_pause(const Json& archive, const Json& report);

// A pause in the match's written timeline; nothing for other events.
std::optional<std::string> format_teaching_pause_line(const Json& event);

}
