/*
 * Parses JSON by recursive descent into a Json tree, whole or reduced to what a JsonSelection asks
 * for. Finished values go on the stack `values_`; a list or object that closes replaces its own
 * elements there by itself, so one value is left at the end. Keys wait on `keys_`, each with the
 * stack index of its value. They are views into the input or into `unescaped_`, so neither may
 * move during the parse. The entry functions check for UTF-8 first, because the parser doesn't,
 * and use a new parser for each text.
 */
#include <algorithm>
#include <charconv>
#include "base/core/json.hpp"
#include "base/core/json_selection.hpp"
#include "base/core/json_special.hpp"
#include "base/core/text.hpp"

namespace tarnivel {

// Reads the text once from front to back. Functions that fail say why and return false.
class JsonParser {
public:
    using KeyTest = std::function<bool(std::string_view)>;

    JsonParser(std::string_view text, JsonOptions options)
        : begin_(text.data()), at_(begin_), end_(begin_ + text.size()), options_(options) {}

    Result<Json> document() { return finished(value(0)); }

    Result<Json> selected_document(const JsonSelection& selection, const KeyTest& unwanted) {
        if (unwanted) unwanted_ = &unwanted;
        Result<Json> document = finished(selected(selection, 0));
        // Looked at only after the whole text has been read, so a syntax error anywhere takes
        // precedence over an unwanted key.
        if (document && has_unwanted_) return tarnivel::fail(unwanted_member);
        return document;
    }

private:
    using Key = std::pair<std::string_view, std::size_t>;  // with the place of its value on the stack

    static constexpr char end_of_text = '\0';  // no JSON has this byte, so it equals nothing that is looked for

    Result<Json> finished(bool read) {
        if (read) {
            // White space at the end is passed over first: `{} ` is accepted, `{} x` fails at byte
            // 3.
            next();
            if (at_ == end_) return std::move(values_.back());
            fail("trailing characters");
        }
        return tarnivel::fail("invalid JSON: " + failure_ + " at byte " + std::to_string(at_ - begin_));
    }

    bool fail(std::string why) {
        failure_ = std::move(why);
        return false;
    }

    char peek() const { return at_ == end_ ? end_of_text : *at_; }
    char next() {  // behind white space
        while (at_ != end_ && (*at_ == ' ' || *at_ == '\n' || *at_ == '\r' || *at_ == '\t')) ++at_;
        return peek();
    }
    // White space is passed over even when the character doesn't match, but the character itself
    // stays, so callers can try `,` and then `]`.
    bool take(char expected) {
        if (next() != expected) return false;
        ++at_;
        return true;
    }

    // Puts the value on the stack, where the elements of all open lists lie, the innermost last. So each list is
    // allocated once and in its final size.
    bool value(int depth) {
        switch (next()) {
            case '{':
                return object(depth);
            case '[':
                return array(depth);
            case '"': {
                std::string_view content;
                if (!text(content)) return false;
                values_.emplace_back(content);
                return true;
            }
            case 't':
                return word("true", true);
            case 'f':
                return word("false", false);
            case 'n':
                return word("null", nullptr);
            default:
                return number();
        }
    }

    template <class T>
    bool word(std::string_view expected, T meaning) {
        // The comparison ends at end_, so a cut-off `tru` fails. What follows the word is left to
        // the caller, which stumbles over the x in `truex`.
        if (!std::string_view(at_, end_).starts_with(expected)) return fail("unknown word");
        at_ += expected.size();
        values_.emplace_back(meaning);
        return true;
    }

    // Hands each element to the reader, which moves behind it.
    bool elements(int depth, auto read) {
        // The outermost value has depth 0, so a nesting of 1 allows [] but not [[]].
        if (depth == options_.nesting) return fail("nested too deeply");
        ++at_;
        // A closing bracket without an element is accepted only here; after a comma an element
        // must follow, so `[1,]` fails.
        if (take(']')) return true;
        do {
            if (!read()) return false;
        } while (take(','));
        return take(']') || fail("expected , or ]");
    }

    bool fields(int depth, auto read) {
        if (depth == options_.nesting) return fail("nested too deeply");
        ++at_;
        if (take('}')) return true;
        do {
            std::string_view key;
            if (next() != '"') return fail("expected a key");
            if (!text(key)) return false;
            if (!take(':')) return fail("expected :");
            if (!read(key)) return false;
        } while (take(','));
        return take('}') || fail("expected , or }");
    }

    bool array(int depth) {
        return array_of(depth, [&] { return value(depth + 1); });
    }

    bool array_of(int depth, auto read) {
        const std::size_t first = values_.size();
        if (!elements(depth, read)) return false;
        // The iterator is made only now, from an index, because reading the elements may have
        // reallocated the stack.
        const auto begin = values_.begin() + static_cast<std::ptrdiff_t>(first);
        Json::Items items(std::make_move_iterator(begin), std::make_move_iterator(values_.end()));
        values_.resize(first);
        values_.emplace_back(std::move(items));
        return true;
    }

    bool object(int depth) {
        return object_of(depth, [&](std::string_view key) {
            // At this moment the stack height is the index the value will get, since everything
            // nested in it is folded into one value at that place.
            keys_.emplace_back(key, values_.size());
            return value(depth + 1);
        });
    }

    // The reader notes the keys of those values that it leaves on the stack.
    bool object_of(int depth, auto read) {
        const std::size_t first_key = keys_.size();
        const std::size_t first = values_.size();
        if (!fields(depth, read)) return false;
        Json::Members members;
        // Keys of enclosing objects lie below first_key, so only this object's own are sorted.
        if (!collect(std::span(keys_).subspan(first_key), members)) return false;
        keys_.resize(first_key);
        // Drops the emptied values together with those that lost to a later equal key.
        values_.resize(first);
        values_.push_back(Json::object_from(std::move(members)));
        return true;
    }

    // Applies a selection as far as it fits the value. Scalars are read whole whatever was
    // selected, and so are an object where `each` was asked for and a list where members were.
    bool selected(const JsonSelection& selection, int depth) {
        using Kind = JsonSelection::Kind;
        const bool is_object = next() == '{';
        // Unwanted keys are tested in selected_object alone, so an outermost object has to go
        // there even if the selection is `whole` or `shape`.
        if (is_object && depth == 0 && unwanted_) return selected_object(selection, depth);
        if (selection.kind_ == Kind::whole || (!is_object && peek() != '[')) return value(depth);
        if (selection.kind_ == Kind::shape) {
            // An empty list or object stands in for the value; skip() still checks the content but
            // keeps nothing of it.
            values_.push_back(is_object ? Json::object() : Json::array());
            return skip(depth);
        }
        if (is_object) return selection.kind_ == Kind::each ? value(depth) : selected_object(selection, depth);
        if (selection.kind_ != Kind::each) return value(depth);
        return array_of(depth, [&] { return selected(*selection.inner_, depth + 1); });
    }

    bool selected_object(const JsonSelection& selection, int depth) {
        bool had_members = false;
        const bool read = object_of(depth, [&](std::string_view key) {
            had_members = true;
            if (depth == 0 && unwanted_ && (*unwanted_)(key)) has_unwanted_ = true;
            const JsonSelection* inner = selection.member(key);
            // A skipped member leaves neither a key nor a value behind, so the two stacks stay
            // matched.
            if (!inner) return skip(depth + 1);
            keys_.emplace_back(key, values_.size());
            return selected(*inner, depth + 1);
        });
        // finish_ gets the completed object from the top of the stack; had_members tells one that
        // was empty in the text from one whose members were all skipped.
        if (read && selection.finish_) selection.finish_(values_.back(), had_members);
        return read;
    }

    // Fails where value() does, and leaves nothing on the stack.
    bool skip(int depth) {
        switch (next()) {
            case '{':
                return fields(depth, [&](std::string_view) { return skip(depth + 1); });
            case '[':
                return elements(depth, [&] { return skip(depth + 1); });
            case '"': {
                std::string_view content;
                return text(content);
            }
            default:
                // Numbers and words go through value() and are taken off again, so the same rules
                // apply to them.
                if (!value(depth)) return false;
                values_.pop_back();
                return true;
        }
    }

    // Sorting the keys alone is cheaper than sorting members. Of equal keys the last is taken.
    bool collect(std::span<Key> keys, Json::Members& members) {
        // Pairs are ordered by key and then by stack index, which grows in reading order.
        // {"b":1,"a":2,"a":3} at the bottom of the stack gives (a,1), (a,2), (b,0), and the last
        // a, with 3, is taken.
        if (!std::ranges::is_sorted(keys)) std::ranges::sort(keys);
        members.reserve(keys.size());
        for (std::size_t i = 0; i < keys.size(); ++i) {
            const auto& [key, value] = keys[i];
            if (i + 1 == keys.size() || keys[i + 1].first != key) {
                members.emplace_back(std::string(key), std::move(values_[value]));
            } else if (options_.refuse_equal_keys) {
                return fail("duplicate field `" + std::string(key) + "`");
            }
        }
        return true;
    }

    // The content lies in the input as a rule. One with escapes is put together in `unescaped_`, which has room for all
    // of them from the start and so never moves.
    bool text(std::string_view& content) {
        const char* plain = ++at_;
        at_ = find_special(at_, end_);
        if (peek() == '"') {
            content = {plain, at_++};
            return true;
        }
        if (unescaped_.empty()) unescaped_.reserve(static_cast<std::size_t>(end_ - begin_));
        const std::size_t first = unescaped_.size();
        unescaped_.append(plain, at_);
        while (peek() == '\\') {
            ++at_;
            if (!escape()) return false;
            plain = at_;
            at_ = find_special(at_, end_);
            unescaped_.append(plain, at_);
        }
        // Has to come before *at_ is read, as there is no byte at the end.
        if (at_ == end_) return fail("unfinished text");
        if (*at_ != '"') return fail("control character in a text");
        ++at_;
        content = std::string_view(unescaped_).substr(first);
        return true;
    }

    bool escape() {
        // The two strings run in parallel: letters[i] stands for meanings[i], so they must keep
        // the same length and order.
        constexpr std::string_view letters = "\"\\/bfnrt";
        constexpr std::string_view meanings = "\"\\/\b\f\n\r\t";
        if (peek() == 'u') return escaped_character();
        const std::size_t found = letters.find(peek());
        if (found == letters.npos) return fail("unknown escape");
        unescaped_ += meanings[found];
        ++at_;
        return true;
    }

    // Characters above U+FFFF are written as two escapes, the halves of a surrogate pair.
    bool escaped_character() {
        std::uint32_t character = 0;
        if (!code_unit(character)) return false;
        if (character >= 0xD800 && character < 0xE000) {
            std::uint32_t low = 0;
            if (character >= 0xDC00 || !std::string_view(at_, end_).starts_with("\\u")) return fail("half a character");
            // Steps over the backslash only; code_unit() steps over the `u`.
            ++at_;
            if (!code_unit(low)) return false;
            if (low < 0xDC00 || low >= 0xE000) return fail("half a character");
            // Each half carries 10 bits: D83D and DE00 give 0x10000 + (0x3D << 10) + 0x200 =
            // 0x1F600.
            character = 0x10000 + ((character - 0xD800) << 10) + (low - 0xDC00);
        }
        append_character(unescaped_, character);
        return true;
    }

    bool code_unit(std::uint32_t& unit) {
        ++at_;
        const char* const digits_end = at_ + std::min<std::ptrdiff_t>(4, end_ - at_);
        const auto [end, code] = std::from_chars(at_, digits_end, unit, 16);
        if (end != at_ + 4) return fail("bad escape");
        at_ = end;
        return true;
    }

    bool number() {
        const char* const begin = at_;
        const bool negative = peek() == '-';
        if (negative) ++at_;
        const char* const digits = at_;
        std::uint64_t integer = 0;
        // The sum may wrap around in long numbers. It serves as the value for at most 18 digits,
        // and a negative number whose sum wraps to zero is outside the int64 range and becomes a
        // double anyway.
        for (; at_ != end_ && is_ascii_digit(*at_); ++at_)
            integer = integer * 10 + static_cast<std::uint64_t>(*at_ - '0');
        if (at_ == digits) return fail(begin == end_ ? "unexpected end" : "expected a value");
        if (*digits == '0' && at_ - digits > 1) return fail("number with a leading zero");

        const char* const integer_end = at_;
        // The dot is passed before digits are looked for, so `1.` fails for want of one.
        if (peek() == '.' && (++at_, !skip_digits())) return fail("bad number");
        if (peek() == 'e' || peek() == 'E') {
            ++at_;
            if (peek() == '+' || peek() == '-') ++at_;
            if (!skip_digits()) return fail("bad number");
        }
        // A fraction or an exponent makes a double whatever the value, so 1.0 and 1e2 are not
        // stored as integers.
        if (at_ != integer_end || (negative && integer == 0)) return real(begin);  // there is no integer -0

        // 18 digits stay below 10^18, well within int64, so the sum is exact and can be negated.
        constexpr int always_fit = 18;
        if (at_ - digits <= always_fit) {
            values_.emplace_back(negative ? -static_cast<std::int64_t>(integer) : static_cast<std::int64_t>(integer));
            return true;
        }
        std::int64_t small = 0;
        std::uint64_t large = 0;
        // Longer integers try int64, then uint64, then double: 9223372036854775808 lands in
        // uint64, 18446744073709551616 in a double. The unsigned attempt takes no minus sign, so
        // negative ones below the int64 range go on to double.
        if (std::from_chars(begin, at_, small).ec == std::errc()) {
            values_.emplace_back(small);
        } else if (std::from_chars(begin, at_, large).ec == std::errc()) {
            values_.emplace_back(large);
        } else {
            return real(begin);
        }
        return true;
    }

    bool skip_digits() {
        const char* const first = at_;
        while (at_ != end_ && is_ascii_digit(*at_)) ++at_;
        return at_ != first;
    }

    bool real(const char* begin) {
        const double real = parse_f64({begin, at_}).value();
        // JSON has no notation for infinity, so such a value couldn't be written back.
        if (std::isinf(real)) return fail("number out of range");
        values_.emplace_back(real);
        return true;
    }

    const char* const begin_;
    const char* at_;
    const char* const end_;
    const JsonOptions options_;
    // All nesting levels share these stacks; each may take off only what lies above the height it
    // noted on entry.
    std::vector<Json> values_;
    std::vector<Key> keys_;
    std::string unescaped_;
    std::string failure_;
    // Borrowed from the caller of selected_document; null where no key is to be tested.
    const KeyTest* unwanted_ = nullptr;
    bool has_unwanted_ = false;
};

Result<Json> parse_json(std::string_view text, JsonOptions options) {
    if (!is_utf8(text)) return fail("invalid JSON: not UTF-8");
    return JsonParser(text, options).document();
}

Result<Json> parse_selected_json(std::string_view text, const JsonSelection& selection,
                                 const std::function<bool(std::string_view key)>& unwanted) {
    if (!is_utf8(text)) return fail("invalid JSON: not UTF-8");
    return JsonParser(text, {}).selected_document(selection, unwanted);
}

}
