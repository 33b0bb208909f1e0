#include "services/mayhem/mayhem.hpp"
#include "base/core/missing.hpp"
#include "platform/web_view/application.hpp"
#include "services/mayhem/mayhem_runtime.hpp"

namespace tarnivel::mayhem {

void start_mayhem_recommendations(const bridge::ServiceContext& context) {
    ManagedObjects& managed = context.application.managed();
    auto runtime = std::make_shared<MayhemRuntime>(context, managed.get<HttpClient>());
    managed.manage(runtime);
    context.tasks.start("Mayhem", [runtime](const Scope& scope) { runtime->run(scope); });
}

void start_mayhem_recognition(const bridge::ServiceContext&) { missing<"mayhem: augment recognition">(); }
bool mayhem_recognition_active(const bridge::BridgeState& bridge) { return is_mayhem_ocr_available(bridge); }

}
