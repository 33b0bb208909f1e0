#pragma once
#include "base/core/json.hpp"

namespace tarnivel {

// A document with what somebody changed in another copy of it, from `before` to `after`. Nothing else of the document
// goes: lists of texts, or of objects with an `id`, gain and lose single elements. Where both have changed the same
// value, the copy's counts.
Json with_changes(const Json& document, const Json& before, const Json& after);

}
