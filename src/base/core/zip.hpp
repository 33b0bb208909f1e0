/*
 * Gives access to the entries of a ZIP archive, by name with a size limit or by position in
 * pieces. The archive and its entry list live in a State that moves with the reader.
 */
#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

struct ZipEntry {
    std::string name;
    // As the archive's directory states it; 0 where it states none.
    std::uint64_t size = 0;
    bool is_folder = false;
    // Also set for other special files, such as devices.
    bool is_link = false;
};

class ZipReader {
public:
    static Result<ZipReader> open(const std::filesystem::path& path);
    static Result<ZipReader> from_memory(std::string data);
    ZipReader(ZipReader&&) noexcept;
    ~ZipReader();

    const std::vector<ZipEntry>& entries() const;
    Result<std::string> read(std::string_view name, std::size_t limit) const;
    // Hands an entry's content over in pieces, for what needs checks of its own while it unpacks.
    Result<> read(std::size_t entry, const std::function<Result<>(std::string_view)>& take) const;

private:
    struct State;
    explicit ZipReader(std::unique_ptr<State> state);
    std::unique_ptr<State> state_;
};

}
