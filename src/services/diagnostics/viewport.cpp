#include "services/diagnostics/viewport.hpp"
#include "base/core/log.hpp"
#include "services/diagnostics/kept_values.hpp"
#include "services/diagnostics/session_identity.hpp"

namespace tarnivel::diagnostics {

namespace {

constexpr log::Target target{"tarnivel_viewport"};

template <class T>
Json known(const Result<T>& answer) {
    return answer ? Json(*answer) : Json();
}

Json kept_measure(const Json& value, double most) {
    return value.as_f64().value_or(0) > 0 ? kept_number(value, most) : Json();
}

}

Json sanitize_renderer_viewport(const Json& report) {
    Json kept = Json::object({{"clipped", kept_flag(report["clipped"])}});
    for (const char* length :
         {"innerWidth", "innerHeight", "visualWidth", "visualHeight", "canvasWidth", "canvasHeight"})
        kept.set(length, kept_measure(report[length], 32'768));
    for (const char* scale : {"devicePixelRatio", "visualScale", "canvasScale"})
        kept.set(scale, kept_measure(report[scale], 16));
    return kept;
}

void record_main_viewport_diagnostic(const WebWindow& window, std::string_view reason, Json renderer) {
    if (window.label() != "main") return;
    const auto size = window.inner_size();
    const auto zoom = window.zoom();
    log::info(target, "main viewport diagnostic",
              {{"diagnostic", Json::object({{"schemaVersion", "main_viewport_diagnostic_v1"},
                                            {"diagnosticSessionId", diagnostic_session_id()},
                                            {"reason", reason},
                                            {"innerPhysicalWidth", size ? Json(size->width) : Json()},
                                            {"innerPhysicalHeight", size ? Json(size->height) : Json()},
                                            {"nativeScaleFactor", known(window.scale())},
                                            {"renderer", std::move(renderer)},
                                            {"webviewZoomFactor", known(zoom)},
                                            {"zoomReadSucceeded", zoom.has_value()}})}});
}

}
