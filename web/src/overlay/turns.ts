import { readingMs } from "../shared/reading_time";
import type { AnswerText, Reminder } from "./contract";
import type { Decision } from "./viewed";

/** Something to read at the top of the overlay, where there is room for one text. */
export interface Text {
    text: string;
    /** Its place in the order: 0 goes first. */
    rank: number;
    /** The panel that it belongs to, where that isn't the usual one. */
    panel?: string;
    /** How long it stays when nothing else waits. */
    showMs: number;
    /** From then on it may not be true any more, so it isn't begun. */
    holdsUntil: number;
    /** The player has to know it at once. */
    isUrgent?: boolean;
    reminderId?: string;
    decision?: Decision;
    /** The text's parts, where it answers a question. */
    answer?: AnswerText;
    /** The one that it is of. */
    reminder?: Reminder;
    /** The voice is asked to speak it, and it appears when that begins. */
    voiced?: boolean;
    /** Called when it has been there as long as reading it takes. */
    read?(): unknown;
}

export const answerRank = 0;
export const lessonRank = 2;
const restRank = 3;
export const noticeRank = 4;
const leastMs = 2000;
const holdsMs = 20_000; // from when it was first shown, what an answer says is true

/** How long a text stays though another one waits. */
const staysMs = ({ text, showMs }: Text) => Math.max(leastMs, Math.min(readingMs(text), showMs));

/** Lets texts take turns. The one that is being spoken goes before those that are only read. Each can be read to its end,
 * unless the next one can't wait for that. An answer that had to make room earlier has the rest of its time afterwards, as
 * long as it is true. */
export class Turns {
    private waiting: Text[] = [];
    private spoken: Text | null = null;
    private shown: { text: Text; since: number; until: number } | null = null;

    add(text: Text, now: number) {
        const isSame = (other?: Text) => !text.voiced && !other?.voiced && other?.text === text.text;
        // A card that comes again while it can be read only stays longer.
        if (isSame(this.shown?.text)) this.shown!.until = now + text.showMs;
        else this.waiting = [...this.waiting.filter((other) => !isSame(other)), text];
    }

    /** Takes the place of an earlier text of the same panel. */
    replace(text: Text) {
        if (this.shown?.text.panel === text.panel) this.shown = null;
        this.waiting = [...this.waiting.filter(({ panel }) => panel !== text.panel), text];
    }

    /** The voice is ready for this text. Gives the time until both can begin. */
    speak(text: Text, now: number) {
        if (!this.waiting.includes(text) && this.shown?.text !== text) return 0; // withdrawn
        this.spoken = text;
        return this.shown && this.shown.text !== text ? Math.max(0, this.shown.since + leastMs - now) : 0;
    }

    /** The voice has done with this text. One that it never began waits like those that are only read. */
    silence(text: Text) {
        text.voiced = false;
        if (this.spoken === text) this.spoken = null;
    }

    /** Takes away the text of one reminder, or all. */
    withdraw(reminderId?: string) {
        const stays = (text?: Text | null) => reminderId !== undefined && text?.reminderId !== reminderId;
        this.waiting = this.waiting.filter(stays);
        if (!stays(this.spoken)) this.spoken = null;
        if (!stays(this.shown?.text)) this.shown = null;
    }

    /** Takes away what the player has read. The next text may follow at once. */
    dismiss() {
        if (this.spoken === this.shown?.text) this.spoken = null;
        this.shown = null;
    }

    /** What is to be read now, and when that may change by itself. */
    at(now: number): Pick<Partial<Text>, "panel" | "decision" | "reminder" | "answer"> & { text: string | null; changesAt: number } {
        this.waiting = this.waiting.filter((text) => text === this.spoken || text.holdsUntil > now);
        if (this.shown && this.shown.text !== this.spoken && now >= this.endsAt(this.shown)) {
            this.shown.text.read?.();
            this.shown = null;
        }
        const next = this.followers().find((text) => this.beginsAt(text) <= now);
        if (next) this.show(next, now);
        const changesAt = this.changesAt();
        if (!this.shown) return { text: null, changesAt };
        const { text, panel, decision, reminder, answer } = this.shown.text;
        return { text, panel, decision, reminder, answer, changesAt };
    }

    /** What may take the place of the text that stands there, the most important first. */
    private followers() {
        const now = this.shown?.text;
        const read = this.waiting.filter(({ voiced }) => !voiced).sort((a, b) => a.rank - b.rank);
        const answers = read.filter(({ rank }) => rank === answerRank);
        if (answers.length) return answers; // he has asked for them
        if (this.spoken) return this.spoken === now ? [] : [this.spoken];
        const lastRank = now?.rank === answerRank ? lessonRank : (now?.rank ?? Infinity);
        return read.filter(({ rank }) => rank <= lastRank);
    }

    private beginsAt(next: Text) {
        if (!this.shown) return -Infinity;
        const { text, since } = this.shown;
        const readAt = since + staysMs(text);
        const canWait = next !== this.spoken && next.rank !== answerRank && !next.isUrgent && next.holdsUntil > readAt;
        return canWait ? readAt : since + leastMs;
    }

    private endsAt({ since, until }: { since: number; until: number }) {
        return Math.max(until, since + leastMs);
    }

    private show(text: Text, now: number) {
        this.waiting = this.waiting.filter((other) => other !== text);
        if (this.shown) {
            const { text: before, since, until } = this.shown;
            if (now >= since + staysMs(before)) before.read?.();
            else if ([answerRank, restRank].includes(before.rank)) {
                const holdsUntil = before.rank === restRank ? before.holdsUntil : since + holdsMs - leastMs;
                this.waiting.push({ ...before, rank: restRank, showMs: until - now, holdsUntil });
            }
        }
        const goneBy = text.rank === restRank ? text.holdsUntil + leastMs : Infinity;
        this.shown = { text, since: now, until: Math.min(now + text.showMs, goneBy) };
    }

    private changesAt() {
        if (!this.shown) return Infinity;
        const ends = this.shown.text === this.spoken ? Infinity : this.endsAt(this.shown);
        return Math.min(ends, ...this.followers().map((text) => this.beginsAt(text)));
    }
}
