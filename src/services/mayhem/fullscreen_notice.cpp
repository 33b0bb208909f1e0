/*
 * Keeps a stored notice that capturing the game was blocked while it had the screen to itself, and
 * decides when to show it. FullscreenBlockDetector writes the record after ten seconds of
 * blocking, fullscreen_notice_status reports it, and acknowledge_fullscreen_notice notes that it
 * was seen. clear_fullscreen_block and release_fullscreen_notice end the blockage but keep the
 * player's acknowledgements and suppression. Each of them loads and saves the record under one
 * mutex.
 */
#include "services/mayhem/fullscreen_notice.hpp"
#include "base/core/log.hpp"
#include "base/core/text.hpp"
#include "services/bridge/gameflow.hpp"
#include "services/settings/settings.hpp"

namespace tarnivel::mayhem {

namespace {

constexpr std::string_view setting = "mayhemExclusiveFullscreenNotice";
// Must be held from loading to saving, or two changes could overwrite each other. load_notice and
// save_notice don't take it themselves; it isn't recursive, so they must not start to.
std::mutex one_change_at_a_time;

struct NoticeRecord {
    // Being set is what makes a notice exist; the time also identifies it to
    // acknowledge_fullscreen_notice.
    std::optional<std::uint64_t> blockedAtMs;
    std::optional<std::int64_t> gameId;
    bool postgameAcknowledged = false;
    bool champSelectAcknowledged = false;
    bool suppressed = false;
};

NoticeRecord load_notice(const settings::Settings& settings) {
    const auto stored = settings.read_setting_value(setting);
    // A flag that is absent or no boolean counts as off, so an empty setting gives a record
    // without a notice.
    const auto is_on = [&](std::string_view key) { return stored[key].as_bool().value_or(false); };
    return {.blockedAtMs = stored["blockedAtMs"].as_u64(),
            .gameId = stored["gameId"].as_i64(),
            .postgameAcknowledged = is_on("postgameAcknowledged"),
            .champSelectAcknowledged = is_on("champSelectAcknowledged"),
            .suppressed = is_on("suppressed")};
}

bool save_notice(settings::Settings& settings, const NoticeRecord& record) {
    // Writes the whole record: a caller that wants to keep a field has to load it first.
    const auto saved = settings.commit_setting_value(
        setting, Json::object({{"blockedAtMs", record.blockedAtMs},
                               {"gameId", record.gameId},
                               {"postgameAcknowledged", record.postgameAcknowledged},
                               {"champSelectAcknowledged", record.champSelectAcknowledged},
                               {"suppressed", record.suppressed}}));
    if (!saved)
        log::warn({"tarnivel_app_lib::mayhem"}, "mayhem-ocr: failed to persist fullscreen notice state",
                  {{"error", saved.error().text()}});
    return saved.has_value();
}

// Null means that nothing is to be shown. In champion select the window must also be set to
// fullscreen now, whereas between games the past blockage is enough. Each kind has its own
// acknowledgement, so dismissing one leaves the other.
Json notice_kind(const NoticeRecord& record, const NoticeMoment& moment) {
    if (!record.blockedAtMs || record.suppressed || moment.in_game) return {};
    if (moment.phase == GamePhase::champ_select)
        return moment.window_mode == GameWindowMode::fullscreen && !record.champSelectAcknowledged ? "champ_select"
                                                                                                   : Json();
    const bool between_games = one_of(moment.phase, {GamePhase::none, GamePhase::lobby, GamePhase::end_of_game,
                                                     GamePhase::pre_end_of_game, GamePhase::waiting_for_stats});
    return between_games && !record.postgameAcknowledged ? "postgame" : Json();
}

}

bool FullscreenBlockDetector::note_capture_blocked(const bridge::ServiceContext& context, CaptureStatus failure,
                                                   bool has_screen_to_itself) {
    using enum CaptureStatus;
    // These two say nothing about the screen, so they neither start nor interrupt the ten seconds.
    if (failure == capture_not_ready || failure == capture_retry_cooldown) return false;
    // Another failure, or a game that shares the screen, ends the run, so that separate short
    // blocks don't add up.
    if (!has_screen_to_itself || (failure != capture_unavailable && failure != fullscreen_or_protected_capture)) {
        reset();
        return false;
    }
    const TimePoint now = context.bridge.clock().now();
    if (!first_blocked_at_) first_blocked_at_ = now;
    // Measured from the first block, not by the number of attempts: blocked at 0 s, an attempt at
    // 9 s gives false and one at 10 s writes the notice. notified_ keeps later attempts from
    // writing it again.
    if (notified_ || now - *first_blocked_at_ < 10s) return false;

    const std::lock_guard lock(one_change_at_a_time);
    const bool suppressed = load_notice(context.settings).suppressed;
    // The new record drops old acknowledgements, so a new blockage is shown again, but carries
    // suppression over. If saving fails, notified_ stays false and the next blocked attempt tries
    // again without another wait.
    return notified_ = save_notice(context.settings, {.blockedAtMs = context.bridge.clock().unix_ms_u64(),
                                                      .gameId = bridge::current_game_id(context.bridge),
                                                      .suppressed = suppressed});
}

void clear_fullscreen_block(settings::Settings& settings, std::optional<std::int64_t> game_id) {
    const std::lock_guard lock(one_change_at_a_time);
    NoticeRecord record = load_notice(settings);
    // A record for game 7 survives a call for game 8. If either side doesn't know its game, the
    // blockage is cleared.
    if (!record.blockedAtMs || (game_id && record.gameId && record.gameId != game_id)) return;
    record.blockedAtMs.reset();
    record.gameId.reset();
    save_notice(settings, record);
}

void release_fullscreen_notice(const bridge::ServiceContext& context, const lcu::PhaseReport& report) {
    // Only the change into loading or playing can end the notice; repeated reports of the same
    // phase never touch the settings.
    if (!report.changed || !is_loading_or_playing(report.phase)) return;
    const std::lock_guard lock(one_change_at_a_time);
    NoticeRecord record = load_notice(context.settings);
    if (!record.blockedAtMs || !lcu::ends_fullscreen_notice({report.old_phase, report.phase}, record.gameId,
                                                            bridge::current_game_id(context.bridge)))
        return;
    record.blockedAtMs.reset();
    record.gameId.reset();
    save_notice(context.settings, record);
}

Json fullscreen_notice_status(const settings::Settings& settings, const NoticeMoment& moment) {
    const std::lock_guard lock(one_change_at_a_time);
    const NoticeRecord record = load_notice(settings);
    return Json::object({{"captureBlockedByExclusiveFullscreen", record.blockedAtMs.has_value()},
                         {"exclusiveFullscreenCaptureBlockedAtMs", record.blockedAtMs},
                         {"exclusiveFullscreenNoticeKind", notice_kind(record, moment)}});
}

bool acknowledge_fullscreen_notice(settings::Settings& settings, const NoticeReceipt& receipt) {
    if (!one_of(receipt.kind, {"postgame", "champ_select"})) return false;
    const std::lock_guard lock(one_change_at_a_time);
    NoticeRecord record = load_notice(settings);
    // A receipt counts only for the blockage it was shown for; if a newer one has replaced it,
    // that one stays unacknowledged.
    if (record.blockedAtMs != receipt.blocked_at_ms) return false;
    (receipt.kind == "postgame" ? record.postgameAcknowledged : record.champSelectAcknowledged) = true;
    // Can only switch suppression on; a later receipt without it doesn't take it back.
    record.suppressed |= receipt.suppress;
    return save_notice(settings, record);
}

}
