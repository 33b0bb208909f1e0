interface Told {
    event: string;
    /** Null while the match was loading */
    gameTime: number | null;
    paragraphId?: string;
    text?: string | null;
    voiceText?: string | null;
}

/** How a task went, as the program rated it. */
export interface RatedTask {
    taskId: string;
    name: string | null;
    grade: string | null;
    rawScore: number | null;
    /** A task may end before it could be judged. */
    assessment: { status: string } | null;
}

/** What a match's record has of the coach's lesson, and of the player's tasks. */
export interface TaughtMatch {
    events: Told[] | null;
    pauses: { startGameTime: number; endGameTime: number | null }[] | null;
    questPhases: Partial<Record<string, { overallGrade: string | null; tasks: RatedTask[] }>> | null;
}

export interface Lesson {
    at: number | null;
    text: string;
    fate?: "skipped" | "expired" | "cutOff";
}

const fates: Partial<Record<string, Lesson["fate"]>> = { skipped: "skipped", expired: "expired", delivered: undefined };

/** Each paragraph once, where it began, with what became of it in the end. */
export const lessonsOf = ({ events }: TaughtMatch): Lesson[] => {
    const lessons = new Map<string, Lesson>();
    for (const { event, gameTime, paragraphId, text, voiceText } of events ?? []) {
        const words = text || voiceText;
        if (!paragraphId || !words) continue;
        const { at } = lessons.get(paragraphId) ?? { at: gameTime };
        lessons.set(paragraphId, { at, text: words, fate: event in fates ? fates[event] : "cutOff" });
    }
    return [...lessons.values()];
};
