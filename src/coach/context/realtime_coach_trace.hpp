#pragma once
#include <cstdint>
#include <filesystem>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"

namespace tarnivel::lcu {
struct ClientObservers;
}

// Raw material of a session, for developers who replay it: what the League client, the game and the backend said, in
// the folder "debug" of the program's data. It names players, so nobody but the user ever gets it. Callers ask first
// whether he has switched it on. Everything here writes files before it returns; a failure leaves what was written.
namespace tarnivel::coach {

// From now on, what the League client and the match history services say is kept.
void capture_client_records(lcu::ClientObservers& observers);
Result<> write_raw_lcu_event(const Json& record);
Result<> write_raw_sgp_response(const Json& record);

// The summary is null while there is none.
Result<> write_quest_trace_files(std::string_view game_key, const Json& plan, const Json& runtime_state,
                                 const Json& trace, const Json& summary);
Result<> write_quest_final_state(std::string_view game_key, const Json& runtime_state, const Json& summary);

struct RawRuntimeInputs {
    std::vector<Json> events;  // that the game hasn't told before
    Json snapshot, hp_frame;   // null when it isn't time for another one
};
Result<> write_raw_capture_manifest(std::string_view game_key, const RawRuntimeInputs& inputs);

struct StrategicTipCapture {
    std::uint64_t captured_at_ms = 0;
    const Json& payload;
    std::string_view trigger;
    std::string_view capture_id;  // also in the record of the answer
};
Result<> write_strategic_tip_capture(std::string_view game_key, const StrategicTipCapture& capture);
Result<> write_strategic_tip_response(std::string_view game_key, const Json& record);

}
