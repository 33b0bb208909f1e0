#pragma once
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <vector>
#include "platform/web_view/application.hpp"
#include "services/backend/service.hpp"
#include "services/bridge/bridge_state.hpp"
#include "services/lcu/client_link.hpp"
#include "services/settings/settings.hpp"
#include "support/captured.hpp"
#include "support/net/scripted_http.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::lcu {

// What the link tells the world: messages for local WebSocket clients and events for pages, in one sequence.
class Told {
public:
    void add(std::string line);
    std::vector<std::string> lines() const;
    bool wait_briefly() const;  // until there is more, or for a moment

private:
    mutable std::mutex mutex_;
    mutable std::condition_variable changed_;
    std::vector<std::string> lines_;
};

// All that the link works with, without pages and without a display. Time stands still, but for what a test waits for.
struct LinkSurroundings {
    LinkSurroundings();
    ~LinkSurroundings() { tasks.stop_all(); }

    bridge::ServiceContext context() { return {application, bridge, settings, tasks}; }

    // Messages read `CHAMP_SELECT {...}`, events `tarn:champ-select {...}`. From the place where the last search ended,
    // finds the next line of this type whose content passes the test. The clock moves on until there is one; throws
    // after ten seconds of real time.
    Json next(std::string_view type, const std::function<bool(const Json&)>& test = {});
    Json next(std::string_view type, const Json& content);
    void sign_in_tester();
    int count(std::string_view part) const;  // lines that contain it
    bool wait_until(const std::function<bool()>& test);

    ManualClock clock;
    test::CapturedLog log;
    test::TemporaryFolder folder;
    test::Variable drives{"TARNIVEL_DRIVES", folder.path().string()};
    test::Variable roaming{"APPDATA", (folder.path() / "roaming").string()};
    settings::Settings settings{folder.path() / "settings.json", settings::SettingsDocument()};
    Told told;
    std::size_t place = 0;
    Application application{ApplicationOptions()};
    bridge::BridgeState bridge{clock};
    TaskPool tasks{clock};
};

// A link that looks for nobody: the client is always the same one, and its answers are the test's.
struct ScriptedLink : LinkSurroundings {
    ScriptedLink();
    ~ScriptedLink() { tasks.stop_all(); }

    void answer(std::string_view path, std::string_view body, int status = 200);
    std::string address(std::string_view path) const;  // as http names the request
    void send_event(std::string_view uri, std::string_view data, std::string_view type = "Update");
    // What was told since the last call, after all tasks have ended; the content of long documents is left out.
    std::vector<std::string> news();

    const LcuConnection connection{.password = "s", .protocol = "https", .region = "EUW", .pid = 7, .port = 50123};
    test::ScriptedHttp& http;
    ClientLink link;
    backend::Service service{http, settings};
    Scope scope{clock};

private:
    explicit ScriptedLink(std::unique_ptr<test::ScriptedHttp> client);
};

// The whole link, looking for clients among this machine's processes.
struct RunningLink : LinkSurroundings {
    RunningLink() { start_lcu_detector(context()); }
    ClientLink& link() { return application.managed().get<ClientLink>(); }
};

}
