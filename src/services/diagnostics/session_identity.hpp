#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// Every run of the program is one session; its records carry this name. Made by whoever asks first.
const std::string& diagnostic_session_id();
std::uint64_t diagnostic_session_started_at_ms();
std::optional<std::filesystem::path> diagnostic_sessions_dir();

Json write_diagnostic_session_record();  // for the support bundle: which session, since when and how long

}
