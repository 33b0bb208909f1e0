#pragma once
#include <string>
#include <vector>
#include "base/core/async.hpp"
#include "services/lcu/discovery.hpp"

// Several League clients can run at once. The player picks one; a single one is taken without asking.
namespace tarnivel::settings {
class Settings;
}

namespace tarnivel::lcu {

struct ClientCandidate {
    std::string id;  // the same for as long as the client runs
    LcuConnection connection;
};

// What commands show of a candidate
struct ClientChoice {
    std::string id;
    std::string region;
    bool selected = false;
    bool operator==(const ClientChoice&) const = default;
    Json to_json() const;
};

struct ClientSelectionState {
    std::vector<ClientCandidate> candidates;
    std::optional<std::string> selected_id;
    bool selection_expired = false;  // the chosen client has gone

    std::vector<ClientChoice> choices() const;
    bool select(std::string_view id);  // false when it isn't among the choices any more
    // Known clients keep their places and ids; new ones follow. True when the choices changed.
    bool update_client_candidates(std::vector<LcuConnection> discovered);

    void forget_choice() {
        selected_id.reset();
        selection_expired = false;
    }
};

// The server that an account plays on, in short: "EUW", "CN"; "UNKNOWN" when neither text is known.
std::string_view client_region_code(std::string_view region, std::string_view platform_id);

// Sets the result's selected connection. True when the choices changed.
bool choose_client_connection(DiscoveryResult& result, Guarded<ClientSelectionState>& selection);

// Where the player says that the game is installed; empty when nothing was entered.
std::string manual_install_path_text(const settings::Settings& settings);

}
