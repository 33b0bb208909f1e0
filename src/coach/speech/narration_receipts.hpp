#pragma once
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What the player could have heard: the window that speaks reports each line that it plays, and how much of it. That
// proves nothing about what was understood.
namespace tarnivel::coach {

// Adds a report to the record of its match (teaching_archive.hpp), or fails with why it is refused. One that is there
// already is accepted: pages may send it again.
Result<> append_voice_event(Json& archive, const Json& report);

// The section on them in the match's written timeline; empty when there are none.
std::string render_voice_event_section(const Json& archive);

double narration_played_ms_total(const Json& receipts);
double narration_replayed_ms_total(const Json& entries);  // but for what was heard again in the review

}
