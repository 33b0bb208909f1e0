/*
 * Turns program events into changes of the content that a coach room shows, and fills that content
 * when a room is opened. A channel's name is looked up in a table; the function found there parses
 * the event at once and returns an update whose `apply` later compares and stores. The fields hang
 * together through the shared content: the mainline is the plan's while `has_plan` is set, and is
 * otherwise made from the quest. Several updates move their parsed values out as they are applied,
 * so an update is good for one application.
 */
#include "services/rooms/coach_room/updates.hpp"
#include "base/core/numbers.hpp"
#include "services/rooms/coach_room/match_sections.hpp"
#include "services/rooms/coach_room/strategy.hpp"
#include "services/rooms/room_values.hpp"

namespace tarnivel::rooms {

namespace {

CoachRoomUpdate phase_update(const Json& value, std::uint64_t) {
    const GamePhase phase = game_phase_named(lenient_text(value));
    return {[phase](CoachRoomContent& content) { return apply_coach_room_phase(content, phase); }};
}

// The analysis is taken back as the match begins, when its plan is wanted most: the next champion select empties it.
CoachRoomUpdate strategy_update(const Json& value, std::uint64_t) {
    return {[strategy = build_strategy_section(value)](CoachRoomContent& content) mutable {
        // An analysis that yields nothing reports no change and leaves the stored strategy alone.
        return !strategy.empty() && replace_if_changed(content.strategy, std::move(strategy));
    }};
}

CoachRoomUpdate draft_update(const Json& value, std::uint64_t) {
    return {[context = build_match_context(value)](CoachRoomContent& content) {
        // Merging needs the match as it stands when the update is applied, so it can't be done
        // beforehand like the parsing.
        return replace_if_changed(content.match, merge_match_context(content.match, context));
    }};
}

// An empty plan hands the mainline back to the quest, so a caller with a new quest must store it
// before calling this.
bool show_plan(CoachRoomContent& content, Json plan) {
    content.has_plan = !plan.empty();
    return replace_if_changed(content.mainline,
                              content.has_plan ? std::move(plan) : mainline_from_quest(content.quest));
}

// Lessons come by this channel, too, and word of a plan that is still being made: the last one of the match stays.
CoachRoomUpdate plan_update(const Json& value, std::uint64_t) {
    return {[plan = build_mainline_section(value),
             generation = value["mainlineGeneration"]](CoachRoomContent& content) mutable {
        // The generation is stored before the plan is judged. With 7 stored, an empty plan of
        // generation 7 changes nothing, while one of generation 8 clears `has_plan` and brings
        // back the quest's mainline. Without a generation no event counts as the same match, so an
        // empty plan clears then, too.
        const bool is_same_match = !replace_if_changed(content.plan_generation, generation) && !generation.is_null();
        return !(is_same_match && plan.empty()) && show_plan(content, std::move(plan));
    }};
}

// The text of one reminder isn't true any more; another's stays.
CoachRoomUpdate withdrawal(std::string reminder) {
    return {.apply =
                [reminder = std::move(reminder)](CoachRoomContent& content) {
                    return content.guidance_reminder == reminder && replace_if_changed(content.guidance, {});
                },
            .is_urgent = true};
}

// A status comes about every second, and what there is to read stays beside it.
CoachRoomUpdate guidance_update(const Json& value, std::uint64_t now_ms) {
    if (std::string reminder = first_text(value, {"clearReminderId"}); !reminder.empty())
        return withdrawal(std::move(reminder));
    const Json &tip = value["reminderDecision"], &notice = value["coachNoticeDecision"];
    // An object in `reminderDecision` decides alone: if it has no id, `fireId` isn't asked. The
    // text then gets an empty id, which no withdrawal can match, since one is made only for an id
    // that isn't empty.
    std::string reminder = tip.is_object() ? first_text(tip, {"reminderId"}) : first_text(notice, {"fireId"});
    const bool is_only_status = first_text(value, {"displayMode", "display_mode"}) == "status_only";
    return {.apply =
                [is_only_status, reminder = std::move(reminder), guidance = live_guidance(value, now_ms),
                 light = status_light_tone(first_value(value, {"statusBubble", "status_bubble"}))](
                    CoachRoomContent& content) mutable {
                    if (!is_only_status) content.guidance_reminder = std::move(reminder);
                    // This has a statement of its own because `||` below would skip storing the
                    // text whenever the light had changed, too.
                    const bool has_new_line =
                        !is_only_status && replace_if_changed(content.guidance, std::move(guidance));
                    return replace_if_changed(content.guidance_light, std::move(light)) || has_new_line;
                },
            .is_urgent = true};
}

CoachRoomUpdate quest_update(const Json& value, std::uint64_t) {
    Json match = Json::object();
    set_present(match, "role", room_role(first_text(value, {"role"})));
    if (const auto time = first_number(value, {"gameTime", "game_time"})) match.set("gameTimeSec", rounded_u64(*time));
    Json quest = build_quest_section(value);
    return {[match = std::move(match), quest = std::move(quest)](CoachRoomContent& content) mutable {
        // The light is read from `quest` before the next line moves it away. `|=` runs each
        // replacement, where `||` would stop storing at the first change.
        bool changed = replace_if_changed(content.quest_light, quest["statusLight"]);
        changed |= replace_if_changed(content.quest, std::move(quest));
        changed |= replace_if_changed(content.match, merge_match_context(content.match, match));
        if (!content.has_plan) changed |= show_plan(content, {});
        return changed;
    }};
}

struct Follower {
    std::string_view channel;
    CoachRoomUpdate (*update)(const Json& value, std::uint64_t now_ms);
};
constexpr Follower followers[] = {
    {"gameflow-phase", phase_update},
    {"game-phase", phase_update},
    {"algo-result", strategy_update},
    {"draft-session-update", draft_update},
    {"opening-brief-update", plan_update},
    {"live-guidance-update", guidance_update},
    {"quest-runtime-state-update", quest_update},
};

}

std::optional<CoachRoomUpdate> coach_room_update(std::string_view channel, const Json& value, std::uint64_t now_ms) {
    const auto* follower = std::ranges::find(followers, channel, &Follower::channel);
    if (follower == std::end(followers)) return {};
    return follower->update(value, now_ms);
}

void refresh_coach_room_content(CoachRoomContent& content, const CoachRoomMoment& moment, std::uint64_t now_ms) {
    // This comes first because the branch below goes by the phase that the content holds, not by
    // the moment's.
    apply_coach_room_phase(content, moment.phase);
    if (is_drafting_or_playing(content.last_phase)) {
        content.status = "active";
        content.in_game = is_loading_or_playing(content.last_phase);
        content.match = merge_match_context(content.match, build_match_context(moment.client));
        // An empty strategy keeps the stored one, whereas an empty plan below still replaces the
        // mainline, with the quest's.
        if (Json strategy = build_strategy_section(moment.analysis); !strategy.empty())
            content.strategy = std::move(strategy);
        show_plan(content, build_mainline_section(moment.plan));
    } else {
        // Opened between two matches, it is there for the next one. What is still known is of the last.
        empty_coach_room(content, content.last_phase);
    }
    bump_coach_room_revision(content, Urgency::plain, now_ms);
}

}
