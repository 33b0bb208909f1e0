#include "coach/quests/completion_methods.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::coach {

std::optional<Json> completion_method_entry(const Json& method) {
    if (!method.is_object()) return {};
    return Json::object(
        {{"id", json_first_string(method, {"id", "methodId", "method_id"})},
         {"label", json_first_string(method, {"label", "name"})},
         {"scorePoints", json_first_integer(method, {"scorePoints", "score_points", "points"}).value_or(0)}});
}

}
