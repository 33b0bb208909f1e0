#include "platform/system/linux/process_files.hpp"
#include <dirent.h>
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel {

namespace fs = std::filesystem;

fs::path process_folder(std::uint32_t pid) { return fs::path("/proc") / std::to_string(pid); }

std::vector<std::uint32_t> process_ids() {
    struct Close {
        void operator()(DIR* folder) const { ::closedir(folder); }
    };
    std::vector<std::uint32_t> ids;
    const std::unique_ptr<DIR, Close> folder(::opendir("/proc"));
    while (const dirent* entry = folder ? ::readdir(folder.get()) : nullptr)
        if (const auto id = parse_u64(entry->d_name)) ids.push_back(static_cast<std::uint32_t>(*id));
    std::ranges::sort(ids);
    return ids;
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
