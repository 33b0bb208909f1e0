#include "base/core/native_texts.hpp"
#include <stdexcept>
#include "base/core/json.hpp"
#include "base/core/resources.hpp"

namespace tarnivel {

std::string_view native_text(std::string_view locale, std::string_view key) {
    static const Json chinese = json_resource("texts/zh-CN.json");
    static const Json english = json_resource("texts/en-US.json");
    const Json& texts = locale == "en-US" ? english : chinese;
    if (auto text = texts[key].as_text()) return *text;
    throw std::logic_error("no text named " + std::string(key));
}

}
