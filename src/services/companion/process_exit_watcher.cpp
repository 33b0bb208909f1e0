#include "services/companion/process_exit_watcher.hpp"

namespace tarnivel::companion {

ProcessExitWatcher::ProcessExitWatcher(std::uint32_t process_id, std::string process_name, ProcessExitEvents& events,
                                       Clock& clock) {
    auto tell = [process_id, name = std::move(process_name), &events, &clock](std::string_view kind, bool failed) {
        events.offer({clock.unix_ms_u64(), name, kind, process_id, failed});
    };
    if (const auto process = ProcessHandle::open(process_id))
        notice_ = process->notify([tell] { tell("native_process_handle_signaled", false); });
    else
        tell("process_handle_unavailable", true);
}

}
