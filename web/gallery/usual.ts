import type { Answers } from "./sample";

/** What the program answers in most samples: the player is signed in, the client is closed, the settings are as at first. */
export const usual: Answers = {
    runtime_get_lcu_diagnostic: { status: "waiting" },
    runtime_get_app_version: "2.4.7",
    runtime_get_update_status: { type: "idle" },
    runtime_mark_main_ready: null,
    overlay_get_runtime_snapshot: { rawPhase: "None" },
    auth_read_session: { user: "Lindenwald" },
    auth_read_remembered_login: null,
    rooms_offered: { offered: true },
    reviews_offered: { offered: true },
    runtime_list_lcu_clients: { clients: [] },
    coach_voice_control: ({ payload }: { payload: { op: string } }) =>
        payload.op === "voice_profile" ? { voiceId: "viviro", revision: 0 } : payload.op === "reminder_moments" ? null : [],
    companion_get_native_window_state: { enabled: false },
    companion_presence_native_worker_start: { running: true },
    speech: 200, // with which status lines to speak are answered
    window_get_display_scale: { userScalePercent: 100, actualScalePercent: 100, autoFitted: false },
    settings_get_launch_on_startup: false,
    settings_get_visuals: { coachVoiceEnabled: true, volume: 50 },
    ostrel_get_health: { status: "idle" },
    settings_get_debug_tools_state: { allowed: false },
    settings_get_runtime_diagnostics: { version: "2.4.7" },
    settings_get_mayhem_ocr_status: { windowMode: null, exclusiveFullscreenNoticeKind: null },
    settings_get_lcu_region_mode: { mode: "auto", pathOverride: "", pathValidation: { code: "empty" } },
    settings_list_lcu_install_candidates: { candidates: [] },
    settings_get_auto_config: { recordingEnabled: true },
    recording_get_state: { status: "idle", lastError: null },
    recording_get_notices: [],
    recording_get_storage_stats: { success: true, totalBytes: 0, sessionCount: 0, availableFreeBytes: null },
    settings_get_reminder_preferences: {
        reminderDensity: "standard",
        reminderLightEnabled: true,
        laneRecallLightEnabled: true,
        reminderMultiEnabled: true,
        disabledSystemReminders: [],
    },
    training_challenge_get_profile: { offered: false },
    overlay_get_toggles: { bp: true, lane: true, draftTeamStandalone: false },
    settings_get_beta_coach_features: {
        ...Object.fromEntries(["TOP", "JUNGLE", "MID", "ADC", "SUPPORT"].map((role) => [role, { liveBubbles: role !== "SUPPORT" }])),
        questDifficulty: "standard",
        questDisplayMode: "standard",
    },
};
