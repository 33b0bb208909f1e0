#pragma once
#include <filesystem>
#include "base/core/result.hpp"

namespace tarnivel {

inline constexpr std::string_view open_for_writing = "file is open for writing";

// Keeps others from writing to an open file while it is checked and used: they wait until the guard ends. The file must
// stay open meanwhile.
class FileGuard {
public:
    static Result<FileGuard> hold(int descriptor);  // fails with `open_for_writing` while somebody has it so
    FileGuard(FileGuard&& other) noexcept;
    ~FileGuard();

    // False when the path now names another file: a guard doesn't keep anyone from moving it.
    bool is_still_at(const std::filesystem::path& path) const;

private:
    explicit FileGuard(int descriptor) : descriptor_(descriptor) {}
    int descriptor_;
};

}
