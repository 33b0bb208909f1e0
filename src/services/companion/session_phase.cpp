#include "services/companion/session_phase.hpp"
#include <array>
#include "base/core/text.hpp"

namespace tarnivel::companion {

std::string_view to_text(SessionPhase phase) {
    constexpr std::array<std::string_view, 7> texts{"idle",     "queueing",  "streaming", "listening",
                                                    "replying", "suspended", "ended"};
    return texts[static_cast<std::size_t>(phase)];
}

SessionPhase parse_session_phase_text(std::string_view text) {
    using enum SessionPhase;
    const std::string_view word = trim(text);
    if (one_of(word, {"queue", "queued", "queueing", "queue_status", "wait_in_queue"})) return queueing;
    if (one_of(word, {"streaming", "screen_share", "screen-share"})) return streaming;
    if (one_of(word, {"voice", "listening", "voice_ingress"})) return listening;
    if (one_of(word, {"reply", "replying", "speaking"})) return replying;
    if (one_of(word, {"sleep", "paused", "suspended"})) return suspended;
    return one_of(word, {"ended", "closed", "finished"}) ? ended : idle;
}

}
