import { steadyNow, steadyTime } from "../shared/clock";
import { native } from "../shared/native";
import { source } from "../shared/source";
import type { Hearing } from "../shared/talk";
import type { Posture } from "./figure";

/** What the program knows of the companion, as far as its windows show it. */
export interface Runtime {
    session: { phase: "idle" | "queueing" | "streaming" | "listening" | "replying" | "suspended" | "ended" };
    audioIngress: {
        muted: boolean;
        /** The player has chosen whether it is quiet. */
        muteControlObserved: boolean;
        listening: boolean;
        capturePhase: "idle" | "recording" | "transcribing" | "submitting" | "failed";
        preflightCheckedAtMs?: number | null;
        preflightStatus: "unknown" | "device_available" | "ready" | "no_input_device" | "capture_initialization_failed";
    };
    windowShell: {
        surfaces: { key: string; visible: boolean; focusable: boolean }[];
        anchorPresentation: { mode: "compact" | "character" };
        fullscreenLayerPolicy: { alwaysOnTopDuringBorderlessFullscreen: boolean };
    };
    railGovernor?: { blockReasons: string[] };
    presence: { inGame: boolean };
}

export const runtime = source<Runtime>({
    ask: "companion_session_get_state",
    event: "tarn:companion-changed",
    arrived: ({ audioIngress: { preflightCheckedAtMs: checked, ...audio }, ...told }) => ({
        ...told,
        audioIngress: { ...audio, preflightCheckedAtMs: checked && steadyTime(checked) },
    }),
});

export const isQuiet = ({ audioIngress: { muted, muteControlObserved } }: Runtime) => muted && muteControlObserved;
export const isAsleep = ({ session: { phase } }: Runtime) => phase === "suspended";
export const showsNotice = ({ windowShell: { surfaces } }: Runtime) => surfaces.some(({ key, visible }) => key === "blocking_panel" && visible);

const deafAfter = ["no_input_device", "capture_initialization_failed"];
const deafForMs = 60_000; // it needn't hang its head for ever where there is no microphone
const isDeaf = ({ preflightStatus, preflightCheckedAtMs }: Runtime["audioIngress"]) =>
    deafAfter.includes(preflightStatus) && steadyNow() < (preflightCheckedAtMs ?? 0) + deafForMs;
const doingWhile = { recording: "listening", transcribing: "thinking", submitting: "thinking" } as const;

/** What the figure shows; the first that holds. */
export const postureOf = (now: Runtime): Posture => {
    const { session, audioIngress: audio } = now;
    if (isAsleep(now) || session.phase === "ended") return "asleep";
    if (session.phase === "replying") return "answering";
    const doing = doingWhile[audio.capturePhase as keyof typeof doingWhile];
    if (doing) return doing;
    if (isQuiet(now)) return "quiet";
    if (isDeaf(audio)) return "deaf";
    if (audio.listening) return "listening";
    return session.phase === "queueing" ? "thinking" : "rest";
};

/** What the menu leaves to the figure's window, which alone may do it. */
export interface Wish {
    listens?: boolean;
    large?: boolean;
    hide?: true;
}
/** How far the figure is with what the player says to it; the text box shows it. */
export interface Heard {
    hearing: Hearing;
    trouble?: string;
}
interface Told {
    "tarn:companion-writing": boolean;
    /** He has said what he wanted, and plays. */
    "tarn:companion-plays-on": true;
    "tarn:companion-wish": Wish;
    "tarn:companion-heard": Heard;
}
/** Tells the companion's other windows. */
export const tell = <Event extends keyof Told>(event: Event, value: Told[Event]) => native.emit(event, [value]);
