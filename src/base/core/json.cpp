#include "base/core/json.hpp"
#include <algorithm>
#include <cmath>

namespace tarnivel {

namespace {

const Json null_value;

// Members are few or come sorted as a rule: a short list is searched in turn, a long one by halves.
template <class M>
auto lower_bound_of(M& members, std::string_view key) {
    return std::ranges::lower_bound(members, key, std::less<>(), &Json::Member::key);
}

}

Json::Json(std::string value) : kind_(Kind::text), bits_{.text = new std::string(std::move(value))} {}
Json::Json(std::string_view value) : kind_(Kind::text), bits_{.text = new std::string(value)} {}
Json::Json(Items items) : kind_(Kind::array), bits_{.items = new Items(std::move(items))} {}

Json::Json(const Json& other) : kind_(other.kind_), bits_(other.bits_) {
    if (kind_ == Kind::text) bits_.text = new std::string(*other.bits_.text);
    if (kind_ == Kind::array) bits_.items = new Items(*other.bits_.items);
    if (kind_ == Kind::object) bits_.members = new Members(*other.bits_.members);
}

Json& Json::operator=(const Json& other) {
    if (this != &other) *this = Json(other);
    return *this;
}

void Json::release() noexcept {
    if (kind_ == Kind::text) delete bits_.text;
    if (kind_ == Kind::array) delete bits_.items;
    if (kind_ == Kind::object) delete bits_.members;
}

Json Json::array(std::initializer_list<Json> items) { return Items(items); }

Json Json::object(std::initializer_list<std::pair<std::string_view, Json>> members) {
    Json object;
    object.kind_ = Kind::object;
    object.bits_.members = new Members;
    object.bits_.members->reserve(members.size());
    for (const auto& [key, value] : members) object.set(key, value);
    return object;
}

std::optional<bool> Json::as_bool() const {
    if (kind_ != Kind::boolean) return {};
    return bits_.boolean;
}

std::optional<std::int64_t> Json::as_i64() const {
    if (kind_ != Kind::integer) return {};
    return bits_.integer;
}

std::optional<std::uint64_t> Json::as_u64() const {
    if (kind_ != Kind::big_integer && (kind_ != Kind::integer || bits_.integer < 0)) return {};
    return static_cast<std::uint64_t>(bits_.integer);
}

std::optional<double> Json::as_f64() const {
    if (kind_ == Kind::real) return bits_.real;
    if (kind_ == Kind::integer) return static_cast<double>(bits_.integer);
    if (kind_ == Kind::big_integer) return static_cast<double>(static_cast<std::uint64_t>(bits_.integer));
    return {};
}

std::optional<std::string_view> Json::as_text() const {
    if (kind_ != Kind::text) return {};
    return *bits_.text;
}

const Json* Json::find(std::string_view key) const {
    if (kind_ != Kind::object) return nullptr;
    auto found = lower_bound_of(*bits_.members, key);
    return found != bits_.members->end() && found->key == key ? &found->value : nullptr;
}

const Json& Json::operator[](std::string_view key) const {
    const Json* found = find(key);
    return found ? *found : null_value;
}

const Json& Json::operator[](std::size_t index) const {
    return kind_ == Kind::array && index < bits_.items->size() ? (*bits_.items)[index] : null_value;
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
                const bool escape = step[i] == '~' && i + 1 < step.size() && (step[i + 1] == '0' || step[i + 1] == '1');
                unescaped += escape ? (step[++i] == '0' ? '~' : '/') : step[i];
            }
            step = unescaped;
        }
        if (value->is_array()) {
            const bool is_index = !step.empty() && step.size() < 10 && (step == "0" || step.front() != '0') &&
                                  std::ranges::all_of(step, [](char c) { return c >= '0' && c <= '9'; });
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
    if (kind_ != Kind::array) return {};
    return *bits_.items;
}

std::span<const Json::Member> Json::members() const {
    if (kind_ != Kind::object) return {};
    return *bits_.members;
}

std::size_t Json::size() const {
    if (kind_ == Kind::array) return bits_.items->size();
    if (kind_ == Kind::object) return bits_.members->size();
    return 0;
}

Json& Json::member(std::string_view key) {
    if (kind_ != Kind::object) *this = object();
    Members& members = *bits_.members;
    // Records are mostly built in the order of their keys.
    if (members.empty() || members.back().key < key) return members.emplace_back(std::string(key), Json()).value;
    auto place = lower_bound_of(members, key);
    if (place->key != key) place = members.emplace(place, std::string(key), Json());
    return place->value;
}

Json& Json::set(std::string_view key, Json value) { return member(key) = std::move(value); }

Json& Json::push(Json value) {
    if (kind_ != Kind::array) *this = array();
    return bits_.items->emplace_back(std::move(value));
}

bool Json::erase(std::string_view key) {
    if (!find(key)) return false;
    bits_.members->erase(lower_bound_of(*bits_.members, key));
    return true;
}

std::span<Json> Json::items() {
    if (kind_ != Kind::array) return {};
    return *bits_.items;
}

Json& Json::item(std::size_t index) { return bits_.items->at(index); }

Json::Items Json::take_items() {
    if (kind_ != Kind::array) return {};
    return std::move(*bits_.items);
}

bool Json::operator==(const Json& other) const {
    if (kind_ != other.kind_) return false;
    switch (kind_) {
        case Kind::null:
            return true;
        case Kind::boolean:
            return bits_.boolean == other.bits_.boolean;
        case Kind::integer:
        case Kind::big_integer:
            return bits_.integer == other.bits_.integer;
        case Kind::real:
            return bits_.real == other.bits_.real;
        case Kind::text:
            return *bits_.text == *other.bits_.text;
        case Kind::array:
            return *bits_.items == *other.bits_.items;
        case Kind::object:
            return *bits_.members == *other.bits_.members;
    }
    return false;
}

Json Json::object_from(Members members) {
    Json object;
    object.bits_.members = new Members(std::move(members));
    object.kind_ = Kind::object;
    return object;
}

}
