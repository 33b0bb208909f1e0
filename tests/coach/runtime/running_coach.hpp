#pragma once
#include <string>
#include <string_view>
#include <vector>
#include "coach/context/job_queue.hpp"
#include "coach/context/lane_assignment.hpp"
#include "coach/runtime/live_state.hpp"
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/live_client/recording_live_client.hpp"
#include "services/settings/settings.hpp"
#include "services/sidecar/sidecar_manager.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/parsed.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::coach {

// What the coach's parts work with, without pages and without a display: the signed-in player's match 7 on the usual
// map, on a clock that stands still.
class RunningCoach {
public:
    explicit RunningCoach(std::string_view settings_document = "{}");
    ~RunningCoach() { finish(); }

    TickView tick() const {
        return {read_match_with_lanes(snapshot, client_context),
                client_context,
                match_role_named(role),
                game_time,
                clock.unix_ms_u64(),
                game_key};
    }

    // What all windows and local clients were told since the last time, after all jobs and tasks have ended:
    // "live-guidance-update {…}" and "LIVE_GUIDANCE_UPDATE {…}".
    std::vector<std::string> news();
    // What the service is asked by this path, as `http` names it
    std::string question(std::string_view path) const {
        return fmt::format("POST {}{}", services.backend.first_address(), path);
    }
    void finish_tasks();  // those that were started beside the jobs

    ManualClock clock;
    test::CapturedLog log;
    test::TemporaryFolder folder;
    settings::Settings settings;
    bridge::BridgeState bridge{clock};
    Application application{ApplicationOptions()};
    test::ScriptedHttp http;
    GuardedLiveState live;

    Json snapshot, client_context = Json::object();
    std::string_view role = "MID", game_key = "7";
    double game_time = 600;

private:
    void finish();

    Guarded<std::vector<std::string>> told_;
    TaskPool job_tasks_{clock}, tasks_{clock};
    const bridge::ServiceContext context_{application, bridge, settings, tasks_};
    live_client::LiveClientPoll poll_{http, bridge, settings};
    sidecar::SidecarManager sidecar_{context_, http};
    backend::Service backend_{http, settings};
    CoachJobQueue jobs_{job_tasks_};

public:
    const CoachServices services{context_, sidecar_, poll_, backend_, jobs_};
};

}
