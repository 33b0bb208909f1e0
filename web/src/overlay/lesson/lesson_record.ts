import { steadyNow } from "../../shared/clock";
import type { Guidance } from "../contract";
import { recordTeaching } from "../heard";
import type { Narration, TeachingQueue } from "./lesson";

/** "tarn:mainline-teaching-signal": how the player stands in his lane; or that the match is loading. */
export interface Signal {
    gameTime?: number;
    level?: number;
    loading?: boolean;
}

const skipTakesMs = 1000;

/** What becomes of a match's lesson, written into the record of the match. */
export class LessonRecord {
    private signal: Signal = {};
    private match = "";
    private queue: TeachingQueue | null = null;
    private pause = { pauseId: "", reason: "manual", cardId: "", startAtMs: 0 };
    private skippedAt = -Infinity;

    follow(signal: Signal) {
        this.signal = signal;
    }

    take(queue: TeachingQueue | null, match = "") {
        this.queue = queue;
        this.match = match || this.match;
    }

    /** The moment, as the record has it. */
    moment() {
        const { gameTime, level, loading } = this.signal;
        return loading ? { moment: "loading" } : { gameTime, level };
    }

    add(event: string, { nativeId, paragraph, voiceContext: { gameId } }: Pick<Narration, "nativeId" | "paragraph" | "voiceContext">) {
        recordTeaching(gameId, { event, eventId: `${nativeId}:${event}`, paragraphId: paragraph.id, ...this.moment() });
    }

    addPause(paused: boolean, cardId = "") {
        const now = Math.max(Date.now(), paused ? 0 : this.pause.startAtMs); // the clock may have been set back
        if (paused) this.pause = { ...this.pause, pauseId: crypto.randomUUID(), cardId, startAtMs: now };
        const event = paused ? "pause_start" : "pause_end";
        const gameTime = this.signal.gameTime ?? 0;
        recordTeaching(this.match, { ...this.pause, event, eventId: `${this.pause.pauseId}:${event}`, atMs: now, gameTime });
    }

    /** The player skips what is being said, whatever it is. */
    skips() {
        this.skippedAt = steadyNow();
    }

    /** Most lessons are told by reminders, each a paragraph with its words for a subtitle. */
    addCard({ teachingSubtitle, speech, coachNoticeDecision: notice }: Guidance, isCutOff: boolean) {
        const paragraph = this.queue?.paragraphs?.find(({ text }) => text && text === teachingSubtitle);
        const isSkipped = isCutOff && steadyNow() - this.skippedAt < skipTakesMs;
        if (!paragraph || (isCutOff && !isSkipped)) return;
        const nativeId = speech?.receiptId ?? notice?.fireId ?? "";
        this.add(isSkipped ? "skipped" : "delivered", { nativeId, paragraph, voiceContext: { gameId: this.match } });
    }
}
