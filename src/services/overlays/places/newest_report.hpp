#pragma once
#include <memory>
#include <optional>
#include <string>
#include "base/core/clock.hpp"
#include "platform/system/bounds.hpp"

namespace tarnivel::overlays {

// What the main overlay's page tells of itself is believed for this long, unless it says so again.
inline constexpr Duration report_life = 1200ms;

// What a report was made in. It counts only while all of this stays as it was.
struct WorkspaceSetting {
    std::optional<std::int64_t> game_id;
    std::string game_window;
    Bounds main_overlay;
    bool operator==(const WorkspaceSetting&) const = default;
};

// The last report of one kind. Those who read it share it.
template <class Report>
class NewestReport {
public:
    struct Kept {
        Report report;
        WorkspaceSetting made_in;
        TimePoint at;  // of the report or its last renewal
        bool is_fresh(TimePoint now) const { return now - at < report_life; }
    };

    // True when the report replaced or renewed the last one.
    bool take(const Report& report, const WorkspaceSetting& made_in, TimePoint now) {
        if (kept_ && is_stale(kept_->report, report)) return false;
        if (!report.renew_only) {
            kept_ = std::make_shared<const Kept>(Kept{report, made_in, now});
            return true;
        }
        if (!kept_ || kept_->made_in != made_in || !kept_->is_fresh(now) || kept_->report.epoch != report.epoch ||
            kept_->report.viewport != report.viewport)
            return false;
        Kept renewed = *kept_;
        renewed.report.sequence = report.sequence;
        renewed.at = now;
        kept_ = std::make_shared<const Kept>(std::move(renewed));
        return true;
    }

    std::shared_ptr<const Kept> get() const { return kept_; }
    void forget() { kept_.reset(); }

private:
    // A page that was loaded anew begins a later epoch; until then the first session in it counts.
    static bool is_stale(const Report& stored, const Report& incoming) {
        if (incoming.epoch != stored.epoch) return incoming.epoch < stored.epoch;
        return incoming.session != stored.session || incoming.sequence <= stored.sequence;
    }

    std::shared_ptr<const Kept> kept_;
};

}
