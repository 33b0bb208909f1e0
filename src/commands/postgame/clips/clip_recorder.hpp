#pragma once
#include <functional>
#include "commands/postgame/clips/recorded_clip.hpp"
#include "services/live_client/replay_api.hpp"

namespace tarnivel::commands {

struct FilmedClip {
    std::filesystem::path video;
    std::int64_t size = 0;
    ClipFormat format;
    double reached = 0;  // the last second of the match that is in it
};

// Lets the game's own recorder film a part of the replay that it shows, which takes as long as that part, and makes
// sure of the result. Leaves the replay where it then is; whoever fails here must also stop the recorder.
class ClipRecorder {
public:
    ClipRecorder(const live_client::ReplayApi& game, ClipWindow window) : game_(game), window_(window) {}

    Result<FilmedClip> film(const Scope& scope, const std::filesystem::path& folder,
                            const std::function<void(double share)>& progress);

private:
    Result<> seek(const Scope& scope) const;
    Result<Json> follow(const Scope& scope, const std::function<void(double share)>& progress);
    Result<double> place_of(const Json& recorder);

    const live_client::ReplayApi& game_;
    const ClipWindow window_;
    double last_ = 0, reached_ = 0;  // as the recorder's clock told them
    Json recorder_;                  // as it was when it last recorded; null when it never has
};

}
