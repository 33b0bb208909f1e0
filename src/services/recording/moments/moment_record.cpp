#include "services/recording/moments/moment_record.hpp"
#include <limits>

namespace tarnivel::recording {

namespace {

// Takes one member after the other; false once one is missing or of another kind.
class MomentFields {
public:
    explicit MomentFields(const Json& record) : record_(record), all_(record.is_object()) {}

    MomentFields& required(const char* key, auto& into) {
        all_ = all_ && take(record_[key], into);
        return *this;
    }
    MomentFields& optional(const char* key, auto& into) {
        all_ = all_ && (!record_.contains(key) || take(record_[key], into));
        return *this;
    }
    explicit operator bool() const { return all_; }

private:
    template <class T>
    static bool keep(const std::optional<T>& value, auto& into) {
        if (value) into = *value;
        return value.has_value();
    }
    static bool take(const Json& value, std::string& into) { return keep(value.as_text(), into); }
    static bool take(const Json& value, bool& into) { return keep(value.as_bool(), into); }
    static bool take(const Json& value, double& into) { return keep(value.as_f64(), into); }
    static bool take(const Json& value, std::int64_t& into) { return keep(value.as_i64(), into); }
    static bool take(const Json& value, std::uint64_t& into) { return keep(value.as_u64(), into); }
    static bool take(const Json& value, std::uint8_t& into) {
        const auto number = value.as_u64();
        if (!number || *number > std::numeric_limits<std::uint8_t>::max()) return false;
        into = static_cast<std::uint8_t>(*number);
        return true;
    }
    static bool take(const Json& value, std::optional<std::string>& into) {
        return value.is_null() || keep(value.as_text(), into);
    }
    static bool take(const Json& value, std::optional<HighlightOutcome>& into) {
        return value.is_null() || keep(HighlightOutcome::read(value), into);
    }

    const Json& record_;
    bool all_;
};

}

Json HighlightOutcome::to_json() const {
    return Json::object({{"firstMs", first_ms},
                         {"lastMs", last_ms},
                         {"kills", kills},
                         {"assists", assists},
                         {"died", died},
                         {"lane", lane},
                         {"cueSec", cue_sec}});
}

std::optional<HighlightOutcome> HighlightOutcome::read(const Json& record) {
    HighlightOutcome read;
    const bool whole(MomentFields(record)
                         .required("firstMs", read.first_ms)
                         .required("lastMs", read.last_ms)
                         .required("kills", read.kills)
                         .required("assists", read.assists)
                         .required("died", read.died)
                         .optional("lane", read.lane)
                         .required("cueSec", read.cue_sec));
    return whole ? std::optional(read) : std::nullopt;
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
    if (!share.is_null()) record.member("share", share);
    return record.member("outcome", outcome ? outcome->to_json() : Json())
        .member("portable", portable)
        .member("pending", pending)
        .end()
        .text();
}

std::optional<Moment> Moment::read(const Json& record) {
    Moment read;
    const bool whole(MomentFields(record)
                         .required("id", read.id)
                         .required("session", read.session)
                         .required("game", read.game)
                         .required("date", read.date)
                         .required("at", read.at)
                         .required("start", read.start)
                         .required("end", read.end)
                         .required("played", read.played)
                         .required("review", read.review)
                         .required("kind", read.kind)
                         .required("standalone", read.standalone)
                         .optional("tracks", read.tracks)
                         .optional("outcome", read.outcome)
                         .optional("portable", read.portable)
                         .optional("pending", read.pending));
    if (!whole) return {};
    read.share = record["share"];
    return read;
}

}
