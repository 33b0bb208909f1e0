/*
 * Checks that a file is built like a WebM video with a picture track and at least one block,
 * without decoding a picture. check_webm_container opens it and hands it to WebmFile, which reads
 * the header and then walks the nested elements from the outside in. read_element finds where a
 * part begins and ends, each_in visits the parts of a whole, and the visitors set has_picture_ and
 * has_block_, which decide at the end.
 */
#include "commands/postgame/clips/webm_container.hpp"
#include <bit>
#include <functional>
#include <string>
#include "base/core/file_streams.hpp"

namespace tarnivel::commands {

namespace {

namespace element {
constexpr std::uint32_t header = 0x1A45DFA3, document_type = 0x4282, segment = 0x18538067, tracks = 0x1654AE6B,
                        track = 0xAE, track_type = 0x83, cluster = 0x1F43B675, simple_block = 0xA3, block_group = 0xA0;
}

std::unexpected<Error> invalid() { return fail("replay_video_output_invalid"); }

// One part of the file, which may consist of others
struct Element {
    std::uint32_t id = 0;
    std::uint64_t begin = 0, end = 0;  // of what is in it
    std::uint64_t size() const { return end - begin; }
};

class WebmFile {
public:
    WebmFile(FileReader& file, std::uint64_t size) : file_(file), size_(size) {}

    Result<> check() {
        const Element header = TRY(read_element(0, size_));
        if (header.id != element::header) return invalid();
        bool is_webm = false;
        TRY(each_in(header, [&](const Element& part) -> Result<> {
            if (part.id == element::document_type) is_webm = TRY(content(part, 16))
            == "webm";
            return {};
        }));
        if (!is_webm) return invalid();

        // Exactly one segment has to follow the header. Other elements beside it are passed over,
        // but they must be well formed.
        int segments = 0;
        TRY(each_in({.begin = header.end, .end = size_}, [&](const Element& part) -> Result<> {
            if (part.id != element::segment) return {};
            return ++segments > 1 ? invalid() : read_segment(part);
        }));
        return segments == 1 && has_picture_ && has_block_ ? Result<>() : invalid();
    }

private:
    using Visit = std::function<Result<>(const Element&)>;

    // A number begins with as many zero bits as it has further bytes.
    static int length_of(unsigned char first) { return std::countl_zero(first) + 1; }

    Result<Element> read_element(std::uint64_t begin, std::uint64_t end) {
        constexpr int longest_id = 4, longest_size = 8;
        unsigned char bytes[longest_id + longest_size] = {};
        if (begin >= end || !file_.skip_to(begin)) return invalid();
        // Near the end fewer than 12 bytes may be left, so no more than those are asked for.
        // Getting less than that is a failure.
        const std::size_t wanted = std::min<std::uint64_t>(sizeof bytes, end - begin);
        const auto got = file_.read(reinterpret_cast<char*>(bytes), wanted);
        if (!got || *got < wanted) return invalid();

        const int id_length = length_of(bytes[0]);
        // At least one byte has to remain for the size. A first byte of zero gives a length of 9
        // and fails here, or below for the size.
        if (id_length > longest_id || std::size_t(id_length) >= wanted) return invalid();
        const int size_length = length_of(bytes[id_length]);
        if (size_length > longest_size || std::size_t(id_length + size_length) > wanted) return invalid();

        Element found{.begin = begin + std::uint64_t(id_length + size_length), .end = end};
        // The id keeps the bits that tell its length, as the constants above do: 0x42 0x82 is
        // 0x4282. The size has them masked out.
        for (int i = 0; i < id_length; ++i) found.id = found.id << 8 | bytes[i];
        // Seven bits of each byte are left for the value: 0x84 means 4, and 0x40 0x02 means 2.
        // With 8 bytes that makes 56 bits, which still fits the shift.
        const std::uint64_t values = (1ull << 7 * size_length) - 1;
        std::uint64_t size = 0;
        for (int i = 0; i < size_length; ++i) size = size << 8 | bytes[id_length + i];
        size &= values;
        if (size == values) return found;  // not known when it was written: to the end of what it lies in
        // Compared with the room that is left, because adding a huge size to the beginning could
        // overflow.
        if (size > end - found.begin) return invalid();
        found.end = found.begin + size;
        return found;
    }

    Result<> each_in(const Element& whole, const Visit& visit) {
        for (std::uint64_t at = whole.begin; at < whole.end;) {
            const Element part = TRY(read_element(at, whole.end));
            TRY(visit(part));
            // An element takes at least two bytes and ends within the whole, so the walk moves
            // forward and comes to an end.
            at = part.end;
        }
        return {};
    }

    Result<std::string> content(const Element& part, std::uint64_t longest) {
        // The limit is checked before the memory is taken, since the size comes from the file.
        if (part.size() > longest || !file_.skip_to(part.begin)) return invalid();
        std::string bytes(part.size(), '\0');
        const auto got = file_.read(bytes.data(), bytes.size());
        if (!got || *got < bytes.size()) return invalid();
        return bytes;
    }

    Result<> read_segment(const Element& segment) {
        return each_in(segment, [this](const Element& part) -> Result<> {
            // A cluster of unknown size reaches to the segment's end, so later clusters are met as
            // its parts. see passes over them, and one block before them is enough.
            if (part.id == element::cluster) return each_in(part, [this](const Element& each) { return see(each); });
            if (part.id != element::tracks) return {};
            return each_in(part, [this](const Element& each) -> Result<> {
                return each.id == element::track ? read_track(each) : Result<>();
            });
        });
    }

    Result<> see(const Element& part) {
        if (part.id != element::simple_block && part.id != element::block_group) return {};
        // A simple block needs room for a track number, two bytes of time and one of flags; a
        // group must not be empty.
        if (part.size() < (part.id == element::simple_block ? 4u : 1u)) return invalid();
        has_block_ = true;
        return {};
    }

    Result<> read_track(const Element& track) {
        bool is_picture = false;
        TRY(each_in(track, [&](const Element& part) -> Result<> {
            if (part.id != element::track_type) return {};
            const std::string type = TRY(content(part, 8));
            if (type.size() != 1) return invalid();
            // Type 1 is video in Matroska.
            is_picture = type[0] == 1;
            return {};
        }));
        // One picture track is enough; a sound track after it doesn't take that back.
        has_picture_ |= is_picture;
        return {};
    }

    // Borrowed, so the reader has to outlive this object. Its position moves with each read, which
    // is why reads skip to their place first.
    FileReader& file_;
    const std::uint64_t size_;
    bool has_picture_ = false, has_block_ = false;
};

}

// Returns the size in bytes. A file that can't be opened or measured is reported as missing, one
// with the wrong content as invalid.
Result<std::int64_t> check_webm_container(const std::filesystem::path& path) {
    constexpr std::uint64_t smallest = 32;
    auto file = FileReader::open(path);
    if (!file) return fail("replay_video_output_missing");
    const auto size = file->size();
    if (!size) return fail("replay_video_output_missing");
    if (*size < smallest) return invalid();
    TRY(WebmFile(*file, *size).check());
    return static_cast<std::int64_t>(*size);
}

}
