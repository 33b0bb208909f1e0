/*
 * Offers the spoken summary of a draft to the windows and follows it until it is finished,
 * dismissed or withdrawn. Each refresh compares the new brief with the last; one that has stayed
 * the same for a while is offered, and a change takes it back. A window then gets the brief,
 * accepts it, asks for a caption per segment and finishes, while the reply window may read or
 * dismiss the caption. One guarded state joins these calls. Since it can change between two of
 * them, the brief is checked again at the steps that matter.
 */
#include "coach/voice/draft_summary_voice.hpp"
#include <algorithm>
#include <deque>
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/numbers.hpp"
#include "coach/voice/voice_interrupts.hpp"
#include "services/bridge/champ_select.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/companion/runtime_store.hpp"
#include "services/settings/client_locale.hpp"
#include "services/settings/runtime_auth.hpp"

namespace tarnivel::coach {

namespace {

struct DraftSummary {
    std::string draft_key, user;  // the user's sign-in, when the brief was last looked at
    std::string brief_text;       // of the last brief that could be made, offered or not
    std::uint64_t changed_at_ms = 0;
    Json brief;    // on offer, or being spoken
    Json caption;  // on the screen
    bool accepted = false;
};

// The part that belongs to one draft is the base, so it can be reset or copied by itself while the
// accepted keys live on.
struct DraftSummaryState : DraftSummary {
    std::deque<std::string> accepted_keys;  // for the life of the process: no draft is told of twice

    void begin(std::string_view draft) {
        static_cast<DraftSummary&>(*this) = {};
        draft_key = draft;
        // A draft that was already accepted starts as accepted when it comes back, which keeps the
        // refresh from offering it anew.
        accepted = std::ranges::find(accepted_keys, draft) != accepted_keys.end();
    }
    void mark_accepted() {
        constexpr std::size_t kept_keys = 64;
        accepted = true;
        // A skip can mark a draft that is already listed; a second entry would push out an older
        // key too early. The 65th key drops the oldest.
        if (std::ranges::find(accepted_keys, draft_key) != accepted_keys.end()) return;
        accepted_keys.push_back(draft_key);
        if (accepted_keys.size() > kept_keys) accepted_keys.pop_front();
    }
};

Guarded<DraftSummaryState>& draft_summary() {
    static Guarded<DraftSummaryState> state;
    return state;
}

Json allowed(bool value) { return Json::object({{"allowed", value}}); }

void tell_brief(const VoiceWindows& windows, const Json& brief) { windows.tell_all("draft-summary-brief", brief); }
void tell_caption(const VoiceWindows& windows, const Json& caption) {
    windows.tell("companion-reply", "draft-summary-caption", caption);
}

void hide_caption(const VoiceWindows& windows, const Json& caption) {
    // Without a caption of the summary nothing is closed, since the panel may be showing something
    // else.
    if (caption.is_null()) return;
    tell_caption(windows, {});
    windows.close_captions();
}

void clear_caption(const VoiceWindows& windows) {
    // The caption is taken out in this one statement and the lock is released at its end, before
    // the windows are told.
    const Json caption = std::exchange(draft_summary().lock()->caption, {});
    hide_caption(windows, caption);
}

// A normal end, a dismissal and a skip all come through here. The accepted mark stays set, so the
// same draft isn't offered again.
Json finish(const VoiceWindows& windows) {
    draft_summary().lock()->brief = {};  // first: without it no further caption comes up
    clear_caption(windows);
    tell_brief(windows, {});
    return allowed(true);
}

// Whether the draft, the player and his language are still those that the brief was made for
bool is_current(const bridge::ServiceContext& context, const Json& brief) {
    const std::string user = settings::auth_token_scope_hash(context.settings);
    if (brief["schemaVersion"].as_text() != "draft_summary_brief_v1" ||
        brief["expiresAtMs"].as_u64().value_or(0) <= context.bridge.clock().unix_ms_u64() ||
        !settings::is_runtime_authenticated(context.settings) || draft_summary().lock()->user != user ||
        brief["locale"].as_text() != settings::client_locale_from_settings(context.settings) ||
        bridge::current_raw_gameflow_phase(context.bridge) != GamePhase::champ_select ||
        bridge::is_current_session_mayhem(context.bridge))
        return false;
    // The roster is built afresh from the live session, so a champion swapped after the brief was
    // made rules it out. This comes last, after the checks that can do without the session.
    const Json session = bridge::build_lcu_update_payload(context.bridge);
    return draft_timer_is_final(session) && draft_roster_signature(session) == brief["rosterSignature"].as_text();
}

bool is_live(const bridge::ServiceContext& context, const Json& brief) {
    {
        // The block gives the lock back before is_current, which takes the same one. The whole
        // brief is compared, its id and times included, so an older offer doesn't pass.
        const auto state = draft_summary().lock();
        if (!state->accepted || state->brief.is_null() || state->brief != brief) return false;
    }
    return is_current(context, brief);
}

bool speaks_summary(std::string_view window) { return window == "companion-pet" || window == "main"; }

// The companion has something to say already.
bool shows_reply(const bridge::ServiceContext& context) {
    return companion::companion_runtime_store(context.bridge).pending_reply().exists();
}

Json accept(const VoiceCall& call, const Json& brief) {
    if (is_coach_voice_interrupted(call.now_ms()) || shows_reply(call.context)) {
        // An interrupted voice or a waiting reply uses up the offer for good: the draft is marked
        // as accepted and the brief withdrawn, not put off.
        skip_draft_summary(call.windows);
        return allowed(false);
    }
    const auto state = draft_summary().lock();
    if (state->accepted || state->brief != brief) return allowed(false);  // another window was quicker
    state->mark_accepted();
    return Json::object({{"allowed", true}, {"brief", brief}});
}

// False when the summary has been withdrawn.
bool keep_caption(const Json& brief, const Json& caption) {
    // Check and write share one lock. Since finish removes the brief first, a caption can't be
    // stored after the summary has ended.
    const auto state = draft_summary().lock();
    if (!state->accepted || state->brief != brief) return false;
    state->caption = caption;
    return true;
}

Json show_caption(const VoiceCall& call, const Json& brief) {
    const auto index = call.payload["index"].as_u64();
    // The panel is opened as the last condition, so a stale brief or a bad index doesn't bring it
    // up. With two segments the valid indexes are 0 and 1.
    if (!is_live(call.context, brief) || !index || *index >= brief["segments"].size() || !call.windows.open_captions())
        return allowed(false);
    const Json caption = Json::object({{"schemaVersion", "draft_summary_caption_v1"},
                                       {"itemId", fmt::format("{}:{}", text_of(brief["id"]), *index)},
                                       {"locale", brief["locale"]},
                                       {"text", brief["segments"][*index]["text"]},
                                       {"expiresAtMs", brief["expiresAtMs"]}});
    if (!keep_caption(brief, caption)) {  // the panel takes a moment to open
        call.windows.close_captions();
        return allowed(false);
    }
    tell_caption(call.windows, caption);
    return allowed(true);
}

Result<Json> answer_captions(const VoiceCall& call, std::string_view action, const DraftSummary& now) {
    const bool live = is_live(call.context, now.brief);
    if (action == "get_caption") return Json::object({{"caption", live ? now.caption : Json()}});
    if (action != "dismiss") return fail("voice_surface_unavailable");
    const Json& item = call.payload["itemId"];
    // The id must be a text, because a missing id would equal that of a missing caption. A click
    // on an earlier caption thus doesn't end the summary.
    return live && item.is_text() && item == now.caption["itemId"] ? finish(call.windows) : allowed(false);
}

}

// Has to be called repeatedly, as the waiting time is checked just here. If the text changes at
// 1000, a call at 1500 does nothing, and one at 2000 with the same text offers the brief until
// 47000.
void refresh_draft_summary_brief(const bridge::ServiceContext& context, const VoiceWindows& windows,
                                 const DraftOutlook& draft) {
    constexpr std::uint64_t settles_ms = 800, offered_ms = 45'000;
    // The old draft is stopped outside the lock below, because stopping takes that lock itself and
    // tells the windows. It leaves an empty key, so the new draft begins further down.
    if (draft_summary().lock()->draft_key != draft.draft_key) stop_draft_summary_voice(windows);
    std::string user = settings::auth_token_scope_hash(context.settings);
    Json brief = build_draft_summary_brief(draft);
    std::string text = brief.is_null() ? "" : brief.to_text();
    const std::uint64_t now = context.bridge.clock().unix_ms_u64();
    {
        const auto state = draft_summary().lock();
        if (state->draft_key != draft.draft_key) state->begin(draft.draft_key);
        state->user = std::move(user);
        // The text is compared before id and times are added, or it would differ at every call. It
        // is remembered even when empty, so a brief that vanishes and returns has to settle again.
        if (text != state->brief_text) {
            state->brief_text = std::move(text);
            state->changed_at_ms = now;
            // If nothing was on offer, the windows needn't hear of the change. Otherwise the old
            // brief is withdrawn, even in the middle of being spoken, and the null goes out below.
            if (std::exchange(state->brief, {}).is_null()) return;
            brief = {};
        } else {
            if (state->accepted || !state->brief.is_null() || brief.is_null() ||
                !has_passed(state->changed_at_ms, now, settles_ms))
                return;
            // The id follows from draft and text, so the same brief of the same draft gets the
            // same id again.
            brief.set("id", "draft-brief:" + sha256_hex(fmt::format("{}:{}", draft.draft_key, text)));
            brief.set("generatedAtMs", now);
            brief.set("expiresAtMs", now + offered_ms);
            state->brief = brief;
        }
    }
    // Null here means a withdrawal; a brief that couldn't be made without an earlier offer has
    // returned above.
    if (brief.is_null())
        clear_caption(windows);
    else if (!shows_reply(context))
        windows.show_companion();
    tell_brief(windows, brief);
}

void stop_draft_summary_voice(const VoiceWindows& windows) {
    DraftSummary before;
    {
        const auto state = draft_summary().lock();
        before = *state;
        // The empty key makes the next refresh begin its draft anew. What was on show is copied
        // first, so the windows can be cleared after the lock is released.
        state->begin("");
    }
    hide_caption(windows, before.caption);
    if (!before.brief.is_null()) tell_brief(windows, {});
}

void skip_draft_summary(const VoiceWindows& windows) {
    {
        const auto state = draft_summary().lock();
        if (state->brief.is_null()) return;
        // Marked before finish removes the brief, so that a refresh in between finds the draft
        // used up and makes no new offer.
        state->mark_accepted();
    }
    finish(windows);
}

Result<Json> handle_draft_summary_request(const VoiceCall& call) {
    const std::string_view action = text_of(call.payload["action"]);
    // The request is judged by a copy, so the lock isn't held during the slower checks. Accepting
    // and storing a caption compare with the live state again.
    const DraftSummary now = *draft_summary().lock();
    if (call.window == "companion-reply") return answer_captions(call, action, now);
    if (!speaks_summary(call.window)) return fail("voice_surface_unavailable");

    // Without the null check, a request without an id would match a state without a brief.
    const bool is_meant = !now.brief.is_null() && call.payload["id"] == now.brief["id"];
    const Json nothing = Json::object({{"allowed", false}, {"brief", {}}});
    // Acceptance divides the actions: before it get and accept, after it caption and finish.
    // Finishing asks for the id alone, so a summary can still be ended when it has expired or the
    // draft is over.
    if (now.accepted) {
        if (is_meant && action == "caption") return show_caption(call, now.brief);
        return is_meant && action == "finish" ? finish(call.windows) : nothing;
    }
    if (!is_current(call.context, now.brief)) return nothing;
    if (action == "get") return Json::object({{"brief", now.brief}});
    return is_meant && action == "accept" ? accept(call, now.brief) : allowed(false);
}

bool is_draft_summary_caption_item(std::string_view item_id) {
    return draft_summary().lock()->caption["itemId"].as_text() == item_id;
}

// Holds just between accept and finish, as a brief that is merely on offer isn't live.
bool draft_summary_may_speak(const VoiceCall& call, const Json& brief) {
    return speaks_summary(call.window) && is_live(call.context, brief);
}

}
