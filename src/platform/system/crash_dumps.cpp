/*
 * Lists the crash dumps in a folder with their size and time, as far as the file system tells
 * them.
 */
#include "platform/system/crash_dumps.hpp"
#include "base/core/file_times.hpp"
#include "base/core/text.hpp"
#include "platform/system/runtime_env.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

Result<fs::path> crash_dump_dir() {
    return TRY(app_data_dir())
    / "crash-dumps";
}

std::vector<CrashDump> list_crash_dumps(const fs::path& folder) {
    std::vector<CrashDump> dumps;
    std::error_code error;
    // A folder that can't be opened gives an empty list; an error on the way keeps what was found
    // so far.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        if (ascii_lower(entry->path().extension().string()) != ".dmp") continue;
        std::error_code unknown;
        CrashDump dump{.path = entry->path()};
        // An error of its own, so that one unreadable file doesn't end the loop. Its value stays
        // 0, and without a time it sorts last.
        if (const auto bytes = entry->file_size(unknown); !unknown) dump.bytes = bytes;
        if (const auto written = entry->last_write_time(unknown); !unknown) dump.written_at_ms = unix_ms_of(written);
        dumps.push_back(std::move(dump));
    }
    std::ranges::stable_sort(dumps, std::greater(), &CrashDump::written_at_ms);
    return dumps;
}

}
