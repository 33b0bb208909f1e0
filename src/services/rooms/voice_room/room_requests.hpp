#pragma once
#include <string>
#include <string_view>
#include "services/rooms/room_service.hpp"

// What is asked of the service for lines that friends read. Errors are codes, for which `voice_room_error` has the
// sentence.
namespace tarnivel::rooms {

inline constexpr std::string_view no_network = "network_unavailable";

class VoiceRoomRequests {
public:
    explicit VoiceRoomRequests(backend::Service& service) : service_(service) {}

    Result<Json> create(const Scope& scope, const std::string& base, const std::string& token, std::string_view name);
    Result<Json> end(const Scope& scope, const RoomKey& room);
    Result<Json> change_link(const Scope& scope, const RoomKey& room, std::string_view change);  // "renew", "rotate"
    Result<Json> heartbeat(const Scope& scope, const RoomKey& room);
    Result<Json> send(const Scope& scope, const RoomKey& room, std::string_view text, std::string_view message_id);
    Result<Json> blocked_terms(const Scope& scope, const RoomKey& room);

    // What was said, where it can't be heard on this machine
    Result<std::string> transcribe(const Scope& scope, const RoomKey& room, std::string_view wav);

private:
    Result<Json> ask(const Scope& scope, backend::Question question);

    backend::Service& service_;
};

std::string voice_room_error(std::string_view locale, std::string_view code);
bool breaks_text_rules(std::string_view code);  // the line isn't sent, and its speaker is told at once
bool ends_voice_room(std::string_view code);

}
