import type { Guidance, Phase } from "./contract";

/** Begins to speak a text; gives a promise of its end. Aborting ends it at once. Rejects where there is no sound. */
export type Speak = (text: string, locale: string, signal: AbortSignal) => Promise<{ end: Promise<void> }>;

export interface Ports {
    claim(token: string, card: Guidance): Promise<{ granted: boolean; reason: string }>;
    renew(token: string, card: Guidance): Promise<{ granted: boolean; reason: string }>;
    release(token: string): Promise<unknown>;
    receipt(card: Guidance, phase: Phase, token: string, reason?: string, playbackMode?: string): Promise<unknown>;
    speak: Speak;
    now(): number;
    sleep(ms: number): Promise<void>;
}

const busy = { granted: false, reason: "audio_busy" };
const worthWaitingFor = new Set([busy.reason, "teaching_wait"]);
const priorityOf = ({ speech }: Guidance) => speech?.priority ?? 0;
const retryMs = 250;
const renewMs = 1000;

/** The lines of one overlay: what the program lets speak, speaks; every line's fate is reported. */
export class Voice {
    private readonly waiting = new Set<Guidance>();
    private readonly claims = new Map<string, AbortController>(); // by token

    constructor(private readonly ports: Ports) {}

    /** Ends the line that is being spoken: the given one, or any. Those that haven't begun ask again. */
    interrupt(token?: string) {
        for (const [own, stop] of this.claims) if (!token || token === own) stop.abort();
    }

    async say(card: Guidance) {
        const { speech } = card;
        if (!speech?.enabled || speech.suppressionReason || !speech.text) return;
        while (!(await this.settle(card)));
    }

    /** False when the line had to give way before it began. */
    private async settle(card: Guidance) {
        const token = crypto.randomUUID();
        const stop = new AbortController();
        this.claims.set(token, stop); // the program may take the voice away again before its answer is here
        try {
            const refusal = await this.waitForTurn(card, token);
            if (!refusal) return await this.play(card, token, stop);
            await this.ports.receipt(card, "skipped", token, refusal);
            return true;
        } finally {
            stop.abort();
            this.claims.delete(token);
            await this.ports.release(token);
        }
    }

    /** Why the line can't be spoken any more; nothing once it is its turn. */
    private async waitForTurn(card: Guidance, token: string) {
        const until = card.speech?.startBeforeMs ?? card.speech?.expiresAtMs ?? 0;
        this.waiting.add(card);
        try {
            for (;;) {
                const { granted, reason } = this.mustYield(card) ? busy : await this.ports.claim(token, card);
                if (granted) return null;
                if (!worthWaitingFor.has(reason)) return reason;
                if (this.ports.now() + retryMs >= until) return "voice_expired";
                await this.ports.sleep(retryMs);
            }
        } finally {
            this.waiting.delete(card);
        }
    }

    /** A more pressing line that waits too would cut this one off as soon as it had begun. */
    private mustYield(card: Guidance) {
        return [...this.waiting].some((other) => priorityOf(other) > priorityOf(card));
    }

    private async play(card: Guidance, token: string, stop: AbortController) {
        const { text = "", locale = "zh-CN", estimatedDurationMs = 0 } = card.speech!;
        const stopped = new Promise<void>((done) => stop.signal.addEventListener("abort", () => done()));
        void this.keepLease(card, token, stop);
        const sound = await this.ports.speak(text, locale, stop.signal).catch(() => null);
        // Without sound the caption stands for as long as the line would have taken.
        const playbackMode = sound ? "audio" : "caption_only";
        const report = (phase: Phase, reason = "") => this.ports.receipt(card, phase, token, reason, playbackMode);
        if (stop.signal.aborted) return false;
        try {
            await report("started");
            await (sound?.end ?? Promise.race([this.ports.sleep(estimatedDurationMs), stopped]));
            await report(stop.signal.aborted ? "interrupted" : "ended");
        } catch (error) {
            await report("failed", String(error));
        }
        return true;
    }

    private async keepLease(card: Guidance, token: string, stop: AbortController) {
        for (;;) {
            await this.ports.sleep(renewMs);
            if (stop.signal.aborted) return;
            const { granted } = await this.ports.renew(token, card).catch(() => ({ granted: false }));
            if (!granted) return stop.abort();
        }
    }
}
