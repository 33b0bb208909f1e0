#pragma once
#include <array>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/atomic_file.hpp"
#include "base/core/log.hpp"

// Where the program's log goes: four files of limited size, so that the noisy areas don't crowd out the others.
namespace tarnivel {

// Sends the log to the files below the program's data folder; to standard output when that can't be done. What is
// logged follows from TARNIVEL_LOG (see LogFilter), else from "info".
void install_runtime_log(const Result<std::filesystem::path>& app_data_dir);

struct LogFileRow {
    std::string_view name;
    std::uint64_t size_limit;  // 0: none
    int copies;                // name.1 is the newest
};
enum class LogSlot { application, capture, overlay, connection };
inline constexpr std::array<LogFileRow, 4> log_files{{{"tarnivel.log", 8 << 20, 3},
                                                      {"capture.log", 1 << 20, 1},
                                                      {"overlay.log", 1 << 20, 1},
                                                      {"connection.log", 1 << 20, 1}}};

LogSlot route_log_target(std::string_view target);

// A log file that makes room for itself. Safe to use from any thread.
class RotatingLogFile {
public:
    static Result<std::shared_ptr<RotatingLogFile>> open(std::filesystem::path folder, const LogFileRow& row);
    Result<> write(std::string_view line);

private:
    RotatingLogFile(std::filesystem::path folder, const LogFileRow& row) : folder_(std::move(folder)), row_(row) {}
    Result<> start_new_file();

    const std::filesystem::path folder_;
    const LogFileRow row_;
    std::mutex mutex_;
    std::optional<LineFile> file_;  // nothing after a failed opening, until one succeeds
};

Result<> rotate_log_files(const std::filesystem::path& folder, std::string_view name, int copies);

// A slot whose own file can't be opened writes to the application log.
class LogRouting {
public:
    static Result<LogRouting> open(const Result<std::filesystem::path>& app_data_dir);
    RotatingLogFile& select_log_writer(std::string_view target) const {
        return *files_[static_cast<std::size_t>(route_log_target(target))];
    }

private:
    std::array<std::shared_ptr<RotatingLogFile>, log_files.size()> files_;
};

// "info", or "info,tarnivel_app_lib::lcu=debug": a level for everything and for single areas.
class LogFilter {
public:
    static std::optional<LogFilter> parse(std::string_view directives);
    bool takes(log::Level level, std::string_view target) const;  // the longest area that fits decides
    log::Level most_verbose() const;

private:
    struct Area {
        std::string target;  // empty: everything
        log::Level level;
    };
    std::vector<Area> areas_;  // longest first
};

// True for the module itself and for what lies below it: "a::b" is in "a", "ab" isn't.
bool is_in_module(std::string_view target, std::string_view module);

}
