#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include "base/core/json.hpp"
#include "base/core/result.hpp"
#include "base/core/versions.hpp"

// The rules by which a new installer may be rebuilt from the one of the running version and a small patch.
namespace tarnivel::updates {

inline constexpr std::uint64_t largest_installer = 512ull << 20;

// The signed description of one patch.
struct DeltaManifest {
    std::uint32_t schema = 0;
    std::string channel;
    std::string target_version;
    std::string base_version;
    std::string base_sha256;
    std::uint64_t base_size = 0;
    std::string target_sha256;
    std::uint64_t target_size = 0;
    std::string patch_sha256;
    std::uint64_t patch_size = 0;
    std::string patch_url;
};

// An object, or an array with the values in the order above.
Result<DeltaManifest> read_delta_manifest(std::string_view json);

Result<SemanticVersion> parse_release_version(std::string_view channel, std::string_view version);

// The base version is the running program's, the target version the one that the signed update manifest offers.
Result<> validate_delta_manifest(const DeltaManifest& delta, std::string_view channel, std::string_view base_version,
                                 std::string_view target_version);

Result<> check_delta_size(std::string_view label, std::uint64_t size);

Result<std::string> apply_installer_delta(std::string_view base, std::string_view patch, std::uint64_t target_size);

// Both texts are the Base64 form of a Minisign file. Legacy and prehashed signatures are accepted.
Result<> verify_minisign_signature(std::string_view data, std::string_view signature, std::string_view public_key);

// The same for an installer that is offered as this version.
Result<> verify_installer(std::string_view installer, std::string_view signature, std::string_view public_key,
                          std::string_view version);

}
