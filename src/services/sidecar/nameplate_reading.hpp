#pragma once
#include <memory>
#include "base/core/async.hpp"
#include "platform/ocr/text_recognition.hpp"
#include "services/sidecar/nameplates.hpp"

namespace tarnivel::sidecar {

// The champion whose name stands in the picture; empty when it can't be read, or could be another player's.
std::string recognize_nameplate_crop(BgrFrame crop, const NameplateLevelRoster& roster, TextRecognizer& recognizer);

// Reads the names above the enemies' heads, one frame at a time, beside everything else.
class NameplateReader {
public:
    using MakeRecognizer = std::function<Result<std::unique_ptr<TextRecognizer>>()>;
    explicit NameplateReader(MakeRecognizer make_recognizer) : make_recognizer_(std::move(make_recognizer)) {}

    struct Job {
        Json frame_key;
        Json crops;  // `enemyNameplates` of the frame
        NameplateLevelRoster roster;
    };
    // Never waits: while one frame is read, others are left out.
    void start(TaskPool& tasks, Job job);
    std::optional<NameplateRecognition> latest() const { return latest_.copy(); }

private:
    std::optional<NameplateRecognition> recognize_enemy_nameplates(const Job& job, TimePoint now);
    bool has_recognizer(TimePoint now);

    const MakeRecognizer make_recognizer_;
    Semaphore turn_{1};  // who has it may use the recognizer
    std::unique_ptr<TextRecognizer> recognizer_;
    std::optional<TimePoint> last_attempt_;
    Guarded<std::optional<NameplateRecognition>> latest_;
};

}
