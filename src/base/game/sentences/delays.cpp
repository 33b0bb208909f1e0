#include "base/game/sentences/delays.hpp"
#include <algorithm>
#include "base/core/text.hpp"

namespace tarnivel::sentences {

namespace {

bool happens(const Word& word) {
    return means_any(word, {"die", "respawn", "spawn", "taken", "take", "fall", "destroy", "back", "leave"}) &&
           !means_any(word, {"enough", "into", "at", "missing"});
}

bool is_after(const Word& word) { return one_of(word.text, {"后", "之后", "以后", "过后"}); }
bool is_later(const Word& word) { return one_of(ascii_lower(word.text), {"later", "afterwards", "after that"}); }

}

std::optional<double> take_delay(std::vector<Word>& words) {
    for (std::size_t at = 0; at + 1 < words.size(); ++at) {
        const Meaning* time = words[at].as("time");
        if (!time) continue;
        const auto seconds = parse_f64(time->value);
        const auto place = words.begin() + static_cast<std::ptrdiff_t>(at);
        const Word& next = words[at + 1];
        // What follows the start of the match is a time of the match.
        const auto event = std::find_if(place + 2, words.end(), [](const Word& word) { return !word.as("fill"); });
        const bool is_event = event != words.end() && !means_any(*event, {"game", "start", "ask", "time", "stop"});
        if (ascii_lower(next.text).starts_with("after") && is_event) {
            words.erase(place);
            return seconds;
        }
        // "Each time dragon dies | 4 minutes later"
        if (is_later(next) && std::any_of(words.begin(), place, happens)) {
            words.erase(place, place + 2);
            return seconds;
        }
        if (at > 0 && happens(words[at - 1]) && (is_after(next) || next.text == "了")) {
            words.erase(place);
            return seconds;
        }
        const bool is_next = means_any(next, {"ask", "then", "stop"});
        if (at > 0 && is_next && happens(words[at - 1]) && words[at - 1].text.ends_with("了")) {
            words.erase(place);
            return seconds;
        }
        if (at > 1 && is_after(words[at - 1]) && happens(words[at - 2]) && is_next) {
            words.erase(place);
            return seconds;
        }
    }
    return {};
}

}
