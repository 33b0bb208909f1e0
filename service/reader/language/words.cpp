/*
 * Turns text into Words, stretches of it with all that they may mean. Vocabulary fills a lexicon
 * from documents and catalogues, and its read lets a Reader go through the spelled-out pieces
 * once, from left to right. At each place the Reader weighs the longest known entry against an
 * amount built from numbers and units, and takes one of them as the next Word. The functions after
 * it ask about such words or join them. Words are views into the text given to read, which must
 * outlive them.
 */
#include "service/reader/language/words.hpp"
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "base/core/text.hpp"
#include "base/core/words.hpp"
#include "base/game/champion_aliases.hpp"
#include "base/game/champion_identity.hpp"
#include "service/reader/language/amounts.hpp"
#include "service/reader/language/documents.hpp"
#include "service/reader/language/lexicon.hpp"

namespace tarnivel::reader {

namespace {

// In seconds, but for highest_level and least_gold, the number from which a bare one may mean
// gold.
constexpr int quarter_minute = 15, half_minute = 30, minute = 60, highest_level = 18, least_gold = 300,
              longest_notice = 2 * minute;

const Lexicon& units() {
    static const Lexicon words = [] {
        Lexicon made;
        made.add(json_document("units.json"));
        return made;
    }();
    return words;
}

// "shud" is "should", whatever is read.
std::vector<Piece> spelled_out(std::vector<Piece> pieces) {
    static const auto spellings = [] {
        std::map<std::string, std::string, std::less<>> read;
        const Json table = json_document("spellings.json");
        // Both sides pass through split_pieces, so they are stored as the stemmed keys that pieces
        // carry. Only the first piece of each counts, and each entry needs at least one.
        for (const auto& [word, others] : table.members())
            for (std::string_view other : split_white_space(text_of(others)))
                read[split_pieces(other).front().key] = split_pieces(word).front().key;
        return read;
    }();
    // Only the key changes; `text` still shows what was written.
    for (Piece& piece : pieces)
        if (const auto found = spellings.find(piece.key); found != spellings.end()) piece.key = found->second;
    return pieces;
}

// Serves one text, since words() moves its result out. The read_ methods only look ahead from at_
// and report how many pieces they would use; take alone moves at_ on. Some of them look back at
// words_, so what was read before can change what a number means.
class Reader {
public:
    Reader(const Lexicon& lexicon, std::string_view text)
        : lexicon_(lexicon), pieces_(spelled_out(split_pieces(text))) {}

    std::vector<Word> words() {
        while (at_ < pieces_.size()) {
            const auto* known = lexicon_.longest(rest());
            auto amount = read_measure();
            // The amount wins if it covers at least as many pieces as the known entry. If both
            // cover the same, the word gets the meanings of both; if the entry is longer, the
            // amount is dropped.
            if (amount && (!known || amount->pieces >= known->keys.size())) {
                if (known && amount->pieces == known->keys.size())
                    std::ranges::copy(known->meanings, std::back_inserter(amount->meanings));
                take(amount->pieces, amount->meanings);
            } else if (known || (known = lexicon_.mistyped(pieces_[at_])))
                take(known->keys.size(), known->meanings);
            else if (is_letter_or_digit(characters(pieces_[at_].text).front()))
                take(1, {});
            else
                take(1, {{"stop", ""}});
        }
        return std::move(words_);
    }

private:
    struct Measure {
        std::vector<Meaning> meanings;
        std::size_t pieces = 0;
    };

    // Past the last piece this gives an empty span, so callers may look ahead without checking.
    std::span<const Piece> rest(std::size_t after = 0) const {
        return std::span(pieces_).subspan(std::min(at_ + after, pieces_.size()));
    }

    // Compares stemmed keys, so the wanted words must be written in that form: "more" is "mor"
    // here.
    bool begins_with(Words keys, std::size_t after = 0) const {
        const auto next = rest(after);
        return next.size() >= keys.size() && std::ranges::equal(next.first(keys.size()), keys, {}, &Piece::key);
    }

    // The word's text runs from the start of its first piece to the end of its last, with the
    // spaces between. `count` must be at least one and stay within the pieces.
    void take(std::size_t count, const std::vector<Meaning>& meanings) {
        const char* begin = pieces_[at_].text.data();
        at_ += count;
        words_.push_back({{begin, pieces_[at_ - 1].text.end()}, meanings});
    }

    // Some units stand before their number.
    const Meaning* unit_at(std::size_t after, std::size_t& pieces, bool stands_before = false) const {
        const auto next = rest(after);
        const auto* unit = units().longest(next);
        if (!unit && !next.empty()) unit = units().mistyped(next.front());
        if (!unit) return nullptr;
        const auto found = std::ranges::find_if(
            unit->meanings, [&](const Meaning& meaning) { return (meaning.group == "before") == stands_before; });
        if (found == unit->meanings.end()) return nullptr;
        pieces = after + unit->keys.size();
        return &*found;
    }

    static Measure measure(std::string_view group, double value, std::size_t pieces) {
        return {{{std::string(group), fmt::format("{:.0f}", value)}}, pieces};
    }

    static bool is_level(double value) { return value == std::floor(value) && value <= highest_level; }

    // "14:30" is 870 seconds, and all of these meanings hold that same value, "match_minute" too.
    static Measure moment(double seconds, std::size_t pieces) {
        Measure time = measure("time", seconds, pieces);
        for (const char* kind : {"moment", "match_minute"}) time.meanings.push_back({kind, time.meanings[0].value});
        return time;
    }

    // The order matters: the first reading that succeeds wins, and those that join several numbers
    // must come before the plain amount, which would take the first number and leave the rest.
    // Returning nothing leaves the place to the lexicon.
    std::optional<Measure> read_measure() const {
        std::size_t end = 0;
        // "level 6", "百分之三十"
        if (const Meaning* before = unit_at(0, end, true))
            if (const auto amount = read_amount(rest(end)); amount && !begins_with({"一", "到"}, end)) {
                const std::size_t all = end + amount->pieces;
                // The number is taken along with its unit, so that 25 in "level 25" isn't read
                // again as a bare number.
                if (before->value == "level" && !is_level(amount->value)) return Measure{{{"no_level", ""}}, all};
                return before->value == "minute" ? moment(amount->value * minute, all)
                                                 : measure(before->value, amount->value, all);
            }
        if (auto clock = read_clock()) return clock;
        if (auto clock = read_spoken_clock()) return clock;

        if (auto range = read_range()) return range;
        if (auto fraction = read_fraction()) return fraction;

        auto amount = read_amount(rest());
        if (amount) heed_next_number(*amount);
        const bool is_article = !amount && one_of(pieces_[at_].key, {"a", "an"});
        // The text is compared, as "minutes" has the same key as "minute" but doesn't mean one.
        const bool is_minute = !amount && (pieces_[at_].text == "minute" || begins_with({"分", "钟"}));
        // "a" is itself the piece that stands for one; before a bare "minute" no piece does, so
        // the amount takes none and the unit is sought at once.
        if (is_article || is_minute) amount = Amount{1, is_article ? 1u : 0u};
        if (!amount) return {};
        const bool is_bare_one = amount->pieces == 1 && pieces_[at_].key == "一";  // mostly "as soon as"
        if (begins_with({"+"}, amount->pieces)) ++amount->pieces;
        if (begins_with({"多"}, amount->pieces) && amount->value >= 10) ++amount->pieces;  // "两千多块"
        if (begins_with({"or", "mor"}, amount->pieces)) amount->pieces += 2;               // "2 or more enemies"
        const Meaning* unit = unit_at(amount->pieces, end);
        if (unit && unit->group == "time") {
            // "5 minutes" gives a time and a moment of 300. "30 seconds" is also a notice of 30,
            // being no longer than 120.
            Measure time = read_time(amount->value, *parse_f64(unit->value), end);
            // "A minute" only lasts, and "五分钟后" begins now: neither is a moment of the match.
            const bool is_later = (!words_.empty() && one_of(words_.back().text, {"过", "再过"})) ||  // "再过五分钟"
                                  begins_with({"后"}, time.pieces) || begins_with({"之", "后"}, time.pieces) ||
                                  begins_with({"以", "后"}, time.pieces);
            // "10 minutes of farm", but "10 minutes of the game"
            const bool is_spent = begins_with({"of"}, time.pieces) && !begins_with({"of", "the", "game"}, time.pieces);
            // "小龙五分钟刷" tells when it spawns, "小龙三十秒刷" how long that is from now.
            if (parse_f64(time.meanings[0].value) <= longest_notice)
                time.meanings.push_back({"notice", time.meanings[0].value});
            if (!is_article && !is_minute && !is_later && !is_spent)
                time.meanings.push_back({"moment", time.meanings[0].value});
            return time;
        }
        // "a" counts as one only before a level or kills; otherwise it is left to the lexicon as
        // an ordinary word.
        if (is_article && !(unit && one_of(unit->value, {"level", "kills"}))) return {};
        if (is_bare_one && unit && unit->value == "hour") return {};  // "肉一点" is no time of day
        // A half of anything but time is 50 percent. Only the amount is taken, so a unit after it
        // is read as the next word.
        if (amount->value == 0.5) return measure("percent", 50, amount->pieces);
        if (unit && unit->value == "tenths") return measure("percent", amount->value * 10, end);
        if (unit && unit->value == "level" && !is_level(amount->value)) return Measure{{{"no_level", ""}}, end};
        if (unit && begins_with({"per"}, end)) return measure("rate", amount->value, end + 1);  // "6 cs per minute"
        if (unit) {
            Measure counted = measure(unit->value, amount->value, end);
            add_large_gold(counted, amount->value);
            return counted;
        }
        if (begins_with({"per"}, amount->pieces))
            if (const Meaning* each = unit_at(amount->pieces + 1, end); each && each->group == "time")
                return measure("rate", amount->value, end);  // "6 per minute"
        if (is_bare_one) return {};
        // No whole count fits such a number, so it is marked as a fraction without its value.
        if (amount->value != std::floor(amount->value)) return Measure{{{"fraction", ""}}, amount->pieces};
        // A bare number keeps every reading that its size allows. "12" is a number, small and a
        // share of 12, and a match_minute of 720; "3500" is a number, gold and team_gold.
        Measure bare = measure("number", amount->value, amount->pieces);
        // What it counts goes without saying.
        if (amount->value <= highest_level) bare.meanings.push_back({"small", bare.meanings[0].value});
        if (amount->value < minute)
            bare.meanings.push_back({"match_minute", fmt::format("{:.0f}", amount->value * minute)});
        if (amount->value < 100) bare.meanings.push_back({"share", bare.meanings[0].value});
        if (amount->value >= least_gold) bare.meanings.push_back({"gold", bare.meanings[0].value});
        add_large_gold(bare, amount->value);
        return bare;
    }

    // No single player is that far ahead of his opponent.
    static void add_large_gold(Measure& measure, double value) {
        constexpr double least = 3000;
        // Only a measure that can already be gold is extended; "gold" stays beside "team_gold".
        const auto gold = std::ranges::find(measure.meanings, "gold", &Meaning::group);
        if (gold != measure.meanings.end() && value >= least)
            measure.meanings.push_back({"team_gold", measure.meanings[0].value});
    }

    // "4 or 5 minutes", "四五分钟": he doesn't mind which. "三四个人" are at least three.
    void heed_next_number(Amount& amount) const {
        const std::size_t between = begins_with({"or"}, amount.pieces) ? 1 : 0;
        // Two numerals written side by side, as in "四五", count only if the first is neither in
        // digits nor a Latin word.
        const bool are_digits = !between && amount.pieces == 1 && !pieces_[at_].is_number && !pieces_[at_].is_word;
        if (!between && !are_digits) return;
        const auto next = read_amount(rest(amount.pieces + between));
        std::size_t end = 0;
        // The second must be exactly one more, or the two numbers are separate.
        if (!next || next->value != amount.value + 1) return;
        const std::size_t pieces = amount.pieces + between + next->pieces;
        // Without a unit behind them the amount stays the first number alone. With one it covers
        // both: "四五分钟" counts as five minutes, "三四个人" as three people.
        if (const Meaning* unit = unit_at(pieces, end))
            amount = {unit->group == "time" ? next->value : amount.value, pieces};
    }

    // "20 to | 25 minutes", "八分钟到 | 十四分钟", "between 5 and | 10": from when, and then until when
    std::optional<Measure> read_range() const {
        const auto first = read_amount(rest());
        if (!first || begins_with({"一", "到"})) return {};  // "一到八分钟": as soon as it's then
        std::size_t end = first->pieces;
        const Meaning* unit = unit_at(end, end);
        // Worked out only when called, as `unit` may be filled in further down from behind the
        // second number. Without any unit the number is in minutes.
        const auto seconds = [&] { return first->value * (unit ? parse_f64(unit->value).value_or(0) : minute); };
        // The second half of a range: "20 to 25 minutes" first gives a word for "20 to" with
        // from_minute 1200, and the next call comes here and gives to_minute 1500 for "25
        // minutes".
        if (!words_.empty() && words_.back().as("from_minute")) return measure("to_minute", seconds(), end);

        const std::string lead = words_.empty() ? "" : ascii_lower(words_.back().text);
        const std::string_view joint = lead == "between" ? "and" : "to";
        if ((unit && unit->group != "time") || end >= rest().size() ||
            !one_of(pieces_[at_ + end].key, {joint, "-", "~", "到", "至"}))
            return {};
        const std::size_t next = end + 1;
        const auto last = read_amount(rest(next));
        // "10 to 8" is no range, as the end must be later.
        if (!last || last->value <= first->value) return {};
        const Meaning* last_unit = unit_at(next + last->pieces, end);
        // Without a unit behind the second number, only "from" or "between" before the first shows
        // that times are meant, as in "between 5 and 10".
        if (last_unit ? last_unit->group != "time" : !one_of(lead, {"from", "between"})) return {};
        if (!unit) unit = last_unit;
        // Takes the first number and the joining word but not the second number, which the next
        // call must still find.
        Measure from = measure("from_minute", seconds(), next);
        from.meanings.push_back({"range", ""});
        return from;
    }

    // "0/3", "0 and 3", "0杠3": no kills and three deaths, and the other way round
    std::optional<Measure> read_score(const Amount& first) const {
        if (first.pieces >= rest().size()) return {};
        if (!one_of(pieces_[at_ + first.pieces].key, {"/", "-", "and", "杠", "比"})) return {};
        const auto second = read_amount(rest(first.pieces + 1));
        // Exactly one of the two must be zero, so "3-4" and "0/0" are no scores. "0/3" gives
        // deaths 3 with no_kills, "3/0" kills 3 with no_deaths.
        if (!second || (first.value == 0) == (second->value == 0)) return {};
        const bool has_kills = first.value > 0;
        std::size_t end = first.pieces + 1 + second->pieces;
        // "3/0/0": assists as well
        if (begins_with({"/"}, end))
            if (const auto assists = read_amount(rest(end + 1))) end += 1 + assists->pieces;
        Measure score = measure(has_kills ? "kills" : "deaths", has_kills ? first.value : second->value, end);
        score.meanings.push_back({has_kills ? "no_deaths" : "no_kills", ""});
        return score;
    }

    // "1/3", "四分之三"
    std::optional<Measure> read_fraction() const {
        const auto first = read_amount(rest());
        if (!first) return {};
        // Tried before the division, or "0/3" would come out as 0 percent.
        if (auto score = read_score(*first)) return score;
        const bool is_spoken = begins_with({"分", "之"}, first->pieces);
        if (!is_spoken && !begins_with({"/"}, first->pieces)) return {};
        const std::size_t next = first->pieces + (is_spoken ? 2 : 1);
        const auto second = read_amount(rest(next));
        // In the spoken form the whole comes first: "四分之三" is 3 / 4, so 75 percent, and "1/3" is
        // 33. A missing second number counts as 1, which the next line refuses before it would use
        // `second`.
        const double part = !second ? 1 : is_spoken ? second->value / first->value : first->value / second->value;
        return part < 1 ? std::optional(measure("percent", part * 100, next + second->pieces)) : std::nullopt;
    }

    // "14:30"
    std::optional<Measure> read_clock() const {
        // take_number keeps "14:30" together, so the clock is always a single piece.
        const std::string_view text = pieces_[at_].text;
        const std::size_t colon = text.find(':');
        const auto minutes = parse_f64(text.substr(0, colon));
        const auto seconds = colon == text.npos ? std::nullopt : parse_f64(text.substr(colon + 1));
        return minutes && seconds ? std::optional(moment(*minutes * minute + *seconds, 1)) : std::nullopt;
    }

    // "Half past seven", "quarter to ten", "ten thirty"
    std::optional<Measure> read_spoken_clock() const {
        const std::size_t article = one_of(pieces_[at_].key, {"a", "an"}) ? 1 : 0;
        const bool is_quarter = begins_with({"quarter"}, article);
        // A length of 900 seconds and no moment of the match; the pieces are "quarter of an hour"
        // and an article if there is one.
        if (is_quarter && begins_with({"of", "an", "hour"}, article + 1))
            return measure("time", quarter_minute * minute, article + 4);
        const auto first = is_quarter ? std::optional(Amount{quarter_minute, article + 1}) : read_amount(rest());
        // Chinese numbers stop here; read_time puts their minutes and seconds together.
        if (!first || !is_ascii(pieces_[at_].text)) return {};
        const double minutes_or_seconds = first->value == 0.5 ? half_minute : first->value;
        const bool is_past = begins_with({"past"}, first->pieces), is_to = begins_with({"to"}, first->pieces);
        const std::size_t next = first->pieces + (is_past || is_to ? 1 : 0);
        const auto second = read_amount(rest(next));
        std::size_t end = 0;
        // A second number with a unit, or of 60 and more, is no part of a clock time. This leaves
        // "20 to 25 minutes" to read_range.
        if (!second || second->value >= minute || unit_at(next + second->pieces, end))
            return is_past ? std::optional(Measure{{{"hour", ""}}, next}) : std::nullopt;  // "twenty past"
        const std::size_t all = next + second->pieces;
        // "Half past seven" is 7 * 60 + 30 = 450 seconds, and "quarter to ten" below is 600 - 15 =
        // 585. "To" after any other number gives nothing here.
        if (is_past) return moment(second->value * minute + minutes_or_seconds, all);
        if (is_to)
            return is_quarter ? std::optional(moment(second->value * minute - quarter_minute, all)) : std::nullopt;
        if (begins_with({"and"}, all)) return {};  // "at 5 10 and 15"
        // The seconds need two digits, so "ten thirty" is 630 but "5 3" is no time.
        const bool has_both = first->value >= 1 && first->value < minute && second->value >= 10;
        return has_both && is_ascii(pieces_[at_ + next].text)
                   ? std::optional(moment(first->value * minute + second->value, all))
                   : std::nullopt;
    }

    // "两分半", "a minute and a half", "1分30秒"
    Measure read_time(double value, double unit, std::size_t end) const {
        double seconds = value * unit;
        const auto follows = [&](Words keys) { return begins_with(keys, end); };
        // Only minutes can be followed by a half or by seconds.
        if (unit != minute) return measure("time", seconds, end);
        // "两分半" is 120 + 30 = 150. `follows` looks from the current `end`, so after this it sees
        // what comes behind the half.
        if (follows({"半"})) {
            seconds += half_minute;
            end += follows({"半", "钟"}) ? 2 : 1;
        } else if (follows({"and", "a", "half"})) {
            seconds += half_minute;
            end += 3;
        }
        // After "and" the seconds must name their unit, since is_left_out asks that nothing stand
        // between.
        const std::size_t next = follows({"and"}) ? end + 1 : end;
        if (const auto more = read_amount(rest(next)); more && more->value < minute) {
            std::size_t all = next + more->pieces;
            const Meaning* second = unit_at(all, all);
            // "1分30", "七分四十", "一分零五"
            const bool is_short = !words_.empty() && words_.back().text == "差";  // "差五分二十"
            // Seconds without a unit: "1分30" is 90, "一分零五" 65 and "七分四十" 460, but a lone small
            // numeral as in "两分三" isn't added. After "差" the second number is the minute that is
            // still to come, not seconds.
            const bool is_left_out =
                !second && next == end &&
                (pieces_[at_ + next].is_number || pieces_[at_ + next].key == "零" || (more->value >= 10 && !is_short));
            if (is_left_out || (second && second->group == "time" && second->value == "1")) {
                seconds += more->value;
                end = all;
            }
        }
        return measure("time", seconds, end);
    }

    const Lexicon& lexicon_;
    std::vector<Piece> pieces_;
    std::vector<Word> words_;
    std::size_t at_ = 0;
};

}

// Looks through `meanings` before `plain` and gives the first of the group, or null. The pointer
// goes into the word and is lost when its meanings change.
const Meaning* Word::as(std::string_view group) const {
    for (const auto* all : {&meanings, &plain})
        if (const auto found = std::ranges::find(*all, group, &Meaning::group); found != all->end()) return &*found;
    return nullptr;
}

bool means_any(const Word& word, Words groups) {
    return std::ranges::any_of(groups, [&](std::string_view group) { return word.as(group); });
}

// Only the word is lowered, so `texts` must be in lower case.
bool reads(const Word& word, Words texts) { return one_of(ascii_lower(word.text), texts); }

bool says_any(std::span<const Word> words, Words groups) {
    return std::ranges::any_of(words, [&](const Word& word) { return means_any(word, groups); });
}

bool has_any(std::string_view text, Words parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.contains(part); });
}

bool starts_with_any(std::string_view text, Words parts) {
    return std::ranges::any_of(parts, [&](std::string_view part) { return text.starts_with(part); });
}

// Tells whether something, such as a space, stands between two words that are both not ASCII.
// English words have spaces between them anyway, so for them this is false. Both must be views
// into the same text.
bool is_set_apart(const Word& word, const Word& next) {
    return !is_ascii(word.text) && !is_ascii(next.text) && word.text.end() != next.text.data();
}

bool begins_anew(const Word& before, const Word& word) {
    if (is_ascii(before.text) || !means_any(word, {"person", "objective"})) return false;
    // After such a verb the person or objective is what it is done to, so the sentence goes on,
    // even if `before` also has one of the meanings below.
    const bool is_done_to = means_any(before, {"kill_verb", "take", "ask", "by"}) || before.text.contains("看");
    return !is_done_to && (means_any(before, {"die", "alive", "missing", "seen", "respawn", "hurt", "roam", "back"}) ||
                           (word.as("person") && before.text.ends_with("了")));
}

// The word must have a meaning of this group, as the result of `as` is used unchecked. A value
// that is no number gives 0.
double value_in(const Word& word, std::string_view group) { return parse_f64(word.as(group)->value).value_or(0); }

// Puts one word in place of those from `first` to `last`, both included: with 2 and 4, word 2 is
// replaced and 3 and 4 go. Their old meanings are lost unless passed in, and later words move
// down, so indices and pointers to them no longer hold.
void join_words(std::vector<Word>& words, std::size_t first, std::size_t last, std::vector<Meaning> meanings) {
    words[first] = {{words[first].text.data(), words[last].text.end()}, std::move(meanings)};
    const auto begin = words.begin() + static_cast<std::ptrdiff_t>(first);
    words.erase(begin + 1, begin + static_cast<std::ptrdiff_t>(last - first) + 1);
}

std::string_view between(const char* begin, const char* end) {
    return begin < end ? std::string_view(begin, end) : std::string_view();
}

// `text` is shortened only on success, so several starts can be tried in turn.
bool take_start(std::string_view& text, std::string_view start) {
    if (!text.starts_with(start)) return false;
    text.remove_prefix(start.size());
    return true;
}

Vocabulary::Vocabulary(const Json& words) {
    lexicon_.add(json_document("names.json"));
    lexicon_.add(words);
    const Json champions = json_resource("game/champion_localization_catalog.json");
    for (const auto& [id, champion] : champions["champions"].members())
        for (const std::string& alias : champion_aliases(text_of(champion["key"]))) {
            const Meaning named{"champion", std::string(text_of(champion["key"]))};
            // "Darius" has the key "dariu", but "Darius's" has the letters "dariuss" and so the
            // key "darius". The alias with one more "s" gives just that key.
            lexicon_.add(alias, named);
            // "lbs hp": words that short keep their ending. "Darius's" loses another one than "Darius".
            if (is_ascii(alias) && (alias.size() == 2 || alias.ends_with('s'))) lexicon_.add(alias + "s", named);
        }
}

// Adds items to what the constructor has put in. Nicknames and beginnings give way to words
// already known, so full names go in first, then nicknames, then beginnings.
void Vocabulary::add_items() {
    const Json items = json_resource("reminders/item_catalogue.json");
    for (const auto& [id, item] : items["items"].members())
        for (const char* name : {"name", "nameEn"}) lexicon_.add(text_of(item[name]), {"item", id});

    // Counted in bytes, so even one Chinese character, which takes three, is long enough.
    constexpr std::size_t shortest_nickname = 3;  // "er", "pd" and "dd" are too much like other words
    const Json nicknames = json_document("item_nicknames.json");
    for (const auto& [id, names] : nicknames.members())
        for (const Json& name : names.items())
            if (const std::string_view nickname = text_of(name);
                (nickname.size() >= shortest_nickname || nickname == "BF") && !lexicon_.has(nickname))
                lexicon_.add(nickname, {"item", id});

    // "Sunfire" and "日炎", where one item alone begins so and the word means nothing else
    std::map<std::string, std::vector<std::string>> by_beginning;
    for (const auto& [id, item] : items["items"].members()) {
        if (text_of(item["kind"]) != "completed") continue;
        const std::string_view english = text_of(item["nameEn"]), chinese = text_of(item["name"]);
        constexpr std::size_t shortest = 6;
        // A name without a space is taken whole.
        const std::string_view word = english.substr(0, english.find(' '));
        if (word.size() >= shortest) by_beginning[std::string(word)].push_back(id);
        // A name of just two characters is already known in full and has no shorter beginning.
        if (count_characters(chinese) > 2) by_beginning[std::string(first_characters(chinese, 2))].push_back(id);
    }
    // Waits until all items are sorted in, since only then is it sure that a beginning belongs to
    // one alone.
    for (const auto& [word, ids] : by_beginning)
        if (ids.size() == 1 && !lexicon_.has(word)) lexicon_.add(word, {"item", ids.front()});
}

// Each call makes its own Reader and leaves the lexicon as it is.
std::vector<Word> Vocabulary::read(std::string_view text) const { return Reader(lexicon_, text).words(); }

}
