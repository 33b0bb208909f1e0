/*
 * Turns JSON values into text, or counts the bytes of that text. Writer does the work for whole
 * values: it recurses through them and writes through raw pointers into a string that it makes
 * larger than needed and cuts to size when it ends. JsonWriter builds a document piece by piece,
 * keeping the open brackets on a stack, and hands keys and values to a short-lived Writer on the
 * same string. The counting functions repeat Writer's rules for compact text, so a change to one
 * side needs the same change on the other.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include "base/core/json.hpp"
#include "base/core/json_size.hpp"
#include "base/core/json_special.hpp"

namespace tarnivel {

namespace {

// About the size of the compact text. Growing a large text step by step costs more than this count.
std::size_t estimated_size(const Json& value) {
    // A flat guess for brackets, commas and short numbers; only texts and keys are counted by
    // their length, without their escapes.
    std::size_t size = 8;
    if (const auto text = value.as_text()) return size + text->size();
    for (const Json& item : value.items()) size += estimated_size(item);
    for (const Json::Member& member : value.members()) size += member.key.size() + 4 + estimated_size(member.value);
    return size;
}

// Room for any number written here: a 64-bit integer takes up to 20 characters, and a fixed real
// near 1e-5 up to 24, with its sign and 17 digits.
constexpr std::size_t longest_number = 32;

// The shortest text that reads back. An integral one keeps its ".0", so that it stays a float.
char* write_real(char* const begin, char* const end, double value) {
    const double size = std::fabs(value);
    // Zero is named apart because it lies below 1e-5 but is still written as "0.0".
    if (size == 0 || (size >= 1e-5 && size < 1e16)) {
        char* const at = std::to_chars(begin, end, value, std::chars_format::fixed).ptr;
        // 5.0 comes out of to_chars as "5" and becomes "5.0"; 0.5 has its point already.
        return std::find(begin, at, '.') == at ? std::ranges::copy(std::string_view(".0"), at).out : at;
    }
    char* const at = std::to_chars(begin, end, value, std::chars_format::scientific).ptr;
    // "1e+20" and "1e-07" as "1e20" and "1e-7".
    char* const sign = std::find(begin, at, 'e') + 1;
    // Skipping zeros always stops at a digit: an exponent of 0 would need a value from 1 up to 10,
    // and those were written as fixed above. The copy then moves the digits left, over the plus
    // sign or up to the minus sign.
    char* const power = std::find_if(sign + 1, at, [](char c) { return c != '0'; });
    return std::copy(power, at, *sign == '-' ? sign + 1 : sign);
}

// In the same order as the letters in Writer::escape(), which uses the position found here as an
// index there.
constexpr std::string_view named_escapes = "\"\\\b\f\n\r\t";

std::size_t text_size_of(std::string_view text) {
    // Each special byte is counted once here, so the loop adds only the rest: 1 for a
    // two-character escape, 5 for a six-character one. A letter and a line feed give 2 + 2 + 1 =
    // 5.
    std::size_t size = text.size() + 2;
    const char* const end = text.data() + text.size();
    for (const char* at = text.data(); (at = find_special(at, end)) != end; ++at)
        size += named_escapes.contains(*at) ? 1 : 5;
    return size;
}

// Appends to a text. Each step first makes room for all it may write and then writes without further checks.
class Writer {
public:
    // With at_ equal to end_ there is no room at first, so the first write goes through grow().
    Writer(std::string& out, bool pretty, std::size_t depth = 0)
        : out_(out), pretty_(pretty), depth_(depth), at_(out.data() + out.size()), end_(at_) {}
    // Until this runs, the string may be longer than what was written. Nobody may read or append
    // to it while a Writer is alive.
    ~Writer() { out_.resize(used()); }
    Writer(const Writer&) = delete;

    void value(const Json& value) {
        switch (value.kind()) {
            case Json::Kind::null:
                return plain("null");
            case Json::Kind::boolean:
                return plain(*value.as_bool() ? "true" : "false");
            case Json::Kind::integer:
                return integer(*value.as_i64());
            case Json::Kind::big_integer:
                return integer(*value.as_u64());
            case Json::Kind::real:
                return real(*value.as_f64());
            case Json::Kind::text:
                return text(*value.as_text());
            case Json::Kind::array:
                return list('[', ']', value.items(), [&](const Json& item) { this->value(item); });
            case Json::Kind::object:
                return list('{', '}', value.members(), [&](const Json::Member& member) {
                    text(member.key);
                    plain(pretty_ ? ": " : ":");
                    this->value(member.value);
                });
        }
    }

    void text(std::string_view text) {
        const char* from = text.data();
        const char* const end = from + text.size();
        // Enough for a text without escapes and both quotation marks.
        make_room(text.size() + 2);
        *at_++ = '"';
        for (;;) {
            const char* const special = find_special(from, end);
            at_ = std::copy(from, special, at_);
            if (special == end) break;
            from = special + 1;
            // Room for this escape, for the rest as it stands and for the closing mark. That keeps
            // the copy in the next round and the final mark within bounds.
            make_room(longest_escape + static_cast<std::size_t>(end - from) + 1);
            escape(*special);
        }
        *at_++ = '"';
    }

private:
    static constexpr std::size_t longest_escape = 6;

    std::size_t used() const { return static_cast<std::size_t>(at_ - out_.data()); }

    void make_room(std::size_t bytes) {
        if (static_cast<std::size_t>(end_ - at_) < bytes) grow(bytes);
    }
    void grow(std::size_t bytes) {
        const std::size_t before = used();
        // Doubling keeps the number of reallocations low, and taking the whole capacity uses up
        // what to_text() reserved without a new allocation.
        const std::size_t size = std::max({before + bytes, 2 * before, out_.capacity()});
        // Unlike resize(), this doesn't fill the added bytes with zeros first.
        out_.resize_and_overwrite(size, [](char*, std::size_t all) { return all; });
        // The buffer may have moved, so both pointers are taken anew.
        at_ = out_.data() + before;
        end_ = out_.data() + size;
    }

    void plain(std::string_view text) {
        make_room(text.size());
        at_ = std::ranges::copy(text, at_).out;
    }

    void escape(char c) {
        constexpr std::string_view letters = "\"\\bfnrt";
        constexpr std::string_view digits = "0123456789abcdef";
        *at_++ = '\\';
        if (const std::size_t found = named_escapes.find(c); found != named_escapes.npos) {
            *at_++ = letters[found];
            return;
        }
        for (char digit : {'u', '0', '0', digits[static_cast<std::size_t>(c >> 4)], digits[c & 15]}) *at_++ = digit;
    }

    template <class T>
    void integer(T value) {
        make_room(longest_number);
        at_ = std::to_chars(at_, end_, value).ptr;
    }

    void real(double value) {
        make_room(longest_number);
        at_ = write_real(at_, end_, value);
    }

    template <class Elements, class F>
    void list(char open, char close, const Elements& elements, F write) {
        plain({&open, 1});
        ++depth_;
        bool first = true;
        for (const auto& element : elements) {
            if (!std::exchange(first, false)) plain(",");
            new_line();
            write(element);
        }
        // Lowered before the last line break, so that the closing bracket lines up with the line
        // that opened it. An empty list gets no break and stays "[]" or "{}".
        --depth_;
        if (!elements.empty()) new_line();
        plain({&close, 1});
    }
    void new_line() {
        if (!pretty_) return;
        // One line feed and two spaces for each level.
        make_room(1 + 2 * depth_);
        *at_++ = '\n';
        at_ = std::fill_n(at_, 2 * depth_, ' ');
    }

    std::string& out_;
    const bool pretty_;
    std::size_t depth_;
    char* at_;
    char* end_;
};

}

std::string Json::to_text() const {
    std::string text;
    text.reserve(estimated_size(*this));
    Writer(text, false).value(*this);
    return text;
}

std::string Json::to_pretty_text() const {
    std::string text;
    Writer(text, true).value(*this);
    return text;
}

// Matches to_text(), not to_pretty_text(): no line breaks or spaces are counted.
std::size_t json_text_size(const Json& value) {
    char number[longest_number];
    const auto written = [&](const char* end) { return static_cast<std::size_t>(end - number); };
    std::size_t size = 0;
    switch (value.kind()) {
        case Json::Kind::null:
            return 4;
        case Json::Kind::boolean:
            return *value.as_bool() ? 4 : 5;
        case Json::Kind::integer:
            return written(std::to_chars(number, std::end(number), *value.as_i64()).ptr);
        case Json::Kind::big_integer:
            return written(std::to_chars(number, std::end(number), *value.as_u64()).ptr);
        case Json::Kind::real:
            return written(write_real(number, std::end(number), *value.as_f64()));
        case Json::Kind::text:
            return text_size_of(*value.as_text());
        case Json::Kind::array:
            // The 1 is for a comma after each item, the last one included.
            for (const Json& item : value.items()) size += json_text_size(item) + 1;
            break;
        case Json::Kind::object:
            for (const Json::Member& member : value.members())
                size += text_size_of(member.key) + 1 + json_text_size(member.value) + 1;
            break;
    }
    // Only arrays and objects get here, and each element adds at least 2, so 0 means an empty one.
    // [1,2] counts 2 + 2, and 1 more makes its 5 characters.
    return size == 0 ? 2 : size + 1;  // brackets, and a comma less than there are elements
}

void JsonWriter::new_line() {
    if (style_ == Style::pretty) text_.append("\n").append(2 * open_.size(), ' ');
}

void JsonWriter::before_value() {
    // A value right after its key continues that line; the comma and line break came before the
    // key.
    if (std::exchange(after_key_, false) || open_.empty()) return;
    // The flag beside each open bracket says whether something already stands inside. It decides
    // about the comma here and about the line break in end().
    if (std::exchange(open_.back().second, true)) text_ += ',';
    new_line();
}

JsonWriter& JsonWriter::object() {
    before_value();
    text_ += '{';
    open_.emplace_back('}', false);
    return *this;
}

JsonWriter& JsonWriter::array() {
    before_value();
    text_ += '[';
    open_.emplace_back(']', false);
    return *this;
}

JsonWriter& JsonWriter::end() {
    // Copied, not referenced, because the entry is popped next. Needs an open object or array.
    const auto [bracket, filled] = open_.back();
    open_.pop_back();
    if (filled) new_line();
    text_ += bracket;
    return *this;
}

JsonWriter& JsonWriter::key(std::string_view key) {
    before_value();
    Writer(text_, false).text(key);
    text_ += style_ == Style::pretty ? ": " : ":";
    after_key_ = true;
    return *this;
}

JsonWriter& JsonWriter::value(const Json& value) {
    before_value();
    // The number of open brackets is the starting depth, so that nested lines are indented as part
    // of the whole document. The Writer ends with this statement, which leaves text_ at its true
    // length for the next append.
    Writer(text_, style_ == Style::pretty, open_.size()).value(value);
    return *this;
}

}
