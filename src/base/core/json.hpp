#pragma once
#include <concepts>
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>
#include "base/core/result.hpp"

namespace tarnivel {

// A JSON value that is read leniently: what isn't there, or is of another kind, reads as null and never throws.
// Integers and floats stay apart (1 and 1.0 differ), and objects keep their members in ascending byte order of the
// keys.
class Json {
public:
    enum class Kind : std::uint8_t { null, boolean, integer, big_integer, real, text, array, object };
    struct Member;
    using Items = std::vector<Json>;
    using Members = std::vector<Member>;

    Json() noexcept : kind_(Kind::null), bits_{} {}
    Json(std::nullptr_t) noexcept : Json() {}
    template <std::same_as<bool> T>
    Json(T value) noexcept : kind_(Kind::boolean), bits_{.boolean = value} {}
    template <std::integral T>
    requires(!std::same_as<T, bool> && !std::same_as<T, char>) Json(T value)
    noexcept : kind_(Kind::integer), bits_{.integer = static_cast<std::int64_t>(value)} {
        if (std::is_unsigned_v<T> && bits_.integer < 0) kind_ = Kind::big_integer;
    }
    template <std::floating_point T>
    Json(T value) noexcept : kind_(Kind::real), bits_{.real = static_cast<double>(value)} {}
    Json(std::string value);
    Json(std::string_view value);
    Json(const char* value) : Json(std::string_view(value)) {}
    Json(Items items);
    template <class T>
    Json(const std::optional<T>& value) : Json(value ? Json(*value) : Json()) {}
    template <class T>
    requires(!std::same_as<T, Json> && std::constructible_from<Json, T>) Json(const std::vector<T>& values)
        : Json(Items(values.begin(), values.end())) {}

    Json(const Json& other);
    Json(Json&& other) noexcept : kind_(other.kind_), bits_(other.bits_) { other.kind_ = Kind::null; }
    Json& operator=(const Json& other);
    Json& operator=(Json&& other) noexcept {
        std::swap(kind_, other.kind_);
        std::swap(bits_, other.bits_);
        return *this;
    }
    ~Json() {
        if (kind_ >= Kind::text) release();
    }

    static Json array(std::initializer_list<Json> items = {});
    static Json object(std::initializer_list<std::pair<std::string_view, Json>> members = {});
    static Json object_from(Members members);  // sorted by key already, each key once

    Kind kind() const { return kind_; }
    bool is_null() const { return kind() == Kind::null; }
    bool is_text() const { return kind() == Kind::text; }
    bool is_array() const { return kind() == Kind::array; }
    bool is_object() const { return kind() == Kind::object; }
    bool is_integer() const { return kind() == Kind::integer || kind() == Kind::big_integer; }
    bool is_number() const { return is_integer() || kind() == Kind::real; }

    // Strict readers: an integer outside the range, or a float read as an integer, is nothing. as_f64 takes any number.
    std::optional<bool> as_bool() const;
    std::optional<std::int64_t> as_i64() const;
    std::optional<std::uint64_t> as_u64() const;
    std::optional<double> as_f64() const;
    std::optional<std::string_view> as_text() const;

    // A shared null where there is nothing.
    const Json& operator[](std::string_view key) const;
    const Json& operator[](std::size_t index) const;
    template <std::integral T>
    const Json& operator[](T index) const {
        return (*this)[static_cast<std::size_t>(index)];
    }
    const Json& operator[](const char* key) const { return (*this)[std::string_view(key)]; }
    const Json* find(std::string_view key) const;  // tells an absent member from a null one
    bool contains(std::string_view key) const { return find(key) != nullptr; }
    const Json& at_pointer(std::string_view pointer) const;  // "/players/0/name", with ~0 and ~1

    // Empty for other kinds.
    std::span<const Json> items() const;
    std::span<const Member> members() const;
    std::size_t size() const;
    bool empty() const { return size() == 0; }

    // Building. A value of another kind first becomes an empty object or array.
    Json& set(std::string_view key, Json value);  // returns the stored value
    Json& member(std::string_view key);           // the member to change, made as null where there is none
    Json& push(Json value);
    bool erase(std::string_view key);
    std::span<Json> items();        // to change the elements in place
    Json& item(std::size_t index);  // the element must exist
    Items take_items();             // moves the elements out

    std::string to_text() const;         // no white space
    std::string to_pretty_text() const;  // two spaces an indent, no final newline

    bool operator==(const Json& other) const;

private:
    void release() noexcept;

    // Texts, arrays and objects lie behind a pointer, so that a value takes 16 bytes and moves for nothing.
    union Bits {
        bool boolean;
        std::int64_t integer;  // also the bits of a big integer
        double real;
        std::string* text;
        Items* items;
        Members* members;
    };
    Kind kind_;
    Bits bits_;
};

struct Json::Member {
    std::string key;
    Json value;
    bool operator==(const Member&) const = default;
};

struct JsonOptions {
    bool refuse_equal_keys = false;  // else the last of two equal keys counts
    int nesting = 128;
};

Result<Json> parse_json(std::string_view text, JsonOptions options = {});

// Writes records whose members must appear in a declared order. Values and keys go straight into the text:
//   JsonWriter().object().member("type", type).member("data", data).end().text()
class JsonWriter {
public:
    enum class Style { compact, pretty };
    explicit JsonWriter(Style style = Style::compact) : style_(style) {}

    JsonWriter& object();
    JsonWriter& array();
    JsonWriter& end();
    JsonWriter& key(std::string_view key);
    JsonWriter& value(const Json& value);
    JsonWriter& member(std::string_view name, const Json& content) { return key(name).value(content); }
    std::string text() { return std::move(text_); }  // once, at the end

private:
    void before_value();
    void new_line();

    Style style_;
    std::string text_;
    std::vector<std::pair<char, bool>> open_;  // closing bracket, and whether something stands inside
    bool after_key_ = false;
};

}
