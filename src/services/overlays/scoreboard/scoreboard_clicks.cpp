#include "services/overlays/scoreboard/scoreboard_clicks.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

std::optional<ScoreboardRegion> active_scoreboard_flash_region(const bridge::BridgeState&) {
    return missing<"input: the key that shows the scoreboard">();
}

void submit_scoreboard_pointer_event(const ScoreboardPointerEvent&) { missing<"overlays: clicks on the scoreboard">(); }
void start_scoreboard_flash_worker(const bridge::ServiceContext&) { missing<"overlays: clicks on the scoreboard">(); }

}
