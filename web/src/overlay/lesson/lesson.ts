/** What the coach teaches in this match, in the order in which it is told. */
export interface TeachingQueue {
    cardId?: string;
    revision?: string;
    paragraphs?: { id?: string; text?: string | null }[];
    /** Reminders tell it, each at its moment. */
    reminderDelivery?: boolean;
}

/** A part of a paragraph, as the program gives it to be spoken. */
export interface Narration {
    nativeId: string;
    cardId?: string;
    revision?: string;
    paragraph: { id?: string; voiceOnly?: boolean };
    loading: boolean;
    partIndex: number;
    text: string;
    nextPartText: string | null;
    voiceContext: { gameId: string };
    speech: { priority: number; expiresAtMs: number; locale: string };
}

export interface Asked {
    cardId?: string;
    revision?: string;
    paragraphId: string;
    partIndex: number;
    resumeNativeId?: string;
}

/** What became of a part: the player heard it to its end, it was cut off, it waited too long, or it wasn't wanted. */
export type Outcome = "heard" | "requeued" | "expired" | "refused";

export interface Ports {
    /** Rejects when it isn't the moment for this part. */
    ask(part: Asked): Promise<Narration>;
    tell(part: Narration): Promise<Outcome>;
    /** Ends the part that is being told, or is about to be. */
    stop(): void;
    /** What the record of the match says of a paragraph: "delivered" when all of it was told. */
    record(fate: "delivered" | "skipped" | "requeued" | "expired", part: Narration): void;
    /** The player has the lesson wait, or go on. */
    paused(paused: boolean, cardId?: string): void;
}

/** What the player may want of the lesson, in his own words. */
export type Action = "previous" | "next" | "skip" | "pause" | "resume";

/** Tells a lesson paragraph by paragraph, each when the program says that it is its moment. */
export class Lesson {
    private match = "";
    private queue: TeachingQueue = {};
    private readonly next = new Map<string, number>(); // the parts to go on with
    private readonly done = new Set<string>();
    private readonly refused = new Set<string>(); // until the player stands differently
    private lastId?: string;
    private current?: string;
    private latest?: string; // of the paragraphs that were begun
    private paused = false;

    constructor(private readonly ports: Ports) {}

    /** The same lesson comes again and again, sometimes with one more paragraph. In another match it is told anew. */
    take(queue: TeachingQueue | null, match = "") {
        const { cardId, revision } = queue ?? {};
        const isOtherMatch = match !== "" && this.match !== "" && match !== this.match; // for a moment it may be unknown
        if (isOtherMatch || cardId !== this.queue.cardId || revision !== this.queue.revision)
            for (const memory of [this.next, this.done, this.refused]) memory.clear();
        if (isOtherMatch) this.paused = false;
        this.match = match || this.match;
        this.queue = queue ?? {};
    }

    /** The player stands differently now, or some time has passed. */
    async look() {
        this.refused.clear();
        if (this.current !== undefined) return;
        while (!this.paused) {
            const paragraph = this.queue.paragraphs?.find(({ id }) => id && !this.done.has(id) && !this.refused.has(id));
            if (!paragraph) return;
            this.current = this.latest = paragraph.id!;
            try {
                await this.tell(this.current, this.queue);
            } finally {
                this.current = undefined;
            }
        }
    }

    /** The player doesn't want to hear the rest of this paragraph. */
    skip() {
        if (this.current !== undefined) this.done.add(this.current);
    }

    /** False when there is nothing to do it with. What is to be told then begins with the next look. */
    steer(action: Action) {
        if (action === "pause" || action === "resume") return this.pause(action === "pause");
        if (action === "previous") return this.goBack();
        if (this.current === undefined) return false;
        this.skip();
        this.ports.stop();
        return true;
    }

    private pause(paused: boolean) {
        const { paragraphs = [], reminderDelivery: isOthers } = this.queue;
        if (paused === this.paused || !paragraphs.length) return false;
        if (paused && isOthers && this.current === undefined) return false; // nobody can have reminders wait
        this.paused = paused;
        this.ports.paused(paused, this.queue.cardId);
        if (paused) this.ports.stop();
        return true;
    }

    /** To the paragraph before this one; between two, to the one that was told last. */
    private goBack() {
        const ids = this.queue.paragraphs?.map(({ id }) => id) ?? [];
        const before = ids[ids.indexOf(this.latest) - (this.current === undefined ? 0 : 1)];
        if (before === undefined || this.paused) return false;
        this.done.delete(before);
        this.next.delete(before);
        if (this.current !== undefined) this.ports.stop();
        return true;
    }

    private async tell(paragraphId: string, { cardId, revision }: TeachingQueue) {
        const { match } = this;
        const isCurrent = () => match === this.match && cardId === this.queue.cardId && revision === this.queue.revision;
        while (isCurrent() && !this.done.has(paragraphId)) {
            const partIndex = this.next.get(paragraphId) ?? 0;
            const part = await this.ports
                .ask({ cardId, revision, paragraphId, partIndex, resumeNativeId: this.lastId })
                .catch(() => null);
            if (part) this.lastId = part.nativeId;
            const outcome = part ? await this.ports.tell(part) : "refused";
            if (!isCurrent()) return;
            if (!part || outcome === "refused") return void this.refused.add(paragraphId);
            if (this.done.has(paragraphId)) return this.ports.record("skipped", part);
            if (outcome !== "heard") {
                this.refused.add(paragraphId);
                return this.ports.record(outcome, part);
            }
            this.next.set(paragraphId, partIndex + 1);
            if (part.nextPartText !== null) continue;
            this.done.add(paragraphId);
            this.ports.record("delivered", part);
        }
    }
}
