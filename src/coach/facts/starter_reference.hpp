#pragma once
#include <optional>
#include <string>
#include <string_view>
#include "base/core/json.hpp"

// Which items players of the same champion and role commonly start with. They come from the record of the opening,
// "opening_advisor_v1", and are shown in a match's first half minute.
namespace tarnivel::coach {

struct StarterReferenceState {
    std::string game_id, role;   // to which the rest belongs
    Json options, source_patch;  // null until a record had some
    bool first_projection_logged = false;
    std::string_view last_reason;  // empty before the first call
};

// "starter_reference_v1", or the reason why there is none: "window_passed", "not_fresh", "game_id_mismatch",
// "opening_content_missing", "patch_mismatch" or "no_starter_options". The context is a coach reference.
Json starter_reference(StarterReferenceState& state, const Json& context, const Json& opening,
                       const Json& game_version);

const Json& opening_advisor_starter_options(const Json& opening);  // null unless all of them can be used

}
