#pragma once
#include <filesystem>
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "base/core/json.hpp"
#include "platform/system/child_process.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// A League client that does what the test says: a process of the real one's name, with its API on a port of its own.
// It begins in the state of a player who has just signed in; what it hasn't been told to answer is a 404.
class ScriptedLeagueClient {
public:
    struct Start {
        std::string name = "LeagueClientUx.exe";  // the one whose arguments tell how to reach it
        std::string password = "secret1";
        std::string region = "EUW";
        std::string platform = "EUW1";
        std::string port = "00000";  // any that is free
        bool of_another_user = false;
    };
    explicit ScriptedLeagueClient(Start start);
    ScriptedLeagueClient() : ScriptedLeagueClient(Start()) {}
    ~ScriptedLeagueClient();  // it disappears without a word

    std::uint16_t port() const { return port_; }
    std::uint32_t pid() const { return process_->process().pid(); }
    const std::filesystem::path& folder() const { return folder_.path(); }
    // Without a process id: its own.
    void write_lockfile(std::optional<std::uint32_t> pid = {}) const;

    // What it answers from now on. The path may have a query; else the answer holds for all queries.
    void answer(std::string_view path, Json body, int status = 200, std::string_view method = "GET");
    void hold(std::string_view path);  // no answer, until there is another one
    // What the program writes there is told from then on; what it adds to a list gets the ids 77, 78 and so on.
    void keep(std::string_view path, Json body);

    // The resource changes or goes: the answer first, then the event that tells so.
    void update(std::string_view path, Json data);
    void remove(std::string_view path);

    void send_event(std::string_view uri, Json data, std::string_view type = "Update");
    void send_frame(std::string_view text);
    void send_half_a_frame();
    void refuse_connections(int status);  // 0: no longer
    void close_connections();
    void cut_connections();  // in the middle of an encrypted record

    // What it has seen, in this order: "GET /path", "PUT /path {...}", "connected", "frame [5,...]", "refused 503",
    // "subprotocol x", "disconnected".
    std::vector<std::string> seen();
    int times_seen(std::string_view what);
    // Until it has seen this so many times in all; false when it doesn't come.
    bool wait_for(std::string_view what, int times = 1) const;

private:
    void step(Json step);
    void listen(const Scope& scope);
    bool wait(const std::function<bool()>& test) const;  // under the lock

    TemporaryFolder folder_;
    std::string password_;
    std::uint16_t port_ = 0;
    std::optional<ChildProcess> process_;

    mutable std::mutex mutex_;
    mutable std::condition_variable_any changed_;
    std::vector<std::string> seen_;
    std::int64_t last_number_ = -1;  // its port first, then the steps that it has taken
    std::mutex stepping_;
    std::int64_t steps_ = 0;
    TaskPool tasks_;
};

}
