#include "services/recording/setup/recording_setup.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recording {

Result<RecordingSessionSetup> resolve_recording_setup(settings::Settings&) {
    return missing<"recording: preferences">();
}

}
