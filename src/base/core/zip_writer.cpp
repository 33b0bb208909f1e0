/*
 * Builds a ZIP archive in one growing string. Each entry gets a local header with zeros for
 * checksum and sizes, then its compressed data; ending the entry writes the real numbers over
 * those zeros. Starting the next entry or finishing ends the open one, and finish then adds the
 * directory, which points back to each header. Growth of the string goes through append, where the
 * limit is enforced.
 */
#include "base/core/zip_writer.hpp"
#include <zlib.h>
#include <algorithm>
#include <stdexcept>

namespace tarnivel {

namespace {

constexpr std::size_t most = std::numeric_limits<std::uint32_t>::max();  // of anything, in archives of this form
constexpr std::uint16_t needed_version = 20, made_by_unix = 3 << 8, utf8_names = 0x0800, deflated = 8;
// The upper half is the date: month 1 shifted left by 5, plus day 1, is 0x21, with the year
// counted from 1980. The lower half is the time, zero.
constexpr std::uint32_t dated_1980 = 0x0021'0000;          // 1 January, midnight
constexpr std::uint32_t for_owner_alone = 0100600u << 16;  // a file that only its owner may read and write
// The checksum follows the signature, version, flags, method and time stamp: 4 + 2 + 2 + 2 + 4 =
// 14 bytes.
constexpr std::size_t crc_in_header = 14, piece_size = 1 << 20;

// Numbers in an archive have their lowest byte first.
class Record {
public:
    Record& u16(std::uint64_t value) { return put(value, 2); }
    Record& u32(std::uint64_t value) { return put(value, 4); }
    const std::string& text() const { return text_; }

private:
    Record& put(std::uint64_t value, int bytes) {
        // So u16(0x0102) appends the bytes 02 01.
        for (int i = 0; i < bytes; ++i) text_ += static_cast<char>(value >> (8 * i));
        return *this;
    }
    std::string text_;
};

}

// One deflate stream and output buffer shared by all entries; start resets the stream for each of
// them.
struct ZipWriter::Compressor {
    Compressor() {
        // A negative window size makes zlib write bare deflate data without its own header and
        // checksum, as ZIP requires.
        constexpr int level = 6, without_wrapping = -15, memory = 8;
        if (deflateInit2(&stream, level, Z_DEFLATED, without_wrapping, memory, Z_DEFAULT_STRATEGY) != Z_OK)
            throw std::runtime_error("compression could not start");
    }
    ~Compressor() { deflateEnd(&stream); }
    // zlib's internal state points back to its stream, so a copy would not work.
    Compressor(const Compressor&) = delete;

    z_stream stream{};
    std::string output = std::string(64 << 10, '\0');
};

// Capped so that offsets and packed sizes fit the 32-bit fields.
ZipWriter::ZipWriter(std::size_t limit) : limit_(std::min(limit, most)), compressor_(std::make_unique<Compressor>()) {}
ZipWriter::~ZipWriter() = default;

Result<> ZipWriter::start(std::string_view name) {
    // Has to come before the offset is taken, because ending the previous entry still appends its
    // last compressed bytes.
    TRY(end_entry());
    entries_.push_back({.name = std::string(name), .offset = data_.size()});
    is_open_ = true;
    deflateReset(&compressor_->stream);
    // Its sum and its sizes are filled in at its end.
    TRY(append(Record().u32(0x04034b50).u16(needed_version).u16(utf8_names).u16(deflated).u32(dated_1980).text()));
    TRY(append(Record().u32(0).u32(0).u32(0).u16(name.size()).u16(0).text()));
    return append(name);
}

Result<> ZipWriter::write(std::string_view piece) {
    // Needs a preceding start; without one there is no entry to refer to.
    Entry& entry = entries_.back();
    // zlib counts input in uInt, so long input is cut: 2.5 MiB goes in as 1, 1 and 0.5 MiB.
    for (; !piece.empty(); piece.remove_prefix(std::min(piece.size(), piece_size))) {
        const std::string_view next = piece.substr(0, piece_size);
        entry.crc = static_cast<std::uint32_t>(
            ::crc32(entry.crc, reinterpret_cast<const Bytef*>(next.data()), static_cast<uInt>(next.size())));
        entry.size += next.size();
        // The unpacked size has a 32-bit field of its own, and well-compressed content can pass
        // that long before the archive reaches its limit.
        if (entry.size > most) return fail("too_large");
        TRY(compress(next, Z_NO_FLUSH));
    }
    return {};
}

Result<> ZipWriter::add(std::string_view name, std::string_view content) {
    TRY(start(name));
    return write(content);
}

Result<> ZipWriter::compress(std::string_view piece, int flush) {
    auto& [stream, output] = *compressor_;
    stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(piece.data()));
    stream.avail_in = static_cast<uInt>(piece.size());
    // A full output buffer may mean that more is waiting, so deflate runs again until it leaves
    // room. For Z_FINISH that also means the stream is complete.
    do {
        stream.next_out = reinterpret_cast<Bytef*>(output.data());
        stream.avail_out = static_cast<uInt>(output.size());
        ::deflate(&stream, flush);
        TRY(append({output.data(), output.size() - stream.avail_out}));
    } while (stream.avail_out == 0);
    return {};
}

Result<> ZipWriter::append(std::string_view data) {
    // The subtraction can't wrap, since data_ grows nowhere else and so stays within limit_.
    if (data.size() > limit_ - data_.size()) return fail("too_large");
    data_ += data;
    return {};
}

Result<> ZipWriter::end_entry() {
    // Clears the flag at once, so an entry is ended one time; before the first start there is
    // nothing to do.
    if (!std::exchange(is_open_, false)) return {};
    // Must precede the size calculation, as it flushes what the compressor still holds.
    TRY(compress({}, Z_FINISH));
    Entry& entry = entries_.back();
    constexpr std::size_t header = 30;
    // With the header at 0, a 5-byte name and 135 bytes in all, 135 - 0 - 30 - 5 leaves 100.
    entry.packed_size = data_.size() - entry.offset - header - entry.name.size();
    const std::string told = Record().u32(entry.crc).u32(entry.packed_size).u32(entry.size).text();
    // Replaces 12 bytes with 12, so later offsets stay valid.
    data_.replace(entry.offset + crc_in_header, told.size(), told);
    return {};
}

Result<std::string> ZipWriter::finish() {
    TRY(end_entry());
    // Taken after the last entry has ended and before the first directory record, so it marks
    // where the directory starts.
    const std::size_t directory = data_.size();
    for (const Entry& entry : entries_) {
        TRY(append(Record()
                       .u32(0x02014b50)
                       .u16(made_by_unix | needed_version)
                       .u16(needed_version)
                       .u16(utf8_names)
                       .u16(deflated)
                       .u32(dated_1980)
                       .u32(entry.crc)
                       .u32(entry.packed_size)
                       .u32(entry.size)
                       .u16(entry.name.size())
                       .u32(0)  // neither more fields nor a comment
                       .u32(0)  // on the first disk, and binary
                       .u32(for_owner_alone)
                       .u32(entry.offset)
                       .text()));
        TRY(append(entry.name));
    }
    const std::size_t size = data_.size() - directory, count = entries_.size();
    // The count stands twice, for this disk and for the whole archive, which are the same here.
    TRY(append(Record().u32(0x06054b50).u32(0).u16(count).u16(count).u32(size).u32(directory).u16(0).text()));
    return std::move(data_);
}

}
