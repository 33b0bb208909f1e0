#pragma once
#include <array>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <string>
#include <string_view>
#include "base/core/result.hpp"

namespace tarnivel {

enum class Digest { sha1, sha256, sha384, sha512, md5 };

std::string digest(Digest kind, std::string_view data);      // raw bytes
std::string hex_digest(Digest kind, std::string_view data);  // lower-case hexadecimal
inline std::string sha256_hex(std::string_view data) { return hex_digest(Digest::sha256, data); }
inline std::string sha1_hex(std::string_view data) { return hex_digest(Digest::sha1, data); }
std::uint32_t crc32(std::string_view data);
std::uint64_t siphash_1_3(std::string_view data);  // with a key of zeros: to tell texts apart, proves nothing

// For what comes in pieces.
class Hasher {
public:
    explicit Hasher(Digest kind);
    ~Hasher();
    Hasher& add(std::string_view data);
    std::string finish();  // raw bytes; once

private:
    struct State;
    std::unique_ptr<State> state_;
};
Result<std::string> file_sha256_hex(const std::filesystem::path& path);

bool equal_in_constant_time(std::string_view a, std::string_view b);

std::string random_bytes(std::size_t count);  // fit for secrets
std::uint64_t random_below(std::uint64_t limit);
std::string random_uuid();  // version 4, lower case with hyphens

}
