#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/companion/companion_desktop.hpp"
#include "services/companion/interactive_regions.hpp"

namespace tarnivel::companion {

// Whether the figure's window takes the mouse: all of it, nothing, or only where its page shows something. It begins
// with all of it, and whenever the window is shown. Every change leaves its reason.
class PointerPolicy {
public:
    explicit PointerPolicy(CompanionDesktop& desktop) : desktop_(desktop) {}

    Result<> take_everything(std::string_view reason);
    void forget(std::string_view reason);  // the window takes everything already, or isn't there
    Result<> let_everything_through();
    Result<> take_regions();

    // What the page shows from now on. Forced, the whole window takes the mouse until the next report.
    struct Regions {
        std::vector<InteractiveRegion> regions;
        bool force_interactive = false;
        std::string_view reason;
    };
    Result<> update(Regions reported);

    // The player moves the window: until its page reports its regions again, it takes the mouse everywhere. Without a
    // reason the last one stays.
    void hold(std::string_view reason = {});
    void grows_or_shrinks();  // what the page showed is somewhere else now

    // What pages are told with every answer
    void add_to(Json& result);
    std::size_t region_count() const { return state_.lock()->regions.size(); }

private:
    enum class Mode { everything, nothing, regions };
    struct State {
        Mode mode = Mode::everything;
        bool forced = false;
        std::string last_reason;
        std::vector<InteractiveRegion> regions;
    };
    Result<> apply(const State& state);
    bool lets_pointer_through(State& state);

    CompanionDesktop& desktop_;
    Guarded<State> state_;  // held across requests to the window, which never wait, so that the last one counts
};

}
