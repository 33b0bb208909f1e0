/*
 * Has the display write pixels into memory shared with this program. take() lets reserve() provide
 * enough memory, has it filled and returns a view of it. The memory is used again, so a picture
 * holds only until the next take() or the end of this object.
 */
#include "platform/capture/linux/shared_pixels.hpp"
#include <sys/mman.h>
#include <unistd.h>
#include "base/core/file_streams.hpp"

namespace tarnivel {

Result<DisplayPicture> SharedPixels::take(xcb_drawable_t from, const Bounds& part) {
    constexpr std::uint32_t all_planes = ~0U;
    constexpr std::size_t pixel_size = 4;
    if (part.width <= 0 || part.height <= 0) return fail("an empty picture");
    const std::size_t size = pixel_size * static_cast<std::size_t>(part.width) * static_cast<std::size_t>(part.height);
    TRY(reserve(size));
    // The protocol carries 16 bits for each: places must lie within -32768 to 32767 and lengths
    // within 65535.
    const auto number = [](int value) { return static_cast<std::int16_t>(value); };
    const auto length = [](int value) { return static_cast<std::uint16_t>(value); };
    const Reply<xcb_shm_get_image_reply_t> taken(::xcb_shm_get_image_reply(
        display_.get(),
        ::xcb_shm_get_image(display_.get(), from, number(part.x), number(part.y), length(part.width),
                            length(part.height), all_planes, XCB_IMAGE_FORMAT_Z_PIXMAP, segment_, 0),
        nullptr));
    if (!taken) return fail("the display gives no picture");
    // Depth 30 also fills four bytes a pixel, but with ten bits a colour, so the size alone would
    // not tell it apart.
    if (taken->size != size || taken->depth < 24 || taken->depth == 30) return fail("pixels of another kind");
    return DisplayPicture{part.width, part.height, memory_.first(size)};
}

Result<> SharedPixels::reserve(std::size_t size) {
    // Memory only grows; a smaller picture uses the start of it.
    if (size <= memory_.size()) return {};
    release();
    const int file = ::memfd_create("tarnivel-pictures", MFD_CLOEXEC);
    if (file < 0) return file_failure();
    // The failure is built as the argument, before close() can change errno.
    const auto close_with = [&](std::unexpected<Error> failure) {
        ::close(file);
        return failure;
    };
    if (::ftruncate(file, static_cast<off_t>(size)) != 0) return close_with(file_failure());
    void* const memory = ::mmap(nullptr, size, PROT_READ | PROT_WRITE, MAP_SHARED, file, 0);
    if (memory == MAP_FAILED) return close_with(file_failure());
    // Set before the display is asked, so that release() can undo the mapping if it refuses.
    memory_ = {static_cast<std::uint8_t*>(memory), size};

    segment_ = ::xcb_generate_id(display_.get());
    // The connection closes the file once it has sent it.
    const Reply<xcb_generic_error_t> refused(
        ::xcb_request_check(display_.get(), ::xcb_shm_attach_fd_checked(display_.get(), segment_, file, false)));
    // A broken connection yields no error reply either, so the lack of one is not enough.
    if (!refused && !::xcb_connection_has_error(display_.get())) return {};
    release();
    return fail("the display shares no memory");
}

void SharedPixels::release() {
    // Empty memory means that no segment is attached, so a repeated call does nothing.
    if (memory_.empty()) return;
    ::xcb_shm_detach(display_.get(), segment_);
    ::munmap(memory_.data(), memory_.size());
    memory_ = {};
}

}
