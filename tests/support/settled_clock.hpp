#pragma once
#include "base/core/atomic_file.hpp"
#include "base/core/clock.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel::test {

// As if the machine's clock had been right for days: only then is anything deleted for its age.
inline void settle_clock() {
    const std::uint64_t now = system_clock().unix_ms_u64();
    static_cast<void>(
        replace_json(app_data_dir().value() / "clock.json", Json::object({{"settledMs", now}, {"waitingMs", now}})));
}

}
