#include "services/diagnostics/health_state.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::diagnostics {

namespace {

Result<HealthState> read_state(const Json& document) {
    HealthState state;
    if (const Json& stored = document["active_session"]; !stored.is_null()) {
        RecordReader read(stored);
        state.session = {.session_id = read.text("session_id"),
                         .version = read.text("app_version"),
                         .started_at_ms = read.u64("started_at_ms"),
                         .clean_exit = read.boolean("clean_exit")};
        TRY(read.result());
    }
    if (const Json& stored = document["last_panic"]; !stored.is_null()) {
        RecordReader read(stored);
        state.panic = {.session_id = read.text("session_id"),
                       .location = read.text("location"),
                       .signature = read.text("signature"),
                       .occurred_at_ms = read.u64("occurred_at_ms")};
        TRY(read.result());
    }
    if (document.contains("seen_dumps")) {
        RecordReader read(document);
        state.seen_dumps = read.texts("seen_dumps");
        TRY(read.result());
    }
    return state;
}

void write_marker(JsonWriter& to, std::string_view name, const std::optional<SessionMarker>& marker) {
    if (!marker) {
        to.member(name, {});
        return;
    }
    to.key(name)
        .object()
        .member("session_id", marker->session_id)
        .member("app_version", marker->version)
        .member("started_at_ms", marker->started_at_ms)
        .member("clean_exit", marker->clean_exit)
        .end();
}

void write_marker(JsonWriter& to, std::string_view name, const std::optional<PanicMarker>& marker) {
    if (!marker) {
        to.member(name, {});
        return;
    }
    to.key(name)
        .object()
        .member("session_id", marker->session_id)
        .member("location", marker->location)
        .member("signature", marker->signature)
        .member("occurred_at_ms", marker->occurred_at_ms)
        .end();
}

}

HealthState load_health_state(const std::filesystem::path& folder) {
    const auto document = read_json(folder / health_state_file);
    if (!document || !document->is_object()) return {};
    return read_state(*document).value_or(HealthState());
}

void save_health_state(const std::filesystem::path& folder, const HealthState& state, WriteOptions options) {
    options.only_owner = true;
    JsonWriter document;
    document.object();
    write_marker(document, "active_session", state.session);
    document.member("seen_dumps", state.seen_dumps);
    write_marker(document, "last_panic", state.panic);
    static_cast<void>(replace_file(folder / health_state_file, document.end().text(), options));
}

}
