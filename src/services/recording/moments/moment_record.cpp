/*
 * Writes moments and their outcomes as JSON and reads them back under the same names, so a name
 * must change on both sides together. When reading, the fields are fetched first and the reader is
 * asked once at the end whether all of them were right; one bad field refuses the whole record.
 */
#include "services/recording/moments/moment_record.hpp"
#include "base/core/record_reader.hpp"

namespace tarnivel::recording {

Json HighlightOutcome::to_json() const {
    return Json::object({{"firstMs", first_ms},
                         {"lastMs", last_ms},
                         {"kills", kills},
                         {"assists", assists},
                         {"died", died},
                         {"lane", lane},
                         {"cueSec", cue_sec}});
}

// Also called for a null record when a moment has no outcome, and then gives nothing, just as it
// does for a broken one. The caller has to tell the two apart.
std::optional<HighlightOutcome> HighlightOutcome::read(const Json& record) {
    RecordReader read(record);
    HighlightOutcome outcome{.first_ms = read.u64("firstMs"),
                             .last_ms = read.u64("lastMs"),
                             .kills = read.u8("kills"),
                             .assists = read.u8("assists"),
                             .died = read.boolean("died"),
                             .lane = read.find_text("lane"),
                             .cue_sec = read.f64("cueSec")};
    return read.result() ? std::optional(std::move(outcome)) : std::nullopt;
}

std::string Moment::document() const {
    JsonWriter record(JsonWriter::Style::pretty);
    record.object()
        .member("id", id)
        .member("session", session)
        .member("game", game)
        .member("date", date)
        .member("at", at)
        .member("start", start)
        .member("end", end)
        .member("played", played)
        .member("review", review)
        .member("kind", kind)
        .member("standalone", standalone)
        .member("tracks", tracks);
    // Left out entirely when null, while a missing outcome is written as null.
    if (!share.is_null()) record.member("share", share);
    return record.member("outcome", outcome ? outcome->to_json() : Json())
        .member("portable", portable)
        .member("pending", pending)
        .end()
        .text();
}

std::optional<Moment> Moment::read(const Json& record) {
    RecordReader read(record);
    // A missing flag counts as false, so records without it can still be read. One that is there
    // must be a boolean, since it goes through the reader. The tracks are treated alike, with 0
    // when missing.
    const auto flag_if_any = [&](const char* name) { return record.contains(name) && read.boolean(name); };
    const Json& outcome = record["outcome"];
    Moment moment{.id = read.text("id"),
                  .session = read.text("session"),
                  .game = read.i64("game"),
                  .date = read.u64("date"),
                  .at = read.u64("at"),
                  .start = read.f64("start"),
                  .end = read.f64("end"),
                  .played = read.boolean("played"),
                  .review = read.boolean("review"),
                  .kind = read.text("kind"),
                  .standalone = read.boolean("standalone"),
                  .tracks = record.contains("tracks") ? read.u8("tracks") : std::uint8_t{0},
                  .share = record["share"],
                  .outcome = HighlightOutcome::read(outcome),
                  .portable = flag_if_any("portable"),
                  .pending = flag_if_any("pending")};
    // The outcome was read by a reader of its own, whose failure this one doesn't know of. Without
    // this line, a moment with a broken outcome would pass as one that has none.
    if (!moment.outcome && !outcome.is_null()) read.refuse("outcome");
    return read.result() ? std::optional(std::move(moment)) : std::nullopt;
}

}
