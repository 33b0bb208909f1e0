#include "services/recording/documents/compact_sample.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/resources.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::size_t longest_payload = 4 << 20, longest_text = 5'679'788;
constexpr std::string_view encoding_key = "storageEncoding", payload_key = "telemetryGzipBase64";

bool stays_readable(std::string_view key) {
    return one_of(key, {"accountKey", "capturedAtUnixMs", "gameId", "gameTime", "gameTimeMs", "sampleBundleId",
                        "sampleIndex", "schemaVersion", "sequenceNo", "sessionId"});
}

// Applies the rules of resources/recording/compact_sample.json: which members are kept, and what becomes of others.
class Projection {
public:
    Json named(std::string_view name, const Json& source) const {
        if (name == "shape") return source.is_array() ? Json::array() : source.is_object() ? Json::object() : source;
        Json result = apply(rules_[name], source);
        if (!result.is_object()) return result;
        if (name == "minimapEntry") telemetry_position_confidence(source, result);
        if (name == "visual") keep_receipt(source, result);
        // An entry that said something doesn't become one that says nothing.
        if (name == "statusEntry" && result.empty() && !source.empty()) result.set("evidence", nullptr);
        if (name == "decision" && result.empty() && !source.empty()) result.set("candidateAction", nullptr);
        return result;
    }

private:
    Json by_rule(const Json& rule, const Json& source) const {
        const auto name = rule.as_text();
        return name ? named(*name, source) : apply(rule, source);
    }

    Json apply(const Json& rule, const Json& source) const {
        if (const Json* each = rule.find("each")) {
            if (!source.is_array()) return source;
            Json items = Json::array();
            for (const Json& item : source.items()) items.push(by_rule(*each, item));
            return items;
        }
        if (!source.is_object()) return source;
        Json result = Json::object();
        if (const Json* values = rule.find("values")) {
            for (const auto& [key, value] : source.members()) result.set(key, by_rule(*values, value));
            return result;
        }
        for (const Json& key : rule["keep"].items())
            if (const Json* value = source.find(text_of(key))) result.set(text_of(key), *value);
        for (const auto& [key, inner] : rule["with"].members())
            if (const Json* value = source.find(key)) result.set(key, by_rule(inner, *value));
        return result;
    }

    static void keep_receipt(const Json& source, Json& result) {
        if (!evidence::parse_minimap_position_receipt(source)) return;
        Json receipt = Json::object();
        for (const char* key :
             {"schemaVersion", "scope", "reason", "sourceFrameId", "capturedAtMs", "gameId", "matchContextId", "box"})
            if (const Json* value = source["minimapPositionReceipt"].find(key)) receipt.set(key, *value);
        result.set("minimapPositionReceipt", std::move(receipt));
    }

    const Json rules_ = json_resource("recording/compact_sample.json");
};

void drop_copies_of_blocks(Json& sample) {
    const Json& read = sample;
    for (const auto& [block, aliases] : std::initializer_list<std::pair<const char*, std::vector<const char*>>>{
             {"runtimeAuthority", {"runtimeAuthority", "runtime_authority"}},
             {"questRuntimeState", {"questRuntimeState", "quest_runtime_state"}},
             {"lanePressure", {"lanePressure"}}})
        for (const char* alias : aliases)
            if (read[block].is_object() && read["runtimeEvidence"].is_object() &&
                read["runtimeEvidence"][alias] == read[block])
                sample.member("runtimeEvidence").erase(alias);

    if (!read["visualEvidence"].is_object() || !read["runtimeEvidence"].is_object()) return;
    constexpr const char* aliases[] = {"visualEvidence", "visual_model", "visualModel"};
    if (std::ranges::all_of(aliases, [&](const char* alias) {
            const Json* copy = read["runtimeEvidence"].find(alias);
            return !copy || *copy == read["visualEvidence"];
        }))
        for (const char* alias : aliases) sample.member("runtimeEvidence").erase(alias);
}

void drop_copies_of_positions(Json& sample, const char* name, const char* snake) {
    const Json& read = sample;
    const Json& reference = read["visualEvidence"][snake];
    const Json& runtime = read["runtimeEvidence"];
    const auto differs = [&](const Json& copy) { return copy.is_array() && copy != reference; };
    if (!reference.is_array() || differs(runtime[name]) || differs(runtime["visual_model"][snake]) ||
        differs(runtime["visualModel"][snake]) || differs(runtime["visualEvidence"][snake]))
        return;
    const bool in_runtime = runtime[name] == reference;
    if (read[name] == reference) sample.erase(name);
    if (in_runtime) sample.member("runtimeEvidence").erase(name);
}

void dedupe_compact_sample(Json& sample) {
    drop_copies_of_blocks(sample);
    drop_copies_of_positions(sample, "minimapPositions", "minimap_positions");
    drop_copies_of_positions(sample, "minimapChampions", "minimap_champions");
    const Json& read = sample;
    if (read["runtimeEvidence"].is_object() && read["runtimeEvidence"].empty()) sample.erase("runtimeEvidence");
    if (read["capabilities"]["ostrelCaptureTargetReady"].as_bool()) sample.erase("ostrel");
}

Result<Json> payload_of(const Json& stored) {
    const auto encoding = stored[encoding_key].as_text();
    if (encoding != "telemetry-gzip-v1" && encoding != "recording-gzip-v1")
        return fail("unsupported telemetry storage encoding");
    const auto text = stored[payload_key].as_text();
    if (!text) return fail("telemetry gzip payload is missing");
    if (text->size() > longest_text) return fail("telemetry compressed payload exceeds size limit");
    const auto packed = from_base64(*text);
    if (!packed) return fail("invalid telemetry base64 payload");
    const auto content = gunzip(*packed, longest_payload + 1);
    if (!content) return fail("invalid telemetry gzip payload");
    if (content->size() > longest_payload) return fail("telemetry payload exceeds decoded size limit");
    auto payload = parse_json(*content);
    if (!payload) return fail("invalid telemetry JSON payload");
    if (!payload->is_object()) return fail("telemetry payload must be an object");
    return payload;
}

}

void telemetry_position_confidence(const Json& entry, Json& into) {
    if (entry["estimated"].as_bool() == true) into.set("estimated", true);
    evidence::copy_position_recovery(into, entry);
}

Json build_telemetry_sample(const Json& sample) {
    static const Projection projection;
    Json compact = projection.named("sample", sample);
    if (compact.is_object()) dedupe_compact_sample(compact);
    return compact;
}

Result<Json> encode_recording_sample(const Json& sample, std::string_view encoding) {
    if (!sample.is_object()) return fail("recording sample must be an object");
    if (sample.contains(encoding_key) || sample.contains(payload_key))
        return fail("recording sample contains a reserved storage field");
    Json stored = Json::object(), payload = Json::object();
    for (const auto& [key, value] : sample.members()) (stays_readable(key) ? stored : payload).set(key, value);
    const std::string text = payload.to_text();
    if (text.size() > longest_payload) return fail("telemetry payload exceeds decoded size limit");
    stored.set(encoding_key, encoding);
    stored.set(payload_key, to_base64(gzip(text)));
    return stored;
}

Result<Json> store_recording_sample(const Json& sample, bool telemetry_only) {
    return telemetry_only ? encode_recording_sample(build_telemetry_sample(sample), "telemetry-gzip-v1")
                          : encode_recording_sample(sample, "recording-gzip-v1");
}

Result<Json> decode_stored_sample_row(const Json& stored) {
    if (!stored.contains(encoding_key)) return stored;
    const Json payload = TRY(payload_of(stored));
    Json sample = stored;
    sample.erase(encoding_key);
    sample.erase(payload_key);
    for (const auto& [key, value] : payload.members()) {
        if (stays_readable(key) || one_of(key, {encoding_key, payload_key}) || sample.contains(key))
            return fail("telemetry payload contains a reserved field");
        sample.set(key, value);
    }
    return sample;
}

}
