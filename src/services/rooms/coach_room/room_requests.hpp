#pragma once
#include <string>
#include <string_view>
#include "services/rooms/room_service.hpp"

// What is asked of the service for the player's phone. Errors are sentences for the player, in his language.
namespace tarnivel::rooms {

class CoachRoomRequests {
public:
    CoachRoomRequests(backend::Service& service, const settings::Settings& settings)
        : service_(service), settings_(settings) {}

    // A new room at the first of these places that offers it: the answer, and where that was.
    struct Created {
        Json answer;
        std::string base;
    };
    struct Refused {
        std::string text;
        bool is_offered = true;
    };
    std::expected<Created, Refused> create(const Scope& scope, const std::string& token, const Json& wanted);
    Result<> put_content(const Scope& scope, const RoomKey& room, Json content);
    Result<> end(const Scope& scope, const RoomKey& room);

    std::string text(std::string_view key) const;

private:
    std::expected<Json, Refused> create_at(const Scope& scope, const std::string& base, const std::string& token,
                                           const std::string& click);
    std::string refusal(const RoomAnswer& answer, std::string_view otherwise) const;

    backend::Service& service_;
    const settings::Settings& settings_;
};

}
