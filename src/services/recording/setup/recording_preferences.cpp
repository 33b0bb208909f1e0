/*
 * Reads the stored recording preferences into a checked struct, writes them back as JSON, and
 * keeps the copy in force for code that has no settings at hand. Loading is strict: one bad member
 * makes parse_stored refuse the whole record, and readable_recording_preferences then picks out
 * what can still be used. Where nothing is stored, defaults come from the settings' notices, the
 * sound capability and the videos folder. The shared copy starts empty, so
 * init_recording_preferences has to run before current_recording_preferences can return a stored
 * choice.
 */
#include "services/recording/setup/recording_preferences.hpp"
#include <algorithm>
#include "base/core/async.hpp"
#include "base/core/json_fields.hpp"
#include "platform/recorder/capture_capabilities.hpp"
#include "platform/system/folders.hpp"
#include "services/recording/setup/recording_directories.hpp"
#include "services/recording/video/video_quality.hpp"
#include "services/settings/recording_defaults.hpp"

namespace tarnivel::recording {

namespace {

constexpr const char* preferences_key = "recordingPreferences";

// Nothing where the member is there but of another kind.
std::optional<bool> flag(const Json& stored, const char* key, std::optional<bool> otherwise = {}) {
    const Json* value = stored.find(key);
    return value ? value->as_bool() : otherwise;
}

// Entries that fail the name check are dropped without an error, so one bad folder doesn't cost
// the others.
std::vector<std::filesystem::path> stored_directories(const Json& stored) {
    std::vector<std::filesystem::path> known;
    const auto add = [&](const std::filesystem::path& folder) {
        if (known.size() < most_managed_directories && std::ranges::find(known, folder) == known.end())
            known.push_back(folder);
    };
    const auto& listed = stored["managedDirectories"].items();
    // Looks at no more than the first most_managed_directories entries, however long the stored
    // list is.
    for (std::size_t i = 0; i < std::min(listed.size(), most_managed_directories); ++i)
        if (check_managed_directory_name(text_of(listed[i]))) add(text_of(listed[i]));
    // The chosen folder counts as managed even if the list doesn't name it, but only while it
    // carries its marker.
    if (const std::filesystem::path current = text_of(stored["directory"]); has_recording_directory_marker(current))
        add(current);
    return known;
}

Result<RecordingPreferences> parse_stored(const Json& stored) {
    // A missing audioEnabled reads as false and a missing telemetryEnabled as true. The other two
    // have no fallback, so if they are missing the optional stays empty and the record is refused
    // below.
    const auto audio = flag(stored, "audioEnabled", false), telemetry = flag(stored, "telemetryEnabled", true),
               auto_cleanup = flag(stored, "autoCleanup"), completed = flag(stored, "onboardingCompleted");
    const auto directory = stored["directory"].as_text();
    // A missing or non-numeric limit becomes 0 and so fails the range check. The upper bound of
    // 4096 also makes the later cast to 32 bits lossless.
    const std::uint64_t limit = stored["maxStorageGiB"].as_u64().value_or(0);
    const Json* engine = stored.find("engine");
    if (stored["version"].as_u64() != 1 || !is_recording_quality(text_of(stored["quality"])) || !audio || !telemetry ||
        !auto_cleanup || !completed || !directory || limit < 1 || limit > largest_storage_gib ||
        (engine && !one_of(*engine, {"native", "obs"})))
        return fail("recording_preferences_invalid");
    // An empty folder is allowed; any other has to pass the same name check as the managed ones.
    if (!directory->empty()) TRY(check_managed_directory_name(*directory));
    return RecordingPreferences{.quality = std::string(text_of(stored["quality"])),
                                .directory = *directory,
                                .max_storage_gib = static_cast<std::uint32_t>(limit),
                                .auto_cleanup = *auto_cleanup,
                                .audio = *audio,
                                .telemetry = *telemetry,
                                .completed = *completed,
                                .managed_directories = stored_directories(stored)};
}

// Who recorded without sound before isn't given any unasked.
RecordingPreferences unchosen_preferences(const settings::Settings& settings) {
    const auto notices = settings::recording_default_on_setting(settings.document()).value_or(settings::NoticeState());
    RecordingPreferences preferences;
    // The machine is asked last: if either notice is set, the && ends before the capability check.
    preferences.audio =
        !notices.upgrade_pending && !notices.legacy_silent_audio_default && recorder::can_record_game_sound_alone();
    preferences.directory = managed_directory_for_parent(videos_folder()).value_or("");
    return preferences;
}

Guarded<std::optional<RecordingPreferences>>& current() {
    static Guarded<std::optional<RecordingPreferences>> preferences;
    return preferences;
}

}

bool RecordingPreferences::has_prepared_directory() const {
    return std::ranges::find(managed_directories, directory) != managed_directories.end() &&
           has_recording_directory_marker(directory);
}

// Writes the members that parse_stored reads, so the two have to change together. The engine is
// written as "native" even if "obs" was read.
Json RecordingPreferences::to_json() const {
    Json managed = Json::array();
    for (const auto& folder : managed_directories) managed.push(folder.string());
    return Json::object({{"version", 1},
                         {"quality", quality},
                         {"engine", "native"},
                         {"audioEnabled", audio},
                         {"telemetryEnabled", telemetry},
                         {"directory", directory.string()},
                         {"autoCleanup", auto_cleanup},
                         {"maxStorageGiB", max_storage_gib},
                         {"onboardingCompleted", completed},
                         {"managedDirectories", std::move(managed)}});
}

Result<RecordingPreferences> load_recording_preferences(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(preferences_key);
    // Defaults stand in only for a record that is absent. One that is there but unreadable gives
    // the error.
    return stored ? parse_stored(*stored) : unchosen_preferences(settings);
}

RecordingPreferences readable_recording_preferences(const settings::Settings& settings) {
    if (auto whole = load_recording_preferences(settings)) return *std::move(whole);
    // Without a record the load succeeds, so after a failure there is one to dereference.
    const auto stored = settings.read_setting_value(preferences_key);
    RecordingPreferences rest;
    // Quality, directory, limit and completed aren't rescued: they keep the struct's defaults,
    // "720p30", empty, 20 and false.
    rest.audio = flag(*stored, "audioEnabled").value_or(rest.audio);
    rest.telemetry = flag(*stored, "telemetryEnabled").value_or(rest.telemetry);
    rest.auto_cleanup = false;  // nobody knows what the player wants to lose
    rest.managed_directories = stored_directories(*stored);
    return rest;
}

std::optional<RecordingPreferences> current_recording_preferences() { return current().copy(); }

void set_current_recording_preferences(std::optional<RecordingPreferences> preferences) {
    *current().lock() = std::move(preferences);
}

Result<> init_recording_preferences(const settings::Settings& settings) {
    // What holds for others costs a look at the machine and can wait until somebody asks.
    const bool has_chosen = bool(settings.read_setting_value(preferences_key));
    // The readable part is put in force first, so that it already holds when the strict load below
    // reports an error.
    set_current_recording_preferences(has_chosen ? std::optional(readable_recording_preferences(settings))
                                                 : std::nullopt);
    if (has_chosen) TRY(load_recording_preferences(settings));
    return {};
}

std::vector<std::filesystem::path> recording_managed_directories() {
    auto folders = current_recording_preferences().value_or(RecordingPreferences()).managed_directories;
    // Filters a copy at each call, so a folder that gets its marker back shows up again.
    std::erase_if(folders, [](const auto& folder) { return !has_recording_directory_marker(folder); });
    return folders;
}

}
