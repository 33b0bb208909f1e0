#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/json.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// Reads a record whose members must all be there and of their kind; members that it doesn't ask for are ignored. The
// first failure names its member, and is asked for once at the end:
//   RecordReader read(json);
//   Archive archive{.url = read.text("url"), .size = read.u64("size")};
//   TRY(read.result());
class RecordReader {
public:
    enum class Form { object, object_or_array };  // an array holds the values in the order in which they are asked for
    explicit RecordReader(const Json& record, Form form = Form::object);

    std::string text(std::string_view name);
    std::uint64_t u64(std::string_view name);
    std::uint32_t u32(std::string_view name);
    std::vector<std::string> texts(std::string_view name);
    const Json& value(std::string_view name);  // any kind

    // For what the caller finds wrong with a member itself.
    void refuse(std::string_view name);

    Result<> result() const;

private:
    void keep(std::string failure);

    const Json& record_;
    std::size_t next_ = 0;
    std::string failure_;
};

}
