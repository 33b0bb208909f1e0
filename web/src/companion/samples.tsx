import { find, type Samples } from "../../gallery/sample";
import { type Blocked, BlockedNotice } from "./blocked_notice";
import { Chat } from "./chat";
import { ChatBox } from "./chat_box";
import { Figure, type Posture, type Temper } from "./figure";
import { Menu } from "./menu";
import { Notice } from "./notice";
import type { OpenReply } from "./open_reminder";
import { Pet } from "./pet";
import { Reply } from "./reply";
import { ReplyCard } from "./reply_card";
import type { Runtime } from "./runtime";

const tempers: Temper[] = ["viviro", "didi", "general_default"];
const postures: Posture[] = ["rest", "listening", "thinking", "answering", "quiet", "asleep", "deaf"];

// The river between two woods, as a match shows it, beside an empty desktop by day and by night.
const River = () => (
    <svg class="ground" viewBox="0 0 8 8" preserveAspectRatio="none">
        <path d="M0 0H8V8H0Z" fill="#4d6b3a" />
        <path d="M0 2Q3 3 4 4T8 6V8Q5 6 4 5.5T0 4Z" fill="#3f8796" />
        <path d="M0 0H2L1 2ZM6 0L8 3V0ZM2 8L4 6.5 5 8ZM6 2L7 3 6 3.5 5 2.5Z" fill="#2c4427" />
        <path d="M3 0L8 5V4L4 0ZM0 5L3 8H2L0 6Z" fill="#9a8a5c" />
    </svg>
);
const grounds = { day: null, night: null, match: <River /> };

const owls = import.meta.glob<string>("../../../looks/night-owl/*.png", { eager: true, query: "?inline", import: "default" });
const owlAs = (posture: Posture | "idle") => owls[`../../../looks/night-owl/${posture}.png`] ?? owls["../../../looks/night-owl/idle.png"];
const Owls = ({ size }: { size: "small" | "half" | "large" }) => (
    <div class={`sheet ${size}`}>
        {Object.entries(grounds).map(([name, ground]) => (
            <div class={name}>
                {ground}
                {(size === "large" ? ["idle" as const] : postures).map((posture) => (
                    <div class="place">
                        <img class="look" src={owlAs(posture)} alt="" />
                    </div>
                ))}
            </div>
        ))}
    </div>
);

const Sheet = ({ of, size }: { of: Posture[]; size: "small" | "large" | "half" }) => (
    <div class={`sheet ${size}`}>
        {Object.entries(grounds).map(([name, ground], index) =>
            tempers
                .filter((_, temper) => size === "small" || temper === index)
                .map((temper) => (
                    <div class={name}>
                        {ground}
                        {of.map((posture) => (
                            <div class="place">
                                <Figure temper={temper} posture={posture} large={size !== "small"} />
                            </div>
                        ))}
                    </div>
                )),
        )}
    </div>
);

const nothing = () => {};
const ward: OpenReply = {
    handled: true,
    expiresAtMs: Date.now() + 60_000,
    previewId: "p-1",
    clarificationId: "p-1",
    preview: {
        action: "create",
        rule: { id: "r-1", enabled: true, text: "Ward", op: "and", cooldownSec: 30, conditions: [{ kind: "interval", value: 180 }] },
    },
};
const chat = (props: Partial<Parameters<typeof ChatBox>[0]>, height = 212): Samples[string] => ({
    show: () => <ChatBox line="" write={nothing} send={nothing} close={nothing} answer={nothing} talkKey="V" {...props} />,
    style: "companion",
    size: [288, height],
});
const reply = (text: string): Samples[string] => ({ show: () => <ReplyCard text={text} close={nothing} />, style: "companion", size: [280, 220] });
const blocked = (reason: Blocked): Samples[string] => ({
    show: () => <BlockedNotice reason={reason} temper="viviro" />,
    style: "companion",
    size: [320, 144],
});

// Whole windows, with what the program tells them
const known = (more: Partial<Runtime> = {}): { companion_session_get_state: Runtime } => ({
    companion_session_get_state: {
        session: { phase: "idle" },
        audioIngress: { muted: true, muteControlObserved: true, listening: false, capturePhase: "idle", preflightStatus: "unknown" },
        windowShell: { surfaces: [], anchorPresentation: { mode: "compact" }, fullscreenLayerPolicy: { alwaysOnTopDuringBorderlessFullscreen: true } },
        presence: { inGame: false },
        ...more,
    },
});
const said = { itemId: "t-1", text: "Nice lane! Take the wave before you go." };
const windows: Samples = {
    "window, chat": {
        show: () => <Chat />,
        answers: {
            ...known(),
            coach_voice_control: null,
            companion_input_panel_resize: { success: true },
        },
        events: {
            "tarn:companion-command-result": {
                result: { kind: "preview", previewId: "p-1", heardText: "Ward every 3 min", message: "Check the conditions." },
                pendingPreview: ward,
            },
        },
        after: () => find(".decision"),
        style: "companion",
        size: [288, 212],
    },
    "window, reply": {
        show: () => <Reply />,
        answers: {
            companion_session_claim_visible_reply: said,
            companion_session_ack_visible_reply: null,
            companion_reply_panel_resize: { success: true },
            coach_voice_control: { caption: null },
        },
        after: () => find(".reply"),
        style: "companion",
        size: [280, 70],
    },
    "window, menu": { show: () => <Menu />, answers: known(), after: () => find(".menu"), style: "companion", size: [252, 280] },
    "window, notice": {
        show: () => <Notice temper="didi" />,
        answers: known({ railGovernor: { blockReasons: ["queue_suspended", "mute_suspended"] } }),
        after: () => find(".notice"),
        style: "companion",
        size: [320, 144],
    },
    "window, figure": {
        show: () => <Pet temper="viviro" />,
        answers: {
            ...known(),
            companion_get_native_window_state: { regionHitTestGate: "" },
            companion_update_interactive_regions: { success: true },
            companion_set_anchor_presentation_mode: { success: true },
        },
        events: { "tarn:companion-session-visible-reply": [{ ...said, presentationSurface: "anchor_fallback" }] },
        after: () => find(".reply"),
        style: "companion",
        size: [300, 460],
    },
};

export default {
    small: { show: () => <Sheet of={postures} size="small" />, style: "companion", size: [560, 720] },
    large: { show: () => <Sheet of={["rest"]} size="large" />, style: "companion", size: [924, 468] },
    "large, half the size": { show: () => <Sheet of={postures} size="half" />, style: "companion", size: [1106, 714] },
    chat: chat({}, 76),
    "chat, long line": chat({ line: "When does the second dragon come, and should we take it or the tower in the middle first?" }),
    "chat, listening": chat({ hearing: "hears" }),
    "chat, no command": chat({ said: { own: "hello there", text: 'That isn\'t an in-game command. Try "enemy mid no Flash".' } }),
    "chat, no microphone": chat({ said: { text: "No microphone found.", settings: "voice-input" } }),
    "chat, asks": chat({ said: { own: "Ward every 3 min" }, open: ward }),
    "chat, asks whom": chat({
        said: { own: "对面下路死了提醒我推塔", text: "第1个条件还不明确，请补充或重新说这个条件。" },
        open: {
            ...ward,
            preview: undefined,
            choices: [
                { id: "0", label: "敌方AD" },
                { id: "1", label: "敌方辅助" },
            ],
        },
    }),
    "chat, asks how long": chat({
        said: { own: "remind me to ward when their jungler is gone" },
        open: {
            ...ward,
            preview: undefined,
            pendingRule: { ...ward.preview!.rule, conditions: [{ kind: "enemy_jungler_unseen", seconds: 15 }] },
            missing: [{ conditionIndex: 0, field: "seconds", unit: "秒", min: 15, max: 300, suggestions: [60, 90, 120] }],
        },
    }),
    "chat, long answer": chat({ said: { own: "打野在哪", text: "对面打野两分钟前在上路露面，现在多半在自己的下半区刷野。".repeat(8) } }),
    "reply, long": reply("先把线推进塔下再回城，这样对面要么丢兵，要么丢血。".repeat(16)),
    "notice, signed out": blocked("terminal"),
    "notice, queue": blocked("queue_suspended"),
    "notice, no connection": blocked("runtime_suspended"),
    ...windows,
    "owl, small": { show: () => <Owls size="small" />, style: "companion", size: [560, 240] },
    "owl, large": { show: () => <Owls size="large" />, style: "companion", size: [924, 468] },
    "owl, half the size": { show: () => <Owls size="half" />, style: "companion", size: [1106, 714] },
} satisfies Samples;
