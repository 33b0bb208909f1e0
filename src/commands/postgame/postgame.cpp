#include "commands/postgame/postgame.hpp"
#include "base/core/missing.hpp"

namespace tarnivel::commands {

void retry_pending_debrief_after_auth(const bridge::ServiceContext&) {
    missing<"post-game: reviews that wait for a sign-in">();
}

}
