#include "platform/system/pointer.hpp"
#include "platform/system/linux/x_connection.hpp"

namespace tarnivel {

namespace {

constexpr xcb_keysym_t escape = 0xff1b;

// Keyboards number their keys as they like.
std::optional<xcb_keycode_t> find_key(const XConnection& display, xcb_keysym_t wanted) {
    const xcb_setup_t& setup = *::xcb_get_setup(display.get());
    const auto count = static_cast<std::uint8_t>(setup.max_keycode - setup.min_keycode + 1);
    const Reply<xcb_get_keyboard_mapping_reply_t> mapping(::xcb_get_keyboard_mapping_reply(
        display.get(), ::xcb_get_keyboard_mapping(display.get(), setup.min_keycode, count), nullptr));
    if (!mapping) return {};
    const xcb_keysym_t* const symbols = ::xcb_get_keyboard_mapping_keysyms(mapping.get());
    for (int key = 0; key < count; ++key)
        if (symbols[key * mapping->keysyms_per_keycode] == wanted)
            return static_cast<xcb_keycode_t>(setup.min_keycode + key);
    return {};
}

std::optional<PointerState> read_pointer(const XConnection& display, std::optional<xcb_keycode_t> escape_key) {
    const auto asked_pointer = ::xcb_query_pointer(display.get(), display.root());
    const auto asked_keys = ::xcb_query_keymap(display.get());
    const Reply<xcb_query_pointer_reply_t> pointer(::xcb_query_pointer_reply(display.get(), asked_pointer, nullptr));
    const Reply<xcb_query_keymap_reply_t> keys(::xcb_query_keymap_reply(display.get(), asked_keys, nullptr));
    if (!pointer || !keys) return {};
    const bool escape_down = escape_key && (keys->keys[*escape_key / 8] & (1 << *escape_key % 8)) != 0;
    return PointerState{pointer->root_x, pointer->root_y, (pointer->mask & XCB_BUTTON_MASK_1) != 0, escape_down};
}

}

PointerReader watch_pointer() {
    auto opened = XConnection::open();
    if (!opened) return [] { return std::optional<PointerState>(); };
    const auto display = std::make_shared<const XConnection>(std::move(*opened));
    return [display, escape_key = find_key(*display, escape)] { return read_pointer(*display, escape_key); };
}

}
