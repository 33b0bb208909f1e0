import forms from "event-forms";

// What the program offers to its own pages; everything that a page wants of it goes through here. Which commands and
// window operations answer depends on the window: the others are rejected.
export interface Native {
    /** Runs a command of the program. Rejects with its error text. */
    invoke<T = null>(command: string, args?: Record<string, unknown>): Promise<T>;
    /** Hears an event's value until the returned function is called. */
    listen<T = unknown>(event: string, handler: (value: T) => void): Promise<() => Promise<void>>;
    emit(event: string, payload?: unknown): Promise<null>;
    readonly window: {
        readonly label: string;
        close(): Promise<null>;
        minimize(): Promise<null>;
        startDragging(): Promise<null>;
        /** Each as its left, top, right and bottom edge. Counts only where no compositor blends windows. */
        setVisibleAreas(areas: [number, number, number, number][]): Promise<null>;
    };
}

declare global {
    interface Window {
        readonly tarnivel?: Native;
    }
}

const outside = () => Promise.reject<never>(new Error("this page works only inside the program"));

const program: Native = window.tarnivel ?? {
    invoke: outside,
    listen: outside,
    emit: outside,
    window: { label: "", close: outside, minimize: outside, startDragging: outside, setVisibleAreas: outside },
};

export const native: Native = {
    ...program,
    // Most events travel as a list of their value.
    listen: (event, handler) =>
        program.listen<any>(event, (payload) => handler(forms[event] === "bare" ? payload : payload[0])),
};
