import { clickOn, find, refused, type Samples } from "../../../gallery/sample";

const address = "/settings/voice-input";
const showing = (status: unknown): Samples[string] => ({
    address,
    answers: {
        coach_voice_control: ({ payload }: { payload: { op: string } }) => (payload.op === "ptt_key" ? { combo: "V" } : []),
        companion_local_asr_get_status: status,
    },
    after: () => find("[role=radiogroup]"),
});
const recognition = (state: string, message = "") => ({ state, message, downloadedBytes: 412e6, totalBytes: 1.04e9 });

export default {
    "to download": showing(recognition("missing")),
    downloading: showing(recognition("downloading")),
    "download failed": showing(recognition("failed", "本地语音组件下载中断，请检查网络后重试")),
    ready: { ...showing(recognition("ready")), everyScale: true },
    "a key that is another shortcut": {
        address,
        answers: {
            coach_voice_control: ({ payload: { op, combo } }: { payload: { op: string; combo?: string } }) =>
                op !== "ptt_key" ? [] : combo === undefined ? { combo: "V" } : refused('shortcut_registry_invalid:{"valid":false}'),
            companion_local_asr_get_status: recognition("ready"),
        },
        after: async () => {
            await clickOn("[role=radio]:nth-child(4)")();
            await find(".failed");
        },
    },
    "signed out": showing(refused("auth_required")),
    "in a match": showing(refused("game_voice_active")),
} satisfies Samples;
