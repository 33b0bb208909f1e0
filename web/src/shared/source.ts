import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { call, Failure } from "./call";
import { native } from "./native";

/** What a page knows: `value` is undefined until the first answer; after a failure the last one stays. */
export interface Known<T> {
    value?: T;
    failure?: Failure;
}

interface Question<T> {
    /** A command of the program, or what asks several. */
    ask: string | (() => Promise<T>);
    args?: Record<string, unknown>;
    /** It brings news, or any of several does: ask again. With `brings: "value"` it replaces the answer. */
    event?: string | readonly string[];
    brings?: "value";
    /** What the page makes of an answer as it arrives: times of the machine's clock can only be understood then. */
    arrived?: (told: T) => T;
    /** Whether there is something new in what an event says. */
    isNews?: (said: any) => boolean;
    /** Failures that pass by themselves. */
    retry?: string[];
    /** For what comes only once: it outlives a reload of the page. */
    keep?: boolean;
    /** For jobs without an event: asks again after so many milliseconds, for as long as `running` says so. */
    every?: number;
    running?: (value: T) => boolean;
    /** Belongs to no account: stays when the player signs in as somebody else. */
    everyones?: boolean;
}

const firstRetryMs = 500;
const slowestRetryMs = 30_000;

export class Source<T> {
    known: Known<T> = {};

    private readonly users = new Set<() => void>();
    private stopListening = () => {};
    private answer: Promise<void> | undefined; // on its way
    private newer = false; // something happened since it was asked for
    private generation = 0; // answers to earlier ones come too late
    private savings = 0; // on their way
    private lastSaving = 0;
    private saved: { order: number; value: T } | undefined;
    private timer: ReturnType<typeof setTimeout> | undefined;
    private retryMs = firstRetryMs;
    private readonly kept: string | undefined;

    constructor(private readonly question: Question<T>) {
        if (!question.keep) return;
        this.kept = `kept ${question.ask} ${JSON.stringify(question.args ?? {})}`;
        const text = sessionStorage.getItem(this.kept);
        if (text) this.known = { value: JSON.parse(text) };
    }

    /** Keeps the source up to date until the returned function is called. */
    use(changed: () => void) {
        this.users.add(changed);
        if (this.users.size === 1) {
            this.listen(); // before asking, or what happens in between is never heard
            void this.again();
        }
        return () => {
            this.users.delete(changed);
            if (this.users.size) return;
            this.stopListening();
            clearTimeout(this.timer);
        };
    }

    get isUsed() {
        return this.users.size > 0;
    }

    /** Asks the program. Whoever asks while an answer is on its way gets the one after it. */
    again = (): Promise<void> => {
        clearTimeout(this.timer);
        if (this.answer) this.newer = true;
        else this.answer = this.ask();
        return this.answer;
    };

    /** Shows at once what the player wants, and what the program makes of it afterwards. */
    async save(wanted: T, saving: () => Promise<T>) {
        const before = this.known;
        const order = ++this.lastSaving;
        this.generation += 1;
        this.savings += 1;
        this.set({ value: wanted });
        let failed = false;
        try {
            const value = await saving();
            if (order > (this.saved?.order ?? 0)) this.saved = { order, value };
        } catch (failure) {
            failed = true;
            if (order === this.lastSaving) this.set(before); // else it would take back a later change
            throw failure;
        } finally {
            this.savings -= 1;
            // Of two quick changes the first one's answer doesn't know the second, so only the last one counts.
            if (!this.savings) {
                if (this.saved) this.set({ value: this.saved.value });
                this.saved = undefined;
                if (failed) void this.again();
            }
        }
    }

    /** Another player sits here. */
    forget() {
        if (this.question.everyones) return;
        this.generation += 1;
        if (this.kept) sessionStorage.removeItem(this.kept);
        if (this.known.value !== undefined || this.known.failure) this.set({}, false);
        if (this.users.size) void this.again();
    }

    seenAgain() {
        if (this.question.every && this.users.size && this.runs()) void this.again();
    }

    private async ask() {
        try {
            do {
                this.newer = false;
                await this.askOnce();
            } while (this.newer);
        } finally {
            this.answer = undefined; // at once, or nobody would answer who asks a moment later
        }
        if (this.question.every && this.runs()) this.later(this.question.every);
    }

    private async askOnce() {
        const { generation } = this;
        try {
            const { ask, args } = this.question;
            const value = await (typeof ask === "string" ? call<T>(ask, args) : ask());
            if (generation !== this.generation || this.savings) return;
            this.retryMs = firstRetryMs;
            this.set({ value: this.arrived(value) });
        } catch (error) {
            if (generation !== this.generation) return;
            const failure = error as Failure;
            if (this.question.retry?.includes(failure.code)) {
                this.later(this.retryMs);
                this.retryMs = Math.min(2 * this.retryMs, slowestRetryMs);
            } else this.set({ value: this.known.value, failure });
        }
    }

    private arrived(told: T) {
        return this.question.arrived?.(told) ?? told;
    }

    private runs() {
        const { value } = this.known;
        return value !== undefined && !document.hidden && (this.question.running?.(value) ?? true);
    }

    private later(ms: number) {
        clearTimeout(this.timer);
        if (this.users.size) this.timer = setTimeout(this.again, ms);
    }

    private listen() {
        const { event = [], brings, isNews } = this.question;
        const hear = (value: unknown) => {
            if (isNews && !isNews(value)) return;
            if (!brings) return void this.again();
            if (this.savings) return; // its answer knows this too
            this.generation += 1;
            this.set({ value: this.arrived(value as T) });
        };
        const listening = Promise.all([event].flat().map((name) => native.listen(name, hear)));
        listening.catch(reportError);
        this.stopListening = () => void listening.then((stops) => stops.forEach((stop) => void stop())).catch(() => {});
    }

    private set(known: Known<T>, keep = true) {
        this.known = known;
        if (this.kept && keep && known.value !== undefined) sessionStorage.setItem(this.kept, JSON.stringify(known.value));
        for (const changed of [...this.users]) changed();
    }
}

const all = new Set<Source<any>>();

/** Something that the program knows; made once, beside the page that shows it. */
export const source = <T>(question: Question<T>) => {
    const made = new Source(question);
    all.add(made);
    return made;
};

const keptOfEach = 20;

/** One source for each key, such as a match's number. Those that nobody uses and that weren't asked for lately are forgotten. */
export const sources = <K extends string | number, T>(question: (key: K) => Question<T>) => {
    const made = new Map<K, Source<T>>();
    const makeRoom = () => {
        for (const [key, each] of made) {
            if (made.size < keptOfEach) return;
            if (each.isUsed) continue;
            made.delete(key);
            all.delete(each);
        }
    };
    return (key: K) => {
        const known = made.get(key);
        if (known) made.delete(key);
        else makeRoom();
        const found = known ?? source(question(key));
        made.set(key, found);
        return found;
    };
};

/**
 * Draws the component again whenever the source has changed; with `wordsOf` only when the words have that it makes of
 * the value.
 */
export function useSource<T>(of: Source<T>): Known<T> & { again: () => Promise<void> };
export function useSource<T, W>(of: Source<T>, wordsOf: (value: T) => W): Known<W> & { again: () => Promise<void> };
export function useSource<T>(of: Source<T>, wordsOf?: (value: T) => unknown) {
    const [, draw] = useState(0);
    const view = () => {
        const { value, failure } = of.known;
        return { value: value === undefined || !wordsOf ? value : wordsOf(value), failure };
    };
    const now = view();
    const shown = useRef(now);
    shown.current = now;
    useLayoutEffect(
        () =>
            of.use(() => {
                const next = view();
                const { value, failure } = shown.current;
                const sameWords = wordsOf && JSON.stringify(next.value) === JSON.stringify(value);
                if (next.failure !== failure || (next.value !== value && !sameWords)) draw((times) => times + 1);
            }),
        [of],
    );
    return { ...now, again: of.again };
}

/** Empties the sources when another player signs in, or nobody is signed in any more. */
export const followAccount = async () => {
    document.addEventListener("visibilitychange", () => {
        if (!document.hidden) for (const each of all) each.seenAgain();
    });
    type Session = { user?: unknown } | null;
    const nobody = JSON.stringify(null);
    const accountOf = (session: Session) => JSON.stringify(session?.user ?? null);
    let account: string | undefined;
    const change = (to: string) => {
        if (to !== account) for (const each of [...all]) each.forget();
        account = to;
    };
    const hear = (event: string, accountIn: (value: unknown) => string | undefined) =>
        native.listen(event, (value) => change(accountIn(value) ?? account ?? nobody));
    await Promise.all([
        hear("tarn:auth-session-updated", (session) => accountOf(session as Session)),
        hear("tarn:token-updated", (token) => (token ? account : nobody)),
        call<Session>("auth_read_session").then((session) => (account ??= accountOf(session))),
    ]);
};
