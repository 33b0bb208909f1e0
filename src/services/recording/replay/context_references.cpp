/*
 * Keeps recorded rows small: a context field that hasn't changed is replaced by a reference to the
 * earlier row that holds it in full. The writer calls dedupe_replay_context, writes the row and
 * then calls commit_replay_context_dedup with the place and text of that row; the state between
 * them knows the latest anchor of each field. The reader calls expand_replay_context_ref, which
 * fetches each anchor row, checks its digest and identity and puts the value back.
 */
#include "services/recording/replay/context_references.hpp"
#include <algorithm>
#include "base/core/codecs.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"

namespace tarnivel::recording {

namespace {

constexpr std::string_view context_key = "replayContext", references_key = "replayContextRef", nested = "references";
// The limit on references binds both sides: the writer makes no more of them than the reader
// accepts.
constexpr std::size_t most_references = 256, most_anchors = 64, longest_name = 128, longest_row = 8 << 20;

// A dot is not allowed, so a path such as "references.items" can be split in just one way.
bool is_field_name(std::string_view name) {
    return !name.empty() && name.size() <= longest_name && std::ranges::all_of(name, [](char c) {
        return is_ascii_letter(char32_t(c)) || is_ascii_digit(char32_t(c)) || c == '_';
    });
}

// The pointers lead into the context, so it must not be changed while they are in use. Fields with
// other names aren't listed and therefore stay in each row as they are.
std::vector<std::pair<std::string, const Json*>> fields_of(const Json& context) {
    std::vector<std::pair<std::string, const Json*>> fields;
    for (const auto& [name, value] : context.members())
        if (name != nested && is_field_name(name)) fields.emplace_back(name, &value);
    for (const auto& [name, value] : context[nested].members())
        if (is_field_name(name)) fields.emplace_back(fmt::format("{}.{}", nested, name), &value);
    return fields;
}

// The object of the context that holds the field
Json& place_of(Json& sample, const ContextFieldPath& path) {
    Json& context = sample.member(context_key);
    return path.member ? context.member(path.field) : context;
}

std::string_view name_of(const ContextFieldPath& path) { return path.member.value_or(path.field); }

bool is_same_recording(const Json& sample, const Json& anchor) {
    return std::ranges::all_of(std::initializer_list<const char*>{"gameId", "accountKey", "sessionId"},
                               [&](const char* key) {
                                   const Json *own = sample.find(key), *other = anchor.find(key);
                                   // A key that both lack counts as equal; one that only one of
                                   // them has does not. Where a pointer is null, the comparison of
                                   // pointers says just that.
                                   return own && other ? *own == *other : own == other;
                               });
}

// The line that begins there, with its end
Result<std::string> row_at(const std::filesystem::path& file, std::uint64_t offset) {
    FileReader reader = TRY(in("context source unreadable", FileReader::open(file)));
    if (offset > 0) {
        char before = 0;
        TRY(reader.skip_to(offset - 1));
        // Reading this one byte also brings the reader to the offset itself, where the row begins.
        if (TRY(reader.read(&before, 1)) != 1 || before != '\n') return fail("context anchor is not a row boundary");
    }
    std::string row;
    for (std::string piece(64 << 10, '\0'); row.size() <= longest_row;) {
        const std::string_view more(piece.data(), TRY(reader.read(piece.data(), piece.size())));
        const std::size_t end = more.find('\n');
        // The line end is kept, since the digest covers it. npos is passed on as it is, because
        // npos + 1 would be 0 and cut everything off.
        row += more.substr(0, end == std::string_view::npos ? end : end + 1);
        if (end != std::string_view::npos && row.size() <= longest_row) return row;
        // The file ended without a line end. Such a row may be only half written and isn't
        // accepted.
        if (more.empty()) break;
    }
    return fail("invalid context anchor row");
}

}

// Leaves the state alone and returns what must be remembered once the row is written. If writing
// fails and nothing is committed, no later row refers to one that isn't there.
Result<std::vector<ReplayContextChange>> dedupe_replay_context(const ReplayContextDedupState& state, Json& sample) {
    if (sample.contains(references_key)) return fail("reserved context reference");
    std::vector<ReplayContextChange> changes;
    Json references = Json::object();
    for (auto& [path, value] : fields_of(std::as_const(sample)[context_key])) {
        std::string digest = sha256_hex(value->to_text());
        const auto known = state.find(path);
        // Beyond 256 references an unchanged field stays in the row as well. It then counts as a
        // change, and this row becomes its new anchor.
        if (known != state.end() && known->second.value_digest == digest && references.size() < most_references)
            references.set(path, Json::object({{"offset", known->second.offset}, {"sha256", known->second.sha256}}));
        else
            changes.push_back({std::move(path), std::move(digest)});
    }
    // Fields are erased only after the loop above, which still reads the values through pointers
    // into the sample.
    for (const auto& [text, reference] : references.members())
        if (const auto path = parse_context_field_path(text)) place_of(sample, *path).erase(name_of(*path));
    if (!references.empty()) sample.set(references_key, std::move(references));
    return changes;
}

// The line must be the exact bytes of the row with its line end, as load_context_anchor hashes
// them again. If a row at offset 0 holds a field and the row at 500 has the same value, the latter
// gets a reference to 0 and the anchor stays there. So a reference leads straight to the value,
// not to another reference.
void commit_replay_context_dedup(ReplayContextDedupState& state, std::vector<ReplayContextChange> changes,
                                 std::uint64_t offset, std::string_view line) {
    if (changes.empty()) return;
    const std::string sha256 = sha256_hex(line);
    for (auto& [path, digest] : changes)
        state.insert_or_assign(std::move(path), ReplayAnchor{std::move(digest), offset, sha256});
}

// The result points into the text, which must outlive it. "items" and "references.items" are
// accepted; "references" alone and "references.a.b" are not.
std::optional<ContextFieldPath> parse_context_field_path(std::string_view text) {
    const std::size_t dot = text.find('.');
    if (dot == std::string_view::npos)
        return is_field_name(text) && text != nested ? std::optional(ContextFieldPath{text, {}}) : std::nullopt;
    const std::string_view member = text.substr(dot + 1);
    if (text.substr(0, dot) != nested || !is_field_name(member)) return {};
    return ContextFieldPath{nested, member};
}

// A row without references is left as it is. After a failure the sample may be partly filled in
// and still has its references, so it must not be used as a complete one.
Result<> ContextAnchorSource::expand_replay_context_ref(Json& sample, std::uint64_t offset, const RowDecoder& decode) {
    if (!sample.contains(references_key)) return {};
    const Json references = std::as_const(sample)[references_key];
    if (!references.is_object()) return fail("invalid context references");
    if (references.size() > most_references) return fail("too many context references");
    for (const auto& [text, reference] : references.members()) {
        const auto path = parse_context_field_path(text);
        if (!path) return fail("invalid context reference field");
        // Copied at once: the pointer leads into the kept anchors, and loading the next one may
        // drop this one.
        Json value = *TRY(referred_value(sample, offset, *path, reference, decode));

        const Json& context = std::as_const(sample)[context_key];
        // The writer leaves the context in place even when all its fields became references, so a
        // missing one means a damaged row.
        if (!context.is_object()) return fail("missing context");
        if (path->member && !context[nested].is_object()) return fail("missing references");
        Json& place = place_of(sample, *path);
        // A field is either in the row or referred to. With both there it would be unclear which
        // value holds.
        if (place.contains(name_of(*path))) return fail("context anchor conflicts with inline field");
        place.set(name_of(*path), std::move(value));
    }
    sample.erase(references_key);
    return {};
}

Result<const Json*> ContextAnchorSource::referred_value(const Json& sample, std::uint64_t offset,
                                                        const ContextFieldPath& path, const Json& reference,
                                                        const RowDecoder& decode) {
    const auto at = reference["offset"].as_u64();
    // References lead only backwards, to a row that begins before this one, so a row can't refer
    // to itself.
    if (reference.size() != 2 || !at || *at >= offset) return fail("invalid context anchor");
    const std::string_view sha256 = text_of(reference["sha256"]);
    if (!is_lower_hex(sha256, 64)) return fail("invalid context digest");

    const Anchor& anchor = *TRY(load_context_anchor(*at, decode));
    if (anchor.sha256 != sha256) return fail("context anchor digest mismatch");
    if (!is_same_recording(sample, anchor.sample)) return fail("context anchor identity mismatch");
    const Json& context = anchor.sample[context_key];
    if (!context.is_object()) return fail("missing anchor context");
    // For a path with a member, the field is "references" and the value lies one level deeper.
    const Json* value = path.member ? context[path.field].find(*path.member) : context.find(path.field);
    if (!value) return fail("missing anchor field");
    return value;
}

// The pointer is good only until the next call, which may drop that anchor.
Result<const ContextAnchorSource::Anchor*> ContextAnchorSource::load_context_anchor(std::uint64_t offset,
                                                                                    const RowDecoder& decode) {
    if (const auto known = anchors_.find(offset); known != anchors_.end()) return &known->second;
    const std::string row = TRY(row_at(file_, offset));
    Json sample = TRY(decode(TRY(parse_json(row))));
    if (sample.is_object()) {
        // Only the identity and the context are needed later, so the rest of a row, which may have
        // up to 8 MiB, isn't kept.
        Json kept = Json::object();
        for (const std::string_view key :
             {std::string_view("gameId"), std::string_view("accountKey"), std::string_view("sessionId"), context_key})
            if (const Json* value = std::as_const(sample).find(key)) kept.set(key, *value);
        sample = std::move(kept);
    }
    // Makes room before the new anchor goes in, so the one that is returned can't be the one
    // dropped.
    if (anchors_.size() >= most_anchors) anchors_.erase(anchors_.begin());
    // The digest is that of the row as it stands in the file, not of the decoded sample.
    return &anchors_.insert_or_assign(offset, Anchor{sha256_hex(row), std::move(sample)}).first->second;
}

}
