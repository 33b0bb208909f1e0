#pragma once
#include <filesystem>
#include "platform/net/http.hpp"
#include "services/settings/settings.hpp"

// The game's servers on this machine show a certificate of its maker's own authority, which is compiled in. The PEM
// file of another one is named by the setting "liveClientAuthority", or by TARNIVEL_LIVE_CLIENT_CA. The check is never
// switched off.
namespace tarnivel::live_client {

std::filesystem::path named_authority(const settings::Settings& settings);  // empty where the game's own counts
Result<CertificateRule> certificates_issued_by(const std::filesystem::path& authority);

inline Result<CertificateRule> live_client_certificates(const settings::Settings& settings) {
    return certificates_issued_by(named_authority(settings));
}

}
