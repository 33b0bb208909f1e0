#include <simdjson.h>
#include <algorithm>
#include <charconv>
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
                return number(value);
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

    static Result<Json> number(ondemand::value value) {
        const std::string_view token = value.raw_json_token();
        ondemand::number number;
        if (value.get_number().get(number) != SUCCESS) return large_integer(token);
        if (number.is_int64()) {
            // An integer has no negative zero.
            if (number.get_int64() == 0 && token.front() == '-') return Json(-0.0);
            return Json(number.get_int64());
        }
        if (number.is_uint64()) return Json(number.get_uint64());
        return Json(number.get_double());
    }

    // Outside 64 bits: the nearest float.
    static Result<Json> large_integer(std::string_view token) {
        std::string_view digits = token.substr(0, token.find_first_not_of("-0123456789"));
        double real = 0;
        const auto [end, code] = std::from_chars(digits.data(), digits.data() + digits.size(), real);
        const std::string_view unsigned_digits = digits.substr(digits.starts_with('-') ? 1 : 0);
        const std::string_view rest = token.substr(digits.size());
        const bool plain = code == std::errc() && end == digits.data() + digits.size() && unsigned_digits.size() > 18 &&
                           unsigned_digits.front() != '0' && rest.find_first_not_of(" \t\r\n,]}") == rest.npos;
        if (!plain) return fail("invalid JSON: unreadable number");
        return Json(real);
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
