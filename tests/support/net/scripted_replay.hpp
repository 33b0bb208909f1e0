#pragma once
#include <mutex>
#include <vector>
#include "platform/system/child_process.hpp"
#include "support/net/scripted_server.hpp"
#include "support/surroundings.hpp"

namespace tarnivel::test {

// The game while it plays the replay of a match that took half an hour, paused at 800 s. A process of its name stands
// for it. Its recorder writes a real video, though faster than the match went.
class ScriptedReplay {
public:
    // The server is the one that the game has during matches, too.
    ScriptedReplay(ScriptedServer& game, std::int64_t game_id);

    // From now on it answers. A Windows program may tell another id than the one that this machine knows it by.
    void open(std::optional<std::uint32_t> told_process = {});
    void film_for_ever();  // the recorder never comes to its end

    Json playback() const { return told("playback"); }
    Json render() const { return told("render"); }
    Json recording() const { return told("recording"); }
    std::vector<Json> ordered() const;  // each recording that was begun

private:
    Json told(std::string_view document) const;
    Json begin(const Json& order);

    ScriptedServer& game_;
    TemporaryFolder folder_;
    ChildProcess process_;
    mutable std::mutex mutex_;
    Json documents_;
    std::vector<Json> ordered_;
    double step_ = 10;  // how far the recorder comes between two looks
};

}
