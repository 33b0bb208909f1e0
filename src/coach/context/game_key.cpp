#include "coach/context/game_key.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

namespace {
constexpr std::string_view unknown_game = "runtime_game";
}

std::string match_context_game_id(const Json& snapshot, const Json& client_context,
                                  std::optional<std::int64_t> game_id) {
    for (const Json* id : {&client_context["matchContext"]["match"]["gameId"],
                           &client_context["match_context"]["match"]["game_id"], &snapshot["gameData"]["gameId"]})
        if (std::string text = lenient_text(*id); !text.empty()) return text;
    return positive(game_id) ? std::to_string(*game_id) : std::string(unknown_game);
}

bool names_a_game(std::string_view game_key) {
    return !game_key.empty() && !one_of(ascii_lower(game_key), {"none", "null", "unknown", "undefined", unknown_game});
}

}
