#include "services/recording/documents/recording_paths.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<std::filesystem::path> recording_raw_root() { return missing<"recording: its folder">(); }
std::vector<std::filesystem::path> recording_root_directories() {
    return missing<"recording: all folders", std::vector<std::filesystem::path>>();
}
bool auto_cleanup_enabled() { return true; }  // as long as nobody can choose
std::string recording_path_key(const std::filesystem::path&) {
    return missing<"recording: comparing folders", std::string>();
}
std::string recording_stored_path(const std::filesystem::path&, const std::filesystem::path&) {
    return missing<"recording: stored paths", std::string>();
}
std::optional<std::filesystem::path> resolve_recording_path(const std::filesystem::path&, std::string_view) {
    return missing<"recording: stored paths">();
}

}
