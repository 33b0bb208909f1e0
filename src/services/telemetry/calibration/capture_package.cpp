/*
 * Packs one capture into a ZIP held in memory and wraps it as a JSON attachment with its size,
 * hash and Base64 text. The manifest goes in first, then the streams that have rows, in their
 * fixed order, then the pictures if the manifest lists them. A file that is too large, or that no
 * longer fits what was measured or recorded, ends the packing. package_capture then reduces the
 * cause to one of two errors.
 */
#include "services/telemetry/calibration/capture_package.hpp"
#include "base/core/codecs.hpp"
#include "base/core/env_flags.hpp"
#include "base/core/file_streams.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/zip_writer.hpp"
#include "services/telemetry/calibration/minimap_png.hpp"

namespace tarnivel::telemetry {

namespace {

// Both limits hold for sums: 120 MiB for all streams together and 2 MiB for all pictures together.
constexpr std::uint64_t most_stream_bytes = 120 << 20, most_picture_bytes = 2 << 20;

// Keeps references only, so the place and the meta must outlive it. build() finishes the archive
// and is meant to be called once for each object.
class CapturePackage {
public:
    CapturePackage(const CapturePlace& place, const CaptureMeta& meta) : place_(place), meta_(meta) {}

    Result<std::string> build() {
        const Json manifest = capture_manifest(meta_);
        TRY(archive_.add("manifest.json", manifest.to_text()));
        // A stream gets its file with its first row, so asking for the file of an empty one could
        // fail the whole package.
        for (const std::string_view name : stream::all)
            if (meta_.rows(name) > 0) TRY(add_stream(name));
        // Asks the manifest and not the policy again, so that the pictures packed and the pictures
        // listed rest on one decision.
        if (manifest.contains("minimapSnapshots")) TRY(add_pictures());
        return archive_.finish();
    }

private:
    Result<> add_stream(std::string_view name) {
        FileReader file = TRY(FileReader::open(TRY(capture_file(place_.folder(), name))));
        const std::uint64_t size = TRY(file.size());
        stream_bytes_ += size;
        // Checked before anything is copied, so that a file beyond the limit isn't read at all.
        if (stream_bytes_ > most_stream_bytes) return fail("too_large");
        TRY(archive_.start(name));
        std::string piece(256 << 10, '\0');
        std::uint64_t copied = 0;
        while (const std::size_t count = TRY(file.read(piece.data(), piece.size()))) {
            copied += count;
            // The file may grow or shrink while it is read. If 1000 bytes were measured and 1200
            // come, the loop stops before writing the surplus piece; if only 800 come, it ends by
            // itself. Either way `copied` differs from `size` and the package fails.
            if (copied > size) break;
            TRY(archive_.write({piece.data(), count}));
        }
        if (copied != size) return fail("the capture has changed");
        return {};
    }

    Result<> add_pictures() {
        std::uint64_t bytes = 0;
        for (const auto& [png, told] : TRY(read_minimap_pictures(place_))) {
            bytes += png.size();
            // Each picture must still match its own record. A missing size or hash equals nothing
            // and is refused as well.
            if (bytes > most_picture_bytes || told["sizeBytes"].as_u64() != png.size() ||
                told["sha256"].as_text() != sha256_hex(png) ||
                !valid_minimap_png(png, told["width"].as_u64().value_or(0), told["height"].as_u64().value_or(0)))
                return fail("a picture isn't what it was");
            TRY(archive_.add(text_of(told["entry"]), png));
        }
        return {};
    }

    const CapturePlace& place_;
    const CaptureMeta& meta_;
    ZipWriter archive_{most_upload_bytes()};
    std::uint64_t stream_bytes_ = 0;
};

}

// Once an upload has a size, its policy counts instead of the one the capture was collected under.
// If a capture was collected with pictures but its upload names the automatic policy, the manifest
// is a v1 without "minimapSnapshots", and build() packs no pictures.
Json capture_manifest(const CaptureMeta& meta) {
    const bool was_sent = meta.upload && meta.upload->size != 0;
    const std::string& consent = was_sent ? meta.upload->policy_version : meta.collection_policy;
    const bool has_pictures = consent == policy::with_pictures;
    Json counts = Json::object();
    for (const auto& [name, rows] : meta.counts) counts.set(name, rows);
    Json manifest =
        Json::object({{"schemaVersion", has_pictures ? "status_calibration_bundle_v2" : "status_calibration_bundle_v1"},
                      {"gameId", meta.game_id},
                      {"role", meta.role},
                      {"clientVersion", meta.client_version},
                      {"buildChannel", meta.channel},
                      {"consentVersion", consent},
                      {"createdAtUnixMs", meta.created_at_ms},
                      {"updatedAtUnixMs", meta.updated_at_ms},
                      {"startGameTime", meta.start_sec},
                      {"endGameTime", meta.end_sec},
                      {"streamCounts", std::move(counts)},
                      {"truncated", meta.truncated},
                      {"droppedRows", meta.dropped_rows},
                      {"evidenceBoundary", meta.evidence_boundary}});
    if (has_pictures) manifest.set("minimapSnapshots", meta.minimap_snapshots);
    return manifest;
}

Result<Json> package_capture(const CapturePlace& place, const CaptureMeta& meta) {
    if (meta.rows(stream::decisions) == 0 || meta.rows(stream::snapshots) == 0)
        return fail("calibration_capture_not_found");
    const auto archive = CapturePackage(place, meta).build();
    if (!archive) {
        // Causes are compared as text: if one of these is reworded where it arises, it turns into
        // "calibration_storage_failed".
        const bool is_too_large =
            one_of(archive.error().cause(), {"too_large", "invalid screenshot count", "oversized screenshot"});
        return fail(is_too_large ? "calibration_size_invalid" : "calibration_storage_failed");
    }
    return Json::object({{"schemaVersion", "status_calibration_attachment_v1"},
                         {"captureId", meta.game_id},
                         {"fileName", fmt::format("status-calibration-{}.zip", meta.game_id)},
                         {"mediaType", "application/zip"},
                         {"sizeBytes", archive->size()},
                         {"sha256", sha256_hex(*archive)},
                         {"contentBase64", to_base64(*archive)}});
}

}
