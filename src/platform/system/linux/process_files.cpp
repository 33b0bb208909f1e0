#include "platform/system/linux/process_files.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

fs::path process_folder(std::uint32_t pid) { return fs::path("/proc") / std::to_string(pid); }

std::optional<fs::path> read_executable_link(const fs::path& link) {
    std::error_code error;
    fs::path target = fs::read_symlink(link, error);
    if (error) return {};
    constexpr std::string_view mark = " (deleted)";
    std::string text = target.string();
    if (!text.ends_with(mark) || fs::exists(target, error)) return target;
    text.resize(text.size() - mark.size());
    return fs::path(text);
}

}
