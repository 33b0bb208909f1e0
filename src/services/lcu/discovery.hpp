#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "platform/system/process_snapshot.hpp"
#include "services/bridge/lcu_connection.hpp"

// Finds the running League clients: by their command lines, and by the lockfiles that they leave in their folders.
namespace tarnivel::lcu {

using bridge::LcuConnection;
using bridge::LcuCredentialSource;

// How many distinct clients each source gave; none where it wasn't asked.
struct DiscoverySources {
    std::optional<int> uxWin32, ownedLockfile, manualLockfile, knownLockfile;
    std::string_view uxOwnedRelation = "unavailable";  // or "same", "overlap", "different"
    Json to_json() const;
    bool operator==(const DiscoverySources&) const = default;
};

struct DiscoveryResult {
    DiscoverySources sources;
    std::vector<LcuConnection> candidates;  // distinct by port and password
    std::optional<LcuConnection> selected;  // the only candidate
    std::size_t candidateCount = 0;
    std::size_t processCount = 0;
    bool selectionExpired = false;
};

// Empty when the user has entered no usable path.
std::vector<std::string> manual_install_folders_from_path(std::string_view path);
const std::vector<std::string>& known_install_folders();

std::optional<LcuConnection> parse_client_command_line(const std::vector<std::string>& arguments, std::uint32_t pid);
std::optional<LcuConnection> parse_lockfile(std::string_view text);

// One full pass. The folders are as the user and Windows write them ("C:\Riot Games\...").
DiscoveryResult discover_lcu_clients(const std::vector<std::string>& manual_folders);

// Answers from the last pass for up to 30 seconds, as long as the client that it found is running.
class DiscoveryCache {
public:
    explicit DiscoveryCache(Clock& clock) : clock_(clock) {}
    DiscoveryResult discover(const std::vector<std::string>& manual_folders);
    void clear() { cached_.reset(); }

private:
    struct Cached {
        DiscoveryResult result;
        TimePoint found_at;
        ProcessHandle process;
    };
    Clock& clock_;
    std::optional<Cached> cached_;
};

}
