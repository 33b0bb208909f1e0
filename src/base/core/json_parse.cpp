#include <locale.h>
#include <simdjson.h>
#include <stdlib.h>
#include <algorithm>
#include <charconv>
#include <cmath>
#include "base/core/json.hpp"

namespace tarnivel {

namespace {

using namespace simdjson;

Result<> check(error_code code) {
    if (code == SUCCESS) return {};
    return fail(std::string("invalid JSON: ") + error_message(code));
}

template <class T>
Result<T> checked(simdjson_result<T> result) {
    T value;
    if (auto code = std::move(result).get(value); code != SUCCESS) return std::unexpected(check(code).error());
    return value;
}

bool is_digit(char c) { return c >= '0' && c <= '9'; }

// The parser finds where numbers begin but doesn't read them: its release 3.0 gives wrong values for more than 19
// digits after the point. The token is what stands before the next one, white space included.
Result<Json> number(std::string_view token) {
    const auto bad = [] { return fail("invalid JSON: bad number"); };
    const char* const begin = token.data();
    const char* const end = begin + token.size();
    const bool negative = *begin == '-';
    const char* const digits = begin + negative;
    const char* at = digits;
    std::uint64_t integer = 0;
    for (; at != end && is_digit(*at); ++at) integer = integer * 10 + static_cast<std::uint64_t>(*at - '0');
    if (at == digits || (*digits == '0' && at - digits > 1)) return bad();

    const bool integral = at == end || (*at != '.' && *at != 'e' && *at != 'E');
    const auto skip_digits = [&] {
        const char* const first = at;
        while (at != end && is_digit(*at)) ++at;
        return at != first;
    };
    if (at != end && *at == '.') {
        ++at;
        if (!skip_digits()) return bad();
    }
    if (at != end && (*at == 'e' || *at == 'E')) {
        ++at;
        if (at != end && (*at == '+' || *at == '-')) ++at;
        if (!skip_digits()) return bad();
    }
    if (std::string_view(at, end).find_first_not_of(" \t\r\n") != std::string_view::npos) return bad();

    if (integral && at - digits < 19) {
        // An integer has no negative zero.
        if (negative) return integer == 0 ? Json(-0.0) : Json(-static_cast<std::int64_t>(integer));
        return Json(integer);
    }
    if (integral) {
        std::int64_t small = 0;
        std::uint64_t large = 0;
        if (std::from_chars(begin, at, small).ec == std::errc()) return Json(small);
        if (std::from_chars(begin, at, large).ec == std::errc()) return Json(large);
    }
    double real = 0;
    if (std::from_chars(begin, at, real).ec != std::errc()) {
        // Out of range: too small is zero, too large is refused.
        static const locale_t no_locale = newlocale(LC_ALL_MASK, "C", nullptr);
        real = strtod_l(std::string(begin, at).c_str(), nullptr, no_locale);
        if (std::isinf(real)) return fail("invalid JSON: number out of range");
    }
    return Json(real);
}

class Builder {
public:
    explicit Builder(JsonOptions options) : options_(options) {}

    Result<Json> value(ondemand::value value, int depth) {
        switch (TRY(checked(value.type()))) {
            case ondemand::json_type::object:
                return object(value, depth + 1);
            case ondemand::json_type::array:
                return array(value, depth + 1);
            case ondemand::json_type::number:
                return number(value.raw_json_token());
            case ondemand::json_type::string:
                return Json(TRY(checked(value.get_string())));
            case ondemand::json_type::boolean:
                return Json(TRY(checked(value.get_bool())));
            case ondemand::json_type::null:
                break;
        }
        if (!TRY(checked(value.is_null()))) return fail("invalid JSON: unknown word");
        return Json();
    }

private:
    Result<Json> array(ondemand::value value, int depth) {
        if (depth > options_.nesting) return fail("invalid JSON: nested too deeply");
        ondemand::array array = TRY(checked(value.get_array()));
        Json::Items items;
        for (auto item : array) items.push_back(TRY(this->value(TRY(checked(std::move(item))), depth)));
        return Json(std::move(items));
    }

    Result<Json> object(ondemand::value value, int depth) {
        if (depth > options_.nesting) return fail("invalid JSON: nested too deeply");
        ondemand::object object = TRY(checked(value.get_object()));
        Json::Members members;
        bool sorted = true;
        for (auto member : object) {
            ondemand::field field = TRY(checked(std::move(member)));
            std::string key(TRY(checked(field.unescaped_key())));
            if (!members.empty() && members.back().key >= key) sorted = false;
            Json content = TRY(this->value(field.value(), depth));
            members.push_back({std::move(key), std::move(content)});
        }
        if (!sorted) TRY(sort(members));
        return Json::object_from(std::move(members));
    }

    Result<> sort(Json::Members& members) {
        std::ranges::stable_sort(members, {}, &Json::Member::key);
        std::size_t kept = 0;
        for (std::size_t i = 1; i < members.size(); ++i) {
            if (members[i].key != members[kept].key)
                ++kept;
            else if (options_.refuse_equal_keys)
                return fail("duplicate field `" + members[i].key + "`");
            if (kept != i) members[kept] = std::move(members[i]);
        }
        members.erase(members.begin() + static_cast<std::ptrdiff_t>(kept) + 1, members.end());
        return {};
    }

    JsonOptions options_;
};

}

Result<Json> parse_json(std::string_view text, JsonOptions options) {
    // The parser reads a little beyond the end, so the text is copied into a buffer of this thread, which is kept. In
    // brackets, because a lone number or text is then nothing special.
    thread_local ondemand::parser parser;
    thread_local std::string buffer;
    constexpr std::size_t kept_bytes = 4 << 20;

    if (!validate_utf8(text)) return fail("invalid JSON: not UTF-8");
    buffer.clear();
    buffer.reserve(text.size() + 2 + SIMDJSON_PADDING);
    buffer.append("[").append(text).append("]");

    Result<Json> result = [&]() -> Result<Json> {
        ondemand::document document;
        TRY(check(parser.iterate(buffer.data(), buffer.size(), buffer.capacity()).get(document)));
        ondemand::array outer;
        TRY(check(document.get_array().get(outer)));
        std::optional<Json> found;
        for (auto item : outer) {
            if (found) return fail("invalid JSON: trailing characters");
            found = TRY(Builder(options).value(TRY(checked(std::move(item))), 0));
        }
        if (!found) return fail("invalid JSON: empty");
        if (document.current_location().error() != OUT_OF_BOUNDS) return fail("invalid JSON: trailing characters");
        return std::move(*found);
    }();

    if (buffer.capacity() > kept_bytes) {
        buffer = {};
        parser = ondemand::parser();
    }
    return result;
}

}
