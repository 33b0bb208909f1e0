#include "services/recording/setup/recording_preferences.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<RecordingPreferences> load_recording_preferences(const settings::Settings&) {
    return missing<"recording: preferences">();
}

std::optional<RecordingPreferences> current_recording_preferences() { return missing<"recording: preferences">(); }
void set_current_recording_preferences(std::optional<RecordingPreferences>) { missing<"recording: preferences">(); }

}
