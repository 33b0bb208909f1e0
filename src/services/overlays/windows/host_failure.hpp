#pragma once
#include <atomic>
#include <functional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "base/game/game_phase.hpp"
#include "platform/web_view/application.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::overlays {

// Overlay windows that could not be made stay away until the program starts again. Once the match is over the player is
// offered that.
class HostFailures {
public:
    using Restart = std::function<void(std::string_view reason)>;
    HostFailures(Application& application, settings::Settings& settings, Restart restart)
        : application_(application), settings_(settings), restart_(std::move(restart)) {}

    void record_overlay_host_failure(std::string_view label);
    bool overlay_host_failed(std::string_view label) const;

    // Asks once in a run, outside a match, and only after a failure. Called by every orchestrator pass.
    void offer_overlay_restart(GamePhase phase);
    void answer_overlay_host_restart_offer(bool restart);

private:
    enum class Offer { none, pending, opened };
    Application& application_;
    settings::Settings& settings_;
    const Restart restart_;
    std::atomic<Offer> offer_ = Offer::none;
    Guarded<std::vector<std::string>> failed_;
};

// While an overlay's page can't be shown, a small notice stands in its place, which tries the page again every 10 s.
// The window may let all clicks through, so it can't wait for one.
// To be given to the window with its page, so that no failure comes before it.
WindowEventHandler navigation_failure_notice();
std::string overlay_load_failure_page(std::string_view retry_url);

}
