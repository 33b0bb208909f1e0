#include "services/updates/self_update.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::updates {

Result<> update_before_start(const Scope&) { return missing<"updates: the program updates itself at start">(); }

}
