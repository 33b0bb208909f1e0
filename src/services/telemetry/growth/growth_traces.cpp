/*
 * Keeps a trace of the chances of each finished match in the app data folder, one file per match
 * in a folder named by the scope key, and removes old ones. Cleaning touches only folders and
 * files whose names have the form that writing gives them, and file errors are passed over, as
 * nothing else depends on the traces.
 */
#include "base/core/atomic_file.hpp"
#include "base/core/codecs.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/telemetry/growth/growth_package.hpp"
#include "services/telemetry/growth/growth_upload.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::string_view traces_folder = "growth-opportunities", prefix = "match-", suffix = ".json";

// At least one digit must stand between the two parts: match-7.json fits, while match-.json, with
// just their 11 characters, does not.
bool is_trace_name(std::string_view name) {
    if (!name.starts_with(prefix) || !name.ends_with(suffix) || name.size() <= prefix.size() + suffix.size())
        return false;
    return std::ranges::all_of(name.substr(prefix.size(), name.size() - prefix.size() - suffix.size()), is_ascii_digit);
}

void clean_folder(const fs::path& folder) {
    constexpr auto kept = std::chrono::days(30);
    std::error_code none;
    // Collected first and removed afterwards, so that the folder doesn't change while it is being
    // read.
    std::vector<fs::path> old;
    for (fs::directory_iterator entry(folder, none), end; !none && entry != end; entry.increment(none)) {
        std::error_code unknown;
        // The status of the entry itself is asked, so a link is not taken for a trace.
        const bool is_trace = entry->symlink_status(unknown).type() == fs::file_type::regular &&
                              is_trace_name(entry->path().filename().string());
        const auto written = entry->last_write_time(unknown);
        if (!unknown && is_trace && fs::file_time_type::clock::now() - written > kept) old.push_back(entry->path());
    }
    for (const fs::path& file : old) fs::remove(file, none);
}

}

void write_growth_trace(const LiveRecord& record) {
    const auto data = app_data_dir();
    const Json trace = record.opportunities.trace();
    if (!data || trace.is_null()) return;
    // Nothing depends on it, and there may be one already.
    static_cast<void>(create_file(*data / traces_folder / growth_scope_key(record.binding.scope) /
                                      fmt::format("{}{}{}", prefix, record.game_id, suffix),
                                  trace.to_text()));
}

void clean_growth_traces() {
    const auto data = app_data_dir();
    if (!data) return;
    std::error_code none;
    // A missing folder sets the error and the loop doesn't run. The 64 hex digits are the length
    // of a growth_scope_key.
    for (fs::directory_iterator entry(*data / traces_folder, none), end; !none && entry != end; entry.increment(none)) {
        std::error_code unknown;
        if (entry->symlink_status(unknown).type() == fs::file_type::directory &&
            is_hex(entry->path().filename().string(), 64))
            clean_folder(entry->path());
    }
}

}
