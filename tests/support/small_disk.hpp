#pragma once
#include <sys/mount.h>
#include <filesystem>
#include <fstream>

namespace tarnivel::test {

// A disk of a few megabytes in the place of a folder, on a machine of the test's own (own_machine.hpp).
class SmallDisk {
public:
    explicit SmallDisk(std::filesystem::path folder) : folder_(std::move(folder)) {
        std::filesystem::create_directories(folder_);
        is_there_ = ::mount("none", folder_.c_str(), "tmpfs", 0, "size=4m,mode=755") == 0;
    }
    ~SmallDisk() {
        if (is_there_) ::umount2(folder_.c_str(), MNT_DETACH);
    }
    SmallDisk(const SmallDisk&) = delete;

    bool is_there() const { return is_there_; }  // not every system allows it

    void fill() const {
        std::ofstream file(filler(), std::ios::binary);
        while (file << std::string(4096, 'x') << std::flush) {
        }
    }
    void make_room() const { std::filesystem::remove(filler()); }

private:
    std::filesystem::path filler() const { return folder_ / "filler"; }

    std::filesystem::path folder_;
    bool is_there_ = false;
};

}
