#pragma once
#include "services/companion/window_catalog.hpp"

namespace tarnivel::companion {

// The windows that the user himself would name, from the top of the screen down. Looks at the machine. What can't be
// read is left out, as are our own.
std::vector<CatalogWindow> list_catalog_windows(std::uint64_t now_ms);

// Parts of the system, drivers and the like, by their executable's name and the window's title
bool is_excluded_window(std::string_view process_name, std::string_view title);

}
