/*
 * Reads and writes big-endian numbers, finds boxes in an MP4 file and edits a file in place.
 * Mp4Reader takes the file's size once, on opening; box_at checks each header against the range
 * its caller gives, and each_child steps along by the ends that box_at returns. FileEditor has a
 * descriptor of its own and knows nothing of boxes. Errors of the reader carry one common prefix
 * and the step that failed.
 */
#include "platform/recorder/mp4_boxes.hpp"
#include <fcntl.h>
#include <unistd.h>
#include <algorithm>
#include <cerrno>
#include <limits>
#include "base/core/own_files.hpp"

namespace tarnivel::recorder {

namespace {

constexpr std::string_view failure_prefix = "playback_video_validation_failed:";

// Bytes 01 02 give 258. Without the cast, a byte from 0x80 up could count as negative and spoil
// the higher bits.
std::uint64_t number(std::string_view bytes) {
    std::uint64_t value = 0;
    for (const char byte : bytes) value = value << 8 | static_cast<unsigned char>(byte);
    return value;
}

// Fills from the last byte backwards, so a value too large for `count` bytes loses its highest
// part; u32_bytes limits its value before it comes here.
std::string bytes_of(std::uint64_t value, std::size_t count) {
    std::string bytes(count, '\0');
    for (auto byte = bytes.rbegin(); byte != bytes.rend(); ++byte, value >>= 8) *byte = static_cast<char>(value & 0xff);
    return bytes;
}

}

std::uint32_t u32_at(std::string_view bytes, std::size_t position) {
    return static_cast<std::uint32_t>(number(bytes.substr(position, 4)));
}
std::uint64_t u64_at(std::string_view bytes, std::size_t position) { return number(bytes.substr(position, 8)); }
std::string u32_bytes(std::uint64_t value) {
    return bytes_of(std::min<std::uint64_t>(value, std::numeric_limits<std::uint32_t>::max()), 4);
}
std::string u64_bytes(std::uint64_t value) { return bytes_of(value, 8); }

std::unexpected<Error> invalid_video(std::string_view reason) {
    return fail(std::string(failure_prefix) + std::string(reason));
}
std::unexpected<Error> failed_step(std::string_view step, const Error& error) {
    return invalid_video(fmt::format("{}:{}", step, error.text()));
}

Result<Mp4Reader> Mp4Reader::open(const std::filesystem::path& path) {
    auto file = FileReader::open(path);
    if (!file) return failed_step("open", file.error());
    const auto size = file->size();
    if (!size) return failed_step("metadata", size.error());
    return Mp4Reader(std::move(*file), *size);
}

Result<std::string> Mp4Reader::read(std::uint64_t position, std::uint64_t size, std::string_view step) {
    if (const auto found = file_.skip_to(position); !found) return failed_step("seek", found.error());
    std::string bytes(size, '\0');
    const auto count = file_.read(bytes.data(), bytes.size());
    if (!count) return failed_step(step, count.error());
    if (*count < size) return failed_step(step, Error("unexpected end of file"));
    return bytes;
}

Result<Mp4Box> Mp4Reader::box_at(std::uint64_t start, std::uint64_t end) {
    if (end < start || end - start < 8) return invalid_video("truncated_box_header");
    const std::string header = TRY(read(start, 8, "header"));
    std::uint64_t size = u32_at(header, 0), header_size = 8;
    if (size == 0) size = end - start;
    // A size of 1 means that the real one follows in 8 more bytes, so the payload begins 16 bytes
    // after the start instead of 8.
    if (size == 1) {
        size = u64_at(TRY(read(start + 8, 8, "extended")), 0);
        header_size = 16;
    }
    // An extended size of 0 would put the box's end at its start, and each_child would never move
    // on. A box at 40 with size 24, in a range up to 100, gets payload 48 and end 64.
    if (size < header_size || size > end - start) return invalid_video("invalid_box_size");
    return Mp4Box{header.substr(4), start, start + header_size, start + size};
}

Result<std::string> Mp4Reader::payload(const Mp4Box& box, std::uint64_t size) {
    if (box.end - box.payload < size) return invalid_video("truncated_box_payload");
    return read(box.payload, size, "payload");
}

Result<FileEditor> FileEditor::open(const std::filesystem::path& path) {
    return FileEditor(TRY(open_in(TRY(open_own_folder(path.parent_path())), path.filename(), O_RDWR, 0)));
}

// Near the end of the file this gives fewer bytes than asked for, or none, without an error. pread
// leaves the descriptor's position alone.
Result<std::string> FileEditor::read_at(std::uint64_t position, std::size_t size) const {
    std::string bytes(size, '\0');
    const ssize_t count = ::pread(file_.descriptor(), bytes.data(), size, static_cast<off_t>(position));
    if (count < 0) return file_failure();
    bytes.resize(static_cast<std::size_t>(count));
    return bytes;
}

// Sets the descriptor's one position and writes from there, so two writes at the same time through
// one editor could land in the wrong place.
Result<> FileEditor::write_at(std::uint64_t position, std::string_view bytes) const {
    if (::lseek(file_.descriptor(), static_cast<off_t>(position), SEEK_SET) < 0) return file_failure();
    return write_all(file_.descriptor(), bytes);
}

Result<> FileEditor::set_size(std::uint64_t size) const {
    if (::ftruncate(file_.descriptor(), static_cast<off_t>(size)) != 0) return file_failure();
    return {};
}

Result<> FileEditor::flush_to_disk() const {
    if (::fsync(file_.descriptor()) != 0) return file_failure();
    return {};
}

}
