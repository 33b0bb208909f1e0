#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::companion {

struct ProcessExitEvent {
    std::uint64_t observed_at_ms = 0;
    std::string process_name;
    std::string_view kind;  // "native_process_handle_signaled" or "process_handle_unavailable"
    std::uint32_t process_id = 0;
    bool failed = false;  // nobody saw the process end
};
using ProcessExitEvents = Queue<ProcessExitEvent>;

// Tells once when a process ends, or at once that it can't be watched. Tells nothing more when it has gone itself.
class ProcessExitWatcher {
public:
    // The events and the clock outlive it.
    ProcessExitWatcher(std::uint32_t process_id, std::string process_name, ProcessExitEvents& events, Clock& clock);

private:
    std::optional<ProcessHandle::ExitNotice> notice_;
};

}
