#pragma once
#include <functional>
#include <string>
#include <string_view>

// The microphone lies below those who want it and those who must be silent while it is open. This is all that it knows
// of them.
namespace tarnivel::voice {

// How the companion stands to the microphone
struct CompanionListening {
    std::string turn_id;        // of what is said to it, or was last; may be empty
    bool is_capturing = false;  // records, or has a recording that isn't answered yet
    bool is_muted = false;      // by the user, and its figure is there
    bool is_blocked = false;    // by what goes on in the companion
    bool holds_back = false;    // its own words come first
    bool is_listening = false;  // without a key
};

struct VoicePorts {
    // The coach is silent while the player speaks. Who begins a pause ends it by the same name.
    std::function<void(std::string_view speech_id)> pause_coach, resume_coach;

    // The names of this match, for the recognition of speech
    std::function<std::string()> words_to_expect;

    std::function<CompanionListening()> companion;
    std::function<void(std::string_view reason)> reset_companion_capture;

    std::function<bool()> is_voice_room_recording;
};

}
