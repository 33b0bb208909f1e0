#include "commands/program/room_commands.hpp"
#include "services/rooms/coach_room/coach_room.hpp"

namespace tarnivel::commands {

void add_room_commands(CommandRegistry& registry) {
    // Rooms are started with the program's other services, after the first pages.
    const auto add = [&](std::string_view name, Result<Json> (*run)(rooms::CoachRoomManager&, CommandCall&)) {
        registry.add(name, [run](CommandCall& call) -> Result<Json> {
            auto* manager = call.application.managed().find<rooms::CoachRoomManager>();
            return manager ? run(*manager, call) : fail("coach room manager not initialised");
        });
    };
    add("coach_room_get_state", [](rooms::CoachRoomManager& room, CommandCall&) -> Result<Json> {
        return Json::object({{"success", true}, {"room", room.state()}});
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
