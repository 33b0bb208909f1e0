import type { Playing } from "./sound";

/** Something to say, and how the program knows it. */
export interface Line {
    decision: object; // what the program decided, as it sent it
    text: string;
    locale?: string;
    priority?: number;
    startBeforeMs: number; // by the steady clock
    captionMs?: number; // how long the text is shown; none when it is only spoken
    gameId: string;
    receiptId?: string; // none where the program wants to hear nothing of the line
    semanticKey: string;
    /** Called when it is this line's turn; the voice waits for it. */
    begin?(): Promise<void>;
    /** Told of its sound: that it has begun, and how it came to its end. */
    heard?(phase: Phase, token: string): unknown;
    /** Gets the sound itself when it has begun. */
    playing?(sound: Playing): unknown;
}

/** Begins to speak a text; gives a promise of its end. Aborting ends it at once. Rejects where there is no sound. */
export type Speak = (text: string, locale: string, signal: AbortSignal) => Promise<Playing>;

export type Phase = "started" | "ended" | "interrupted" | "failed" | "skipped";

export interface Ports {
    claim(token: string, line: Line): Promise<{ granted: boolean; reason: string }>;
    renew(token: string): Promise<{ granted: boolean }>;
    release(token: string): Promise<unknown>;
    receipt(line: Line, phase: Phase, token: string, reason?: string, playbackMode?: string): Promise<unknown>;
    speak: Speak;
    now(): number;
    sleep(ms: number): Promise<void>;
}

const busy = { granted: false, reason: "audio_busy" };
const worthWaitingFor = new Set([busy.reason, "teaching_wait"]);
const priorityOf = ({ priority = 0 }: Line) => priority;
const retryMs = 250;
const renewMs = 300; // a busy machine may be two seconds late, and then the voice is lost

/** The lines of one window: what the program lets speak, speaks; every line's fate is reported. */
export class Voice {
    private readonly waiting = new Set<Line>();
    private readonly claims = new Map<string, AbortController>(); // by token

    constructor(private readonly ports: Ports) {}

    /** Ends the line that is being spoken: the given one, or any. Those that haven't begun ask again. */
    interrupt(token?: string) {
        for (const [own, stop] of this.claims) if (!token || token === own) stop.abort();
    }

    /** Why the line was refused; null when it had its turn. */
    async say(line: Line): Promise<string | null> {
        for (;;) {
            const refusal = await this.settle(line);
            if (refusal !== undefined) return refusal;
        }
    }

    /** Undefined when the line had to give way before it began. */
    private async settle(line: Line) {
        const token = crypto.randomUUID();
        const stop = new AbortController();
        this.claims.set(token, stop); // the program may take the voice away again before its answer is here
        try {
            const refusal = await this.waitForTurn(line, token);
            if (!refusal) return (await this.play(line, token, stop)) ? null : undefined;
            await this.ports.receipt(line, "skipped", token, refusal);
            return refusal;
        } finally {
            stop.abort();
            this.claims.delete(token);
            await this.ports.release(token);
        }
    }

    /** Why the line can't be spoken any more; nothing once it is its turn. */
    private async waitForTurn(line: Line, token: string) {
        this.waiting.add(line);
        try {
            for (;;) {
                const { granted, reason } = this.mustYield(line) ? busy : await this.ports.claim(token, line);
                if (granted) return null;
                if (!worthWaitingFor.has(reason)) return reason;
                if (this.ports.now() + retryMs >= line.startBeforeMs) return "voice_expired";
                await this.ports.sleep(retryMs);
            }
        } finally {
            this.waiting.delete(line);
        }
    }

    /** A more pressing line that waits too would cut this one off as soon as it had begun. */
    private mustYield(line: Line) {
        return [...this.waiting].some((other) => priorityOf(other) > priorityOf(line));
    }

    private async play(line: Line, token: string, stop: AbortController) {
        const { text, locale = "zh-CN", captionMs } = line;
        const stopped = new Promise<void>((done) => stop.signal.addEventListener("abort", () => done()));
        void this.keepLease(token, stop);
        await line.begin?.();
        if (stop.signal.aborted) return false;
        const sound = await this.ports.speak(text, locale, stop.signal).catch(() => null);
        const playbackMode = sound ? "audio" : "caption_only";
        const report = (phase: Phase, reason = "") => {
            if (sound) line.heard?.(phase, token);
            return this.ports.receipt(line, phase, token, reason, playbackMode);
        };
        if (stop.signal.aborted) return false;
        try {
            if (!sound && !captionMs) throw "no_sound";
            if (sound) line.playing?.(sound);
            await report("started");
            await (sound?.end ?? Promise.race([this.ports.sleep(captionMs!), stopped]));
            await report(stop.signal.aborted ? "interrupted" : "ended");
        } catch (error) {
            await report("failed", String(error));
        }
        return true;
    }

    private async keepLease(token: string, stop: AbortController) {
        for (;;) {
            await this.ports.sleep(renewMs);
            if (stop.signal.aborted) return;
            const { granted } = await this.ports.renew(token).catch(() => ({ granted: false }));
            if (!granted) return stop.abort();
        }
    }
}
