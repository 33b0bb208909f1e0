/*
 * Turns the state of the launcher into a name for the log and into Json for its page, which
 * carries just the fields that belong to the state.
 */
#include "commands/program/startup_state.hpp"
#include <array>

namespace tarnivel::commands {

namespace {
struct Names {
    std::string_view page, log;
};
// Indexed by the number of the Kind, so the order must match the enum: main_timed_out is 6 and
// finds "mainTimedOut" and "main_timed_out". A new kind needs its row at the same place.
constexpr std::array<Names, 8> names{{{"checking", "checking"},
                                      {"delta", "delta"},
                                      {"full", "full"},
                                      {"installing", "installing"},
                                      {"reinstall", "reinstall"},
                                      {"failed", "failed"},
                                      {"mainTimedOut", "main_timed_out"},
                                      {"starting", "starting"}}};
}

std::string_view LauncherState::log_name() const { return names[static_cast<std::size_t>(kind)].log; }

Json LauncherState::to_json() const {
    Json json = Json::object({{"state", names[static_cast<std::size_t>(kind)].page}});
    switch (kind) {
        case Kind::delta:
        case Kind::full:
            json.set("downloaded", downloaded);
            json.set("contentLength", content_length);
            // Downloads carry the version as well, so they go on into the next case.
            [[fallthrough]];
        case Kind::installing:
        case Kind::reinstall:
            json.set("version", version);
            break;
        case Kind::failed:
            json.set("reason", reason);
            json.set("seconds", seconds);
            break;
        default:
            break;
    }
    return json;
}

}
