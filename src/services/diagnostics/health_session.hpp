#pragma once
#include <atomic>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"
#include "base/core/failures.hpp"
#include "base/core/json.hpp"

namespace tarnivel::diagnostics {

// How the run before this one ended, and what it left
struct StartupReport {
    std::string_view previous_exit;  // "first_run", "clean", "program_panic", "unclean_startup", "unclean_runtime"
    std::string_view previous_uptime;
    std::string previous_version, panic_location, panic_signature;
    std::uint64_t new_crash_dumps = 0, webview_failures = 0;
    bool crash_dumps_configured = false;

    Json to_json() const;
};

// Notes on the disk that the program runs, so that its next start knows how it ended. Its file's date is the last sign
// of life: a program that has nothing to tell writes nothing else.
class HealthSession {
public:
    struct Place {
        std::filesystem::path logs, sessions, crash_dumps;
        std::string session_id;
    };
    explicit HealthSession(std::optional<Place> place, Clock& clock = system_clock());  // without one, does nothing

    static std::optional<Place> place_of_program();

    void begin(std::string_view version, bool crash_dumps_configured);
    const std::optional<StartupReport>& startup_report() const { return report_; }  // once it has begun

    // From any thread, whatever it holds: what can't be written at once isn't.
    void record_panic(const Failure& failure);
    void show_sign_of_life();
    void mark_clean_exit();

private:
    struct Turn;

    std::optional<Place> place_;
    Clock& clock_;
    std::optional<std::uint64_t> last_run_seen_ms_;  // the file's date, before this run writes to it
    std::atomic<bool> is_busy_ = false;
    std::optional<StartupReport> report_;
};

// Without folders that tell who built or runs the program; empty when nothing safe remains.
std::string sanitize_panic_location(std::string_view file, unsigned line, unsigned column);
std::string sanitize_app_version(std::string_view version);

}
