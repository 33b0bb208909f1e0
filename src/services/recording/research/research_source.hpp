#pragma once
#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "services/recording/research/research_request.hpp"
#include "services/recording/session/recording_session.hpp"

namespace tarnivel::recording {

// One recording of a match, proved to be the player's
struct RecordedSession {
    std::filesystem::path folder;
    Json manifest;
    std::string binding = "recorded_account";  // or "canonical_active_player", known by whom its samples name

    std::string id(const ResearchRequest& request) const;  // the same for the same folder, and tells nothing of it
};

// A file of a recording with a record on each line
struct ResearchSource {
    enum class Kind : std::uint8_t { sample, decision, note };
    Kind kind;
    std::string_view name, file, manifest_key;
    std::size_t longest_record;

    bool holds_states() const { return kind == Kind::sample; }  // rather than single moments
};
inline constexpr ResearchSource research_sources[] = {
    {ResearchSource::Kind::sample, "live_client_sample", session_files::samples, "liveClientSamples", 4 << 20},
    {ResearchSource::Kind::decision, "runtime_decision_event", session_files::decision_events, "runtimeDecisionEvents",
     2 << 20},
    {ResearchSource::Kind::note, "coach_note", session_files::coach_notes, "coachNotes", 2 << 20}};

// Those that can answer: an overview asks all.
std::vector<const ResearchSource*> sources_for(std::string_view kind);

}
