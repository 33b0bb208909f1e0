#pragma once
#include <cstdlib>
#include <filesystem>
#include <string>

namespace tarnivel {

// The folder below which the program keeps its files, as long as this lives.
class DataFolder {
public:
    DataFolder() { setenv("APPDATA", path_.c_str(), 1); }
    ~DataFolder() { std::filesystem::remove_all(path_); }
    DataFolder(const DataFolder&) = delete;
    std::filesystem::path path() const { return path_; }

private:
    std::string path_ = [] {
        std::string name = std::filesystem::temp_directory_path() / "tarnivel-bench-XXXXXX";
        return std::string(mkdtemp(name.data()));
    }();
};

}
