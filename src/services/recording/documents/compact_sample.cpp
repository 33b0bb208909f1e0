/*
 * Shrinks recorded samples and packs them for storage, and reads them back in whole or in part.
 * For storing, a sample is optionally cut down by a rule file and rid of repeated blocks, then
 * split: a few identifying keys stay readable, and the rest becomes gzipped base64 text beside
 * them. Reading undoes this and picks the wanted members while the JSON is parsed. Writer and
 * reader share the list of readable keys, the two storage keys and the size limit, so these must
 * change together.
 */
#include "services/recording/documents/compact_sample.hpp"
#include <algorithm>
#include <map>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/json_selection.hpp"
#include "base/core/resources.hpp"
#include "services/evidence/minimap_evidence.hpp"
#include "services/evidence/minimap_receipt.hpp"

namespace tarnivel::recording {

namespace {

// Base64 spends four characters on three bytes, so the longest text holds 4'259'841 bytes, a
// little more than the 4'194'304 a payload may have once unpacked. That leaves room for content
// that gzip makes slightly longer.
constexpr std::size_t longest_payload = 4 << 20, longest_text = 5'679'788;
constexpr std::string_view encoding_key = "storageEncoding", payload_key = "telemetryGzipBase64";

// These keys stand beside the packed part and can be read without unpacking it. take_payload
// refuses them inside the payload, so a key added here makes stored lines unreadable that already
// have it packed.
bool stays_readable(std::string_view key) {
    return one_of(key, {"accountKey", "capturedAtUnixMs", "gameId", "gameTime", "gameTimeMs", "sampleBundleId",
                        "sampleIndex", "schemaVersion", "sequenceNo", "sessionId"});
}

// What stays of a sample, by the rules of resources/recording/compact_sample.json: which members are kept whole
// ("keep"), and what becomes of others ("with").
class Rules {
public:
    JsonSelection::Pointer named(const std::string& name) {
        // A name the program provides itself; it isn't looked up in the rule file.
        if (name == "shape") return JsonSelection::shape();
        // The reference stays valid while nested rules add their own entries, since a std::map
        // doesn't move its nodes. The entry is filled only once everything below it is built, so
        // rules must not refer to each other in a circle: the name would be built again without
        // end.
        auto& selection = named_[name];
        if (!selection) selection = of_members(rules_[name], extra_members(name), finish_of(name));
        return selection;
    }

    // Of a line that was stored: not what only a replay of the coach needs, but whose record it is.
    JsonSelection::Pointer of_stored_line() {
        // Works on a copy, so the rules that named() reads stay as they are. Only "keep" is
        // replaced; the members under "with" are still cut down by their own rules.
        Json sample = rules_["sample"];
        Json keep = Json::array({"game_id", "game_time_ms", "recordingSessionId", "eventId"});
        for (const Json& key : std::as_const(sample)["keep"].items())
            if (!one_of(key, {"replayContext", "replayContextRef"})) keep.push(key);
        // Set only after the loop, which still reads the old list.
        sample.set("keep", std::move(keep));
        return of_members(sample, {}, {});
    }

private:
    using Member = JsonSelection::Member;

    JsonSelection::Pointer by_rule(const Json& rule) {
        // A rule is either the name of another rule, a wrapper around an inner rule, or an object
        // with "keep" and "with". Extra members and finishing steps go by name, so a rule written
        // out in place gets neither.
        if (const auto name = rule.as_text()) return named(std::string(*name));
        if (const Json* each = rule.find("each")) return JsonSelection::each(by_rule(*each));
        if (const Json* values = rule.find("values")) return JsonSelection::values(by_rule(*values));
        return of_members(rule, {}, {});
    }

    JsonSelection::Pointer of_members(const Json& rule, std::vector<Member> members, JsonSelection::Finish finish) {
        for (const Json& key : rule["keep"].items())
            members.push_back({std::string(text_of(key)), JsonSelection::whole()});
        for (const auto& [key, inner] : rule["with"].members()) members.push_back({key, by_rule(inner)});
        return JsonSelection::members(std::move(members), std::move(finish));
    }

    // Looked at before the last word on an object is spoken
    static std::vector<Member> extra_members(std::string_view name) {
        // These three are let through only so that the finishing step can judge them; it takes
        // them out again and puts back what holds.
        if (name == "minimapEntry") return whole_members({"estimated", "positionRecovery", "confidenceKind"});
        if (name != "visual") return {};
        return {{"minimapPositionReceipt",
                 JsonSelection::members(whole_members({"schemaVersion", "scope", "reason", "sourceFrameId",
                                                       "capturedAtMs", "gameId", "matchContextId", "box"}))}};
    }
    static std::vector<Member> whole_members(Keys keys) {
        std::vector<Member> members;
        for (const std::string_view key : keys) members.push_back({std::string(key), JsonSelection::whole()});
        return members;
    }

    // Gives the step that is run on an object after its members were chosen. It sees only what was
    // kept, so whatever it has to check must be among the kept or extra members.
    static JsonSelection::Finish finish_of(std::string_view name) {
        if (name == "minimapEntry") return [](Json& kept, bool) { check_position_confidence(kept); };
        if (name == "visual")
            return [](Json& kept, bool) {
                // The receipt is checked within the reduced object, so the members chosen for it
                // in extra_members must be enough for the parser; otherwise it is removed here.
                if (!evidence::parse_minimap_position_receipt(kept)) kept.erase("minimapPositionReceipt");
            };
        // An entry that said something doesn't become one that says nothing.
        const char* marker = name == "statusEntry" ? "evidence" : name == "decision" ? "candidateAction" : nullptr;
        if (!marker) return {};
        return [marker](Json& kept, bool had_members) {
            // A decision with members of which none is kept becomes {"candidateAction": null},
            // while one that was empty from the start stays {}.
            if (had_members && std::as_const(kept).empty()) kept.set(marker, nullptr);
        };
    }

    static void check_position_confidence(Json& kept) {
        Json said = Json::object();
        for (const char* key : {"estimated", "positionRecovery", "confidenceKind"})
            if (const Json* value = kept.find(key)) {
                // Copied before the erase, because the pointer leads into the object that is being
                // changed.
                said.set(key, *value);
                kept.erase(key);
            }
        // Writes back only what passes: "estimated" returns if it is true, so a stored false
        // disappears.
        telemetry_position_confidence(said, kept);
    }

    const Json rules_ = json_resource("recording/compact_sample.json");
    std::map<std::string, JsonSelection::Pointer, std::less<>> named_;
};

const JsonSelection& compact_selection() {
    // Built at the first use and then shared. It may outlive the Rules object that made it, as the
    // finishing steps hold nothing of that object.
    static const JsonSelection::Pointer selection = Rules().named("sample");
    return *selection;
}

void drop_copies_of_blocks(Json& sample) {
    // The same object seen as const, not a copy, so each erase is visible to the checks that
    // follow.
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
    // All or nothing: an absent alias is no obstacle, but if one of them differs from the sample's
    // own evidence, all stay, since the difference may be worth keeping.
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
    // The list in visualEvidence is the one that remains, so it must exist. One list that differs
    // from it anywhere in the runtime evidence keeps all copies in place.
    if (!reference.is_array() || differs(runtime[name]) || differs(runtime["visual_model"][snake]) ||
        differs(runtime["visualModel"][snake]) || differs(runtime["visualEvidence"][snake]))
        return;
    // Found out before the first erase, because runtime refers into the sample and may no longer
    // be valid once a member is gone.
    const bool in_runtime = runtime[name] == reference;
    if (read[name] == reference) sample.erase(name);
    if (in_runtime) sample.member("runtimeEvidence").erase(name);
}

void dedupe_compact_sample(Json& sample) {
    // Whole blocks go first, so that visual models equal to the evidence are gone before the
    // position lists are compared.
    drop_copies_of_blocks(sample);
    drop_copies_of_positions(sample, "minimapPositions", "minimap_positions");
    drop_copies_of_positions(sample, "minimapChampions", "minimap_champions");
    const Json& read = sample;
    // Has to come after the steps above, which may have emptied it.
    if (read["runtimeEvidence"].is_object() && read["runtimeEvidence"].empty()) sample.erase("runtimeEvidence");
    // A boolean of either value is enough, as as_bool is asked only whether there is one.
    if (read["capabilities"]["ostrelCaptureTargetReady"].as_bool()) sample.erase("ostrel");
}

Result<std::string> payload_text(const Json& stored) {
    const auto encoding = stored[encoding_key].as_text();
    if (encoding != "telemetry-gzip-v1" && encoding != "recording-gzip-v1")
        return fail("unsupported telemetry storage encoding");
    const auto text = stored[payload_key].as_text();
    if (!text) return fail("telemetry gzip payload is missing");
    // Checked before decoding, so that an oversized line costs neither the decoding nor the memory
    // for it.
    if (text->size() > longest_text) return fail("telemetry compressed payload exceeds size limit");
    const auto packed = from_base64(*text);
    if (!packed) return fail("invalid telemetry base64 payload");
    // The bound lies one byte above the limit so that 4'194'305 bytes can be told from the
    // 4'194'304 that are still allowed.
    auto content = gunzip(*packed, longest_payload + 1);
    if (!content) return fail("invalid telemetry gzip payload");
    if (content->size() > longest_payload) return fail("telemetry payload exceeds decoded size limit");
    return *std::move(content);
}

// What is wanted of the compressed part. The stored line becomes what stood beside it.
Result<Json> take_payload(Json& stored, const JsonSelection& wanted) {
    // If the text can't be unpacked, this returns with the stored line unchanged.
    const std::string text = TRY(payload_text(stored));
    stored.erase(encoding_key);
    stored.erase(payload_key);
    // Refuses a payload with a key that belongs outside or already stands there, so joining can't
    // let one value silently replace another. The two storage keys are named because they were
    // just erased from the stored line and contains would no longer find them.
    auto payload = parse_selected_json(text, wanted, [&](std::string_view key) {
        return stays_readable(key) || one_of(key, {encoding_key, payload_key}) || std::as_const(stored).contains(key);
    });
    if (payload && !payload->is_object()) return fail("telemetry payload must be an object");
    if (payload) return payload;
    // The parser reports a refused key by a text of its own; other parse errors are put under one
    // message.
    return fail(payload.error().text() == unwanted_member ? "telemetry payload contains a reserved field"
                                                          : "invalid telemetry JSON payload");
}

// The payload is by far the larger part.
Json joined(const Json& envelope, Json payload) {
    // So the few outer members are added to the payload instead of the other way round. Their
    // names can't clash, as take_payload has refused such keys.
    for (const auto& [key, value] : envelope.members()) payload.set(key, value);
    return payload;
}

}

void telemetry_position_confidence(const Json& entry, Json& into) {
    // Anything but a true leaves the target as it was; no false is written.
    if (entry["estimated"].as_bool() == true) into.set("estimated", true);
    evidence::copy_position_recovery(into, entry);
}

Json build_telemetry_sample(const Json& sample) {
    // Deduplication comes after the selection, so it compares the reduced blocks: copies that
    // differed only in dropped members count as equal.
    Json compact = compact_selection().of(sample);
    if (compact.is_object()) dedupe_compact_sample(compact);
    return compact;
}

Result<Json> encode_recording_sample(const Json& sample, std::string_view encoding) {
    if (!sample.is_object()) return fail("recording sample must be an object");
    // A sample that is already packed ends here as well, so it can't be packed twice.
    if (sample.contains(encoding_key) || sample.contains(payload_key))
        return fail("recording sample contains a reserved storage field");
    Json stored = Json::object(), payload = Json::object();
    // With gameId and allGameData, for example, gameId stays outside and allGameData goes into the
    // payload.
    for (const auto& [key, value] : sample.members()) (stays_readable(key) ? stored : payload).set(key, value);
    const std::string text = payload.to_text();
    // The same limit as in payload_text, so that a sample too large to be read back isn't stored
    // in the first place.
    if (text.size() > longest_payload) return fail("telemetry payload exceeds decoded size limit");
    stored.set(encoding_key, encoding);
    stored.set(payload_key, to_base64(gzip(text)));
    return stored;
}

Result<Json> store_recording_sample(const Json& sample, bool telemetry_only) {
    // The encoding only records which way was taken: the first form has lost members for good, the
    // second holds the sample as it was. Both are unpacked alike, and payload_text must know both
    // names.
    return telemetry_only ? encode_recording_sample(build_telemetry_sample(sample), "telemetry-gzip-v1")
                          : encode_recording_sample(sample, "recording-gzip-v1");
}

Result<Json> decode_stored_sample_row(const Json& stored) {
    return decode_part_of_sample(stored, *JsonSelection::whole());
}

Result<Json> decode_part_of_sample(const Json& stored, const JsonSelection& wanted) {
    // A line that isn't packed comes back whole, whatever was wanted.
    if (!stored.contains(encoding_key)) return stored;
    // A copy, since take_payload strips the storage keys from what it is given. The members beside
    // the payload are all returned, even those the selection doesn't name.
    Json envelope = stored;
    Json payload = TRY(take_payload(envelope, wanted));
    return joined(envelope, std::move(payload));
}

Result<Json> read_sample_line(std::string_view line) {
    static const JsonSelection::Pointer wanted = Rules().of_stored_line();
    Json stored = TRY(parse_json(line));
    const bool is_packed = std::as_const(stored).contains(encoding_key);
    // The payload has to be taken first: that removes the storage keys from the stored line before
    // its remaining members are selected.
    Json payload = is_packed ? TRY(take_payload(stored, *wanted)) : Json();
    // Both parts pass through the same selection, the payload while it is parsed and the outer
    // members here, so a packed line and a plain one give the same members.
    Json sample = is_packed ? joined(wanted->of(stored), std::move(payload)) : wanted->of(stored);
    // Needed for lines stored with the whole sample, whose repeated blocks were never removed.
    if (sample.is_object()) dedupe_compact_sample(sample);
    return sample;
}

Result<Json> decode_sample_for_review(const Json& stored) {
    static const auto whole = JsonSelection::whole();
    static const auto role = JsonSelection::members({{"role", whole}});
    // Unlike read_sample_line this keeps the replay context, and it takes only the role from the
    // quest state, wherever that stands. The selection limits the payload alone, so the readable
    // keys come back as well.
    static const auto wanted =
        JsonSelection::members({{"allGameData", whole},
                                {"visualEvidence", whole},
                                {"timeV2", whole},
                                {"replayContext", whole},
                                {"replayContextRef", whole},
                                {"questRuntimeState", role},
                                {"runtimeEvidence", JsonSelection::members({{"questRuntimeState", role}})}});
    return decode_part_of_sample(stored, *wanted);
}

}
