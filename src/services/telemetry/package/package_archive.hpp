#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/zip_writer.hpp"

namespace tarnivel::telemetry {

// The archive of a package, within all its limits: its own size, that of its content, and that of each line of a
// recording. Whatever crosses one fails with "too_large".
class PackageArchive {
public:
    explicit PackageArchive(std::uint64_t max_compressed_bytes);

    Result<> add(std::string_view entry, std::string_view content);
    Result<> start(std::string_view entry);
    Result<> write_row(std::string_view line);                // with its end
    std::uint64_t entry_size() const { return entry_size_; }  // so far
    Result<std::string> finish() { return archive_.finish(); }

private:
    Result<> write(std::string_view content);

    ZipWriter archive_;
    std::uint64_t most_bytes_, longest_row_;
    std::uint64_t bytes_ = 0, entry_size_ = 0;
};

}
