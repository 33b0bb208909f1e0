#pragma once
#include "platform/system/linux/x_connection.hpp"

// Events as the devices make them, whichever window they go to.
namespace tarnivel {

// The number that such events carry. Fails with "input_unavailable" where they would stop during another's grab.
Result<std::uint8_t> find_raw_input(const XConnection& display);

void select_raw_input(const XConnection& display, std::uint32_t events);

}
