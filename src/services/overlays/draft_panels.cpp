#include "services/overlays/draft_panels.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::overlays {

Result<Json> set_draft_panel_standalone(const bridge::ServiceContext&, int, bool) {
    return missing<"overlays: draft panels in windows of their own">();
}

}
