#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/draft/build_plan/plan_runtime.hpp"

// When the overlay with advice on the next item shows itself: for some seconds once the player can pay for the item or
// goes home, and for as long as he pins it. All times are the build plan's, in seconds.
namespace tarnivel::overlays {

class BuildPreferences;

enum class BuildKey : std::uint8_t { recall, pin, escape };
std::optional<BuildKey> build_key_of(std::uint32_t key);  // by the code that Windows has for it

class BuildView {
public:
    void set_context(const std::optional<std::string>& match);  // another one, or none, ends everything
    bool is_visible(bool forced, double now) const { return context_ && (forced || pinned_ || now < visible_until_); }
    bool has_context() const { return context_.has_value(); }

    // While the plan is being refreshed nothing is known of the gold, and nothing changes.
    void observe_gold(const draft::BuildPlanRuntime::Gold& gold, double now, double seconds);
    void stop_gold();
    void stop_recall();
    void show_for_recall(double now, double seconds);
    void press(BuildKey key, double now);
    void suppress(double now);  // the player wants to see something else

private:
    enum class Trigger : std::uint8_t { none, gold, recall };
    void hide_if(Trigger trigger);
    void hold_back(double now);

    std::optional<std::string> context_;
    bool pinned_ = false;
    Trigger trigger_ = Trigger::none;
    double visible_until_ = 0, suppressed_until_ = 0, gold_seen_at_ = 0;
    std::optional<draft::GoldObservation> gold_;
};

// A managed object: the view of the running match, by the plan, the player's preferences and his keys.
class BuildOverlay {
public:
    BuildOverlay(const bridge::ServiceContext& context, draft::BuildPlanRuntime& plan, BuildPreferences& preferences)
        : context_(context), plan_(plan), preferences_(preferences) {}

    bool build_overlay_requested(bool scoreboard_held);
    bool build_surface_available() const { return plan_.has_surface(); }

    // From the keyboard, while the game has it
    void press(BuildKey key);
    void hold_scoreboard(bool held);  // beside it the overlay shows by itself
    void forget();                    // what was pressed is no longer known

private:
    std::optional<std::string> match_in_front() const;
    void log_input(std::string_view key, std::string_view result);

    const bridge::ServiceContext& context_;
    draft::BuildPlanRuntime& plan_;
    BuildPreferences& preferences_;
    Guarded<BuildView> view_;
    struct Logged {
        std::string result;
        TimePoint at;
    };
    Guarded<std::map<std::string, Logged, std::less<>>> logged_;  // by key
};

}
