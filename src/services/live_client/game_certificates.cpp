/*
 * Decides which authority must have issued the certificates of the game's local servers, and makes
 * a request rule of it. The environment variable goes before the setting, and an empty path stands
 * for the compiled-in authority.
 */
#include "services/live_client/game_certificates.hpp"
#include "base/core/atomic_file.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/resources.hpp"

namespace tarnivel::live_client {

std::filesystem::path named_authority(const settings::Settings& settings) {
    if (const std::string path = env_or("TARNIVEL_LIVE_CLIENT_CA", ""); !path.empty()) return path;
    const auto setting = settings.read_setting_value("liveClientAuthority");
    return setting->as_text().value_or("");
}

Result<CertificateRule> certificates_issued_by(const std::filesystem::path& authority) {
    // A named file that can't be read is an error; the compiled-in authority doesn't step in for
    // it.
    auto text = authority.empty() ? std::string(resource("game/authority.pem")) : read_file(authority, 1 << 20);
    if (!text) return std::unexpected(std::move(text).error());
    return CertificateRule{CertificateRule::Kind::only, *std::move(text), "rclient"};
}

}
