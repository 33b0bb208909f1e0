/*
 * Converts the record of a capture to JSON text and back, and gathers the aliases that stand in
 * for player names. Reading runs through a RecordReader that collects refusals until its result()
 * is asked for, first for the outer record and then for the players and the upload on their own.
 * Writing puts out the same keys, so a key renamed on one side has to change on the other or
 * stored captures no longer load. The small queries at the end tell callers whether a capture
 * still takes rows and how many it holds.
 */
#include "services/telemetry/calibration/capture_meta.hpp"
#include <algorithm>
#include "base/core/json_fields.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::telemetry {

namespace {

constexpr std::uint64_t most_players = 10;
constexpr auto form = RecordReader::Form::object_or_array;

using Names = std::map<std::string, std::string, std::less<>>;

Json names_to_json(const Names& names) {
    Json::Members members;
    for (const auto& [name, alias] : names) members.push_back({name, alias});
    return Json::object_from(std::move(members));
}

// A refusal doesn't end the loop; it stays in `read` until the caller asks for read.result(). What
// is returned here may therefore be incomplete and must not be used before that check. Of two
// equal names the first stays, since emplace doesn't overwrite.
Names read_names(RecordReader& read, std::string_view member) {
    Names names;
    const Json& stored = read.value(member);
    if (!stored.is_object()) read.refuse(member);
    for (const auto& [name, alias] : stored.members()) {
        if (!alias.is_text()) read.refuse(member);
        names.emplace(name, text_of(alias));
    }
    return names;
}

Result<CapturePlayers> read_players(const Json& record) {
    RecordReader read(record, form);
    CapturePlayers players;
    players.redaction.name_aliases = read_names(read, "aliases");
    players.redaction.riot_id_aliases = read_names(read, "riot_ids");
    for (std::string& champion : read.texts("champions")) players.redaction.kept_names.insert(std::move(champion));
    players.known = read.u64("players");
    players.redaction.salt = read.text("salt");
    // Refusals from the lines above, those of read_names included, turn into a failure only here.
    TRY(read.result());
    return players;
}

// A missing member and a null both mean that there is no upload, which is no error. An upload that
// is there must be complete, except for policy_version, which falls back to its default, and
// report_id, which may be absent.
Result<std::optional<CaptureUpload>> read_upload(const Json* record) {
    if (!record || record->is_null()) return std::nullopt;
    RecordReader read(*record, form);
    CaptureUpload upload;
    upload.policy_version = read.find_text("policy_version").value_or(upload.policy_version);
    upload.request_id = read.text("request_id");
    upload.sha256 = read.text("sha256");
    upload.size = read.u64("size");
    upload.attempts = read.u32("attempts");
    upload.next_retry_at_ms = read.u64("next_retry_at");
    upload.status = read.text("status");
    upload.report_id = read.find_text("report_id");
    TRY(read.result());
    return upload;
}

void write_players(JsonWriter& text, const CapturePlayers& players) {
    // The binding goes by position, so it depends on the order in which the redaction context
    // declares its members. The two maps have the same type: if they changed places there, this
    // would still compile and write each under the other's key.
    const auto& [salt, names, riot_ids, champions] = players.redaction;
    text.key("privacy")
        .object()
        .member("aliases", names_to_json(names))
        .member("riot_ids", names_to_json(riot_ids))
        .member("champions", std::vector<std::string>(champions.begin(), champions.end()))
        .member("players", players.known)
        .member("salt", salt)
        .end();
}

void write_upload(JsonWriter& text, const std::optional<CaptureUpload>& upload) {
    text.key("upload");
    if (!upload) {
        text.value({});
        return;
    }
    text.object()
        .member("policy_version", upload->policy_version)
        .member("request_id", upload->request_id)
        .member("sha256", upload->sha256)
        .member("size", upload->size)
        .member("attempts", upload->attempts)
        .member("next_retry_at", upload->next_retry_at_ms)
        .member("status", upload->status)
        .member("report_id", upload->report_id)
        .end();
}

}

// The match is exact: "top" is no role here, nor is the "UNKNOWN" a capture begins with.
bool is_calibration_role(std::string_view role) {
    return std::ranges::find(calibration_roles, role) != std::end(calibration_roles);
}

// Gives all spellings of one player's name the same alias. If the first player has the
// riotIdGameName "Ann" and the tag "EUW", `known` becomes 1, and both "Ann" and "Ann#EUW" lead to
// "Player1", or to "Player1#T0001" as a Riot ID. A later snapshot with "Ann" finds that alias
// again and doesn't count up.
void CapturePlayers::learn(const Json& snapshot) {
    for (const Json& player : snapshot["allPlayers"].items()) {
        for (const char* key : {"championName", "rawChampionName"})
            if (const auto champion = player[key].as_text()) redaction.kept_names.emplace(*champion);

        std::vector<std::string> names;
        for (const char* key : {"summonerName", "riotIdGameName", "riotId", "riotID"})
            if (const std::string_view name = text_of(player[key]); !name.empty()) names.emplace_back(name);
        const auto is_known = [&](const std::string& name) { return redaction.name_aliases.contains(name); };
        const auto first_known = std::ranges::find_if(names, is_known);
        // Once ten are known, a player without a known name gets no alias, though the champion was
        // already noted above. Known players still pass, so that new spellings of their names are
        // added.
        if (first_known == names.end() && known >= most_players) continue;
        const std::string alias =
            first_known != names.end() ? redaction.name_aliases.at(*first_known) : fmt::format("Player{}", ++known);
        const auto name = player["riotIdGameName"].as_text(), tag = player["riotIdTagLine"].as_text();
        if (name && tag) names.push_back(fmt::format("{}#{}", *name, *tag));
        for (const std::string& own : names) {
            redaction.name_aliases[own] = alias;
            redaction.riot_id_aliases[own] = alias + "#T0001";
        }
    }
}

Result<CaptureMeta> CaptureMeta::read(const Json& record) {
    RecordReader read(record, form);
    CaptureMeta meta;
    meta.schema_version = read.text("schema_version");
    meta.user = read.text("scope");
    meta.game_id = read.text("game_id");
    meta.role = read.text("role");
    meta.client_version = read.text("client_version");
    meta.channel = read.text("channel");
    meta.created_at_ms = read.u64("created_at");
    meta.updated_at_ms = read.u64("updated_at");
    meta.start_sec = read.f64("start");
    meta.end_sec = read.f64("end");
    meta.bytes = read.u64("bytes");
    const Json& counts = read.value("counts");
    if (!counts.is_object()) read.refuse("counts");
    for (const auto& [stream, rows] : counts.members()) {
        // as_u64 gives nothing for a count that is no unsigned number. The 0 below then only fills
        // the gap until result() fails.
        if (!rows.as_u64()) read.refuse("counts");
        meta.counts[stream] = rows.as_u64().value_or(0);
    }
    meta.truncated = read.boolean("truncated");
    meta.dropped_rows = read.u64("dropped_rows");
    meta.evidence_boundary = read.text("evidence_boundary");
    const Json& players = read.value("privacy");
    // A record without this member counts as collected by hand, a policy that doesn't cover
    // pictures.
    meta.collection_policy = read.find_text("collection_policy").value_or(meta.collection_policy);
    const Json* upload = read.find("upload");
    const Json* snapshots = read.find("minimap_snapshots");
    if (snapshots && !snapshots->is_array()) read.refuse("minimap_snapshots");
    // The outer record has to hold before the nested ones are looked at, as each of those has its
    // own reader and its own refusals.
    TRY(read.result());
    meta.players = TRY(read_players(players));
    meta.upload = TRY(read_upload(upload));
    if (snapshots) meta.minimap_snapshots.assign(snapshots->items().begin(), snapshots->items().end());
    return meta;
}

std::string CaptureMeta::to_text() const {
    Json rows = Json::object();
    for (const auto& [stream, count] : counts) rows.set(stream, count);
    JsonWriter text;
    text.object()
        .member("schema_version", schema_version)
        .member("scope", user)
        .member("game_id", game_id)
        .member("role", role)
        .member("client_version", client_version)
        .member("channel", channel)
        .member("created_at", created_at_ms)
        .member("updated_at", updated_at_ms)
        .member("start", start_sec)
        .member("end", end_sec)
        .member("bytes", bytes)
        .member("counts", rows)
        .member("truncated", truncated)
        .member("dropped_rows", dropped_rows)
        .member("evidence_boundary", evidence_boundary);
    // This and write_upload go on within the object opened above, which only the last end()
    // closes.
    write_players(text, players);
    text.member("collection_policy", collection_policy);
    write_upload(text, upload);
    return text.member("minimap_snapshots", minimap_snapshots).end().text();
}

// An upload entry alone doesn't close a capture: with a size of 0 and any status but "blocked",
// more rows may still come.
bool CaptureMeta::is_closed() const { return upload && (upload->size != 0 || upload->status == "blocked"); }

// A stream that isn't listed counts as 0 and isn't added by the question.
std::uint64_t CaptureMeta::rows(std::string_view stream) const {
    const auto count = counts.find(stream);
    return count == counts.end() ? 0 : count->second;
}

// Callers may pass 0, which changes nothing. Nothing here takes `truncated` back once it is set.
void CaptureMeta::count_dropped(std::uint64_t rows) {
    dropped_rows += rows;
    if (rows > 0) truncated = true;
}

}
