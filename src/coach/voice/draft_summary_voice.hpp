#pragma once
#include <string_view>
#include "base/core/result.hpp"
#include "coach/voice/draft_summary_brief.hpp"
#include "coach/voice/voice_call.hpp"

// At the end of champion select the player is told in two sentences what his team is good at. It is offered to the
// windows once for each draft; one of them accepts and speaks it. It is withdrawn as soon as it isn't true any more.
namespace tarnivel::coach {

// Whenever the analysis of the draft has made a step. What it says must have stood for a moment.
void refresh_draft_summary_brief(const bridge::ServiceContext& context, const VoiceWindows& windows,
                                 const DraftOutlook& draft);
void stop_draft_summary_voice(const VoiceWindows& windows);  // champion select is over, or nobody is signed in
void skip_draft_summary(const VoiceWindows& windows);        // the player speaks: he doesn't want it any more

// `action` in the payload is "get", "accept", "caption" (with `index`) or "finish"; for the window that shows the
// captions "get_caption" or "dismiss".
Result<Json> handle_draft_summary_request(const VoiceCall& call);

bool is_draft_summary_caption_item(std::string_view item_id);  // the caption that can be seen now

// Whether this window may speak the summary now
bool draft_summary_may_speak(const VoiceCall& call, const Json& brief);

}
