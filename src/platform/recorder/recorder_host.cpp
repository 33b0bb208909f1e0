#include "platform/recorder/recorder_host.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::recorder {

Result<Program> recorder_worker_command_line() { return missing<"recorder: host">(); }

Result<StartedRecorder> start_recorder_worker(const Scope&, const Program&, const StartRequest&) {
    return missing<"recorder: host">();
}

Result<StoppedRecorder> stop_recorder_worker(const Scope&, std::unique_ptr<RecorderHost>) {
    return missing<"recorder: host">();
}

}
