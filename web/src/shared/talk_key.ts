import { source } from "./source";

/** What the player holds while he speaks during a match; empty when he has no key for it. */
export const talkKey = source<{ combo: string }>({
    ask: "coach_voice_control",
    args: { payload: { op: "ptt_key" } },
    event: "tarn:shortcuts-updated",
    everyones: true,
});
