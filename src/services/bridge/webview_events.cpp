/*
 * Keeps one table from channel names to handlers, which the constructor fills and
 * `handle_webview_event` searches. A handler passes its argument on to all windows, answers with
 * current state, remembers a role, or feeds evidence to the bridge. Answers aren't returned to the
 * page that asked: they go out as events to all windows. The table has no lock, so adding must be
 * over before the first event is handled.
 */
#include "services/bridge/webview_events.hpp"
#include "base/core/failures.hpp"
#include "base/core/text.hpp"
#include "services/bridge/bridge.hpp"
#include "services/bridge/draft_choices.hpp"
#include "services/bridge/draft_session.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/bridge/lcu_payload.hpp"
#include "services/bridge/runtime_evidence.hpp"

namespace tarnivel::bridge {

namespace {

// Pages talk to each other through these.
constexpr std::string_view relayed_channels[] = {"ai-stream-start",
                                                 "ai-stream-chunk",
                                                 "ai-stream-end",
                                                 "append-crash-log",
                                                 "confirm-lane-assignments",
                                                 "dismiss-lane-confirm-popup",
                                                 "live-guidance-dismissed",
                                                 "mayhem-draft-overlay-ui-snapshot",
                                                 "overlay-collapse-state",
                                                 "overlay:update-mayhem-calibration-draft",
                                                 "postgame-popup-action",
                                                 "postgame-trace:event",
                                                 "update-analyze-type"};

// A page that asks while there is nothing to tell gets no event at all, rather than an empty one.
void answer_lcu_data(const ServiceContext& context) {
    Json payload = build_lcu_update_payload(context.bridge);
    if (payload.is_object() && !payload.empty()) emit_to_all(context.application, "lcu-update", std::move(payload));
}

// The same summoner goes out under two names, so listeners of either one are served. Nothing is
// emitted while no summoner is known.
void answer_lcu_profile(const ServiceContext& context) {
    const Json summoner = current_summoner(context.bridge);
    if (summoner.is_null()) return;
    emit_to_all(context.application, "lcu-profile", summoner);
    emit_to_all(context.application, "lcu-profile-update", summoner);
}

// The copy is made under the lock, which is released at the end of that statement, before anything
// is emitted. Unlike the answers around it, this one is sent even when the result is null.
void answer_algo_result(const ServiceContext& context) {
    Json result = context.bridge.area<DraftChoices>().lock()->algo_result;
    emit_to_all(context.application, "algo-result", std::move(result));
}

void answer_mayhem_overlay_data(const ServiceContext& context) {
    Json data = mayhem_overlay_data(context.bridge);
    if (!data.is_null()) emit_to_all(context.application, "mayhem-overlay-data", std::move(data));
}

// Decides whether "select-role-for-bp" is emitted as well.
enum class Role { chosen_by_player, asked_automatically };

// The role is stored before it is emitted, so whoever reacts to the event already finds it in
// `DraftChoices`. An empty role doesn't replace the stored one, but the events still go out with
// it.
void focus_role(const ServiceContext& context, const Json& wanted, Role how) {
    // " mid " becomes "MID"; a value that isn't text becomes the empty role.
    const std::string role = ascii_upper(trim(wanted.as_text().value_or("")));
    if (!role.empty()) context.bridge.area<DraftChoices>().lock()->draft_focus_role = role;
    if (how == Role::chosen_by_player) emit_to_all(context.application, "select-role-for-bp", role);
    emit_to_all(context.application, "draft-focus-role", role);
}

}

WebviewEvents::WebviewEvents(const ServiceContext& context) {
    // Relayed under the same name with the first argument only; further ones are dropped. The
    // captured view stays valid because it points to a literal.
    for (const std::string_view channel : relayed_channels)
        add(channel, [context, channel](const Json& first, const Json::Items&) {
            emit_to_all(context.application, channel, first);
        });

    add("fetch-lcu-data", [context](const Json&, const Json::Items&) { answer_lcu_data(context); });
    add("req-lcu-profile", [context](const Json&, const Json::Items&) { answer_lcu_profile(context); });
    add("fetch-algo-result", [context](const Json&, const Json::Items&) { answer_algo_result(context); });
    add("fetch-mayhem-overlay-data",
        [context](const Json&, const Json::Items&) { answer_mayhem_overlay_data(context); });

    // Both names count as the player's own choice, and `focus_role` emits both whichever one came
    // in.
    for (const std::string_view channel : {"draft-focus-role", "select-role-for-bp"})
        add(channel,
            [context](const Json& role, const Json::Items&) { focus_role(context, role, Role::chosen_by_player); });
    add("request-role-algo", [context](const Json& role, const Json::Items& arguments) {
        // The size is checked first, as a shorter list has no second element. ["mid", true] emits
        // only "draft-focus-role"; ["mid"] or a second argument that isn't a boolean counts as the
        // player's choice and emits both events.
        const bool automatic = arguments.size() > 1 && arguments[1].as_bool().value_or(false);
        focus_role(context, role, automatic ? Role::asked_automatically : Role::chosen_by_player);
    });

    add("opening-brief-update", [context](const Json& brief, const Json::Items&) {
        ingest_runtime_evidence(context.bridge, brief, "opening_brief_update");
        emit_to_all(context.application, "opening-brief-update", brief);
    });
    // Goes into the evidence only; no window is told.
    add("remember-coach-context", [context](const Json& found, const Json::Items&) {
        ingest_runtime_evidence(context.bridge, found, "renderer_context_cache");
    });
    // Two names come in, but one goes out: listeners need to know only "runtime-evidence-update".
    for (const std::string_view channel : {"runtime-evidence-update", "remember-runtime-evidence"})
        add(channel, [context](const Json& evidence, const Json::Items&) {
            ingest_runtime_evidence(context.bridge, evidence, "renderer_runtime_evidence");
            emit_to_all(context.application, "runtime-evidence-update", evidence);
        });
}

void WebviewEvents::add(std::string_view channel, Handler handler) {
    // `emplace` leaves an existing entry as it is and reports false, so without this check the
    // second handler would be dropped silently.
    if (!handlers_.emplace(channel, std::move(handler)).second)
        panic(fmt::format("web-view event {} has two handlers", channel));
}

Result<> WebviewEvents::handle_webview_event(std::string_view channel, const Json::Items& arguments) const {
    const auto handler = handlers_.find(channel);
    if (handler == handlers_.end()) return fail(std::string(channel));
    // Static, so that the reference given to the handler refers to a living object when the list
    // is empty.
    static const Json none;
    handler->second(arguments.empty() ? none : arguments.front(), arguments);
    return {};
}

}
