import { refused, type Samples } from "../../../gallery/sample";
import type { Moment, Moments } from "./kept_moments";

const address = "/matches/moments";
const answering = (list: unknown) => ({
    coach_voice_control: ({ payload }: { payload: { op: string; action: string } }) =>
        payload.op === "reminder_moments" ? (payload.action === "list" ? list : null) : [],
});

const moment = (id: string, more: Partial<Moment>): Moment => ({
    id, game: "5210", date: Date.now() - 5_400_000, atMs: 754_000, kind: "cover", saved: true, pending: false, tracks: 7, url: null, start: 0, end: 24,
    outcome: { kills: 2, assists: 1, died: false, lane: "mid" },
    ...more,
});
const items = [
    moment("a", { saved: false }),
    moment("b", { atMs: 1_322_000, kind: "roam", pending: true, saved: false, url: "/missing.mp4", outcome: { kills: 0, assists: 1, died: true, lane: null } }),
    moment("c", { date: Date.now() - 90_000_000, kind: "review", outcome: null }),
];
const known: Moments = { scope: "s", enabled: true, recording: true, limit: 12, items };

export default {
    "moments of matches": { address, answers: answering(known), everyScale: true },
    "a moment whose clip is being made": { address: `${address}?moment=b`, answers: answering(known) },
    "all places for moments are taken": {
        address,
        answers: answering({ ...known, items: Array.from({ length: 12 }, (_, index) => moment(`m${index}`, { atMs: 300_000 + index * 61_000 })) }),
    },
    "moments are offered": { address, answers: answering({ ...known, enabled: false, items: [] }) },
    "moments need a video": { address, answers: answering({ ...known, recording: false, enabled: false, items: [] }) },
    "no moments yet": { address, answers: answering({ ...known, items: [] }) },
    "moments without an account": { address, answers: answering(refused("moments_login")) },
    "moments are introduced": {
        address: "/",
        answers: {
            runtime_get_lcu_diagnostic: { status: "ready", currentSummoner: { gameName: "Lindenwald", tagLine: "2207" } },
            coach_voice_control: ({ payload: { op, action } }: { payload: { op: string; action?: string } }) =>
                action === "intro" ? { scope: "s" } : op === "reminder_moments" ? null : [],
        },
    },
} satisfies Samples;
