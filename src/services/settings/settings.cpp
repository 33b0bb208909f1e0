/*
 * Keeps the document in memory and its file in step with two locks. `writing_` is held for a whole
 * change, file included, the document's own lock just to read, copy or swap, so that readers get
 * by while the disk is slow.
 */
#include "services/settings/settings.hpp"
#include "services/settings/settings_file.hpp"

namespace tarnivel::settings {

Settings::Settings(fs::path path, SettingsDocument document, CoachFeatures coach_features)
    : path_(std::move(path)),
      document_(std::move(document)),
      coach_features_migrated_(coach_features == CoachFeatures::migrated) {}

SettingValue Settings::read_setting_value(std::string_view key) const { return document_.lock()->read(key); }

SettingsDocument Settings::document() const { return document_.copy(); }

Result<> Settings::commit_setting_value(std::string_view key, Json value) {
    return change_settings([&](SettingsDocument& document) -> Result<> {
        document.set(key, std::move(value));
        return {};
    });
}

Result<> Settings::store_setting_value(std::string_view key, Json value) {
    const std::lock_guard writing(writing_);
    // The document's lock ends with this statement, before the file is written.
    document_.lock()->set(key, std::move(value));
    return write();
}

Result<> Settings::change_settings(const std::function<Result<>(SettingsDocument&)>& change, Unwritten unwritten) {
    const std::lock_guard writing(writing_);
    const SettingsDocument before = document();
    SettingsDocument changed = before;
    TRY(change(changed));
    // Compares which value objects are shared, not what they contain: setting a key to an equal
    // value still counts as a change and is written.
    if (changed.same_values(before)) return {};
    if (unwritten == Unwritten::dropped) TRY(write_settings_file(path_, changed));
    *document_.lock() = std::move(changed);
    if (unwritten == Unwritten::kept) return write();
    // The file now holds the whole document, with anything an earlier write failed to bring there.
    is_late_ = false;
    return {};
}

Result<> Settings::write_late() {
    if (!is_late_) return {};
    const std::lock_guard writing(writing_);
    return write();
}

Result<> Settings::write() {
    auto written = write_settings_file(path_, document());
    is_late_ = !written;
    return written;
}

bool Settings::take_coach_features_migrated() { return coach_features_migrated_.exchange(false); }

}
