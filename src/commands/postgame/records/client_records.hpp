#pragma once
#include "commands/postgame/records/match_recordings.hpp"

namespace tarnivel::commands {

// Adds to the timeline of a deep review what the program itself saw and said in the match: `ownState`, `coachSaid` and
// `plan`. Nothing of it comes into another player's review, and no text that names somebody. Reads files.
void attach_client_records(Json& payload, const MatchRecordings& recordings);

struct ClientRecordSources {
    std::span<const Json> samples, events;
    const Json& archive;  // null where nothing was taught
};
void build_client_records(Json& payload, std::int64_t game_id, const ClientRecordSources& sources);

}
