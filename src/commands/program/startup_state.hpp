#pragma once
#include <atomic>
#include <string>
#include "base/core/async.hpp"
#include "base/core/json.hpp"

namespace tarnivel::commands {

// What the launcher window shows while the program starts.
struct LauncherState {
    enum class Kind { checking, delta, full, installing, reinstall, failed, main_timed_out, starting };
    Kind kind = Kind::checking;
    std::string version;                          // delta, full, installing, reinstall
    std::uint64_t downloaded = 0;                 // delta, full
    std::optional<std::uint64_t> content_length;  // delta, full
    std::string reason;                           // failed
    std::uint64_t seconds = 0;                    // failed: left until the start goes on

    std::string_view log_name() const;
    Json to_json() const;
};

// The start as a whole; one managed object.
struct Startup {
    Guarded<LauncherState> state;
    Signal main_ready;  // raised by the main page
    Signal retry;       // raised by the launcher page
    std::atomic<bool> page_loaded = false;
    std::atomic<bool> show_requested = false;
    std::atomic<bool> main_shown = false;  // the launcher's work is over
};

}
