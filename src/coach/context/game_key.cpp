/*
 * Picks the text that tells one match from another and sorts out texts that merely stand in for a
 * value. The id lookup takes the first non-empty text and doesn't test it for placeholders, so an
 * id such as "unknown" comes back as it is; names_a_game() is the check for that.
 */
#include "coach/context/game_key.hpp"

namespace tarnivel::coach {

namespace {
constexpr std::string_view unknown_game = "runtime_game";

bool is_placeholder(std::string_view text) {
    text = trim(text);
    return text.empty() || one_of(ascii_lower(text), {"none", "null", "unknown", "undefined"});
}
}

std::string match_context_game_id(const Json& snapshot, const Json& client_context,
                                  std::optional<std::int64_t> game_id) {
    for (const Json* id : {&client_context["matchContext"]["match"]["gameId"],
                           &client_context["match_context"]["match"]["game_id"], &snapshot["gameData"]["gameId"]})
        if (std::string text = lenient_text(*id); !text.empty()) return text;
    // An absent id gives "runtime_game", which names_a_game() then refuses.
    return positive(game_id) ? std::to_string(*game_id) : std::string(unknown_game);
}

bool names_a_game(std::string_view game_key) {
    return !is_placeholder(game_key) && !ascii_equal(game_key, unknown_game);
}

bool is_placeholder_value(const Json& value) {
    return value.is_null() || (value.is_text() && is_placeholder(text_of(value)));
}

std::string first_meaningful_text(JsonValues values) {
    for (const Json& value : values)
        if (std::string text = lenient_text(value); !is_placeholder(text)) return text;
    return {};
}

}
