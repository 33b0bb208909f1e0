#pragma once
#include <xcb/shm.h>
#include <optional>
#include <span>
#include "platform/capture/picture_source.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

// Memory that the display writes pictures to; it grows with them. Sent as pixels instead, one takes a hundred times as
// long.
class SharedPixels {
public:
    explicit SharedPixels(const XConnection& display) : display_(display) {}
    ~SharedPixels() { release(); }
    SharedPixels(const SharedPixels&) = delete;

    Result<DisplayPicture> take(xcb_drawable_t from, const Bounds& part);

private:
    Result<> reserve(std::size_t size);
    void release();

    const XConnection& display_;
    xcb_shm_seg_t segment_ = 0;
    std::span<std::uint8_t> memory_;
};

}
