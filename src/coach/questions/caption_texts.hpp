#pragma once
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

// Texts of answers that others have worded, cut to what can be listened to and read during a match
namespace tarnivel::coach {

std::string clip_voice_line(std::string_view text, std::string_view locale);

// At most so many characters; ends with a sentence or a clause where one ends shortly before.
std::string clip_caption(std::string_view text, std::size_t most);
std::string finish_caption(std::string_view text, std::string_view locale);  // only Chinese ones are cut

// What the player was heard to say, on one line; none for nothing
std::optional<std::string> short_question_text(std::string_view text);

}
