import { clickOn, find, refused, type Samples } from "../../../gallery/sample";

const address = "/settings/recording";
const stored = { success: true, totalBytes: 18.4e9, sessionCount: 41, availableFreeBytes: 212e9 };
const setup = {
    recommendation: { quality: "1080p60" },
    audioCapabilities: { processLoopbackSupported: true },
    settings: {
        quality: "1080p60",
        directory: "/home/lena/Videos/Tarnivel",
        maxStorageGiB: 100,
        autoCleanup: true,
        audioEnabled: true,
        telemetryEnabled: true,
        recordingEnabled: true,
        completed: true,
    },
};
const notChosen = { ...setup, settings: { ...setup.settings, quality: "720p30", directory: "", maxStorageGiB: 20, completed: false } };
const answers = {
    recording_get_setup: setup,
    settings_get_auto_config: { recordingEnabled: true },
    recording_get_state: { status: "idle", lastError: null },
    recording_get_storage_stats: stored,
    recording_get_notices: [],
    recording_cleanup_storage: { success: true, removedBytes: 6.2e9, cleanedSessions: 12, removed: { telemetryBytes: 3e6 } },
};
const inMatch = (state: object) => ({
    address: "/",
    answers: {
        runtime_get_lcu_diagnostic: { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } },
        overlay_get_runtime_snapshot: { rawPhase: "InProgress" },
        recording_get_state: state,
    },
});

export default {
    "recordings and their room": { address, answers, everyScale: true },
    "recording is new": { address, answers: { ...answers, recording_get_notices: ["upgrade", "lowDisk"] } },
    "no video yet": { address, answers: { ...answers, recording_get_setup: notChosen, recording_get_notices: ["upgrade"] } },
    "no folder is chosen yet": {
        address,
        answers: { ...answers, recording_get_setup: notChosen, recording_save_setup: refused("recording_directory_required") },
        after: clickOn(".settings-rows .row button"),
    },
    "the limit can't be kept": {
        address,
        answers: { ...answers, recording_save_setup: refused("recording_directory_or_quota_invalid") },
        after: async () => {
            const limit = await find<HTMLInputElement>(".row .field");
            limit.value = "5000";
            limit.dispatchEvent(new Event("change", { bubbles: true }));
        },
    },
    "a damaged set-up": { address, answers: { ...answers, recording_get_setup: refused("recording_preferences_unavailable") } },
    "recordings that can't be read": {
        address,
        answers: {
            ...answers,
            recording_get_state: { status: "recording", lastError: "no space left on device" },
            recording_get_storage_stats: { success: false, reason: "storage_stats_worker_failed" },
            recording_get_notices: ["folderMissing"],
        },
    },
    "before old recordings go": { address, answers, after: clickOn(".settings-rows .row:last-child button") },
    "a match that is recorded without a video": inMatch({ status: "telemetry_only" }),
} satisfies Samples;
