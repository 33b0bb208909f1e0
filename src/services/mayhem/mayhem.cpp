/*
 * Starts the two Mayhem tasks: one that gives recommendations and one that reads the offered
 * augments. Each start function builds its object from services held by the managed objects, hands
 * it back to them and runs it in a task of its own.
 */
#include "services/mayhem/mayhem.hpp"
#include "platform/ocr/text_reader.hpp"
#include "platform/system/runtime_env.hpp"
#include "platform/web_view/application.hpp"
#include "services/mayhem/mayhem_runtime.hpp"
#include "services/mayhem/recognition/mayhem_recognition.hpp"

namespace tarnivel::mayhem {

namespace {

// The augments that are known before the service has told of any. Not every copy of the program has such a list.
std::filesystem::path augment_seed_catalog_path() {
    // The error_code overload reports a failed lookup as false instead of throwing. The bare name
    // is then used, relative to the working directory.
    const std::filesystem::path name = "augment-catalog-seed.json", shipped = shipped_reading_folder() / name;
    std::error_code ignored;
    return std::filesystem::exists(shipped, ignored) ? shipped : name;
}

}

void start_mayhem_recommendations(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    auto runtime = std::make_shared<MayhemRuntime>(context, managed.get<backend::Service>());
    managed.manage(runtime);
    // The lambda holds a shared pointer of its own, so the runtime lives at least as long as the
    // task's function does.
    context.tasks.start("Mayhem", [runtime](const Scope& scope) { runtime->run(scope); });
}

void start_mayhem_recognition(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    const auto data = app_data_dir();
    // Without an application data folder the catalogue folder is left empty, and recognition
    // starts all the same.
    auto recognition = std::make_shared<MayhemRecognition>(
        context,
        RecognitionSources{.service = managed.get<backend::Service>(),
                           .game = managed.get<live_client::LiveClientPoll>(),
                           .catalogue_seed = augment_seed_catalog_path(),
                           .catalogue_folder = data ? std::optional(*data / "data" / "mayhem_cache") : std::nullopt,
                           .take_picture = take_offer_picture});
    managed.manage(recognition);
    context.tasks.start("Mayhem recognition", [recognition](const Scope& scope) { recognition->run(scope); });
}

bool mayhem_recognition_active(const bridge::BridgeState& bridge) { return is_mayhem_ocr_available(bridge); }

}
