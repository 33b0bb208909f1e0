#pragma once
#include <cstddef>
#include <cstdint>
#include <limits>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

// Makes a ZIP archive in memory out of what comes in pieces. Its entries tell neither when nor by whom they were made.
class ZipWriter {
public:
    // "too_large" as soon as the archive would grow beyond the limit; then it is lost.
    explicit ZipWriter(std::size_t limit = std::numeric_limits<std::size_t>::max());
    ~ZipWriter();

    Result<> start(std::string_view name);  // what is written from now on belongs to this entry
    Result<> write(std::string_view piece);
    Result<> add(std::string_view name, std::string_view content);
    Result<std::string> finish();  // once

private:
    struct Compressor;
    struct Entry {
        std::string name;
        std::size_t offset = 0;  // of its header
        std::uint32_t crc = 0;
        std::uint64_t size = 0, packed_size = 0;
    };

    Result<> compress(std::string_view piece, int flush);
    Result<> append(std::string_view data);
    Result<> end_entry();

    const std::size_t limit_;
    std::string data_;
    std::vector<Entry> entries_;
    std::unique_ptr<Compressor> compressor_;
    bool is_open_ = false;  // the last entry
};

}
