/*
 * Holds a JSON value in 16 bytes, of which the tag says what the rest is. Numbers, booleans and
 * texts of up to 15 bytes lie in the value itself; longer texts, arrays and objects lie on the
 * heap and belong to one value, so a copy clones them and release() frees them by tag. An object
 * is a row of sorted pages: page_for() picks the page and lower_bound_of() the place in it, for
 * reading and changing alike. Lookups that miss end at a shared null, while member() and push()
 * turn a value of another kind into an object or array.
 */
#include "base/core/json.hpp"
#include <algorithm>
#include <cstring>
#include <new>
#include "base/core/text.hpp"

namespace tarnivel {

namespace {

// Lookups return a reference, so a miss needs something lasting to refer to. Looking further in it
// finds it again, which lets lookups be chained.
const Json null_value;

template <class M>
auto lower_bound_of(M& members, std::string_view key) {
    return std::ranges::lower_bound(members, key, std::less<>(), &Json::Member::key);
}

}

// The length, and the bytes right behind it.
struct Json::LongText {
    std::size_t size;

    char* bytes() { return reinterpret_cast<char*>(this + 1); }
    std::string_view view() { return {bytes(), size}; }

    static LongText* make(std::string_view value) {
        // One block holds the length and the text, so a single delete frees both. No zero byte
        // ends the text.
        auto* text = new (::operator new(sizeof(LongText) + value.size())) LongText{value.size()};
        std::memcpy(text->bytes(), value.data(), value.size());
        return text;
    }
};

// Only an empty object has an empty page, the first.
struct Json::Pages {
    static constexpr std::size_t full = 128;

    Members first;
    std::vector<Members> more;

    Members& page_for(std::string_view key) {
        // The pages behind the first are found by their first key, so none of them may be empty.
        // If they start at m and t, the key p belongs to the page at m, and a to the first.
        const auto behind =
            std::ranges::upper_bound(more, key, std::less<>(), [](const Members& page) { return page.front().key; });
        return behind == more.begin() ? first : *std::prev(behind);
    }

    void split(Members& page) {
        const auto middle = page.begin() + static_cast<std::ptrdiff_t>(page.size() / 2);
        Members upper(std::make_move_iterator(middle), std::make_move_iterator(page.end()));
        page.erase(middle, page.end());
        // The upper half goes right behind its page: to place 0 of the list for the first page, to
        // place 3 for the one at 2. The insertion may move the pages, so references to them end
        // here.
        const std::ptrdiff_t place = &page == &first ? 0 : &page - more.data() + 1;
        more.insert(more.begin() + place, std::move(upper));
    }

    void drop(Members& page) {
        if (&page != &first) {
            more.erase(more.begin() + (&page - more.data()));
        } else if (!more.empty()) {
            // The first page can't be missing, so the next one takes its place; when there is
            // none, the object is empty.
            first = std::move(more.front());
            more.erase(more.begin());
        }
    }
};

Json::Json(std::string_view value) {
    if (value.size() > short_text_size) {
        content_ = {.text = LongText::make(value), .tag = tag_of(Kind::text)};
        return;
    }
    // Up to 15 bytes fit before the tag, which then carries the length: abc gets 16 + 3 = 19.
    if (!value.empty()) std::memcpy(&content_, value.data(), value.size());
    content_.tag = static_cast<std::uint8_t>(short_text + value.size());
}

Json::Json(Items items) : content_{.items = new Items(std::move(items)), .tag = tag_of(Kind::array)} {}

Json::Json(const Json& other) : content_(other.content_) {
    // The plain copy above shares the other value's pointers. Each is replaced by a clone here, or
    // both values would free the same block.
    if (content_.tag == tag_of(Kind::text)) content_.text = LongText::make(other.content_.text->view());
    if (is_array()) content_.items = new Items(*other.content_.items);
    if (is_object()) content_.members = new Pages(*other.content_.members);
}

void Json::release() noexcept {
    if (is_array()) {
        delete content_.items;
    } else if (is_object()) {
        delete content_.members;
    } else {
        ::operator delete(content_.text);
    }
}

Json Json::array(std::initializer_list<Json> items) { return Items(items); }

Json Json::object() { return object_from({}); }

Json Json::object(std::initializer_list<Field> members) {
    Json object = object_from({});
    object.content_.members->first.reserve(members.size());
    for (const Field& field : members) object.set(field.key, std::move(field.value));
    return object;
}

std::optional<bool> Json::as_bool() const {
    if (kind() != Kind::boolean) return {};
    return content_.boolean;
}

std::optional<std::int64_t> Json::as_i64() const {
    if (kind() != Kind::integer) return {};
    return content_.integer;
}

std::optional<std::uint64_t> Json::as_u64() const {
    if (kind() != Kind::big_integer && (kind() != Kind::integer || content_.integer < 0)) return {};
    // Numbers above the signed range are kept as the same 64 bits: 2^63 is stored as -2^63 and
    // cast back here.
    return static_cast<std::uint64_t>(content_.integer);
}

std::optional<double> Json::as_f64() const {
    if (kind() == Kind::real) return content_.real;
    if (kind() == Kind::integer) return static_cast<double>(content_.integer);
    if (kind() == Kind::big_integer) return static_cast<double>(static_cast<std::uint64_t>(content_.integer));
    return {};
}

std::optional<std::string_view> Json::as_text() const {
    if (!is_text()) return {};
    if (content_.tag == tag_of(Kind::text)) return content_.text->view();
    return std::string_view(reinterpret_cast<const char*>(&content_), content_.tag - short_text);
}

const Json* Json::find(std::string_view key) const {
    if (!is_object()) return nullptr;
    const Members& page = content_.members->page_for(key);
    const auto found = lower_bound_of(page, key);
    return found != page.end() && found->key == key ? &found->value : nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    const Json* found = find(key);
    return found ? *found : null_value;
}

const Json& Json::operator[](std::size_t index) const {
    return kind() == Kind::array && index < content_.items->size() ? (*content_.items)[index] : null_value;
}

const Json& Json::at_pointer(std::string_view pointer) const {
    const Json* value = this;
    while (!pointer.empty()) {
        if (pointer.front() != '/') return null_value;
        pointer.remove_prefix(1);
        std::string_view step = pointer.substr(0, pointer.find('/'));
        pointer.remove_prefix(step.size());

        std::string unescaped;
        if (step.find('~') != step.npos) {
            for (std::size_t i = 0; i < step.size(); ++i) {
                // One pass undoes both escapes, so that ~01 becomes ~1 and not a slash.
                const bool escape = step[i] == '~' && i + 1 < step.size() && (step[i + 1] == '0' || step[i + 1] == '1');
                unescaped += escape ? (step[++i] == '0' ? '~' : '/') : step[i];
            }
            step = unescaped;
        }
        if (value->is_array()) {
            // No sign, no leading zero and at most nine digits, so the number built below can't
            // overflow: 0 and 17 are indexes, 017 is not.
            const bool is_index = !step.empty() && step.size() < 10 && (step == "0" || step.front() != '0') &&
                                  std::ranges::all_of(step, is_ascii_digit);
            if (!is_index) return null_value;
            std::size_t index = 0;
            for (char c : step) index = index * 10 + static_cast<std::size_t>(c - '0');
            value = &(*value)[index];
        } else {
            value = &(*value)[step];
        }
    }
    return *value;
}

std::span<const Json> Json::items() const {
    if (kind() != Kind::array) return {};
    return *content_.items;
}

Json::MemberRange Json::members() const {
    if (!is_object()) return {};
    return MemberRange({content_.members->first, content_.members->more});
}

std::size_t Json::size() const {
    if (is_array()) return content_.items->size();
    if (!is_object()) return 0;
    std::size_t size = content_.members->first.size();
    for (const Members& page : content_.members->more) size += page.size();
    return size;
}

Json& Json::member(std::string_view key) {
    if (!is_object()) *this = object();
    Members* page = &content_.members->page_for(key);
    // Records are mostly built in the order of their keys.
    if (page->empty() || page->back().key < key) return page->emplace_back(std::string(key), Json()).value;
    auto place = lower_bound_of(*page, key);
    if (place->key == key) return place->value;
    // Only an insertion before existing members asks for the limit. Appending above doesn't, so a
    // page may hold more than 128 until then.
    if (page->size() >= Pages::full) {
        content_.members->split(*page);
        // The split may have moved the pages, and the key may now belong to the upper half, so
        // page and place are looked up anew.
        page = &content_.members->page_for(key);
        place = lower_bound_of(*page, key);
    }
    return page->emplace(place, std::string(key), Json())->value;
}

Json& Json::set(std::string_view key, Json value) { return member(key) = std::move(value); }

Json& Json::push(Json value) {
    if (kind() != Kind::array) *this = array();
    return content_.items->emplace_back(std::move(value));
}

bool Json::erase(std::string_view key) {
    if (!contains(key)) return false;
    Members& page = content_.members->page_for(key);
    page.erase(lower_bound_of(page, key));
    if (page.empty()) content_.members->drop(page);
    return true;
}

std::span<Json> Json::items() {
    if (kind() != Kind::array) return {};
    return *content_.items;
}

Json& Json::item(std::size_t index) { return content_.items->at(index); }

Json::Items Json::take_items() {
    if (kind() != Kind::array) return {};
    // The value stays an array, now an empty one.
    return std::move(*content_.items);
}

bool Json::operator==(const Json& other) const {
    if (kind() != other.kind()) return false;
    switch (kind()) {
        case Kind::null:
            return true;
        case Kind::boolean:
            return content_.boolean == other.content_.boolean;
        case Kind::integer:
        case Kind::big_integer:
            return content_.integer == other.content_.integer;
        case Kind::real:
            return content_.real == other.content_.real;
        case Kind::text:
            return as_text() == other.as_text();
        case Kind::array:
            return *content_.items == *other.content_.items;
        case Kind::object:
            // Compared member by member, not page by page: equal objects may be divided
            // differently, depending on how they were built.
            return std::ranges::equal(members(), other.members());
    }
    return false;
}

Json Json::object_from(Members members) {
    // Equal neighbours count as out of order too, so only a sorted list without duplicates is
    // taken as it is.
    const auto out_of_order = [](const Member& a, const Member& b) { return a.key >= b.key; };
    if (std::ranges::adjacent_find(members, out_of_order) != members.end()) {
        std::ranges::stable_sort(members, {}, &Member::key);
        // Seen from behind, the last of equal keys comes first and stays.
        const auto dropped = std::ranges::unique(members.rbegin(), members.rend(), {}, &Member::key);
        // From a=1, b=2, a=3 the sort makes a=1, a=3, b=2. The kept a=3 and b=2 gather at the
        // back, and what is left over in front goes.
        members.erase(members.begin(), dropped.begin().base());
    }
    Json object;
    object.content_ = {.members = new Pages{std::move(members), {}}, .tag = tag_of(Kind::object)};
    return object;
}

}
