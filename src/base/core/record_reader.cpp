#include "base/core/record_reader.hpp"
#include <limits>
#include "base/core/json_fields.hpp"

namespace tarnivel {

namespace {
// What value() refers to when a field is missing, so that it can still return a reference.
const Json nothing;
}

RecordReader::RecordReader(const Json& record, Form form) : record_(record) {
    if (!record.is_object() && !(form == Form::object_or_array && record.is_array())) keep("expected an object");
}

// Each call uses up one place, whether or not the field is there. For an array the calls must
// therefore come in the order of its values, and asking twice for one field would shift all later
// ones.
const Json* RecordReader::find(std::string_view name) {
    const std::size_t place = next_++;
    if (record_.is_array() && place < record_.size()) return &record_[place];
    return record_.find(name);
}

const Json& RecordReader::value(std::string_view name) {
    if (const Json* found = find(name)) return *found;
    keep(fmt::format("missing field `{}`", name));
    return nothing;
}

std::string RecordReader::text(std::string_view name) {
    const auto found = value(name).as_text();
    if (!found) refuse(name);
    return std::string(found.value_or(""));
}

std::int64_t RecordReader::i64(std::string_view name) {
    const auto found = value(name).as_i64();
    if (!found) refuse(name);
    return found.value_or(0);
}

std::uint64_t RecordReader::u64(std::string_view name) {
    const auto found = value(name).as_u64();
    if (!found) refuse(name);
    return found.value_or(0);
}

std::uint32_t RecordReader::u32(std::string_view name) {
    const std::uint64_t found = u64(name);
    if (found > std::numeric_limits<std::uint32_t>::max()) refuse(name);
    return static_cast<std::uint32_t>(found);
}

std::uint8_t RecordReader::u8(std::string_view name) {
    const std::uint64_t found = u64(name);
    if (found > std::numeric_limits<std::uint8_t>::max()) refuse(name);
    // A number out of range is cut off, 300 to 44 for example, but the refusal above makes
    // result() fail.
    return static_cast<std::uint8_t>(found);
}

double RecordReader::f64(std::string_view name) {
    const auto found = value(name).as_f64();
    if (!found) refuse(name);
    return found.value_or(0);
}

bool RecordReader::boolean(std::string_view name) {
    const auto found = value(name).as_bool();
    if (!found) refuse(name);
    return found.value_or(false);
}

// Null counts as absent here and in the other find_ getters with a type; a value of the wrong kind
// is a failure, not an absence.
std::optional<std::string> RecordReader::find_text(std::string_view name) {
    const Json* found = find(name);
    if (!found || found->is_null()) return {};
    if (!found->is_text()) refuse(name);
    return std::string(text_of(*found));
}

// Empty both for an absent field and for one of the wrong kind; only result() tells them apart.
std::optional<std::uint64_t> RecordReader::find_u64(std::string_view name) {
    const Json* found = find(name);
    if (!found || found->is_null()) return {};
    if (!found->as_u64()) refuse(name);
    return found->as_u64();
}

std::optional<double> RecordReader::find_f64(std::string_view name) {
    const Json* found = find(name);
    if (!found || found->is_null()) return {};
    if (!found->as_f64()) refuse(name);
    return found->as_f64();
}

std::optional<bool> RecordReader::find_boolean(std::string_view name) {
    const Json* found = find(name);
    if (!found || found->is_null()) return {};
    if (!found->as_bool()) refuse(name);
    return found->as_bool();
}

std::vector<std::string> RecordReader::texts(std::string_view name) { return read_texts(name, value(name)); }

// Unlike the find_ getters, this takes only a missing field as absent: null is no array and is
// refused.
std::vector<std::string> RecordReader::texts_if_any(std::string_view name) {
    const Json* list = find(name);
    return list ? read_texts(name, *list) : std::vector<std::string>();
}

std::vector<std::string> RecordReader::read_texts(std::string_view name, const Json& list) {
    std::vector<std::string> found;
    if (!list.is_array()) refuse(name);
    for (const Json& item : list.items()) {
        if (!item.is_text()) refuse(name);
        found.emplace_back(text_of(item));
    }
    return found;
}

// Goes over the members directly and doesn't use up places, so it may be called before or after
// the getters.
void RecordReader::refuse_others(std::initializer_list<std::string_view> known) {
    for (const auto& [name, value] : record_.members())
        if (!one_of(name, known)) refuse(name);
}

void RecordReader::refuse(std::string_view name) { keep(fmt::format("invalid value for field `{}`", name)); }

void RecordReader::keep(std::string failure) {
    // Later failures are often only consequences of the first, which is the one that is kept.
    if (failure_.empty()) failure_ = std::move(failure);
}

Result<> RecordReader::result() const {
    if (!failure_.empty()) return fail(failure_);
    // Compares with the places asked for so far, so call this after the last getter. An array of 3
    // values of which 2 were asked for fails; a shorter one fails only through a required field.
    if (record_.is_array() && record_.size() > next_) return fail("wrong number of values");
    return {};
}

}
