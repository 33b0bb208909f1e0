#pragma once
#include <filesystem>
#include "base/core/result.hpp"

namespace tarnivel {

// A folder for what is only needed while something is made. Nobody else can look into it, and it goes with all that
// lies in it.
class WorkFolder {
public:
    static Result<WorkFolder> make();
    WorkFolder(WorkFolder&& other) noexcept;
    ~WorkFolder();

    const std::filesystem::path& path() const { return path_; }

private:
    explicit WorkFolder(std::filesystem::path path) : path_(std::move(path)) {}
    std::filesystem::path path_;
};

}
