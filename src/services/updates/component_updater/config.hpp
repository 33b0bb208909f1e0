#pragma once
#include <optional>
#include <string>
#include "base/core/clock.hpp"
#include "base/core/json.hpp"
#include "platform/net/http.hpp"

namespace tarnivel::updates {

// Where component updates come from and whose signature they must carry.
struct ComponentUpdateConfig {
    std::string manifest_url;
    std::string public_key;  // Minisign, in any of the three forms that decode_component_public_key takes
    std::string channel;
    Duration timeout = 30s;
    CertificateRule certificates;  // the machine's own, but in tests
};

// What this program was built with (resources/release.json); nothing when component updates are off or a value is
// missing.
std::optional<ComponentUpdateConfig> component_update_config();
std::optional<ComponentUpdateConfig> component_update_config(const Json& release);

}
