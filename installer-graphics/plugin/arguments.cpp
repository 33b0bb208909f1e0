#include "plugin/arguments.hpp"
#include <glib.h>
#include <cstdlib>

namespace tarnivel::installer {

std::string Arguments::text() {
    if (!top_ || !*top_) return {};
    Argument* const argument = *top_;
    *top_ = argument->next;
    // The installer's texts are its own, so one that isn't valid is a missing one.
    char* const utf8 =
        g_utf16_to_utf8(reinterpret_cast<const gunichar2*>(argument->text), -1, nullptr, nullptr, nullptr);
    std::string text = utf8 ? utf8 : "";
    g_free(utf8);
    std::free(argument);
    return text;
}

int Arguments::number() { return static_cast<int>(std::strtol(text().c_str(), nullptr, 10)); }

WindowHandle Arguments::window() { return std::strtoull(text().c_str(), nullptr, 0); }

}
