#pragma once
#include <functional>
#include <string>
#include <string_view>

namespace tarnivel::recorder {

// Each line of a stream, without its end, until nothing more is read or a line isn't taken. `read` gives the next
// bytes, and none at the end of the stream.
inline void each_line(const std::function<std::string()>& read, const std::function<bool(std::string_view)>& take) {
    std::string text;
    for (std::string more = read(); !more.empty(); more = read()) {
        text += more;
        std::size_t begin = 0;
        for (std::size_t end; (end = text.find('\n', begin)) != std::string::npos; begin = end + 1) {
            const bool has_return = end > begin && text[end - 1] == '\r';
            if (!take(std::string_view(text).substr(begin, end - begin - (has_return ? 1 : 0)))) return;
        }
        text.erase(0, begin);
    }
    if (!text.empty()) take(text);
}

}
