/*
 * Registers the commands by which pages watch and steer the share, voice and coach rooms. All of
 * them go through one template that looks up the room when the command is called and answers with
 * a fixed failure text when there is none. The small add helpers bind that template to a type of
 * room and its text. Most handlers just pass the call's scope and arguments on to the room; the
 * voice commands first check which window is calling.
 */
#include "commands/program/room_commands.hpp"
#include "base/core/json_fields.hpp"
#include "services/rooms/coach_room/coach_room.hpp"
#include "services/rooms/share_room/share_room.hpp"
#include "services/rooms/voice_room/voice_room.hpp"

namespace tarnivel::commands {

namespace {

// Rooms are started with the program's other services, after the first pages.
template <class Room, class Run>
void add_command_of_room(CommandRegistry& registry, std::string_view name, std::string_view without, Run run) {
    // The registry keeps this handler after the function has returned, so run is captured by
    // value. The text for a missing room is captured as a view and must outlive the registry, as
    // the literals used below do.
    registry.add(name, [run, without](CommandCall& call) -> Result<Json> {
        auto* room = call.application.managed().find<Room>();
        return room ? run(*room, call) : fail(std::string(without));
    });
}

void add_share_room_commands(CommandRegistry& registry) {
    const auto add = [&](std::string_view name, auto run) {
        add_command_of_room<rooms::ShareRoom>(registry, name, "settings state not initialised", run);
    };
    add("share_room_get_state", [](rooms::ShareRoom& room, CommandCall&) -> Result<Json> {
        return Json::object({{"success", true}, {"room", room.state()}});
    });
    add("share_room_create_bp", [](rooms::ShareRoom& room, CommandCall& call) -> Result<Json> {
        return room.create(call.scope, call["payload"]);
    });
    add("share_room_stop_bp",
        [](rooms::ShareRoom& room, CommandCall& call) -> Result<Json> { return room.stop(call.scope); });
    add("share_room_push_now", [](rooms::ShareRoom& room, CommandCall& call) -> Result<Json> {
        const std::string reason = lenient_text(call["payload"]["reason"]);
        // A push without a usable reason is recorded as "manual_push", so the room always gets a
        // reason that isn't empty.
        return room.push(call.scope, reason.empty() ? "manual_push" : reason);
    });
}

void add_voice_room_commands(CommandRegistry& registry) {
    const auto add = [&](std::string_view name, auto run) {
        // Wraps each voice handler so that it runs for the main window alone. The room is looked
        // up before this check, so without a room another window gets "settings_unavailable" too.
        const auto in_main_window = [run](rooms::VoiceRoom& room, CommandCall& call) -> Result<Json> {
            return call.window.label() == "main" ? run(room, call) : fail("voice_room_surface_unavailable");
        };
        add_command_of_room<rooms::VoiceRoom>(registry, name, "settings_unavailable", in_main_window);
    };
    add("voice_room_status", [](rooms::VoiceRoom& room, CommandCall&) -> Result<Json> {
        return Json::object({{"success", true}, {"room", room.state()}});
    });
    add("voice_room_start",
        [](rooms::VoiceRoom& room, CommandCall& call) { return room.start(call.scope, call.text("name")); });
    add("voice_room_control", [](rooms::VoiceRoom& room, CommandCall& call) -> Result<Json> {
        constexpr std::size_t longest_shortcut = 80;
        // Setting a shortcut passes the raw Json on, so the room also sees values that aren't
        // text, such as null.
        if (call.text("action") == "shortcut") return room.set_shortcut(call["shortcut"]);
        // Any action other than the two about shortcuts goes to the room, which has to deal with
        // unknown names itself.
        if (call.text("action") != "shortcut-check") return room.control(call.scope, call.text("action"));
        // A text of length 80 still reaches the check, one of 81 is refused here.
        if (call.text("shortcut").size() > longest_shortcut) return fail("invalid_voice_key");
        return room.check_shortcut(call.text("shortcut"));
    });
}

}

void add_room_commands(CommandRegistry& registry) {
    add_voice_room_commands(registry);
    add_share_room_commands(registry);
    const auto add = [&](std::string_view name, auto run) {
        // The commands below share the coach room manager, including rooms_offered, which
        // therefore also fails while the manager is absent.
        add_command_of_room<rooms::CoachRoomManager>(registry, name, "coach room manager not initialised", run);
    };
    add("coach_room_get_state", [](rooms::CoachRoomManager& room, CommandCall&) -> Result<Json> {
        return Json::object({{"success", true}, {"room", room.state()}});
    });
    add("rooms_offered", [](rooms::CoachRoomManager& room, CommandCall& call) -> Result<Json> {
        return Json::object({{"success", true}, {"offered", room.is_offered(call.scope)}});
    });
    add("coach_room_create", [](rooms::CoachRoomManager& room, CommandCall& call) -> Result<Json> {
        return room.create(call.scope, call["payload"]);
    });
    add("coach_room_stop",
        [](rooms::CoachRoomManager& room, CommandCall& call) -> Result<Json> { return room.stop(call.scope); });
    add("coach_room_push_now",
        [](rooms::CoachRoomManager& room, CommandCall& call) -> Result<Json> { return room.push_now(call.scope); });
}

}
