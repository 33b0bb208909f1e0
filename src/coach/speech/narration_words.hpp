#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace tarnivel::coach {

// The parts in which a long text is spoken, one after the other. The same text always gives the same parts: reports
// name them by their number.
std::vector<std::string> split_narration_words(std::string_view text);

}
