/*
 * Answers the page's commands about the montage of one recorded match: whether it can be made,
 * making it, cancelling it and opening its folder. Except for cancelling, each command gets a
 * ReviewAccess for the call's game, and the account and user scope in it select the recording and
 * the folder. The handlers share one Montages object, whose only changing state is the running
 * job. Making a video claims that place, renders and frees it again, while a cancel from another
 * call reaches the work through it.
 */
#include "commands/postgame/montage_commands.hpp"
#include <algorithm>
#include <set>
#include "base/core/hashing.hpp"
#include "base/core/text.hpp"
#include "commands/postgame/review_access.hpp"
#include "platform/system/folders.hpp"
#include "platform/system/shell.hpp"
#include "services/bridge/bridge.hpp"
#include "services/match_store/derived_products.hpp"
#include "services/recording/montage/montage_job.hpp"
#include "services/settings/client_locale.hpp"

namespace tarnivel::commands {

namespace {

namespace fs = std::filesystem;

// Each player of each account has his own.
fs::path montage_folder(const ReviewAccess& access) {
    // The line break keeps the two parts apart, so "ab" with "c" and "a" with "bc" do not hash the
    // same text. The hash also gives a name of fixed length without characters that a folder name
    // can't have.
    return videos_folder() / "Tarnivel" / sha1_hex(access.context.account() + "\n" + access.user_scope);
}

recording::RecordedMatch match_of(const ReviewAccess& access) {
    return {access.context.game_id(), access.context.account(), access.user_scope};
}

// It becomes part of the file's name.
bool is_job_id(std::string_view id) {
    // Dots and slashes are refused, so an id like "../a" can't lead the path out of the montage
    // folder.
    constexpr std::size_t longest = 72;
    return !id.empty() && id.size() <= longest && std::ranges::all_of(id, [](char c) {
        const auto character = static_cast<unsigned char>(c);
        return is_ascii_letter(character) || is_ascii_digit(character) || c == '-';
    });
}

bool can_be_chosen(const std::vector<std::string>& scenes) {
    constexpr std::size_t most = 12;
    // A set drops duplicates, so the scenes a, b, a give 2 against 3 and are refused.
    return !scenes.empty() && scenes.size() <= most && std::set(scenes.begin(), scenes.end()).size() == scenes.size();
}

class Montages {
public:
    explicit Montages(const bridge::ServiceContext& context) : context_(context) {}

    Result<Json> capabilities(const CommandCall& call) const {
        const ReviewAccess access = TRY(access_of(call));
        const auto playback = recording::find_match_playback(match_of(access));
        // A missing recording is reported before missing tools. Either one becomes an answer with
        // available false and a reason, not a failed command.
        const Result<> ready = playback ? can_render(call.scope) : std::unexpected(playback.error());
        // Checked before either answer is given, so that a page never gets the result for an
        // account that has changed meanwhile.
        if (!access.is_current(context_)) return fail("montage_account_changed");
        if (!ready) return Json::object({{"available", false}, {"reason", ready.error().cause()}});
        return Json::object({{"available", true}, {"options", recording::montage_option_presets()}});
    }

    Result<Json> make(const CommandCall& call) {
        const auto read = recording::read_montage_options(call["options"]);
        if (!read)
            return fail("invalid args `options` for command `postgame_export_highlight_montage`: " +
                        read.error().message());
        const recording::MontageOptions& options = *read;
        const std::string id(call.text("jobId"));
        if (!is_job_id(id) || !can_be_chosen(options.scenes)) return fail("montage_invalid_clips");
        const ReviewAccess access = TRY(access_of(call));
        const fs::path file = montage_folder(access) / fmt::format("Tarnivel-{}-{}.mp4", access.context.game_id(), id);
        // Shared with the running entry, so that cancel can still use it if this call ends at the
        // same moment.
        const auto work = std::make_shared<Cancellable>(call.scope);
        {
            // The test and the claim happen under one lock, so two calls can't both find the place
            // free. The block ends the lock before rendering; otherwise cancel would wait for the
            // whole job, and the release below would lock again while it is held.
            const auto running = running_.lock();
            if (*running) return fail("montage_busy");
            running->emplace(access, id, work);
        }
        // Frees the place on every way out, including the early return of TRY. It has to come
        // after the claim, or a call refused as busy would clear the job of another.
        const AtExit free([&] { running_.lock()->reset(); });
        Json video = TRY(render(work->scope(), access, id, options, file));
        return Json::object({{"filename", file.filename().string()}, {"media", std::move(video)}});
    }

    // It belongs to whom it was begun for, also while a client that has just been started names nobody.
    Result<Json> cancel(const CommandCall& call) {
        // Works on a copy, so the lock is not held while the access is checked. A job that doesn't
        // match, or none at all, gives false and not a failure.
        const auto running = running_.copy();
        const bool is_this = running && running->id == call.text("jobId") &&
                             running->access.context.game_id() == call["gameId"].as_i64() &&
                             running->access.is_current(context_);
        if (is_this) running->work->cancel();
        return Json(is_this);
    }

    Result<Json> show_folder(const CommandCall& call) const {
        const ReviewAccess access = TRY(access_of(call));
        if (!open_folder(montage_folder(access))) return fail("montage_output_unavailable");
        return Json();
    }

private:
    struct Running {
        ReviewAccess access;
        std::string id;
        std::shared_ptr<Cancellable> work;
    };

    Result<ReviewAccess> access_of(const CommandCall& call) const {
        return review_access_for_game(context_, *call["gameId"].as_i64());
    }

    static Result<> can_render(const Scope& scope) {
        TRY(recording::find_video_tools(scope));
        return {};
    }

    Result<Json> render(const Scope& scope, const ReviewAccess& access, const std::string& id,
                        const recording::MontageOptions& options, const fs::path& file) const {
        const recording::MatchPlayback playback = TRY(recording::find_match_playback(match_of(access)));
        const std::int64_t game = access.context.game_id();
        // The manifest is optional: a failed read and a missing product both reach the planning as
        // a null document.
        const auto reviewed = match_store::read_derived_product(access.context.account(), game, "scene_manifest");
        const bool in_english = settings::client_locale_from_settings(context_.settings) == "en-US";
        // Holds references to the scope and the access, as the progress callback does to local
        // values here, so the job must not keep either callback after it returns.
        const auto is_wanted = [&] { return scope.check() && access.is_current(context_); };
        const auto clips = TRY(recording::plan_montage_clips(playback, reviewed ? reviewed->value_or(Json()) : Json(),
                                                             options, in_english));
        // The result is opened only after the check below, so that a cancel during the search is
        // reported as a cancel and not as missing tools.
        const auto tools = recording::find_video_tools(scope);
        if (!is_wanted()) return fail("montage_cancelled");
        return recording::run_montage_job(
            scope, TRY(tools),
            {.clips = clips,
             .options = options,
             .file = file,
             .is_wanted = is_wanted,
             .report_progress = [&](double progress) { tell_progress(game, id, progress); }});
    }

    void tell_progress(std::int64_t game, const std::string& id, double progress) const {
        bridge::emit_if_open(context_.application, "main", "postgame-highlight-montage-progress",
                             Json::object({{"gameId", game}, {"jobId", id}, {"progress", progress}}));
    }

    // Held by value, since the object lives on in the handlers after the registering function has
    // returned.
    const bridge::ServiceContext context_;
    Guarded<std::optional<Running>> running_;  // one at a time
};

}

void add_montage_commands(CommandRegistry& registry, const bridge::ServiceContext& context) {
    const auto montages = std::make_shared<Montages>(context);
    const auto add = [&](std::string_view name, auto body) {
        // Each handler holds the same shared object. With one object each, cancel would never see
        // the job that make has begun.
        registry.add(name, [montages, body](CommandCall& call) { return std::invoke(body, *montages, call); });
    };
    add("postgame_highlight_montage_capabilities", &Montages::capabilities);
    add("postgame_export_highlight_montage", &Montages::make);
    add("postgame_cancel_highlight_montage", &Montages::cancel);
    add("postgame_open_highlight_montage_folder", &Montages::show_folder);
}

}
