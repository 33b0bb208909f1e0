#pragma once
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include "base/core/atomic_file.hpp"

namespace tarnivel::service {

// Who has signed in on this machine. They stand in a file that only this user can read, and that knows their tokens by
// their digests alone.
class Accounts {
public:
    explicit Accounts(fs::path file) : file_(std::move(file)) {}

    struct Admission {
        std::string name, token;
    };
    // A new name makes a new account; a known one gets a new token in place of its last. Fails with
    // "invalid_identifier", or with why the file can't be read or written.
    Result<Admission> sign_in(std::string_view name);
    std::optional<std::string> name_of(std::string_view token) const;

private:
    Result<Json> read() const;

    const fs::path file_;
    mutable std::mutex mutex_;
};

}
