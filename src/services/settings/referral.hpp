#pragma once
#include <filesystem>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What invitations need to know of this machine, and the code that an invited installer leaves beside the program.
namespace tarnivel::settings {

struct ReferralDeviceProof {
    std::string puuid;              // of the account signed in to the League client; empty when unknown
    std::string machine_guid_hash;  // tells machines apart without naming them; empty when unknown

    Json to_json() const;
};
ReferralDeviceProof referral_device_proof(const Json& current_summoner);

Result<std::filesystem::path> install_ref_path();
std::string read_install_ref(const std::filesystem::path& file);  // lower case; empty when there is no valid one
void consume_install_ref(const std::filesystem::path& file);

}
