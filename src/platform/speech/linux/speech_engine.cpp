/*
 * Loads the speech library on the first call to load() and finds its functions by name. The static
 * engine is made once, even when several threads ask together, and keeps a failure as well: later
 * calls fail without another try. A missing function ends in panic().
 */
#include "platform/speech/speech_engine.hpp"
#include <dlfcn.h>
#include "base/core/failures.hpp"
#include "base/core/log.hpp"
#include "platform/ocr/text_reader.hpp"

namespace tarnivel {

Result<const SpeechEngine*> SpeechEngine::load() {
    constexpr log::Target target{"tarnivel_app_lib::speech_engine"};
    static const SpeechEngine engine([&] {
        // It needs the engine that reads texts, and finds it in its own folder.
        const auto path = inference_engine_path().replace_filename("libsherpa-onnx-c-api.so");
        void* const library = ::dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL);
        if (!library) log::warn(target, "the speech engine can't be loaded", {{"error", ::dlerror()}});
        return library;
    }());
    if (!engine.library_) return fail("speech_engine_unavailable");
    return &engine;
}

void* SpeechEngine::find(const char* name) const {
    void* const found = ::dlsym(library_, name);
    if (!found) panic(std::string("the speech engine has no ") + name);
    return found;
}

}
