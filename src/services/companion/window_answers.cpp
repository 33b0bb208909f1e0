#include "services/companion/window_answers.hpp"
#include "services/companion/surfaces.hpp"

namespace tarnivel::companion {

Json window_answer(bool success, std::string_view switched_on_by) {
    return Json::object({{"success", success}, {"enabled", true}, {"enabledSource", switched_on_by}, {"label", pet}});
}

Json companion_open_failure(std::string_view reason) {
    return Json::object({{"success", false}, {"enabled", true}, {"reason", reason}, {"label", pet}});
}

Json companion_native_window_disabled_result() {
    return Json::object({{"success", false},
                         {"enabled", false},
                         {"reason", "flag_disabled"},
                         {"label", pet},
                         {"requiredFlag", "TARNIVEL_COMPANION_NATIVE_WINDOW_ENABLED"}});
}

}
