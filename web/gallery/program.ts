import type { Native } from "../src/shared/native";
import { type Answers, answerOf, type Sample } from "./sample";
import { usual } from "./usual";

// The program that a sample talks to. It must be there before the pages' modules, which read it once.

let answers: Answers = {};
let events: Record<string, unknown> = {};

export const play = (sample: Sample, locale: string) => {
    sessionStorage.clear(); // what pages keep belongs to the sample before
    localStorage.clear();
    answers = { ...usual, settings_get_client_locale: { locale, configured: true }, ...sample.answers };
    events = sample.events ?? {};
};

type Handler = (payload: any) => void;
const listeners = new Map<string, Set<Handler>>();

/** What the program says later. */
export const tell = (event: string, payload: unknown) => listeners.get(event)?.forEach((handler) => handler(payload));

const program: Native = {
    invoke: async <T>(command: string, args?: Record<string, unknown>) => {
        const isKnown = command.startsWith("window_") || Object.hasOwn(answers, command);
        if (!isKnown) throw "not_available";
        return (await answerOf(answers[command] ?? null, args)) as T;
    },
    listen: async <T>(event: string, handler: (payload: T) => void) => {
        if (Object.hasOwn(events, event)) setTimeout(() => handler(events[event] as T));
        const all = listeners.get(event) ?? new Set();
        listeners.set(event, all.add(handler));
        return async () => void all.delete(handler);
    },
    emit: async () => null,
    window: { label: "main", close: async () => null, minimize: async () => null, startDragging: async () => null, setVisibleAreas: async () => null },
};
Object.defineProperty(window, "tarnivel", { value: program });

// What the program tells the page before it begins, and where the service is.
Object.defineProperty(window, "__TARN_API_BASE_URL", { value: "https://service" });
const bootstrap = new Proxy({}, { get: (_, name) => (answers.bootstrap as Record<string | symbol, unknown> | undefined)?.[name] });
Object.defineProperty(window, "__TARN_APP_BOOTSTRAP__", { value: bootstrap }); // pages may read it before the sample is known

const { fetch } = window;
window.fetch = async (address, options) => {
    const { href } = new URL(String(address), location.href);
    if (href.startsWith("tarn-overlay://localhost/speech/")) return new Response(null, { status: (await answerOf(answers.speech, null)) as number });
    return fetch(address, options);
};
