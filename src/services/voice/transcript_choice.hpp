#pragma once
#include <cstdint>
#include <string_view>

// Two models may have read the same speech. The one knows Chinese and the English among it, the other only English. The
// text counts that has kept what a report lives by: that it is a question, a doubt or a denial, whose player it is
// about, and who it names.
namespace tarnivel::voice {

bool looks_english(std::string_view text);

// The bits of what a text says
namespace transcript_feature {
inline constexpr std::uint8_t own_team = 0x01, question = 0x02, hedge = 0x04, ready = 0x08, negation = 0x10,
                              plain_negation = 0x20;  // more than «doesn't have»
}
std::uint8_t transcript_features(std::string_view text);

// The words to expect have commas between them. One letter inside a name may be missing.
bool contains_whole_word(std::string_view text, std::string_view word);
bool matches_hot_word(std::string_view text, std::string_view entry);

bool prefer_first_transcript(std::string_view first, std::string_view second, std::string_view hot_words);

}
