#include "services/diagnostics/crash_dumps.hpp"
#include "base/core/log.hpp"
#include "platform/system/crash_dumps.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_app_lib::client_diagnostics"};
std::atomic<bool> configured = false;

}

void register_crash_dumps() {
    const auto program = executable_path();
    if (!program || !program->has_filename())
        return log::warn(target, "crash dump diagnostics: current executable name unavailable");
    const auto folder = crash_dump_dir();
    if (!folder) return log::warn(target, "crash dump diagnostics: app data directory unavailable");

    const std::string name = program->filename().string();
    if (const auto written = write_crash_dumps(*folder); !written)
        return log::warn(target, "windows crash dump configuration failed",
                         {{"error", written.error().text()}, {"exe", name}, {"path", folder->string()}});
    configured = true;
    log::info(target, "windows crash dumps configured",
              {{"exe", name}, {"path", folder->string()}, {"dump_count", most_crash_dumps}});
}

bool crash_dumps_configured() { return configured; }

Json build_minidump_index() {
    constexpr std::size_t most_files = 8;
    const auto folder = crash_dump_dir();
    auto dumps = folder ? list_crash_dumps(*folder) : std::vector<CrashDump>();
    if (dumps.size() > most_files) dumps.resize(most_files);

    Json files = Json::array();
    for (const CrashDump& dump : dumps)
        files.push(Json::object({{"name", dump.path.filename().string()},
                                 {"path", dump.path.string()},
                                 {"bytes", dump.bytes},
                                 {"modifiedUnixMs", dump.written_at_ms}}));
    std::error_code error;
    return Json::object({{"enabled", true},
                         {"configured", crash_dumps_configured()},
                         {"path", folder ? folder->string() : ""},
                         {"folderExists", folder && std::filesystem::exists(*folder, error)},
                         {"dumpType", "minidump"},
                         {"dumpCount", most_crash_dumps},
                         {"fileCount", dumps.size()},
                         {"files", std::move(files)}});
}

}
