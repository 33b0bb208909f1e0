#pragma once
#include <optional>

namespace tarnivel {

// Whether the user has set a proxy for all programs. Which one is nobody's business.
struct DesktopProxy {  // nothing where the desktop has no such settings
    std::optional<bool> is_manual;
    std::optional<bool> has_script;  // one that chooses the proxy
};
DesktopProxy desktop_proxy();

}
