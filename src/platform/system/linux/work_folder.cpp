#include "platform/system/work_folder.hpp"
#include <cstdlib>
#include "base/core/file_streams.hpp"
#include "platform/system/folders.hpp"

namespace tarnivel {

Result<WorkFolder> WorkFolder::make() {
    std::string path = (temporary_folder() / "tarnivel-XXXXXX").string();
    if (!::mkdtemp(path.data())) return file_failure();
    return WorkFolder(path);
}

WorkFolder::WorkFolder(WorkFolder&& other) noexcept : path_(std::exchange(other.path_, {})) {}

WorkFolder::~WorkFolder() {
    std::error_code stays;
    if (!path_.empty()) std::filesystem::remove_all(path_, stays);
}

}
