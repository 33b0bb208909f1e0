import type { ComponentChildren } from "preact";

/** What the program would answer. A function gets the arguments; `refused` and `never` say what else can happen. */
export type Answers = Record<string, unknown>;

const refusal = Symbol("refused");
export const refused = (code: string) => ({ [refusal]: code });
export const never = () => new Promise<never>(() => {});

export const answerOf = async (answer: unknown, args: unknown): Promise<unknown> => {
    const value = typeof answer === "function" ? await answer(args) : answer;
    if (value && typeof value === "object" && refusal in value) throw value[refusal];
    return structuredClone(value);
};

/**
 * One state of a page or a component. A page is opened by its address in the real window; a component stands alone.
 * The rest of what the program answers is in `usual`.
 */
export type Sample = {
    answers?: Answers;
    /** What the program says by itself, by the events' names. */
    events?: Record<string, unknown>;
    /** What the player does once the page is drawn. */
    after?: () => unknown;
    /** A script error that this sample is about. */
    error?: string;
    /** For what isn't in the main window: the stylesheet of its own page, and that page's size. */
    style?: "overlay" | "economy" | "pool" | "build_plan" | "lanes" | "mayhem" | "postgame" | "companion" | "minimap";
    size?: [width: number, height: number];
    /** Its pictures are also made at the smallest and the largest interface size. */
    everyScale?: boolean;
} & (
    { address: string } | { show: () => ComponentChildren }
);

/** The default export of a file `samples.tsx` beside what it shows; the keys are the samples' names. */
export type Samples = Record<string, Sample>;

/** An element of the page, as soon as it is there. */
export const find = async <E extends Element>(selector: string) => {
    for (;;) {
        const found = document.querySelector<E>(selector);
        if (found) return found;
        await new Promise((soon) => setTimeout(soon, 5));
    }
};

export const clickOn = (selector: string) => async () => (await find<HTMLElement>(selector)).click();
