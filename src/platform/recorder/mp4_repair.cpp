/*
 * Fills in the lengths and the index of a fragmented MP4 file. A walk over the file has to run
 * first, as it supplies the tracks, their end times and the fragments' positions. From these come
 * patches, which are all gathered before the file is opened for writing, so a file that can't be
 * read properly stays as it was. Lengths are overwritten in place at their present width and the
 * index goes behind the last byte, so nothing in the file moves.
 */
#include "platform/recorder/mp4_repair.hpp"
#include <cmath>
#include "platform/recorder/mp4_walk.hpp"

namespace tarnivel::recorder {

namespace {

struct Patch {
    std::uint64_t position = 0;
    std::string bytes;
};

// Multiplies in 128 bits, as a long time multiplied by a timescale may not fit in 64. 90000 at
// 30000 per second becomes 3000 at 1000 per second; fractions are cut off. Without a source
// timescale the answer is 0, which set() takes as unknown.
std::uint64_t rescaled(std::uint64_t time, std::uint32_t from, std::uint32_t to) {
    if (!from) return 0;
    return static_cast<std::uint64_t>(static_cast<unsigned __int128>(time) * to / from);
}

// Where the three headers keep a length: behind two dates and what stands between, wider in version 1.
class Lengths {
public:
    Lengths(Mp4Reader& file, const Mp4Walk& walk) : file_(file), walk_(walk) {}

    // The film is as long as its longest track, compared in the film's own timescale because each
    // track may count in another. The patches are moved out, so this works once per object.
    Result<std::vector<Patch>> patches() {
        std::uint64_t longest = 0;
        for (const auto& [id, track] : walk_.tracks) longest = std::max(longest, in_movie_time(track));
        TRY(file_.each_child(*walk_.movie, [&](const Mp4Box& box) -> Result<> {
            if (box.type == "mvhd") return set(box, 4, longest);
            return box.type == "trak" ? read_track(box) : Result<>();
        }));
        return std::move(patches_);
    }

private:
    std::uint64_t in_movie_time(const Mp4Track& track) const {
        return rescaled(track.end_time, track.timescale, walk_.movie_timescale);
    }

    // Relies on tkhd standing before mdia: the id in tkhd picks the walk's track, and until then
    // mdia is passed over. The id follows the dates, at byte 12 in version 0 and 20 in version 1.
    // tkhd counts in the film's timescale, mdhd in the track's own.
    Result<> read_track(const Mp4Box& box) {
        const Mp4Track* track = nullptr;
        return file_.each_child(box, [&](const Mp4Box& child) -> Result<> {
            if (child.type == "tkhd") {
                const int version = TRY(file_.payload(child, 1))
                [0];
                const auto found =
                    walk_.tracks.find(u32_at(TRY(file_.payload(child, version ? 24 : 16)), version ? 20 : 12));
                if (found == walk_.tracks.end()) return {};
                track = &found->second;
                return set(child, 8, in_movie_time(*track));
            }
            if (child.type != "mdia" || !track) return {};
            return file_.each_child(child, [&](const Mp4Box& header) -> Result<> {
                return header.type == "mdhd" ? set(header, 4, track->end_time) : Result<>();
            });
        });
    }

    // `between` bytes stand between the dates and the length.
    Result<> set(const Mp4Box& box, std::size_t between, std::uint64_t length) {
        const int version = TRY(file_.payload(box, 1))
        [0];
        // A length of 0 means that nothing is known, and it must not replace what the file says.
        if (version < 0 || version > 1 || !length) return {};
        // The first 4 bytes are version and flags. For mvhd in version 0 that makes 4 + 8 + 4 =
        // 16, for tkhd in version 1 it makes 4 + 16 + 8 = 28.
        const std::size_t offset = 4 + (version ? 16 : 8) + between;
        std::string wanted = version ? u64_bytes(length) : u32_bytes(length);
        const std::string present = TRY(file_.payload(box, offset + wanted.size()));
        if (!present.ends_with(wanted)) patches_.push_back({box.payload + offset, std::move(wanted)});
        return {};
    }

    Mp4Reader& file_;
    const Mp4Walk& walk_;
    std::vector<Patch> patches_;
};

std::string box(std::string_view type, std::string_view payload) {
    return u32_bytes(payload.size() + 8) + std::string(type) + std::string(payload);
}

// Needs a video track in the walk, which it reads unchecked; the caller asks only when there are
// entries. Times and positions take 8 bytes each, so files beyond 4 GiB can be indexed.
std::string index_of(const Mp4Walk& walk) {
    const std::string wide(1, '\1'), flags(3, '\0');
    std::string table = wide + flags + u32_bytes(*walk.video_track) + u32_bytes(0x3f) + u32_bytes(walk.entries.size());
    for (const Mp4Entry& entry : walk.entries)
        table += u64_bytes(entry.time) + u64_bytes(entry.fragment) + u32_bytes(entry.track_part) + u32_bytes(1) +
                 u32_bytes(1);
    const std::string entries = box("tfra", table);
    // Players find the index from the end of the file: its last number is its size.
    constexpr std::size_t end_size = 16, head_size = 8;
    // The size counts mfra's own head, the table and the mfro box itself. One entry makes a tfra
    // of 52 bytes, so the number is 8 + 52 + 16 = 76.
    return box("mfra", entries + box("mfro", u32_bytes(0) + u32_bytes(head_size + entries.size() + end_size)));
}

}

Result<> complete_fragmented_file(const std::filesystem::path& file) {
    Mp4Reader reader = TRY(Mp4Reader::open(file));
    Mp4Walk walk(reader);
    TRY(walk.run());
    std::vector<Patch> patches = TRY(Lengths(reader, walk).patches());
    // Has to be added at the old end of the file: the lengths are replaced byte for byte, so
    // reader.size() still holds when this patch is written.
    if (!walk.has_index && !walk.entries.empty()) patches.push_back({reader.size(), index_of(walk)});
    if (patches.empty()) return {};

    const auto editor = FileEditor::open(file);
    if (!editor) return failed_step("repair_open", editor.error());
    for (const Patch& patch : patches)
        if (const auto written = editor->write_at(patch.position, patch.bytes); !written)
            return failed_step("repair_write", written.error());
    if (const auto kept = editor->flush_to_disk(); !kept) return failed_step("repair_sync", kept.error());
    return {};
}

}
