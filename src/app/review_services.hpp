#pragma once
#include "services/bridge/service_context.hpp"

namespace tarnivel::commands {
class MainWindowControl;
}

namespace tarnivel::app {

// Who makes the reviews of finished matches, shows them after a match and speaks of them. Needs the managed
// `backend::Service`.
void connect_reviews(const bridge::ServiceContext& context, const commands::MainWindowControl& main_window);

}
