/** What the coach teaches in this match, in the order in which it is told. */
export interface TeachingQueue {
    cardId?: string;
    revision?: string;
    paragraphs?: { id?: string }[];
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

export interface Ports {
    /** Rejects when it isn't the moment for this part. */
    ask(part: Asked): Promise<Narration>;
    /** Whether the player has heard it to its end. */
    tell(part: Narration): Promise<boolean>;
    /** Ends the part that is being told, or is about to be. */
    stop(): void;
    /** A whole paragraph has been told. */
    told(part: Narration): void;
}

/** What the player may want of the lesson, in his own words. */
export type Action = "previous" | "next" | "skip" | "pause" | "resume";

/** Tells a lesson paragraph by paragraph, each when the program says that it is its moment. */
export class Lesson {
    private queue: TeachingQueue = {};
    private readonly next = new Map<string, number>(); // the parts to go on with
    private readonly done = new Set<string>();
    private readonly refused = new Set<string>(); // until the player stands differently
    private lastId?: string;
    private current?: string;
    private latest?: string; // of the paragraphs that were begun
    private paused = false;

    constructor(private readonly ports: Ports) {}

    /** The same lesson comes again and again, sometimes with one more paragraph. */
    take(queue: TeachingQueue | null) {
        const { cardId, revision } = queue ?? {};
        if (cardId !== this.queue.cardId || revision !== this.queue.revision)
            for (const memory of [this.next, this.done, this.refused]) memory.clear();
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
        if (paused === this.paused || !this.queue.paragraphs?.length) return false;
        this.paused = paused;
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
        const isCurrent = () => cardId === this.queue.cardId && revision === this.queue.revision;
        while (isCurrent() && !this.done.has(paragraphId)) {
            const partIndex = this.next.get(paragraphId) ?? 0;
            const part = await this.ports
                .ask({ cardId, revision, paragraphId, partIndex, resumeNativeId: this.lastId })
                .catch(() => null);
            if (part) this.lastId = part.nativeId;
            const isHeard = part !== null && (await this.ports.tell(part));
            if (!isCurrent()) return;
            if (!isHeard) return void this.refused.add(paragraphId);
            this.next.set(paragraphId, partIndex + 1);
            if (part.nextPartText !== null) continue;
            this.done.add(paragraphId);
            this.ports.told(part);
        }
    }
}
