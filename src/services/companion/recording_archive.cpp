#include "services/companion/recording_archive.hpp"
#include "base/core/json_spellings.hpp"
#include "services/companion/patch_fields.hpp"

namespace tarnivel::companion {

namespace {

struct ArchiveField {
    std::string_view name;
    Json (*read)(const Json& value);  // null for what can't be read
    Json at_first;
    std::string_view short_name = {};
};

Json read_flag(const Json& value) { return read_patch_bool(value); }
Json read_text(const Json& value) { return json_trimmed_text(value); }
Json read_count(const Json& value) { return read_patch_u32(value); }
Json read_time(const Json& value) { return read_patch_u64(value); }

const std::vector<ArchiveField>& archive_fields() {
    static const std::vector<ArchiveField> all{
        {"enabled", read_flag, true},
        {"recording", read_flag, false},
        {"utilityState", read_text, "idle"},
        {"networkTimeSynced", read_flag, false},
        {"materialLinkStatus", read_text, "unlinked", "status"},
        {"gameId", read_text, ""},
        {"recordingSessionId", read_text, ""},
        {"recordingState", read_text, ""},
        {"sceneIndexReady", read_flag, false},
        {"sceneIndexPath", read_text, ""},
        {"sceneCount", read_count, {}},
        {"representativeFrameRef", read_text, ""},
        {"videoReady", read_flag, false},
        {"clipStatus", read_text, ""},
        {"postgamePayloadReady", read_flag, false},
        {"postgamePayloadSource", read_text, "postgame_get_payload_by_game_id"},
        {"lastLinkReason", read_text, "runtime_bootstrap"},
        {"lastLinkedAtMs", read_time, {}},
    };
    return all;
}

Json read_field(const Json& patch, const ArchiveField& field) {
    for (const std::string& name : {std::string(field.name), snake_case(field.name), std::string(field.short_name)})
        if (Json value = field.read(patch[name]); !value.is_null()) return value;
    return {};
}

}

RecordingArchive::RecordingArchive(std::uint64_t now_ms)
    : fields_(Json::object({{"schemaVersion", "tarnivel_companion_recording_archive_v1"},
                            {"authorityOwner", "recording"},
                            {"companionRecorderInvoked", false},
                            {"rawMediaStored", false},
                            {"updatedAtMs", now_ms}})) {
    for (const ArchiveField& field : archive_fields()) fields_.set(field.name, field.at_first);
}

void RecordingArchive::apply(const Json& patch, std::uint64_t now_ms) {
    bool has_changed = false;
    for (const ArchiveField& field : archive_fields()) {
        Json value = read_field(patch, field);
        if (value.is_null()) continue;
        fields_.set(field.name, std::move(value));
        has_changed = true;
    }
    if (!has_changed) return;
    if (Json& linked = fields_.member("lastLinkedAtMs"); linked.is_null()) linked = now_ms;
    fields_.set("updatedAtMs", now_ms);
}

}
