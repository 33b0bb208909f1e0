/*
 * Gives the version of the WebKitGTK library in use at run time, as major.minor.micro.
 */
#include "platform/web_view/runtime_version.hpp"
#include <webkit2/webkit2.h>

namespace tarnivel {

std::string web_view_version() {
    return fmt::format("{}.{}.{}", webkit_get_major_version(), webkit_get_minor_version(), webkit_get_micro_version());
}

}
