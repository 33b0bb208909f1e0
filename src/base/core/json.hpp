#pragma once
#include <cmath>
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
    class MemberRange;
    using Items = std::vector<Json>;
    using Members = std::vector<Member>;

    Json() noexcept = default;
    Json(std::nullptr_t) noexcept {}
    template <std::same_as<bool> T>
    Json(T value) noexcept : content_{.boolean = value, .tag = tag_of(Kind::boolean)} {}
    template <std::integral T>
    requires(!std::same_as<T, bool> && !std::same_as<T, char>) Json(T value)
    noexcept : content_{.integer = static_cast<std::int64_t>(value), .tag = tag_of(Kind::integer)} {
        if (std::is_unsigned_v<T> && content_.integer < 0) content_.tag = tag_of(Kind::big_integer);
    }
    template <std::floating_point T>
    Json(T value) noexcept {  // null for what is no number
        const auto real = static_cast<double>(value);
        if (std::isfinite(real)) content_ = {.real = real, .tag = tag_of(Kind::real)};
    }
    Json(std::string_view value);
    Json(const std::string& value) : Json(std::string_view(value)) {}
    Json(const char* value) : Json(std::string_view(value)) {}
    Json(Items items);
    template <class T>
    Json(const std::optional<T>& value) : Json(value ? Json(*value) : Json()) {}
    template <class T>
    requires(!std::same_as<T, Json> && std::constructible_from<Json, T>) Json(const std::vector<T>& values)
        : Json(Items(values.begin(), values.end())) {}

    Json(const Json& other);
    Json(Json&& other) noexcept : content_(std::exchange(other.content_, {})) {}
    Json& operator=(const Json& other) { return *this = Json(other); }
    Json& operator=(Json&& other) noexcept {
        // The other may be a part of this value, so it is taken out before this value goes.
        Json taken(std::move(other));
        std::swap(content_, taken.content_);
        return *this;
    }
    ~Json() {
        if (content_.tag >= tag_of(Kind::text) && content_.tag <= tag_of(Kind::object)) release();
    }

    static Json array(std::initializer_list<Json> items = {});
    struct Field;
    static Json object();
    static Json object(std::initializer_list<Field> members);
    static Json object_from(Members members);  // in any order; the last of equal keys counts

    Kind kind() const { return content_.tag < short_text ? static_cast<Kind>(content_.tag) : Kind::text; }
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
    std::optional<std::string_view> as_text() const;  // lies in the value, so it doesn't outlast its move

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
    MemberRange members() const;  // in the order of their keys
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
    struct LongText;
    struct Pages;
    static constexpr std::uint8_t short_text = 16;      // the tag of an empty one; the length is added
    static constexpr std::size_t short_text_size = 15;  // what lies before the tag
    static constexpr std::uint8_t tag_of(Kind kind) { return static_cast<std::uint8_t>(kind); }

    // A short text lies in the value itself, over everything before the tag. What is larger lies behind a pointer, so
    // that a value takes 16 bytes and moves for nothing.
    struct Content {
        union {
            std::int64_t integer = 0;  // also the bits of a big integer
            bool boolean;
            double real;
            LongText* text;
            Items* items;
            Pages* members;
        };
        char more[7] = {};
        std::uint8_t tag = 0;
    };

    void release() noexcept;

    Content content_;
};

// What Json::object() is made from. A list's elements are constant, yet each value is moved out of it.
struct Json::Field {
    std::string_view key;
    mutable Json value;
};

struct Json::Member {
    std::string key;
    Json value;
    bool operator==(const Member&) const = default;
};

// The members of large objects lie in several pages, so that a new one doesn't move all that come behind it.
class Json::MemberRange : public std::ranges::view_base {
public:
    class Iterator {
    public:
        using value_type = Member;
        using difference_type = std::ptrdiff_t;

        Iterator() = default;
        Iterator(std::span<const Member> page, std::span<const Members> more) : more_(more) { open(page); }

        const Member& operator*() const { return *at_; }
        const Member* operator->() const { return at_; }
        Iterator& operator++() {
            if (++at_ != page_end_) return *this;
            at_ = nullptr;
            if (!more_.empty()) {
                open(more_.front());
                more_ = more_.subspan(1);
            }
            return *this;
        }
        Iterator operator++(int) {
            Iterator before = *this;
            ++*this;
            return before;
        }
        bool operator==(const Iterator& other) const { return at_ == other.at_; }

    private:
        void open(std::span<const Member> page) {
            at_ = page.empty() ? nullptr : page.data();
            page_end_ = page.data() + page.size();
        }

        const Member* at_ = nullptr;  // none at the end
        const Member* page_end_ = nullptr;
        std::span<const Members> more_;
    };

    MemberRange() = default;
    explicit MemberRange(Iterator begin) : begin_(begin) {}
    Iterator begin() const { return begin_; }
    Iterator end() const { return {}; }
    bool empty() const { return begin_ == Iterator(); }
    const Member& front() const { return *begin_; }

private:
    Iterator begin_;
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

template <>
inline constexpr bool std::ranges::enable_borrowed_range<tarnivel::Json::MemberRange> = true;
