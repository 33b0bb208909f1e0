#pragma once
#include <cstdint>
#include <string>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel::lcu {

// Why a match history service gave no answer.
struct SgpError {
    enum class Kind : std::uint8_t { Unauthorized, UnknownServer, MissingServerUrl, Http, Network };
    Kind kind = Kind::Network;
    std::string text;        // the server key, where it is about that
    std::string url_kind{};  // of a missing address: "matchHistory" or "common"
    int status = 0;          // of an answer that can't be used
    bool operator==(const SgpError&) const = default;
};

template <class T = Json>
using SgpResult = std::expected<T, SgpError>;

std::string describe_sgp_error(const SgpError& error);

}
