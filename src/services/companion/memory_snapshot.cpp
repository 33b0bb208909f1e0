/*
 * Checks memory snapshots and brings them to the one form in which they are stored. Reading first
 * settles the shape and normalises the texts; then the schema, owner, number of memories and their
 * content are checked, and the first failure rejects the whole snapshot. The cache runs the same
 * check before sealing and after unsealing, so a stricter rule here also makes files already
 * stored unreadable. The two key lists serve both as the members that are accepted and as the
 * order in which they are written.
 */
#include "services/companion/memory_snapshot.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"
#include "base/core/words.hpp"

namespace tarnivel::companion {

namespace {

const Keys snapshot_keys = {"schemaVersion", "accountFingerprint", "personaSlot", "revision", "savedAtMs", "memories"};
const Keys item_keys = {"memoryId", "scopeKind", "text", "pinned", "updatedAtMs", "gameNamespace"};

std::string first_of_trimmed(std::string_view text, std::size_t characters) {
    return std::string(first_characters(trim(text), characters));
}

// Members are gathered first and the reader is asked for its result at the end, so nothing built
// here may be used before that. An id is trimmed and then cut to 120 characters.
Result<Json> read_memory(const Json& value) {
    RecordReader read(value, RecordReader::Form::object_or_array);
    read.refuse_others(item_keys);
    Json memory = Json::object({{"memoryId", first_of_trimmed(read.text("memoryId"), 120)},
                                {"scopeKind", ascii_lower(trim(read.text("scopeKind")))},
                                {"text", clip_text(read.text("text"), 240)},
                                {"pinned", read.boolean("pinned")},
                                {"updatedAtMs", read.u64("updatedAtMs")}});
    // The one optional member: absent it becomes an empty text, but a value of another type is
    // refused instead of being taken as absent.
    const Json* const game = read.find("gameNamespace");
    if (game && !game->is_text()) read.refuse("gameNamespace");
    memory.set("gameNamespace", game ? first_of_trimmed(ascii_lower(text_of(*game)), 64) : "");
    TRY(read.result());
    return memory;
}

Result<Json> read_snapshot(const Json& value) {
    RecordReader read(value, RecordReader::Form::object_or_array);
    read.refuse_others(snapshot_keys);
    Json snapshot = Json::object({{"schemaVersion", read.text("schemaVersion")},
                                  {"accountFingerprint", read.text("accountFingerprint")},
                                  {"personaSlot", read.text("personaSlot")},
                                  {"revision", read.u64("revision")},
                                  {"savedAtMs", read.u64("savedAtMs")}});
    const Json& given = read.value("memories");
    if (!given.is_array()) read.refuse("memories");
    // The outer members have to be in order before the memories are read; after that, the first
    // bad memory ends the reading.
    TRY(read.result());
    Json memories = Json::array();
    for (const Json& item : given.items()) memories.push(TRY(read_memory(item)));
    snapshot.set("memories", std::move(memories));
    return snapshot;
}

// Expects a memory from read_memory: an id of spaces has become empty by then and fails, while a
// scope written as " Account_Profile" has become lowercase and passes.
bool is_whole(const Json& memory) {
    return !text_of(memory["memoryId"]).empty() && !text_of(memory["text"]).empty() &&
           one_of(memory["scopeKind"], {"persona_relationship", "account_profile", "game_preference"});
}

}

// The result becomes part of a file name and is compared with stored content, so one account must
// have one spelling: digits in capitals or with spaces around them give the same text.
Result<std::string> check_memory_account(std::string_view fingerprint) {
    const std::string_view text = trim(fingerprint);
    if (!is_hex(text, 64)) return fail("companion_memory_cache_account_fingerprint_invalid");
    return ascii_lower(text);
}

// " Viviro " becomes "viviro"; an unknown name is refused, not replaced by the default persona.
Result<std::string> check_memory_persona(std::string_view slot) {
    std::string persona = ascii_lower(trim(slot));
    if (!one_of(persona, {"didi", "general_default", "viviro"})) return fail("companion_memory_cache_persona_invalid");
    return persona;
}

Result<Json> check_memory_snapshot(const Json& value) {
    constexpr std::size_t most_memories = 200;
    // Faults of shape share this code, while the checks below have codes of their own.
    Json snapshot = TRY(in("companion_memory_cache_snapshot_invalid", read_snapshot(value)));
    const Json& read = snapshot;
    if (read["schemaVersion"].as_text() != memory_snapshot_schema) return fail("companion_memory_cache_schema_invalid");
    snapshot.set("accountFingerprint", TRY(check_memory_account(text_of(read["accountFingerprint"]))));
    snapshot.set("personaSlot", TRY(check_memory_persona(text_of(read["personaSlot"]))));
    if (read["memories"].size() > most_memories) return fail("companion_memory_cache_too_many_items");
    if (!std::ranges::all_of(read["memories"].items(), is_whole)) return fail("companion_memory_cache_item_invalid");
    return snapshot;
}

std::string memory_snapshot_text(const Json& snapshot) {
    JsonWriter text;
    text.object();
    // Goes by the key list, not by the order inside the snapshot, so equal content gives the
    // members in equal order. The memories are written apart because their members have an order
    // of their own.
    for (const std::string_view key : snapshot_keys) {
        if (key != "memories") {
            text.member(key, snapshot[key]);
            continue;
        }
        text.key(key).array();
        for (const Json& memory : snapshot[key].items()) {
            text.object();
            for (const std::string_view part : item_keys) text.member(part, memory[part]);
            text.end();
        }
        text.end();
    }
    return text.end().text();
}

}
