/*
 * Both functions ignore what they are given and return the `missing` result, each under a name of
 * its own.
 */
#include "services/telemetry/live_game_history.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::telemetry {

Result<Json> list_live_history(std::string_view, std::string_view) {
    return missing<"telemetry: list of recorded games">();
}

Result<Json> read_live_history_window(std::string_view, std::string_view, const Json&) {
    return missing<"telemetry: reading a recorded game">();
}

}
