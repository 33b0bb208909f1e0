#include "services/telemetry/package/package_archive.hpp"

namespace tarnivel::telemetry {

namespace {
constexpr std::uint64_t mib = 1 << 20;
}

// The more the service takes, the more there may be to begin with.
PackageArchive::PackageArchive(std::uint64_t max_compressed_bytes)
    : archive_(max_compressed_bytes),
      most_bytes_(max_compressed_bytes <= 8 * mib    ? 128 * mib
                  : max_compressed_bytes <= 64 * mib ? 768 * mib
                                                     : 1536 * mib),
      longest_row_(max_compressed_bytes <= 8 * mib ? 2 * mib : 8 * mib) {}

Result<> PackageArchive::start(std::string_view entry) {
    entry_size_ = 0;
    return archive_.start(entry);
}

Result<> PackageArchive::add(std::string_view entry, std::string_view content) {
    TRY(start(entry));
    return write(content);
}

Result<> PackageArchive::write_row(std::string_view line) {
    if (line.size() > longest_row_) return fail("too_large");
    return write(line);
}

Result<> PackageArchive::write(std::string_view content) {
    if (content.size() > most_bytes_ - bytes_) return fail("too_large");
    bytes_ += content.size();
    entry_size_ += content.size();
    return archive_.write(content);
}

}
