#pragma once
#include <filesystem>
#include <functional>
#include <string_view>
#include <vector>
#include "services/recording/session/recording_session.hpp"

// Each folder of recordings has an index of them, by which the recordings of a match are found again. Those that never
// came into it are found by their own documents.
namespace tarnivel::recording {

inline constexpr std::string_view source_index_name = "recording_source_index.json";

// Changes the entries of one folder's index, alone. An index that can't be read isn't written over: the call fails; one
// that is no index at all is put aside first.
Result<> change_source_index(const std::filesystem::path& root, std::uint64_t now_ms,
                             const std::function<void(Json& sessions)>& change);

Result<> update_recording_source_index(const RecordingSession& session, std::string_view stop_reason,
                                       std::uint64_t now_ms);

// The account of the recording that ended last, as the index tells it; null when there is none.
Json last_completed_recording(const std::filesystem::path& root);

}
