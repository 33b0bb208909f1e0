#pragma once
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "services/diagnostics/snapshots.hpp"

namespace tarnivel::settings {
class Settings;
}

// One plain text that tells support what happened, but not who the player is: the state of every area, the settings and
// the ends of the log files.
namespace tarnivel::diagnostics {

inline constexpr std::string_view support_file_name = "tarnivel-client-logs.txt";

// Reads files and may take seconds: for tasks. The state of the whole program comes from who knows all areas.
Result<std::string> write_support_file(const settings::Settings& settings, const Snapshots& snapshots,
                                       const Json& program_state);

// The same with its size and digest, for a page that sends it. Fails with "client_log_size_invalid" when it is too
// large.
Result<Json> support_upload(std::string content);

}
