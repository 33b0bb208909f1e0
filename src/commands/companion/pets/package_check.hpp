#pragma once
#include "commands/companion/pets/payloads.hpp"

namespace tarnivel::pets {

struct CheckedFile {
    std::string path, sha256;
    std::string content;
    bool is_picture = false;  // a PNG, JPEG, GIF or WebP
    bool is_manifest = false, is_asset = false;
};

struct CheckedAsset {
    std::optional<std::string> id, kind;  // none where the manifest has none
    std::string path;
};

// A package whose every file is what it says to be
struct CheckedPackage {
    std::string id, name, version;
    std::string display_name;  // the name, or else the id
    std::string segment;
    std::string confirmation_phrase;
    std::vector<CheckedFile> files;
    std::vector<CheckedAsset> assets;  // each has its file
    std::uint64_t total_bytes = 0;

    const CheckedFile* find_file(std::string_view path) const;
};

// Or all that is wrong with it, as codes in the order of the check. Touches no disk.
std::expected<CheckedPackage, std::vector<std::string>> validate_pet_install_payload(const InstallPayload& payload);

// The player's own word on a package; its maker has no say in it.
inline constexpr std::string_view policy_file_name = "tarnivel-package-policy.json";

}
