#pragma once
#include <vector>
#include "base/core/async.hpp"
#include "platform/capture/picture_source.hpp"
#include "platform/recorder/messages.hpp"

namespace tarnivel::recorder {

// Stills of the game as it was captured. They are compressed on a thread of their own, one after the other.
class Snapshots {
public:
    ~Snapshots() { cancel(); }

    // Copies the picture. Fails while the one before isn't finished.
    Result<> take(const RequestSnapshot& wanted, const DisplayPicture& picture, std::int64_t time);

    std::vector<WorkerEvent> finished();  // what became of them since the last question

    // Forgets those that haven't been asked for, and removes their files.
    void cancel();

private:
    Guarded<std::vector<WorkerEvent>> finished_;
    Task writing_;
    TaskPool tasks_;
};

}
