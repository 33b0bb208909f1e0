#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/draft/build_plan/game_program_version.hpp"
#include "services/draft/build_plan/match_picture.hpp"
#include "services/draft/build_plan/plan_request.hpp"
#include "services/draft/build_plan/plan_session.hpp"

namespace tarnivel::draft {

// The adaptive item plan of the running match: a managed object for the whole life of the program. The coach's tick
// shows it the match, it asks the backend whenever another plan may be right, and the build overlay hears of every
// change.
class BuildPlanRuntime {
public:
    // How the player wants the overlay to look; goes along with every payload.
    using Presentation = std::function<Json()>;
    BuildPlanRuntime(const bridge::ServiceContext& context, backend::Service& service, Presentation presentation)
        : context_(context),
          service_(service),
          presentation_(std::move(presentation)),
          began_(context.bridge.clock().now()) {}

    // Names the session that a plan can be for: another one with another user, match or service. Fails with the reason
    // why there can't be one.
    Result<std::string> preflight() const;

    void tick(const Json& snapshot, const Json& client);  // the game's word and the League client's, once a second
    void run(const Scope& scope);                         // asks for plans

    Json build_overlay_snapshot();
    // What reminders may say about the next purchase, for this match and role; else null.
    Json purchase_context_for(std::string_view match_id, std::string_view role);

    // By the game's own program, for when nobody else tells it
    std::optional<std::string> game_program_version();

    struct Gold {
        std::optional<GoldObservation> observation;
        bool refreshing = false;  // then there is none, but only for a moment
    };
    Gold gold() const;
    bool has_surface() const { return session_.lock()->has_surface(); }
    double now() const;  // seconds since the program began to plan

private:
    Json version_of(const Json& snapshot, const Json& client);
    void apply_preflight(BuildPlanSession& session, const Result<std::string>& key) const;
    bool ask_if_due();  // false while there is no match
    void ask(const Scope& scope, const BuildPlanSession::Ask& ask);
    void publish(std::optional<Json> payload);

    const bridge::ServiceContext& context_;
    backend::Service& service_;
    const Presentation presentation_;
    const TimePoint began_;
    Guarded<BuildPlanSession> session_;
    Guarded<GameProgramVersion> program_version_;
    Guarded<std::string> told_state_;  // the last one in the log
    Signal seen_;                      // the match was seen
};

}
