import { clickOn, find, never, refused, type Samples } from "../../../gallery/sample";
import { Invitation } from "./invite";

const address = "/settings/data";
const state = {
    schemaVersion: "game_telemetry_state_v1",
    available: true,
    enabled: true,
    channel: "beta",
    inviteEligible: false,
    inviteTrigger: null,
    uploadedCount: 12,
    pendingCount: 2,
};
const capture = { captureId: "7001", role: "JUNGLE", updatedAtUnixMs: 1_750_000_000_000, sizeBytes: 38_400_000, inProgress: false };
const calibration = {
    available: true,
    enabled: true,
    consentVersion: "status_calibration_v1",
    gameInProgress: false,
    captures: [{ ...capture, captureId: "7002", inProgress: true }, capture, { ...capture, captureId: "7000", role: "UNKNOWN" }],
};
const answering = (answer: unknown, more = {}) => ({
    runtime_game_telemetry: answer,
    runtime_status_calibration: { ...calibration, captures: [] },
    recording_get_setup: { settings: {} },
    ...more,
});
const refusing = (action: string, code: string) => ({ request }: { request: { action: string } }) =>
    request.action === action ? refused(code) : state;

export default {
    "matches sent": { address, answers: answering(state, { runtime_status_calibration: calibration }), everyScale: true },
    "matches can't be kept": {
        address,
        answers: answering(state, {
            runtime_status_calibration: ({ request }: { request: { action: string } }) =>
                request.action === "configure" ? refused("calibration_storage_failed") : calibration,
        }),
        after: async () => {
            await find(".settings-rows .switch");
            await clickOn(".settings-rows .row:nth-last-child(2) .switch")();
        },
    },
    "not in the beta": { address, answers: answering({ ...state, channel: "stable", enabled: false, uploadedCount: 1, pendingCount: 0 }) },
    "the recording keeps no data": {
        address,
        answers: answering(state, { recording_get_setup: { settings: { telemetryEnabled: false } } }),
    },
    "the service is silent": { address, answers: answering(never) },
    "nobody is signed in": { address, answers: answering(refused("game_telemetry_unavailable")) },
    "what is stored can't be read": { address, answers: answering(refused("game_telemetry_storage_failed")) },
    "switched on too soon": {
        address,
        answers: answering(({ request }: { request: { action: string } }) =>
            request.action === "setEnabled" ? refused("game_telemetry_unavailable") : { ...state, enabled: false },
        ),
        after: clickOn(".settings-rows .switch"),
    },
    "the deletion takes longer": {
        address,
        answers: answering(refusing("deleteMine", "game_telemetry_unavailable")),
        after: async () => {
            await find(".settings-rows .switch");
            [...document.querySelectorAll<HTMLElement>(".settings-rows button")].at(-1)!.click();
            await clickOn("dialog .danger")();
        },
    },
    "an invitation": {
        show: () => <Invitation />,
        answers: answering({ ...state, channel: "stable", enabled: false, inviteEligible: true, inviteTrigger: "games_10" }),
    },
} satisfies Samples;
