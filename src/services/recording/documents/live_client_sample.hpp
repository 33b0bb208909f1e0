#pragma once
#include <functional>
#include <string_view>
#include "services/live_client/recording_live_client.hpp"
#include "services/recording/session/recording_session.hpp"

// What a recording keeps of the game every few seconds: one line in its file of samples.
namespace tarnivel::recording {

struct SampleMoment {
    const live_client::LiveClientSnapshot& snapshot;
    std::uint64_t captured_at_ms = 0;
    std::uint64_t join_skew_ms = 0;  // between the game's answer and the sample, without a video
    std::uint64_t index = 1;
    std::string_view segment_reason;
    std::uint64_t scene_events_created = 0;
};

// What the rest of the program knew at that moment; null where it knew nothing.
struct SampleEvidence {
    Json lane_pressure;
    Json map_evidence;      // with minimap_champions, minimap_positions and availability
    Json sidecar;           // how well it sees
    Json runtime;           // fresh evidence, with runtimeAuthority
    Json quests;            // his tasks: "quest_runtime_state_v1"
    Json coach_references;  // what the coach knew of the match's plan
    Json game_version;      // for which it was made
    Json sidecar_models;    // with which the sidecar sees
    Json replay_context;    // out of all that
    Json match_state_value;
};

Json build_live_client_sample(const RecordingSession& session, const SampleMoment& moment,
                              const SampleEvidence& evidence);

// Stores it as a line, most of it compressed. Remembers in the recording where facts stand that later lines refer to.
Result<> append_live_client_sample(RecordingSession& session, Json sample);

}
