#pragma once
#include "app/asset_table.hpp"

namespace tarnivel::app {

// The desktop application, from the single-instance guard to the end of its event loop. Returns the exit code.
int run(AssetTable pages, int count, char** arguments);

}
