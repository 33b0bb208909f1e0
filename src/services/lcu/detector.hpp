#pragma once
#include <functional>
#include "services/lcu/client_link.hpp"
#include "services/lcu/discovery.hpp"
#include "services/lcu/identity_retention.hpp"

namespace tarnivel::lcu {

// Keeps the program's view of the League client current: every three seconds it looks which client runs, follows its
// events, asks it where the player is, and tells everybody what has changed.
class Detector {
public:
    using Discover = std::function<DiscoveryResult()>;
    Detector(ClientLink& link, Discover discover) : link_(link), discover_(std::move(discover)) {}
    ~Detector() { session_.request_stop(); }

    enum class Cycle { usual, anew };  // anew: as if no client had been found before
    void run_cycle(const Scope& scope, Cycle kind);

private:
    // What the last status told; the next one follows when something differs.
    struct Told {
        std::size_t candidates = 0, processes = 0;
        bool ambiguous = false, selection_expired = false;
        DiscoverySources sources;
        bool operator==(const Told&) const = default;
    };
    struct Now {
        DiscoveryResult discovery;
        bool ambiguous = false;
        bool connection_changed = false;
        bool summoner_stored = false;
        Json summoner;  // null when there is none
        const std::optional<LcuConnection>& connection() const { return discovery.selected; }
    };

    void forget_client();
    void change_connection(const std::optional<LcuConnection>& connection);
    void retain_or_clear_identity(bool connected);
    void follow(const LcuConnection& connection);
    Result<Json> probe_summoner(const Scope& scope, const LcuConnection& connection);
    void observe_account(const Scope& scope, Now& now);
    void poll_gameflow(const Scope& scope, const LcuConnection& connection);
    void publish_status(const Now& now, bool transport_available, bool fresh_identity);

    ClientLink& link_;
    Discover discover_;
    std::optional<LcuConnection> connection_;
    Json summoner_;
    std::optional<Told> told_;
    bool told_transport_ = false, told_fresh_identity_ = false;
    bool first_cycle_ = true;
    IdentityRetention retention_;
    Task session_;
};

void run_lcu_detector_loop(ClientLink& link, const Scope& scope);

// Another client, another process of it, or another server
bool connection_changed(const std::optional<LcuConnection>& before, const std::optional<LcuConnection>& now);
// Another client alone
bool connection_identity_differs(const std::optional<LcuConnection>& before, const std::optional<LcuConnection>& now);

}
