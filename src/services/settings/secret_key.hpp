#pragma once
#include <string>
#include <string_view>
#include "base/core/atomic_file.hpp"

namespace tarnivel::settings {

// Seals secrets in files, so that a copied file doesn't give them away: the key lies in a file of its own that only
// this user may read.
class SecretKey {
public:
    static Result<SecretKey> open(const fs::path& file);            // "not_found", or "corrupt" when it holds no key
    static Result<SecretKey> open_or_create(const fs::path& file);  // a file that holds no key is replaced

    std::string seal(std::string_view secret) const;
    Result<std::string> unseal(std::string_view sealed) const;  // "corrupt" also when another key has sealed it

    static bool is_sealed(std::string_view text);

private:
    explicit SecretKey(std::string bytes) : bytes_(std::move(bytes)) {}
    std::string bytes_;
};

}
