/*
 * Encodes a frame as JPEG in memory with libjpeg. encode_jpeg() checks the pixels, clamps the
 * quality and makes a JpegEncoder for this one call. A library error jumps back into encode(),
 * which returns false and leaves the library's words in message_.
 */
#include "platform/capture/jpeg.hpp"
#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
// After the header that it needs
#include <jpeglib.h>

namespace tarnivel {

namespace {

constexpr int full_colour_from = 90;

// The library ends a failed call by a jump, over which nothing may lie that must be destroyed.
class JpegEncoder {
public:
    JpegEncoder() {
        state_.err = ::jpeg_std_error(&errors_);
        state_.client_data = this;
        // The library counts on error_exit not returning. The words are formatted before the jump,
        // while the error's details are at hand.
        errors_.error_exit = [](j_common_ptr state) {
            auto& self = *static_cast<JpegEncoder*>(state->client_data);
            state->err->format_message(state, self.message_);
            std::longjmp(self.failed_, 1);
        };
        // Keeps the library from printing its warnings to stderr.
        errors_.output_message = [](j_common_ptr) {};
    }
    ~JpegEncoder() {
        ::jpeg_destroy_compress(&state_);
        // jpeg_mem_dest() allocates the buffer with malloc and leaves freeing it to the caller.
        std::free(buffer_);
    }
    // The library's state points to errors_ and to this object, so a copy would point into the
    // original.
    JpegEncoder(const JpegEncoder&) = delete;

    bool encode(const BgrFrame& frame, int quality) {
        // Gives 0 at first and 1 after a failure. It must stay ahead of the library calls, or
        // their jump has nowhere to land.
        if (setjmp(failed_)) return false;
        ::jpeg_create_compress(&state_);
        ::jpeg_mem_dest(&state_, &buffer_, &size_);
        state_.image_width = static_cast<JDIMENSION>(frame.width);
        state_.image_height = static_cast<JDIMENSION>(frame.height);
        state_.input_components = 3;
        state_.in_color_space = JCS_EXT_BGR;
        ::jpeg_set_defaults(&state_);
        ::jpeg_set_quality(&state_, quality, true);
        // jpeg_set_defaults() samples brightness at 2x2 against the colours' 1x1, which halves
        // colour both ways. Setting 1 here evens them out, and has to come after the defaults.
        if (quality >= full_colour_from) state_.comp_info[0].h_samp_factor = state_.comp_info[0].v_samp_factor = 1;
        ::jpeg_start_compress(&state_, true);
        const std::size_t row_size = std::size_t{3} * state_.image_width;
        // jpeg_write_scanlines() advances next_scanline, which ends the loop.
        while (state_.next_scanline < state_.image_height) {
            // The library only reads it.
            JSAMPROW row = const_cast<JSAMPROW>(frame.pixels.data() + row_size * state_.next_scanline);
            ::jpeg_write_scanlines(&state_, &row, 1);
        }
        ::jpeg_finish_compress(&state_);
        return true;
    }

    std::string picture() const { return {reinterpret_cast<const char*>(buffer_), size_}; }
    std::string message() const { return message_; }

private:
    jpeg_compress_struct state_{};
    jpeg_error_mgr errors_{};
    std::jmp_buf failed_{};
    char message_[JMSG_LENGTH_MAX] = {};
    unsigned char* buffer_ = nullptr;
    unsigned long size_ = 0;
};

}

Result<std::string> encode_jpeg(const BgrFrame& frame, int quality) {
    // Negative sides count as 0 instead of wrapping to huge sizes. A frame without area passes
    // this test and is refused by the library.
    const auto side = [](int length) { return static_cast<std::size_t>(std::max(0, length)); };
    if (frame.pixels.size() < 3 * side(frame.width) * side(frame.height)) return fail("frame has too few pixels");
    JpegEncoder encoder;
    if (!encoder.encode(frame, std::clamp(quality, 1, 100))) return fail(encoder.message());
    return encoder.picture();
}

}
