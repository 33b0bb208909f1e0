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

/** What became of a paragraph that a reminder has told. */
interface Told {
    gameId: string;
    text: string;
    event: "delivered" | "skipped";
    eventId: string;
    gameTime?: number;
    level?: number;
}

const skipTakesMs = 1000;

/** What becomes of a match's lesson, written into the record of the match. */
export class LessonRecord {
    private signal: Signal = {};
    private match = "";
    private queue: TeachingQueue | null = null;
    private pause = { pauseId: "", reason: "manual", cardId: "", startAtMs: 0 };
    private skippedAt = -Infinity;
    private early: Told[] = []; // told before this page knew the lesson

    follow(signal: Signal) {
        this.signal = signal;
    }

    take(queue: TeachingQueue | null, match = "") {
        this.queue = queue;
        this.match = match || this.match;
        this.early = this.early.filter((told) => (!match || told.gameId === match) && !this.addTold(told));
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

    /** Most lessons are told by reminders, each a paragraph with its words for a subtitle. False where one that was cut off
     * can still be read. */
    addCard({ teachingSubtitle: text, speech, coachNoticeDecision: notice, voiceContext }: Guidance, isCutOff: boolean) {
        if (isCutOff && steadyNow() - this.skippedAt >= skipTakesMs) return false;
        if (!text || !voiceContext?.gameId) return true;
        const event = isCutOff ? "skipped" : "delivered";
        const eventId = `${speech?.receiptId ?? notice?.fireId}:${event}`;
        const told: Told = { gameId: voiceContext.gameId, text, event, eventId, gameTime: notice?.observedAtGameTime, level: this.signal.level };
        if (!this.addTold(told)) this.early.push(told);
        return true;
    }

    /** False while the lesson that it belongs to isn't known. */
    private addTold({ gameId, text, ...report }: Told) {
        const paragraph = gameId === this.match && this.queue?.paragraphs?.find((each) => each.text === text);
        if (!paragraph) return false;
        recordTeaching(gameId, { ...report, paragraphId: paragraph.id });
        return true;
    }
}
