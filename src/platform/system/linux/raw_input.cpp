#include "platform/system/linux/raw_input.hpp"
#include <xcb/xinput.h>

namespace tarnivel {

Result<std::uint8_t> find_raw_input(const XConnection& display) {
    const auto* const extension = ::xcb_get_extension_data(display.get(), &xcb_input_id);
    if (!extension || !extension->present) return fail("input_unavailable");
    // From 2.1 on, raw events come whoever has the pointer or the keyboard.
    const Reply<xcb_input_xi_query_version_reply_t> version(
        ::xcb_input_xi_query_version_reply(display.get(), ::xcb_input_xi_query_version(display.get(), 2, 2), nullptr));
    if (!version ||
        std::pair(version->major_version, version->minor_version) < std::pair<std::uint16_t, std::uint16_t>(2, 1))
        return fail("input_unavailable");
    return extension->major_opcode;
}

void select_raw_input(const XConnection& display, std::uint32_t events) {
    const struct {
        xcb_input_event_mask_t head;
        std::uint32_t events;
    } mask{{XCB_INPUT_DEVICE_ALL_MASTER, 1}, events};
    ::xcb_input_xi_select_events(display.get(), display.root(), 1, &mask.head);
}

}
