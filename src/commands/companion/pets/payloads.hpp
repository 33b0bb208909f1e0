#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

// What pages hand over to change the companion's looks. A record may also come as a list of its values.
namespace tarnivel::pets {

struct InstallFile {
    std::string path;
    std::uint64_t size = 0;
    std::string sha256;
    std::string_view base64;  // lies in the payload: all files together may have 90 MB
    bool is_manifest = false, is_asset = false;
};

struct InstallPayload {
    std::string schema_version;
    Json manifest;
    std::string confirmation_phrase;
    std::optional<std::string> install_directory, manifest_target_path;
    std::vector<InstallFile> files;

    static Result<InstallPayload> read(const Json& payload);
};

struct UpdatePayload {
    std::string schema_version, source_segment, confirmation_phrase;
    bool activate = false;
    InstallPayload package;

    static Result<UpdatePayload> read(const Json& payload);
};

// Of a package, or of one that was removed
struct NamedPackage {
    std::string segment, confirmation_phrase;

    static Result<NamedPackage> read(const Json& payload, std::string_view segment_key);
};

struct PolicyPayload {
    std::string segment;
    bool disabled = false;
    std::string confirmation_phrase, reason;

    static Result<PolicyPayload> read(const Json& payload);
};

}
