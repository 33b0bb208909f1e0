#include "services/draft/build_plan/game_program_version.hpp"
#include "base/core/text.hpp"
#include "base/game/patch_version.hpp"
#include "platform/system/file_version.hpp"
#include "platform/system/process_snapshot.hpp"

namespace tarnivel::draft {

namespace {

constexpr std::string_view game_program = "League of Legends.exe";
constexpr Duration version_holds = 30s, failure_holds = 2s;

}

std::optional<GameProgramVersion::Program> GameProgramVersion::look_at(std::uint32_t process) {
    const auto path = process_image_path(process);
    if (!path || !ascii_equal(path->filename().string(), game_program)) return {};
    std::error_code failed;
    Program program{process, *path};
    if (std::filesystem::symlink_status(*path, failed).type() != std::filesystem::file_type::regular) return {};
    program.size = std::filesystem::file_size(*path, failed);
    if (!failed) program.written = std::filesystem::last_write_time(*path, failed);
    return failed ? std::nullopt : std::optional(std::move(program));
}

std::optional<std::string> GameProgramVersion::read(std::uint32_t process, std::string_view process_name,
                                                    TimePoint now) {
    if (process == 0 || !ascii_equal(process_name, game_program)) {
        reset();
        return {};
    }
    if (process != process_) reset();
    process_ = process;
    const bool failed_lately = !program_ && now < holds_until_;
    if (failed_lately) return {};

    auto program = look_at(process);
    if (program && program == program_ && now < holds_until_) return version_;
    const auto file_version = program ? windows_file_version(program->path) : std::nullopt;
    const bool has_changed = !program || look_at(process) != program;  // it ended, or was replaced while being read
    version_ = file_version && !has_changed ? parse_game_version(*file_version) : std::nullopt;
    holds_until_ = now + (version_ ? version_holds : failure_holds);
    program_ = has_changed ? std::nullopt : std::move(program);
    return version_;
}

}
