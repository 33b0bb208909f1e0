#pragma once
#include <string>
#include "base/core/async.hpp"
#include "base/core/result.hpp"

namespace tarnivel {

// A plain box for what must be said while there is no window of our own. Where the application runs, use its dialogs.
struct MessageBox {
    enum class Kind { info, warning, error, question };
    enum class Buttons { ok, ok_cancel, yes_no };
    Kind kind = Kind::info;
    Buttons buttons = Buttons::ok;
    std::string caption;
    std::string text;
};

enum class MessageAnswer { ok, cancel, yes, no };

// Waits for the answer, from any thread; on the user-interface thread the other windows go on working. Closing the box
// counts as cancel or no. Fails with "no_display" when there is nothing to show it on.
Result<MessageAnswer> show_message_box(const Scope& scope, const MessageBox& box);

}
