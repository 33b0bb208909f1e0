#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace tarnivel::bridge {

enum class LcuCredentialSource : std::uint8_t {
    ProcessCommandLine = 0,
    KnownLockfile = 1,
    ManualLockfile = 2,
    OwnedLockfile = 3,
    Mock = 4,
};

enum class ClientRegionMode { Tencent, Riot, Unknown };

// How to reach one running League client. Holds two secrets: never log or print it.
struct LcuConnection {
    std::string password;
    std::string protocol;
    std::string region;
    std::string rsoPlatformId;
    std::string riotClientAuthToken;
    std::optional<std::filesystem::path> lockfilePath;
    std::optional<std::uint32_t> pid;
    std::optional<std::uint16_t> riotClientPort;
    std::uint16_t port = 0;
    LcuCredentialSource source = LcuCredentialSource::ProcessCommandLine;

    bool operator==(const LcuConnection&) const = default;
};

ClientRegionMode classify_client_region(const LcuConnection& connection);

// How far the region can be trusted: "process-command-line", "fallback-credential", "mock" or "unknown".
std::string_view lcu_credential_label(const LcuConnection& connection);

}
