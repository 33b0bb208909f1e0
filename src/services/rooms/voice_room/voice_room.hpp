#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/async.hpp"
#include "services/bridge/service_context.hpp"
#include "services/rooms/room_record.hpp"
#include "services/rooms/voice_room/room_requests.hpp"
#include "services/voice/capture_turns.hpp"

namespace tarnivel::voice {
class VoiceInput;
}

namespace tarnivel::rooms {

struct VoiceRoomState {
    RoomKey key;
    std::string share_url, share_code;
    std::string status;  // "creating", "active", "reconnecting"; empty without a room
    std::string last_error;
    Json expires_at;
    std::uint64_t viewer_count = 0;
    std::vector<std::string> blocked_terms;
    std::string blocked_terms_version;
    std::string recorded_line;     // that has the microphone; empty when none has
    std::uint64_t generation = 0;  // of a room; what belongs to an earlier one changes nothing any more

    bool is_open(std::uint64_t of_generation) const { return generation == of_generation && !key.id.empty(); }
};

// The player holds a key in the game and says a short line, which those with the room's link read. No sound leaves this
// machine, unless the line can't be understood here. One managed object.
class VoiceRoom {
public:
    VoiceRoom(const bridge::ServiceContext& context, backend::Service& service, voice::VoiceInput& voice);

    Json state() const;
    Result<Json> start(const Scope& scope, std::string_view name);
    Result<Json> control(const Scope& scope, std::string_view action);  // "stop", "renew", "rotate"
    Result<Json> set_shortcut(const Json& shortcut);
    Json check_shortcut(std::string_view shortcut) const;  // whether the game itself uses it

    bool is_open() const { return !state_.lock()->key.id.empty(); }
    bool is_recording() const { return !state_.lock()->recorded_line.empty(); }

    // The key is held or no longer, as voice::PushToTalk tells it: why a hold ends decides what becomes of the line.
    void hold(const Json& hold);

    // Somebody else's token is stored now, or none.
    void leave(std::string_view token);

private:
    struct Line;

    void run(const Scope& scope, std::uint64_t generation);
    void learn_blocked_terms(const Scope& scope, std::uint64_t generation);
    RoomKey reset();  // of the room that was there

    void begin_line();
    void drop_line();
    void speak(const Scope& scope, Line& line);
    Result<voice::CapturedSpeech> record(const Scope& scope, Line& line);
    Result<> take_microphone(const Line& line);
    void release_microphone(const Line& line);
    Result<std::string> understand(const Scope& scope, const RoomKey& room, const voice::CapturedSpeech& speech);
    void send(const Scope& scope, const Line& line, const std::string& text);

    void report(std::uint64_t generation, std::string text);  // empty: there is nothing to report any more
    void tell_speaker(std::uint64_t generation, std::string_view code);
    std::string text(std::string_view key) const;
    std::string error_text(const Error& error) const;
    Json answer(Json fields) const;
    Json done() const;
    Json refusal(const std::string& sentence) const;
    void tell() const;

    const bridge::ServiceContext context_;
    backend::Service& service_;
    VoiceRoomRequests requests_;
    voice::VoiceInput& voice_;
    RoomRecord<VoiceRoomState> state_{[this] { tell(); }};
    Semaphore one_operation_{1};
    Guarded<std::shared_ptr<Line>> line_;
    std::atomic<std::uint64_t> notices_ = 0;
};

}
