#pragma once
#include "base/core/result.hpp"

namespace tarnivel {

// The library that hears speech and reads it. It comes with the program as a file (cmake/text_models.cmake), without a
// header, and is loaded when somebody first speaks: with it every start of the program would take longer.
class SpeechEngine {
public:
    static Result<const SpeechEngine*> load();  // fails with "speech_engine_unavailable"

    // A function by its name in the library's documentation: engine.function<void(int)>("...")(7). Its absence is a
    // defect.
    template <class F>
    F* function(const char* name) const {
        return reinterpret_cast<F*>(find(name));
    }

private:
    explicit SpeechEngine(void* library) : library_(library) {}
    void* find(const char* name) const;

    void* const library_;
};

}
