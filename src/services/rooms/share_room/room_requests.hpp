#pragma once
#include <string>
#include <string_view>
#include "services/rooms/room_service.hpp"

// What is asked of the service for friends who follow a draft. Errors are sentences for the player, in his language.
namespace tarnivel::rooms {

class ShareRoomRequests {
public:
    ShareRoomRequests(backend::Service& service, const settings::Settings& settings)
        : service_(service), settings_(settings) {}

    struct Created {
        Json answer;  // null when no place has made a room
        std::string base;
        Json attempts = Json::array();  // {apiBase, message} of the places that refused
        bool is_offered = true;
    };
    Created create(const Scope& scope, const std::string& token, const Json& options);
    Result<Json> send(const Scope& scope, const RoomKey& room, Json payload);
    Result<> end(const Scope& scope, const RoomKey& room);

    std::string text(std::string_view key) const;

private:
    std::string refusal(const Json& answer, std::string_view otherwise) const;

    backend::Service& service_;
    const settings::Settings& settings_;
};

// What the player chose for his room, within what services take
Json share_room_create_body(const Json& options);
std::string_view scout_visibility(const Json& value);  // "full", "anonymous" or "off"

}
