#include "platform/system/linux/process_files.hpp"
#include <dirent.h>
#include <unistd.h>
#include <algorithm>
#include <array>
#include <climits>
#include "base/core/atomic_file.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

fs::path process_folder(std::uint32_t pid) { return fs::path("/proc") / std::to_string(pid); }

static std::vector<std::uint32_t> ids_in(const fs::path& path) {
    struct Close {
        void operator()(DIR* folder) const { ::closedir(folder); }
    };
    std::vector<std::uint32_t> ids;
    const std::unique_ptr<DIR, Close> folder(::opendir(path.c_str()));
    while (const dirent* entry = folder ? ::readdir(folder.get()) : nullptr)
        if (const auto id = parse_u64(entry->d_name)) ids.push_back(static_cast<std::uint32_t>(*id));
    std::ranges::sort(ids);
    return ids;
}

std::vector<std::uint32_t> process_ids() { return ids_in("/proc"); }

std::vector<std::uint32_t> children_of(std::uint32_t pid) {
    // Each belongs to the thread that started it.
    std::vector<std::uint32_t> children;
    for (const std::uint32_t thread : ids_in(process_folder(pid) / "task")) {
        const auto content = read_file(process_folder(pid) / "task" / std::to_string(thread) / "children");
        for (const std::string_view child : split_white_space(content ? std::string_view(*content) : ""))
            if (const auto id = parse_u64(child)) children.push_back(static_cast<std::uint32_t>(*id));
    }
    return children;
}

std::optional<ProcessStat> read_process_stat(std::uint32_t pid) {
    const std::string content = read_file(process_folder(pid) / "stat").value_or("");
    const std::size_t open = content.find('('), close = content.rfind(')');  // the name may hold brackets itself
    if (open == std::string::npos || close == std::string::npos) return {};
    const auto fields = split_white_space(std::string_view(content).substr(close + 1));
    if (fields.size() < 20) return {};
    return ProcessStat{content.substr(open + 1, close - open - 1), fields[0][0],
                       static_cast<std::uint32_t>(parse_u64(fields[1]).value_or(0)), parse_i64(fields[19]).value_or(0)};
}

// Without paths of the standard library, which take longer than the system's answer: this is asked again and again for
// all processes.
std::expected<std::string, std::error_code> read_executable_link(const std::string& link) {
    std::array<char, PATH_MAX> buffer;
    const ssize_t size = ::readlink(link.c_str(), buffer.data(), buffer.size());
    if (size < 0) return std::unexpected(std::error_code(errno, std::system_category()));
    std::string target(buffer.data(), static_cast<std::size_t>(size));
    constexpr std::string_view mark = " (deleted)";
    std::error_code error;
    if (target.ends_with(mark) && !fs::exists(target, error)) target.resize(target.size() - mark.size());
    return target;
}

}
