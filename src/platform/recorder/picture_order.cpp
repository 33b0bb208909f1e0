#include "platform/recorder/picture_order.hpp"
#include <optional>
#include "platform/recorder/mp4_boxes.hpp"
#include "platform/recorder/recorder_program.hpp"

namespace tarnivel::recorder {

namespace {

constexpr int most_boxes = 65'536;
constexpr std::uint64_t largest_header = 16 << 20;

using namespace std::string_view_literals;
// The one header that needs it: how its box begins, the sequence's parameters, and how the box ends.
constexpr std::string_view box_start = "\x00\x00\x00\x37\x61\x76\x63\x43\x01\x4d\x04\x1f\xff\xe1\x00\x20"sv;
constexpr std::string_view old_parameters =
    "\x67\x4d\x04\x1f\xd9\x40\x50\x05\xbb\xff\x00\x01\x00\x01\x42\x00"
    "\x00\x04\x80\x00\x00\x03\x00\x80\x00\x00\x1e\x47\x84\x42\x32\xc0"sv;
constexpr std::string_view box_end = "\x01\x00\x04\x68\xee\x3c\x80"sv;
constexpr std::string_view new_parameters =
    "\x67\x4d\x04\x1f\xe8\xa0\x28\x02\xdd\xff\x80\x00\x80\x00\xa1\x00"
    "\x00\x03\x02\x40\x00\x00\xfa\x00\x00\x3a\x98\x23\xc2\x21\x19\x60"sv;
static_assert(old_parameters.size() == 32 && new_parameters.size() == 32);

std::unexpected<Error> unreadable(const Error& error) { return fail("video_parameter_set_io:" + error.text()); }

// Nothing unless it stands there exactly once.
std::optional<std::uint64_t> parameters_in(std::string_view movie) {
    const std::string whole = std::string(box_start) + std::string(old_parameters) + std::string(box_end);
    const std::size_t found = movie.find(whole);
    if (found == movie.npos || movie.find(whole, found + 1) != movie.npos) return {};
    return found + box_start.size();
}

Result<std::optional<std::uint64_t>> find_parameters(const std::filesystem::path& file) {
    auto reader = Mp4Reader::open(file);
    if (!reader) return unreadable(reader.error());
    std::uint64_t at = 0;
    for (int count = 0; count < most_boxes; ++count) {
        const auto box = reader->box_at(at, reader->size());
        if (!box) return std::nullopt;
        at = box->end;
        if (box->type != "moov") continue;
        if (box->end - box->start > largest_header) return std::nullopt;
        const auto movie = reader->payload(*box, box->end - box->payload);
        if (!movie) return unreadable(movie.error());
        const auto found = parameters_in(*movie);
        return found ? std::optional(box->payload + *found) : std::nullopt;
    }
    return std::nullopt;
}

Result<> exchange(const std::filesystem::path& file, std::uint64_t position, std::string_view present,
                  std::string_view wanted) {
    const auto editor = FileEditor::open(file);
    if (!editor) return unreadable(editor.error());
    const auto read = editor->read_at(position, present.size());
    if (!read) return unreadable(read.error());
    if (*read != present) return fail("video_parameter_set_changed");
    for (const auto& done : {editor->write_at(position, wanted), editor->flush_to_disk()})
        if (!done) return unreadable(done.error());
    return {};
}

}

Result<bool> fix_picture_order(const std::filesystem::path& file) {
    const auto position = TRY(find_parameters(file));
    if (!position || decodes_well(file)) return false;
    TRY(exchange(file, *position, old_parameters, new_parameters));
    if (decodes_well(file)) return true;
    TRY(exchange(file, *position, new_parameters, old_parameters));
    return fail("video_parameter_set_invalid");
}

}
