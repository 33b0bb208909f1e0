#pragma once
#include <memory>
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel {

// A document that several hold at once and nobody changes: a copy costs nothing, however large it is. Keep it in a
// variable while you look into it, because what it holds may end with it.
class SharedJson {
public:
    SharedJson() = default;
    SharedJson(Json value) : value_(std::make_shared<const Json>(std::move(value))) {}
    SharedJson(std::shared_ptr<const Json> value) : value_(std::move(value)) {}

    operator const Json&() const& { return **this; }
    const Json& operator*() const& { return value_ ? *value_ : null; }
    const Json* operator->() const& { return &**this; }
    const Json& operator[](std::string_view key) const& { return (**this)[key]; }

private:
    static inline const Json null;
    std::shared_ptr<const Json> value_;
};

}
