#include "services/lcu/sgp_error.hpp"
#include <fmt/format.h>

namespace tarnivel::lcu {

std::string describe_sgp_error(const SgpError& error) {
    switch (error.kind) {
        case SgpError::Kind::Unauthorized:
            return "unauthorized (401/403) — token may be stale";
        case SgpError::Kind::UnknownServer:
            return fmt::format("unknown_sgp_server:{}", error.text);
        case SgpError::Kind::MissingServerUrl:
            return fmt::format("server {} has no {} URL configured", error.text, error.url_kind);
        case SgpError::Kind::Http:
            return fmt::format("HTTP {}: {}", error.status, error.text);
        case SgpError::Kind::Network:
            return fmt::format("network error: {}", error.text);
    }
    return error.text;
}

}
