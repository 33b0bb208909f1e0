#pragma once
#include <string_view>
#include "base/core/json.hpp"

namespace tarnivel::coach {

// The running coach, from which all lines come. Whoever speaks asks it whether a line still holds, and tells it what
// became of the line. Managed while there is a coach; it takes locks of its own, so no caller holds the voice's.
class LineSource {
public:
    virtual ~LineSource() = default;

    enum class Asked { before_it_begins, while_it_plays };
    virtual bool may_speak(const Json& card, Asked asked) const = 0;
    virtual bool holds_unheard(const Json& card) const = 0;  // it may only be read, because the player wants no voice
    virtual bool phase_notice_may_speak(const Json& notice, Asked asked) const = 0;
    // Whether a reminder to shop would still be speaking when a great monster is to be announced
    virtual bool yields_to_objective(const Json& card) const = 0;

    // The companion of the Mayhem mode speaks in this match, and for the account that is signed in now.
    struct CompanionMatch {
        bool is_mayhem = false, is_own = false;
    };
    virtual CompanionMatch companion_match() const = 0;

    virtual void line_started(const Json& card, const Json& receipt, std::string_view window) = 0;
    virtual void line_reported(const Json& receipt, std::string_view window) = 0;  // each of its phases
    virtual void reminder_sound_reported(const Json& receipt) = 0;
};

}
