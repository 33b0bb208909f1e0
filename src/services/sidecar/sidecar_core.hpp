#pragma once
#include <atomic>
#include <filesystem>
#include <functional>
#include <optional>
#include <string_view>
#include "base/core/async.hpp"
#include "platform/net/http.hpp"
#include "services/bridge/service_context.hpp"
#include "services/sidecar/match_context.hpp"
#include "services/sidecar/minimap_track.hpp"
#include "services/sidecar/nameplate_reading.hpp"
#include "services/sidecar/runtime_state.hpp"

namespace tarnivel::sidecar {

// What lies above this library
struct SidecarPorts {
    enum class RollBack { always, during_trial };

    // A file of the installed component; nothing when none is usable.
    std::function<std::optional<std::filesystem::path>(std::string_view name)> installed_file;
    // That executable has failed: true when the component's version before it is current again.
    std::function<bool(const std::filesystem::path& executable, RollBack when)> roll_back;
    // Whether the user calibrates the reading of the minimap right now, and has agreed to reports of what is seen there
    std::function<bool()> calibrates_minimap = [] { return false; }, reports_minimap = [] { return false; };
};

// One run of the sidecar, as it was when a piece of work began. What comes back after its end must change nothing.
struct SidecarRun {
    std::uint64_t generation = 0;
    std::uint16_t port = 0;
};

// What all parts of the supervision work on. Locks are taken in this order: lifecycle, capture target, state. The state
// and the match are never locked together.
class SidecarCore {
public:
    SidecarCore(const bridge::ServiceContext& services, HttpClient& client, SidecarPorts above);

    const bridge::ServiceContext context;
    const SidecarPorts ports;
    Guarded<SidecarRuntimeState> state;
    Guarded<SidecarMatchContextState> match;
    Semaphore lifecycle{1};  // starting, stopping and pausing follow one another; a start only tries it
    Semaphore capture_target{1};
    Signal observed;
    std::atomic<std::int64_t> recorded_game = 0;  // 0 while none is
    Queue<MinimapTrackFrame> minimap_track{64};   // of that game; frames that nobody takes are lost
    NameplateReader nameplates;

    Clock& clock() const;
    std::uint64_t now_ms() const;
    bool smooth_mode() const;

    std::int64_t game_id() const;  // of the running match; 0 when there is none
    Json shared_match() const;     // as a sidecar that can be told of matches knows it; null while there is none

    std::optional<SidecarRun> current_run() const;  // none while there is nobody to ask
    bool is_current(const SidecarRun& run) const;

    // Requests to the sidecar itself. A status other than 200 to 299 fails with "http_500" and the like.
    static constexpr Duration usual_limit = 850ms;
    static constexpr std::size_t largest_frame = 1
                                                 << 20;  // with the pictures of five nameplates it has a fifth of that
    Result<HttpResponse> ask(const Scope& scope, std::uint16_t port, std::string_view path,
                             Duration limit = usual_limit) const;
    Result<Json> ask_json(const Scope& scope, std::uint16_t port, std::string_view path,
                          Duration limit = usual_limit) const;
    Result<HttpResponse> tell(const Scope& scope, std::uint16_t port, std::string_view path, const Json& content) const;
    Result<HttpResponse> send(const Scope& scope, HttpRequest request, std::uint16_t port, std::string_view path,
                              Duration limit) const;

    // Changes the state, then tells pages and local clients. The health payload is also the answer to who asked.
    Json publish(const std::function<void(SidecarRuntimeState&)>& change);
    Json publish_health(const std::function<void(SidecarRuntimeState&)>& change = {});
    Json health() const;

    void emit_sidecar_state(Json evidence) const;
    void emit_sidecar_health(Json health) const;

private:
    HttpClient& http_;
};

Result<HttpResponse> accepted(Result<HttpResponse> response);  // fails for other statuses than 200 to 299
Result<Json> json_of(const HttpResponse& response);            // "invalid_json:" and what is wrong

}
