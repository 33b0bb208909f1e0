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
    /** As long as it holds. It comes back after what took its place for a moment, unless that was as important. */
    stays?: boolean;
    /** From then on it may not be true any more, so it isn't begun. */
    holdsUntil: number;
    reminderId?: string;
    decision?: Decision;
    /** The text's parts, where it answers a question. */
    answer?: AnswerText;
    /** The one that it is of. */
    reminder?: Reminder;
    /** The voice is asked to speak it, and it appears when that begins. */
    voiced?: boolean;
}

export const answerRank = 0;
export const pressingRank = 1;
export const reminderRank = 2;
const leastMs = 2000;
const readMs = 8000;

/** Lets texts take turns. None takes the place of a more important one that can still be read, not even while it is
 * spoken. Otherwise the one that is being spoken goes before those that are only read. */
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
        return this.shown && this.shown.text !== text && this.mayFollow(text, now) ? Math.max(0, this.shown.since + leastMs - now) : 0;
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
        if (!this.shown || now >= this.shown.since + leastMs) {
            if (this.shown && this.shown.text !== this.spoken && now >= this.shown.until) this.shown = null;
            const next = this.next(now);
            if (next) this.show(next, now);
        }
        const changesAt = this.changesAt(now);
        if (!this.shown) return { text: null, changesAt };
        const { text, panel, decision, reminder, answer } = this.shown.text;
        return { text, panel, decision, reminder, answer, changesAt };
    }

    private next(now: number) {
        const shown = this.shown?.text;
        const [first] = this.waiting.filter(({ voiced }) => !voiced).sort((a, b) => a.rank - b.rank);
        if (first?.rank === answerRank) return first; // he has asked for it
        if (shown && this.spoken === shown) return null;
        if (this.spoken && this.waiting.includes(this.spoken) && this.mayFollow(this.spoken, now)) return this.spoken;
        return first && this.mayFollow(first, now) ? first : null;
    }

    /** What stays for long makes room for reminders once it has been read: some can only be read, and not later. */
    private mayFollow({ rank }: Text, now: number) {
        if (!this.shown || rank <= this.shown.text.rank) return true;
        return rank === reminderRank && !!this.shown.text.stays && now >= this.shown.since + readMs;
    }

    private show(text: Text, now: number) {
        const before = this.shown;
        this.waiting = this.waiting.filter((other) => other !== text);
        if (before?.text.stays && text.rank !== pressingRank && now < before.until) {
            before.text.rank = Math.max(before.text.rank, text.rank + 0.5); // it comes back when that has been read
            this.waiting.push(before.text);
        }
        this.shown = { text, since: now, until: text.stays ? text.holdsUntil : now + text.showMs };
    }

    private changesAt(now: number) {
        if (!this.shown) return Infinity;
        const { text, since, until } = this.shown;
        const rested = since + leastMs;
        if (this.next(now)) return rested;
        if (text === this.spoken) return Infinity;
        const isUnread = text.stays && now < since + readMs;
        return Math.max(rested, isUnread ? Math.min(until, since + readMs) : until);
    }
}
