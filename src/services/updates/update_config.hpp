#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/clock.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::updates {

// Where newer versions of the program come from, and whose signature their installers must carry.
struct UpdaterConfig {
    std::string manifest_url;
    std::string public_key;  // a Minisign key file as one line of Base64
    std::string channel;
    std::string_view source = "compiled";  // or "env" or "settings": where address and key were named
    Duration timeout = 15s;
};

// From the environment, else the settings, else resources/release.json; asked anew for every look, so that a change
// counts at once. Nothing when updates are switched off, when there is no key to check them with, and where the program
// was installed among others: there the system brings its updates.
std::optional<UpdaterConfig> updater_config(const settings::Settings& settings);

}
