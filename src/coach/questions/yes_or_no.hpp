#pragma once
#include <string_view>
#include "base/core/json.hpp"
#include "coach/questions/said.hpp"

// "Are we winning?" wants a yes or a no before the figures.
namespace tarnivel::coach {

// Adds "asksWhether", and what turns the answer's sense around: "isAboutThem" ("are they ahead?") and "isOpposite"
// ("are we behind?").
Json plan_with_yes_or_no(const Said& said, Json plan);

// Puts it before an answer that says whether it "affirms"; where the answer says so by itself, it stays as it is.
Json begin_with_yes_or_no(const Json& plan, std::string_view locale, Json answer);

}
