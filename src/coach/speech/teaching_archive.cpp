/*
 * Keeps one JSON document on disk for each taught match and turns it into a Markdown timeline. A
 * write goes through change_archive, which works out the path, loads the document or starts a new
 * one, lets a callback change it in memory and then replaces the file. Reports from pages are
 * checked in append_teaching_event, while the other writers set or merge one member without a
 * check. The queue has to be stored before reports on its paragraphs or pauses arrive, because
 * those are checked against it.
 */
#include "coach/speech/teaching_archive.hpp"
#include <mutex>
#include "base/core/atomic_file.hpp"
#include "base/core/hashing.hpp"
#include "base/core/json_fields.hpp"
#include "base/core/log.hpp"
#include "coach/speech/narration_receipts.hpp"
#include "coach/speech/teaching_events.hpp"
#include "coach/speech/teaching_fields.hpp"
#include "platform/system/runtime_env.hpp"
#include "services/settings/account_identity.hpp"

namespace tarnivel::coach {

namespace {

constexpr log::Target target{"tarnivel_app_lib::mainline_teaching_archive"};
// In bytes. One limit serves reading and writing: a text above it is refused before it is saved,
// since the next read would find it too large and treat the archive as damaged.
constexpr std::size_t largest_archive = 4'000'000;

// "events" has to be there from the beginning, as an archive in which it isn't an array has its
// paragraph and pause reports refused.
Json new_archive(const TaughtMatch& match) {
    return Json::object({{"schemaVersion", "mainline_teaching_archive_v1"},
                         {"gameId", match.game_id},
                         {"events", Json::array()},
                         {"accountKey", settings::current_account_key()},
                         {"userScopeKey", settings::current_user_scope_key()}});
}

// What a write begins with. A file that holds no archive isn't lost: it is put aside when the new one takes its place.
struct Stored {
    Json archive;
    // Set when a file is there but is too large or holds no JSON object; `archive` is then a new
    // one.
    bool is_damaged = false;
};
Result<Stored> read_for_change(const fs::path& path, const TaughtMatch& match) {
    const auto content = read_file(path, largest_archive);
    if (content) {
        if (auto archive = parse_json(*content); archive && archive->is_object()) return Stored{*std::move(archive)};
    } else if (content.error().cause() == "not_found") {
        return Stored{new_archive(match)};
    } else if (content.error().cause() != "too_large") {
        // Other failures to read end the write. Starting anew here would replace a good file that
        // just couldn't be read at the moment.
        return std::unexpected(content.error());
    }
    // Reached for a file that is too large and for a text that parses to no object, such as "[]".
    return Stored{new_archive(match), true};
}

// The time in the name keeps damaged files apart: "42.json" becomes
// "42.json.damaged-1700000000000".
Result<> put_aside(const fs::path& path) {
    const fs::path aside = fmt::format("{}.damaged-{}", path.string(), system_clock().unix_ms());
    std::error_code error;
    fs::rename(path, aside, error);
    if (error) return fail(error.message());
    log::error(target, "what was taught in a match couldn't be read; it was put aside", {{"kept", aside.string()}});
    return {};
}

// One writer after the other. The file is replaced as a whole, also when the change was refused, and never once another
// player sits here.
template <class Change>
Result<> change_archive(const TaughtMatch& match, Change change) {
    static std::mutex writing;
    const std::lock_guard lock(writing);
    const fs::path path = TRY(teaching_archive_path(match));
    Stored stored = TRY(read_for_change(path, match));
    // Kept rather than passed on with TRY, so that a refusal doesn't skip the write below.
    Result<> changed = change(stored.archive);

    const std::string text = stored.archive.to_pretty_text();
    if (text.size() > largest_archive) return fail("teaching_archive_full");
    TRY(replace_file(
        path, text, {.temporary_name = fmt::format("{}.pending", match.game_id), .before_replacing = [&]() -> Result<> {
                         // teaching_archive_path compared the account before the file was read;
                         // the player may have changed since, so it is compared again right before
                         // the replacement.
                         if (settings::current_scope_account_key() != match.account)
                             return fail("teaching_account_changed");
                         // Done this late so that a write given up earlier, for its size or its
                         // account, leaves the damaged file where it was.
                         return stored.is_damaged ? put_aside(path) : Result<>();
                     }}));
    // A refusal is returned only after the file was written. If the writing fails, the caller gets
    // that error instead.
    return changed;
}

// For changes that can't be refused; what is left to fail is the path, the reading and the
// writing.
template <class Change>
Result<> set_in_archive(const TaughtMatch& match, Change change) {
    return change_archive(match, [&](Json& archive) -> Result<> {
        change(archive);
        return {};
    });
}

// An event without an entry here is still listed, under the general word at the end.
std::string_view status_name(std::string_view event) {
    constexpr std::pair<std::string_view, std::string_view> names[] = {
        {"start", "开始"},       {"resume", "续讲"},       {"expired", "过期留回看"},
        {"skipped", "主动跳过"}, {"requeued", "打断待续"}, {"delivered", "已讲"}};
    const auto* found = std::ranges::find(names, event, &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(names) ? "记录" : found->second;
}

// "&" is replaced first. Done last, it would hit the entities just made, and "<" would end as
// "&amp;lt;".
std::string without_markup(std::string_view text) {
    return replace_all(replace_all(replace_all(std::string(text), "&", "&amp;"), "<", "&lt;"), ">", "&gt;");
}

std::string event_line(const Json& event) {
    // Without this, the missing time of a loading screen would be written as 00:00. With a
    // gameTime of 425 the line begins with 07:05.
    const bool loads = event["moment"].as_text() == "loading" && event["gameTime"].is_null();
    return fmt::format("- **{} {} · {}**（{}） {}\n", loads ? "加载中" : minutes_and_seconds(event["gameTime"]),
                       status_name(text_of(event["event"])),
                       event["source"].as_text() == "admin_match_supplement" ? "本局补充" : "审核正文",
                       text_of(event["paragraphId"]), without_markup(text_of(event["text"])));
}

}

// The match must be of the account that is signed in now, so a TaughtMatch kept over a change of
// account gets no path. The account enters the path as a hash, which gives a folder name whatever
// characters it holds.
Result<fs::path> teaching_archive_path(const TaughtMatch& match) {
    if (match.game_id <= 0 || match.account != settings::current_scope_account_key() ||
        !settings::current_user_scope_key().starts_with(settings::signed_in_scope) ||
        settings::current_account_key() == settings::unbound_account)
        return fail("teaching_account_unavailable");
    const fs::path folder = TRY(app_data_dir());
    return folder / "mainline_teaching_v1" / sha1_hex(match.account) / fmt::format("{}.json", match.game_id);
}

// Any failure, of the account, the reading or the parsing, ends as null. Unlike a write, this
// leaves a damaged file in place.
Json read_teaching_archive(const TaughtMatch& match) {
    const auto path = teaching_archive_path(match);
    const auto content = path ? read_file(*path, largest_archive) : std::unexpected(path.error());
    return content ? parse_json(*content).value_or(Json()) : Json();
}

// Later reports look up their paragraph and card in this queue, so a paragraph that only an
// earlier queue had is refused from now on. Events recorded before keep their own copy of the
// text.
Result<> archive_teaching_queue(const TaughtMatch& match, Json queue) {
    return set_in_archive(match, [&](Json& archive) { archive.set("queue", std::move(queue)); });
}

Result<> archive_teaching_supplement(const TaughtMatch& match, const Json& supplement) {
    return set_in_archive(match, [&](Json& archive) {
        Json& whole = archive.member("supplement");
        if (!whole.is_object()) whole = Json::object();
        // Merges the top level only: {"a":1,"b":2} with {"b":3} gives {"a":1,"b":3}, and a nested
        // value is replaced as a whole.
        for (const auto& [key, value] : supplement.members()) whole.set(key, value);
    });
}

Result<> archive_teaching_quest_phases(const TaughtMatch& match, std::string_view phase_id, Json entry) {
    return set_in_archive(match, [&](Json& archive) {
        Json& phases = archive.member("questPhases");
        if (!phases.is_object()) phases = Json::object();
        // A second entry for the same phase takes the place of the first.
        phases.set(phase_id, std::move(entry));
    });
}

// Uses change_archive directly, since a report can be refused and the caller has to learn why.
Result<> record_teaching_event(const TaughtMatch& match, const Json& report) {
    return change_archive(match, [&](Json& archive) { return append_teaching_event(archive, report); });
}

std::string render_teaching_timeline(const Json& archive) {
    std::string text = fmt::format(
        "# 本局讲解记录\n\n对局：{}\n\n"
        "纯文字满70%可见时长计已讲，语音完整播完计已讲；主动跳过单独记录，不证明玩家执行。"
        "补充的完整输入与原始返回见同目录JSON。\n\n",
        archive["gameId"].to_text());
    for (const Json& event : archive["events"].items())
        text += format_teaching_pause_line(event).value_or(event_line(event));
    return text + render_voice_event_section(archive);
}

}
