/*
 * Finds the enemies that new chat lines call out as having no Flash. Lines already there before
 * are taken away first; of each one left, the message is cut out, the word for Flash is looked
 * for, and the name in front of it is compared with the aliases in the roster. Questions and
 * messages with a time behind the word are passed over. `Lines` holds views into the caller's
 * strings, so these must outlive it.
 */
#include "services/overlays/scoreboard/flash_calls.hpp"
#include <algorithm>
#include <set>
#include "base/core/text.hpp"
#include "base/core/words.hpp"

namespace tarnivel::overlays {

namespace {

using Lines = std::vector<std::string_view>;
constexpr std::string_view wide_colon = "：";

// Lines are compared by what `letters_and_digits` leaves of them, so that a mark read differently
// doesn't make an old line new. It is a multiset because the same line can stand in the chat
// twice: with "Zed flash" once before and twice now, one is new.
Lines new_lines(const std::vector<std::string>& before, const std::vector<std::string>& now) {
    std::multiset<std::string> old;
    for (const std::string& line : before) old.insert(letters_and_digits(line));
    Lines found;
    for (const std::string& line : now) {
        const std::string text = letters_and_digits(line);
        if (text.empty()) continue;
        // Erased by its iterator, which takes away one copy; erasing by value would take them all.
        if (const auto known = old.find(text); known != old.end())
            old.erase(known);
        else
            found.emplace_back(line);
    }
    return found;
}

// Without a chat from before, the run at the end with the same time, or as many lines as there were clicks
Lines last_lines(const Lines& lines, std::size_t clicks) {
    constexpr std::size_t most = 4;
    if (lines.empty()) return {};
    const auto stamp = chat_line_timestamp(lines.back());
    // Without a time in the last line, even 0 clicks give one line, and 9 give four.
    std::size_t count = std::clamp<std::size_t>(clicks, 1, most);
    if (stamp) {
        // Goes up from the last line to the first with another time or none: 12:33, 12:34, 12:34
        // gives two lines.
        const auto other = std::find_if(lines.rbegin(), lines.rend(),
                                        [&](std::string_view line) { return chat_line_timestamp(line) != stamp; });
        count = std::min(static_cast<std::size_t>(other - lines.rbegin()), most);
    }
    return {lines.end() - static_cast<std::ptrdiff_t>(std::min(count, lines.size())), lines.end()};
}

// What is said behind "[12:34] Ally (Ahri):". The colon of the time isn't the one.
std::string_view message_of(std::string_view line) {
    // Goes from the end, so the last colon with text behind it counts. One followed by two digits
    // and a closing bracket belongs to the time: "[12:34] Zed flash" has no other, and comes back
    // whole.
    for (std::size_t at = line.size(); at-- > 0;) {
        const bool is_wide = line.substr(at).starts_with(wide_colon);
        if (line[at] != ':' && !is_wide) continue;
        const std::string_view rest = line.substr(at + (is_wide ? wide_colon.size() : 1));
        const auto is_digit = [&](std::size_t place) {
            return is_ascii_digit(static_cast<unsigned char>(rest[place]));
        };
        const bool ends_time = rest.size() >= 3 && is_digit(0) && is_digit(1) && (rest[2] == ']' || rest[2] == ')');
        if (!rest.empty() && !ends_time) return trim_start(rest);
    }
    return trim(line);
}

struct Word {
    std::size_t begin, end;
};
// The places are those in `message`, because the caller cuts the name and the rest out of it.
std::optional<Word> flash_word(std::string_view message, std::string_view lower) {
    for (const std::string_view word : {"闪现", "閃現", "フラッシュ", "점멸"})
        if (const auto at = message.find(word); at != message.npos) return Word{at, at + word.size()};
    constexpr std::string_view english = "flash";
    // `at` was counted in `lower` and may lie past the end of `message`, where `substr` would
    // throw; that is what the `min` below is for.
    const auto at = find_word(lower, english);
    // Some capitals are longer than their small letters, and then the places differ.
    if (at == lower.npos || !ascii_equal(message.substr(std::min(at, message.size()), english.size()), english))
        return {};
    return Word{at, at + english.size()};
}

// A question, or word of a Flash that is up
bool speaks_of_something_else(std::string_view lower) {
    const auto holds = [&](std::string_view word) { return lower.contains(word); };
    const auto holds_word = [&](std::string_view word) { return find_word(lower, word) != lower.npos; };
    // The first list counts anywhere in the text, since Chinese puts no spaces between words; the
    // English one goes through `find_word`, as "flash" does.
    return std::ranges::any_of(Words{"?", "？", "吗", "嗎", "没交", "沒交", "有闪", "有閃", "就绪", "就緒", "冷却",
                                     "冷卻", "準備", "준비", "准备"},
                               holds) ||
           std::ranges::any_of(Words{"ready", "cooldown", "available", "has flash", "have flash", "did "}, holds_word);
}

// "flash 30s" and "flash 3:20" tell how long it takes.
bool tells_time(std::string_view rest) {
    // Both a digit and a unit are needed: "flash 1" has no unit and still counts as a call.
    const std::string lower = to_lower(rest);
    return std::ranges::any_of(lower, [](char c) { return is_ascii_digit(static_cast<unsigned char>(c)); }) &&
           std::ranges::any_of(Words{"s", "秒", "分", ":", wide_colon},
                               [&](std::string_view unit) { return lower.contains(unit); });
}

std::string name_before(std::string_view text) {
    text = trim(text);
    // Goes round until no mark is left at the end: "Zed -" loses the dash in the first round and
    // the space in the second.
    for (bool goes_on = true; goes_on;) {
        goes_on = false;
        for (const std::string_view mark : {" ", "-", ":", "|", "·", "–", "—", "："})
            if (text.ends_with(mark)) {
                text.remove_suffix(mark.size());
                goes_on = true;
            }
    }
    return letters_and_digits(text);
}

// The one enemy whose name this is, else the one whose name in it is the longest; none when two are
const ScoreboardRosterEntry* enemy_named(const std::string& name, const std::vector<ScoreboardRosterEntry>& roster) {
    // An equal name has to beat any that is merely contained: for "Viego", the alias "Vi" scores 2
    // and "Viego" 1000. An alias of one character would be found in too many names, so it counts
    // only when equal.
    constexpr std::size_t exact = 1000, shortest = 2;
    const auto score = [&](const ScoreboardRosterEntry& entry) {
        std::size_t best = 0;
        for (const std::string& alias : entry.aliases) {
            const std::string text = letters_and_digits(alias);
            if (text == name) return exact;
            if (const std::size_t size = count_characters(text); size >= shortest && name.contains(text))
                best = std::max(best, size);
        }
        return best;
    };
    const ScoreboardRosterEntry* found = nullptr;
    std::size_t best = 0;
    for (const ScoreboardRosterEntry& entry : roster) {
        // Passed over before the scoring, so that such an enemy can't cause a tie either.
        if (entry.has_flash == false) continue;
        // A tie clears `found` but keeps `best`, so only a higher score can win after it: 4, 4, 2
        // gives nobody, 4, 4, 6 the third.
        const std::size_t own = score(entry);
        if (own > best)
            found = &entry;
        else if (own == best)
            found = nullptr;
        best = std::max(best, own);
    }
    return found;
}

const ScoreboardRosterEntry* enemy_without_flash(std::string_view line,
                                                 const std::vector<ScoreboardRosterEntry>& roster) {
    const std::string_view message = message_of(line);
    const std::string lower = to_lower(message);
    const auto word = flash_word(message, lower);
    // Only what follows the word is searched for a time; the message may still begin with the
    // line's own "[12:34]", which would rule out each such call.
    if (!word || speaks_of_something_else(lower) || tells_time(message.substr(word->end))) return nullptr;
    const std::string name = name_before(message.substr(0, word->begin));
    return name.empty() ? nullptr : enemy_named(name, roster);
}

}

std::vector<ScoreboardRosterEntry> find_flash_calls_in_chat(const std::vector<std::string>& lines_before,
                                                            const std::vector<std::string>& lines,
                                                            const std::vector<ScoreboardRosterEntry>& roster,
                                                            std::size_t clicks) {
    Lines fresh = new_lines(lines_before, lines);
    // `new_lines` has then dropped no more than lines without letters or digits, so the whole old
    // chat would pass for new.
    if (lines_before.empty()) fresh = last_lines(fresh, clicks);
    std::vector<ScoreboardRosterEntry> found;
    for (const std::string_view line : fresh) {
        const ScoreboardRosterEntry* enemy = enemy_without_flash(line, roster);
        if (enemy && std::ranges::find(found, enemy->champion, &ScoreboardRosterEntry::champion) == found.end())
            found.push_back(*enemy);
    }
    return found;
}

std::optional<std::string_view> chat_line_timestamp(std::string_view line) {
    // Counted in bytes: "12：34" takes 7, because the wide colon alone has 3.
    constexpr std::size_t longest = 8;
    line = trim_start(line);
    std::size_t begin = line.find('[');
    if (begin == line.npos) begin = line.find('(');
    if (begin == line.npos) return {};
    line.remove_prefix(begin + 1);
    const std::size_t end = line.find_first_of("])");
    if (end == line.npos) return {};
    const std::string_view stamp = trim(line.substr(0, end));
    const auto all = characters(stamp);
    const auto is_colon = [](char32_t c) { return c == U':' || c == U'：'; };
    // Some colon is required, so neither "[123]" nor empty brackets pass for a time.
    const bool is_stamp = stamp.size() <= longest && std::ranges::any_of(all, is_colon) &&
                          std::ranges::all_of(all, [&](char32_t c) { return is_ascii_digit(c) || is_colon(c); });
    return is_stamp ? std::optional(stamp) : std::nullopt;
}

}
