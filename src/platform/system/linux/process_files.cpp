#include "platform/system/linux/process_files.hpp"
#include <fcntl.h>
#include <unistd.h>
#include "base/core/file_streams.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

fs::path process_folder(std::uint32_t pid) { return fs::path("/proc") / std::to_string(pid); }

std::optional<std::string> read_process_file(const fs::path& path) {
    const OpenFile file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (file.descriptor() < 0) return {};
    std::string content;
    char part[4096];
    while (true) {
        const ssize_t count = ::read(file.descriptor(), part, sizeof part);
        if (count < 0) return {};
        if (count == 0) return content;
        content.append(part, static_cast<std::size_t>(count));
    }
}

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
