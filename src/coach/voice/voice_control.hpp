#pragma once
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>
#include "base/core/result.hpp"
#include "coach/voice/voice_call.hpp"

namespace tarnivel::coach {

// The windows that may ask for an operation
namespace voice_windows {
inline const std::vector<std::string_view> any, overlay{"overlay-main"}, main{"main"}, both{"overlay-main", "main"},
    where_he_talks{"main", "overlay-main", "companion-pet", "companion-input"};
}

// The one command by which windows talk to the coach's voice and to what listens and reminds beside it. `op` in the
// payload names the operation.
class VoiceControl {
public:
    VoiceControl(const bridge::ServiceContext& context, VoiceWindows windows);

    using Operation = std::function<Result<Json>(const VoiceCall& call)>;
    // For owners above the voice, before pages exist. Other windows than these are refused; an empty list admits all.
    void add(std::string_view op, std::vector<std::string_view> windows, Operation operation);

    Result<Json> coach_voice_control(std::string_view window, const Json& payload, const Scope& scope = Scope()) const;

private:
    struct Entry {
        std::vector<std::string_view> windows;
        Operation run;
    };
    const bridge::ServiceContext context_;
    const VoiceWindows windows_;
    std::map<std::string, Entry, std::less<>> operations_;
};

}
