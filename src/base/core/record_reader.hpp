#pragma once
#include <cstdint>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// Reads a record whose members must be of their kind, and be there unless it is told otherwise; members that it doesn't
// ask for are ignored. The first failure names its member, and is asked for once at the end:
//   RecordReader read(json);
//   Archive archive{.url = read.text("url"), .size = read.u64("size")};
//   TRY(read.result());
class RecordReader {
public:
    enum class Form { object, object_or_array };  // an array holds the values in the order in which they are asked for
    explicit RecordReader(const Json& record, Form form = Form::object);

    std::string text(std::string_view name);
    std::int64_t i64(std::string_view name);
    std::uint64_t u64(std::string_view name);
    std::uint32_t u32(std::string_view name);
    std::uint8_t u8(std::string_view name);
    double f64(std::string_view name);
    bool boolean(std::string_view name);
    std::vector<std::string> texts(std::string_view name);
    const Json& value(std::string_view name);  // any kind

    // What may be absent
    const Json* find(std::string_view name);
    std::optional<std::string> find_text(std::string_view name);  // or null
    std::optional<std::uint64_t> find_u64(std::string_view name);
    std::optional<double> find_f64(std::string_view name);
    std::optional<bool> find_boolean(std::string_view name);
    std::vector<std::string> texts_if_any(std::string_view name);  // else none

    // For records in which an unknown member means that the writer means something else by the rest.
    void refuse_others(std::initializer_list<std::string_view> known);

    // For what the caller finds wrong with a member itself.
    void refuse(std::string_view name);

    Result<> result() const;

private:
    std::vector<std::string> read_texts(std::string_view name, const Json& list);
    void keep(std::string failure);

    const Json& record_;
    std::size_t next_ = 0;
    std::string failure_;
};

}
