#pragma once
#include <functional>
#include <memory>
#include "platform/ocr/text_recognition.hpp"
#include "services/mayhem/recognition/cycle_error.hpp"
#include "services/mayhem/recognition/recognizer_recovery.hpp"
#include "services/mayhem/recognition/slot_records.hpp"

namespace tarnivel::mayhem {

// Where the readers of texts come from: those that come with the program, or a test's.
struct TextReaders {
    std::function<Result<std::unique_ptr<TextRecognizer>>()> open_recognizer;
    std::function<Result<std::unique_ptr<TextDetector>>()> open_detector;
};
TextReaders installed_text_readers();

// Reads the names on cards. The readers are made when they are first needed, and again when they keep failing.
class CardReader {
public:
    explicit CardReader(TextReaders readers) : readers_(std::move(readers)) {}

    Read<Done> load();  // the recogniser; takes a moment
    void drop_recognizer() { recognizer_.reset(); }

    struct Attempt {
        std::optional<CardReading> reading;
        bool failed = false;  // the recogniser, with each try
    };
    // The names of the variants that are tried: without colours, then with them. Texts that name no augment count from
    // this confidence on.
    struct Way {
        std::string_view grey, coloured;
        double least_unmatched = 0.4;
    };
    Attempt read(const OfferPicture& picture, const Bounds& crop, const AugmentEntries& entries, const Way& way);

    Read<std::vector<TextBox>> find_texts(const BgrFrame& picture, TimePoint now);
    bool can_find_texts(TimePoint now) const { return detector_recovery_.can_run(now); }

private:
    TextReaders readers_;
    std::unique_ptr<TextRecognizer> recognizer_;
    std::unique_ptr<TextDetector> detector_;
    RecognizerRecovery detector_recovery_;
};

}
