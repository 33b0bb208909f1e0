#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include "base/core/async.hpp"
#include "base/core/atomic_file.hpp"
#include "services/settings/settings_document.hpp"

namespace tarnivel::settings {

// The user's settings: one document in memory and in a file. Any thread may read and write. Readers never wait for the
// file; writers follow one another, and each of them writes the whole file before the next one begins.
class Settings {
public:
    // A flag that the load sets when it changed the features' values, so that set-up announces them.
    enum class CoachFeatures { as_stored, migrated };

    Settings(fs::path path, SettingsDocument document, CoachFeatures coach_features = CoachFeatures::as_stored);

    SettingValue read_setting_value(std::string_view key) const;
    SettingsDocument document() const;
    const fs::path& path() const { return path_; }  // the same for the whole run

    // Writes first: a failed write leaves the old value in force.
    Result<> commit_setting_value(std::string_view key, Json value);
    // The new value holds at once and stays even when the write fails; the next write takes it along.
    Result<> store_setting_value(std::string_view key, Json value);
    // For what reads before it writes, or changes several values that belong together. Nobody else writes meanwhile.
    // Writes first, like a commit, or holds at once, like a store. Nothing happens when the function fails or sets
    // nothing. It must not write settings itself.
    enum class Unwritten { dropped, kept };
    Result<> change_settings(const std::function<Result<>(SettingsDocument&)>& change,
                             Unwritten unwritten = Unwritten::dropped);
    Result<> write_late();  // what holds although it couldn't be written, if there is any

    // True once after a load that rewrote `betaCoachFeatures`.
    bool take_coach_features_migrated();

private:
    Result<> write();  // for who holds `writing_`

    const fs::path path_;
    std::mutex writing_;
    std::atomic<bool> is_late_ = false;  // the file is behind the document
    Guarded<SettingsDocument> document_;
    std::atomic<bool> coach_features_migrated_;
};

}
