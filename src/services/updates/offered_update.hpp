#pragma once
#include <optional>
#include <string>
#include "platform/net/http.hpp"
#include "services/updates/update_config.hpp"

namespace tarnivel::updates {

// A newer version of the program, as the makers' release manifest describes it.
struct OfferedUpdate {
    std::string version;
    Json date, notes;  // texts, or null
    Json manifest;
    Url installer;
    std::string signature;  // of the installer: a Minisign signature file as one line of Base64

    Json summary() const;  // for pages and for the record beside a staged installer
};

// Everything that updates are fetched from: HTTPS, or this machine.
Result<> check_update_address(const Url& url);

// Asks the manifest. Nothing when it has nothing newer than the running version.
Result<std::optional<OfferedUpdate>> look_for_update(const Scope& scope, HttpClient& http, const UpdaterConfig& config);

bool is_newer_version(std::string_view running, std::string_view other);  // false for what is no version

}
