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
const answering = (answer: unknown, more = {}) => ({ runtime_game_telemetry: answer, recording_get_setup: { settings: {} }, ...more });
const refusing = (action: string, code: string) => ({ request }: { request: { action: string } }) =>
    request.action === action ? refused(code) : state;

export default {
    "matches sent": { address, answers: answering(state), everyScale: true },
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
