#pragma once
#include <functional>
#include "app/asset_table.hpp"

namespace tarnivel {
class Application;
}

namespace tarnivel::app {

// The desktop application, from the single-instance guard to the end of its event loop. Returns the exit code.
// `set_up` hears when the application has been set up.
int run(AssetTable pages, int count, char** arguments, const std::function<void(Application&)>& set_up = {});

}
