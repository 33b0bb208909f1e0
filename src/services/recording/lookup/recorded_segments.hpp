#pragma once
#include <span>
#include <vector>
#include "base/core/json.hpp"

// A match may lie in several recordings, when the program was started again or something else was wanted meanwhile.
namespace tarnivel::recording {

struct RecordedSegments {
    Json segments = Json::array();       // in the order in which they began
    Json coverage_gaps = Json::array();  // between one and the next
};
RecordedSegments build_session_segments(std::span<const Json> records);

// Which recording shows most: 3 has a video, 2 scenes, 1 an index without any, 0 telemetry alone
int recorded_session_review_rank(const Json& record);

}
