#include "services/bridge/lcu_connection.hpp"
#include <algorithm>
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::bridge {

constexpr std::array<std::string_view, 30> riot_regions{
    "EUNE", "EUN1", "EUW1", "BR1", "EUW", "JP1", "LA1", "LA2", "NA1", "OC1", "PH2", "RU1", "SG2", "TH2", "TR1",
    "TW2",  "VN2",  "BR",   "JP",  "KR",  "ME",  "NA",  "OC",  "PH",  "RU",  "SG",  "TH",  "TR",  "TW",  "VN"};

ClientRegionMode classify_client_region(const LcuConnection& connection) {
    const std::string region = ascii_upper(trim(connection.region));
    if (region == "TENCENT") return ClientRegionMode::Tencent;
    const bool known = std::ranges::find(riot_regions, region) != riot_regions.end();
    return known ? ClientRegionMode::Riot : ClientRegionMode::Unknown;
}

std::string_view lcu_credential_label(const LcuConnection& connection) {
    if (classify_client_region(connection) == ClientRegionMode::Unknown) return "unknown";
    if (connection.source == LcuCredentialSource::ProcessCommandLine) return "process-command-line";
    if (connection.source == LcuCredentialSource::Mock) return "mock";
    return "fallback-credential";
}

}
