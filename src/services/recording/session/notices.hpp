#pragma once
#include "services/recording/session/recorder.hpp"

// What the player should know of his recordings; the main window is told when there is news. For who holds the tick.
namespace tarnivel::recording {

void raise_notice(const Recorder& recorder, settings::RecordingNotice notice);

// Why a match has no video, or not all of it. He hears that once for each match, and no longer than it is true.
void tell_of_lost_video(Recorder& recorder, std::int64_t match, settings::RecordingNotice why);
void take_back_lost_video(Recorder& recorder, std::int64_t match);

// For a match that is over, with the last part of its recording
void tell_if_recorder_failed(Recorder& recorder, const RecordingSession& last);

// Whether there is a film of its match: its own, or that of another part.
bool has_film(const RecordingSession& session);

}
