/*
 * Wires settings in a temporary folder, a manual clock, the bridge state and a web application
 * into one fixture. The constructor registers an init script, the window memories and the factory
 * with the application's managed objects, so a derived test can create windows and change the
 * phase at once.
 */
#pragma once
#include <gtest/gtest.h>
#include "platform/web_view/application.hpp"
#include "services/bridge/bridge_inner.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/bridge/init_script.hpp"
#include "services/bridge/service_context.hpp"
#include "services/overlays/places/window_memories.hpp"
#include "services/overlays/windows/window_factory.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::overlays {

// The program's windows as the overlays see them, without a display: the windows know what was asked of them, and that
// is all that is looked at.
class OverlayTest : public testing::Test {
protected:
    // The script is handed over with shared ownership, while the memories and the factory stay
    // members of the fixture and are only lent.
    OverlayTest() {
        managed.manage(std::make_shared<bridge::InitScript>(bridge::InitScript{.text = "init()"}));
        managed.lend(memories);
        managed.lend(factory);
    }
    void set_phase(const char* phase) { state.inner.lock()->raw_gameflow_phase = phase; }
    WebWindow create(std::string_view label, const LogicalRect& rect = {10, 20, 300, 200}) {
        return factory.create_overlay_window(label, "index.html", rect).value();
    }

    test::TemporaryFolder folder;
    ManualClock clock;
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    bridge::BridgeState state{clock};
    Application application{{}};
    ManagedObjects& managed = application.managed();
    TaskPool tasks{clock};
    bridge::ServiceContext context{application, state, settings, tasks};
    bool launcher_active = false;
    std::vector<std::string> restarts;
    WindowMemoryStore memories{settings, tasks};
    // Declared last and so destroyed first, before the flag and the list that its callbacks reach
    // through this.
    WindowFactory factory{context,
                          {.is_launcher_active = [this] { return launcher_active; },
                           .request_full_restart = [this](std::string_view why) { restarts.emplace_back(why); }}};
};

}
