#pragma once
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include "base/core/file_streams.hpp"

// MP4 files as what they are: boxes in boxes, all numbers with their highest byte first.
namespace tarnivel::recorder {

struct Mp4Box {
    std::string type;
    std::uint64_t start = 0;
    std::uint64_t payload = 0;
    std::uint64_t end = 0;
};

std::uint32_t u32_at(std::string_view bytes, std::size_t position);
std::uint64_t u64_at(std::string_view bytes, std::size_t position);
std::string u32_bytes(std::uint64_t value);  // the largest there is for what doesn't fit
std::string u64_bytes(std::uint64_t value);

std::unexpected<Error> invalid_video(std::string_view reason);
std::unexpected<Error> failed_step(std::string_view step, const Error& error);

// Reads boxes, never media.
class Mp4Reader {
public:
    static Result<Mp4Reader> open(const std::filesystem::path& path);
    std::uint64_t size() const { return size_; }
    Result<Mp4Box> box_at(std::uint64_t start, std::uint64_t end);
    Result<std::string> payload(const Mp4Box& box, std::uint64_t size);  // the first so many bytes

    // Each box in a payload, until the visitor fails.
    template <class Visit>
    Result<> each_child(const Mp4Box& parent, Visit visit) {
        for (std::uint64_t at = parent.payload; at < parent.end;) {
            const Mp4Box child = TRY(box_at(at, parent.end));
            TRY(visit(child));
            at = child.end;
        }
        return {};
    }

private:
    Mp4Reader(FileReader file, std::uint64_t size) : file_(std::move(file)), size_(size) {}
    Result<std::string> read(std::uint64_t position, std::uint64_t size, std::string_view step);

    FileReader file_;
    std::uint64_t size_;
};

// Changes a file that exists, in place.
class FileEditor {
public:
    static Result<FileEditor> open(const std::filesystem::path& path);
    Result<std::string> read_at(std::uint64_t position, std::size_t size) const;
    Result<> write_at(std::uint64_t position, std::string_view bytes) const;
    Result<> set_size(std::uint64_t size) const;
    Result<> flush_to_disk() const;

private:
    explicit FileEditor(OpenFile file) : file_(std::move(file)) {}
    OpenFile file_;
};

}
