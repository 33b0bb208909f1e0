#include <charconv>
#include <cmath>
#include "base/core/json.hpp"

namespace tarnivel {

namespace {

void write_text(std::string& out, std::string_view text) {
    constexpr char hex[] = "0123456789abcdef";
    out += '"';
    std::size_t plain = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto c = static_cast<unsigned char>(text[i]);
        if (c >= 0x20 && c != '"' && c != '\\') [[likely]]
            continue;
        out.append(text, plain, i - plain);
        plain = i + 1;
        out += '\\';
        switch (c) {
            case '"':
            case '\\':
                out += static_cast<char>(c);
                break;
            case '\b':
                out += 'b';
                break;
            case '\f':
                out += 'f';
                break;
            case '\n':
                out += 'n';
                break;
            case '\r':
                out += 'r';
                break;
            case '\t':
                out += 't';
                break;
            default:
                out.append("u00").append(1, hex[c >> 4]).append(1, hex[c & 15]);
        }
    }
    out.append(text, plain, text.npos);
    out += '"';
}

template <class T>
void write_integer(std::string& out, T value) {
    char digits[24];
    out.append(digits, std::to_chars(digits, digits + sizeof digits, value).ptr);
}

// The shortest text that reads back; an integral one keeps its ".0", so that it stays a float.
void write_real(std::string& out, double value) {
    if (!std::isfinite(value)) {
        out += "null";
        return;
    }
    char digits[40];
    const double size = std::fabs(value);
    const bool plain = size == 0 || (size >= 1e-5 && size < 1e16);
    const auto format = plain ? std::chars_format::fixed : std::chars_format::scientific;
    std::string_view text(digits, std::to_chars(digits, digits + sizeof digits, value, format).ptr);
    if (plain) {
        out += text;
        if (text.find('.') == text.npos) out += ".0";
        return;
    }
    const std::size_t exponent = text.find('e');
    out.append(text.substr(0, exponent)).append("e");
    std::string_view power = text.substr(exponent + 1);
    if (power.front() == '-') out += '-';
    power.remove_prefix(1);
    while (power.size() > 1 && power.front() == '0') power.remove_prefix(1);
    out += power;
}

class Writer {
public:
    Writer(std::string& out, bool pretty, std::size_t depth) : out_(out), pretty_(pretty), depth_(depth) {}

    void write(const Json& value) {
        switch (value.kind()) {
            case Json::Kind::null:
                out_ += "null";
                break;
            case Json::Kind::boolean:
                out_ += *value.as_bool() ? "true" : "false";
                break;
            case Json::Kind::integer:
                write_integer(out_, *value.as_i64());
                break;
            case Json::Kind::big_integer:
                write_integer(out_, *value.as_u64());
                break;
            case Json::Kind::real:
                write_real(out_, *value.as_f64());
                break;
            case Json::Kind::text:
                write_text(out_, *value.as_text());
                break;
            case Json::Kind::array:
                list('[', ']', value.items(), [&](const Json& item) { write(item); });
                break;
            case Json::Kind::object:
                list('{', '}', value.members(), [&](const Json::Member& member) {
                    write_text(out_, member.key);
                    out_ += pretty_ ? ": " : ":";
                    write(member.value);
                });
        }
    }

private:
    template <class T, class F>
    void list(char open, char close, std::span<const T> elements, F element) {
        out_ += open;
        ++depth_;
        bool first = true;
        for (const T& each : elements) {
            if (!first) out_ += ',';
            first = false;
            new_line();
            element(each);
        }
        --depth_;
        if (!first) new_line();
        out_ += close;
    }
    void new_line() {
        if (pretty_) out_.append("\n").append(2 * depth_, ' ');
    }

    std::string& out_;
    bool pretty_;
    std::size_t depth_;
};

}

std::string Json::to_text() const {
    std::string text;
    Writer(text, false, 0).write(*this);
    return text;
}

std::string Json::to_pretty_text() const {
    std::string text;
    Writer(text, true, 0).write(*this);
    return text;
}

void JsonWriter::new_line() {
    if (style_ == Style::pretty) text_.append("\n").append(2 * open_.size(), ' ');
}

void JsonWriter::before_value() {
    if (std::exchange(after_key_, false) || open_.empty()) return;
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
    const auto [bracket, filled] = open_.back();
    open_.pop_back();
    if (filled) new_line();
    text_ += bracket;
    return *this;
}

JsonWriter& JsonWriter::key(std::string_view key) {
    before_value();
    write_text(text_, key);
    text_ += style_ == Style::pretty ? ": " : ":";
    after_key_ = true;
    return *this;
}

JsonWriter& JsonWriter::value(const Json& value) {
    before_value();
    Writer(text_, style_ == Style::pretty, open_.size()).write(value);
    return *this;
}

}
