#include "service/reader/reminders/left_lines.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/text.hpp"
#include "service/reader/language/lexicon.hpp"
#include "service/reader/reminders/moments.hpp"
#include "service/reader/reminders/reminder_reader.hpp"

namespace tarnivel::reader {

std::optional<LeftLine> line_left_to_program(std::string_view sentence, std::string_view kind) {
    static const Json& lines = reminder_table()["lines"];
    static const Lexicon asking = [] {
        Lexicon read;
        for (const auto& [name, line] : lines.members())
            for (const std::string_view words : split(text_of(line["said"]), ','))
                read.add(trim(words), {"line", name});
        return read;
    }();
    const std::vector<Piece> pieces = split_pieces(sentence);
    for (std::size_t at = 0; at < pieces.size(); ++at) {
        const Lexicon::Entry* found = asking.longest(std::span(pieces).subspan(at));
        if (!found) continue;
        const std::string& name = found->meanings.front().value;
        const auto except = split_white_space(text_of(lines[name]["except"]));
        const bool is_said_anyway = std::ranges::find(except, kind) != except.end();
        const std::string_view last = pieces[at + found->keys.size() - 1].text;
        return LeftLine{{pieces[at].text.data(), last.end()},
                        std::string(is_said_anyway ? "" : text_of(lines[name][language_of(sentence)])),
                        name == "scold"};
    }
    return {};
}

}
