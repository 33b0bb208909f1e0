#pragma once
#include <filesystem>
#include <string_view>
#include "base/core/result.hpp"
#include "services/updates/minisign.hpp"

// What the component's makers sign: the manifest and the archive, both in prehashed mode alone.
namespace tarnivel::updates {

// The key line alone, a key file of two lines, or such a file as one line of Base64.
Result<MinisignKey> decode_component_public_key(std::string_view text);

Result<> verify_component_manifest_signature(std::string_view public_key, std::string_view signature,
                                             std::string_view manifest);
Result<> verify_component_archive_signature(std::string_view public_key, std::string_view signature,
                                            const std::filesystem::path& archive);

}
