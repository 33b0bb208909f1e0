#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include "base/core/async.hpp"
#include "services/settings/settings.hpp"

// How the player wants the build overlay: {offsetX, offsetY, scale, transparency, displaySeconds, autoGold,
// autoRecall}, kept as the setting "buildOverlay". The offsets are logical pixels from the usual place.
namespace tarnivel::overlays {

// Every member within its bounds; what is missing or no value for it gets the usual one.
Json normalize_build_overlay_preferences(const Json& preferences);
bool validate_build_overlay_patch(const Json& patch);
Json load_build_overlay_preferences(const settings::Settings& settings);

// Changes the preferences, and shows what the player tries out before anything of it is saved.
class BuildPreferences {
public:
    using Tell = std::function<void(std::string_view window, std::string_view channel, Json argument)>;

    // The signal is raised whenever the overlay may have to look different.
    BuildPreferences(settings::Settings& settings, Clock& clock, Signal& style_changed, Tell tell)
        : settings_(settings), clock_(clock), style_changed_(style_changed), tell_(std::move(tell)) {}

    // Returns all preferences as they are now. Fails with "invalid_build_overlay_preferences" or
    // "build_overlay_preferences_save_failed".
    Result<Json> save_build_overlay_preferences(const Json& patch);

    // Place and size come from what is tried out, as long as something is.
    Json effective_build_overlay_preferences() const;
    Json build_overlay_style_payload() const;  // {revision, scale, transparency}

    void set_build_overlay_preview(const Json& preferences);
    void clear_build_overlay_preview();
    void expire_build_overlay_preview();  // half a minute after it began
    bool is_build_overlay_preview_active() const { return preview_.lock()->has_value(); }

private:
    struct Preview {
        Json preferences;
        TimePoint began;
    };
    void end_preview(Duration from_age);
    void publish_build_overlay_style();

    settings::Settings& settings_;
    Clock& clock_;
    Signal& style_changed_;
    const Tell tell_;

    // Held while others are told, so that they hear of the changes in their order.
    std::mutex changing_;
    Guarded<std::optional<Preview>> preview_;
    std::atomic<std::uint64_t> style_revision_ = 0;
};

}
