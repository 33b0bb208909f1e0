/*
 * Picks the folders that recordings go to and are looked for in, and turns file paths into the
 * form kept in documents and back. recording_stored_path and resolve_recording_path are a pair:
 * what the first writes for a file in a session's folder, the second finds again below wherever
 * that folder now is, as long as its name is the same. Both build on root_prefix.
 */
#include "services/recording/documents/recording_paths.hpp"
#include <set>
#include "base/core/atomic_file.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/setup/recording_preferences.hpp"
#include "services/settings/earlier_installs.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view root_prefix = "data/raw/";

}

Result<std::filesystem::path> usual_recording_root() {
    const auto data = TRY(app_data_dir());
    return recordings_below(data);
}

Result<std::filesystem::path> recording_raw_root() {
    const auto preferences = current_recording_preferences();
    // A chosen directory counts only once the setup is completed and the directory prepared; until
    // then new recordings go to the usual place.
    if (preferences && preferences->completed && preferences->has_prepared_directory())
        return recordings_below(preferences->directory);
    return usual_recording_root();
}

std::vector<std::filesystem::path> recording_root_directories() {
    std::vector<std::filesystem::path> roots;
    std::set<std::string> known;
    // Managed directories come first, and of two spellings of one root the first met is kept, in
    // that order.
    for (const auto& folders : {recording_managed_directories(), settings::app_data_dir_candidates()})
        for (const auto& folder : folders)
            if (auto root = recordings_below(folder); known.insert(recording_path_key(root)).second)
                roots.push_back(std::move(root));
    return roots;
}

bool auto_cleanup_enabled() { return current_recording_preferences().value_or(RecordingPreferences()).auto_cleanup; }

std::string recording_path_key(const std::filesystem::path& path) {
    // Works on the text alone: "/a/b/../c/" becomes "/a/c", while a link and its target stay
    // different. The size test below keeps "/" from becoming empty.
    const std::string text = path.lexically_normal().string();
    return text.ends_with('/') && text.size() > 1 ? text.substr(0, text.size() - 1) : text;
}

std::string recording_stored_path(const std::filesystem::path& session_folder, const std::filesystem::path& file) {
    // A file outside the folder keeps its full path, without the prefix.
    if (!lies_within(file, session_folder)) return file.generic_string();
    return fmt::format("{}{}/{}", root_prefix, session_folder.filename().string(),
                       file.lexically_relative(session_folder).generic_string());
}

std::optional<std::filesystem::path> resolve_recording_path(const std::filesystem::path& session_folder,
                                                            std::string_view stored) {
    std::string text(trim(stored));
    if (text.empty()) return {};
    // Tested before backslashes are replaced, so that an absolute path comes back exactly as
    // stored.
    if (text.starts_with('/')) return text;
    text = replace_all(std::move(text), "\\", "/");
    const std::string name = session_folder.filename().string() + "/";
    // For a folder named "m1", the paths "data/raw/m1/a.png", "m1/a.png" and "a.png" all lead to
    // a.png in it.
    for (const std::string& prefix : {std::string(root_prefix) + name, name})
        if (text.starts_with(prefix)) return session_folder / text.substr(prefix.size());
    return session_folder / text;
}

void keep_only_as_planned(Json& record, const char* planned, const char* present) {
    const Json* known = first_member(std::as_const(record), {planned, present});
    // The value is copied before set is called, since known points into the very record that set
    // changes. With no value under either key, planned stays as it is.
    if (known && !known->is_null()) record.set(planned, Json(*known));
    record.set(present, nullptr);
}

}
